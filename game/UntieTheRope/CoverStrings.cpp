#include "UntieTheRope/StorePicture.h"
#include "core/Changes.h"
#include "core/World.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace UntieTheRope {

using namespace engine;

// The board on the start page hangs from the shop's lamp by two strings, like the one on which a round is played.
class CoverStrings : public Component {
public:
    DESCRIBE(CoverStrings, Component, cover)

protected:
    void OnFirstFrame() override {
        for (Ref<Node>& string : strings) {
            string = &cover->AddChild("string", Node::Shape::Rectangle);
            auto& picture = string->Add<Image>();
            picture.hit = false;
            picture.SetSprite("ropes/string");
        }
    }
    void OnLateUpdate() override {
        if (cover && cover->ActiveInTree() && Changes(length, LengthToLamp())) Hang();
    }

private:
    static constexpr float CoverSize = 800, LugX = 183, LugY = 370;  // from the middle of the cover's picture
    float Scale() const {
        const glm::vec2 size = cover->Size() / CoverSize;
        return std::min(size.x, size.y);
    }
    float LengthToLamp() const {
        const Interface& ui = Application::Current().Service<Interface>();
        const glm::vec2 middle = ui.ToScreen(*cover, cover->Area().Centre()), screen = ui.Screen();
        const float pixels = ui.ToScreen(*cover, cover->Area().Centre() + glm::vec2(0, 1)).y - middle.y;
        const float lamp = screen.y / 2 + StorePicture::LampAboveMiddle * StorePicture::Enlarged(screen);
        return (lamp - middle.y) / pixels - LugY * Scale();
    }
    void Hang() {
        for (float side = -1; Ref<Node> & string : strings) {
            string->SetLayout({.pivot = {0.5f, 0},
                               .position = glm::vec2(side * LugX, LugY) * Scale(),
                               .size = {12, std::max(length, 0.0f)}});
            side = 1;
        }
    }

    Ref<Node> cover, strings[2];
    float length = -1;
};

REGISTER(CoverStrings)

}  // namespace UntieTheRope
