#include "UntieTheRope/StorePicture.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace UntieTheRope {

using namespace engine;

// The board on the start page hangs from the shop's lamp by two strings, like the one on which a round is played. They
// lie over the whole of the board's picture, `cover`, and so hear whenever it has another place.
class CoverStrings : public Element {
public:
    DESCRIBE(CoverStrings, Element, cover)

protected:
    void OnFirstFrame() override {
        if (!cover) return;
        node.SetParent(*cover);
        node.Stretch();
        for (Ref<Node>& string : strings) {
            string = &node.AddChild("string", Node::Shape::Rectangle);
            auto& picture = string->Add<Image>();
            picture.hit = false;
            picture.SetSprite("ropes/string");
        }
        Hang();
    }
    void OnMoved() override {
        if (strings[0]) Hang();
    }

private:
    static constexpr float CoverSize = 800, LugX = 183, LugY = 370;  // from the middle of the cover's picture
    void Hang() {
        const glm::vec2 size = node.Size() / CoverSize;
        const float scale = std::min(size.x, size.y), length = std::max(LengthToLamp() - LugY * scale, 0.0f);
        for (float side = -1; Ref<Node> & string : strings) {
            string->SetLayout(
                {.pivot = {0.5f, 0}, .position = glm::vec2(side * LugX, LugY) * scale, .size = {12, length}});
            side = 1;
        }
    }
    // From the middle of the cover.
    float LengthToLamp() const {
        const glm::vec2 middle = ui.ToScreen(node, node.Area().Centre()), screen = ui.Screen();
        const float pixels = ui.ToScreen(node, node.Area().Centre() + glm::vec2(0, 1)).y - middle.y;
        const float lamp = screen.y / 2 + StorePicture::LampAboveMiddle * StorePicture::Enlarged(screen);
        return (lamp - middle.y) / pixels;
    }

    Ref<Node> cover, strings[2];
};

REGISTER(CoverStrings)

}  // namespace UntieTheRope
