/*
 * Measures text for immediate-mode controls and sets up the styles they fall back on. Width and
 * Height both ask one shared table of text sizes and add the padding themselves, so the table
 * knows nothing of padding. The plated styles of the skin share one small white texture with round
 * corners, which each look colours through its fill.
 */
#include "immediate/GuiStyle.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <map>
#include <tuple>

#include "core/Application.h"
#include "graphics/Texture.h"
#include "text/TextLayout.h"
#include "ui/Theme.h"

namespace engine {

namespace {
class TextSizes {
public:
    glm::vec2 Of(const GuiStyle& style, std::string_view text, float width) {
        Theme& theme = Application::Current().Service<Theme>();
        if (std::exchange(fontVersion, theme.FontVersion()) != fontVersion || known.size() > MostKnown) known.clear();
        // Without wrapping the width offered changes nothing, so such a text has one entry
        // whatever rectangle it stands in.
        if (!style.wrap) width = TextLayout::Unlimited;
        // The key only views the text. The map compares it with its own strings directly, and a
        // string is made only when a new entry goes in.
        const auto key = std::tuple(style.fontSize, style.bold, width, text);
        if (const auto found = known.find(key); found != known.end()) return found->second;

        TextStyle set = theme.Text("body");
        // This zero is not remembered, so the text is measured properly once there is a font.
        if (!set.font) return {0, 0};
        set.size = style.fontSize;
        set.lineHeight = style.LineHeight();
        set.weight = style.bold ? 700 : 400;
        set.markup = false;
        layout.SetText(text, set);
        // Rounded up to whole pixels, so that a text given exactly this room still fits: 41.2
        // becomes 42.
        return known.emplace(key, glm::ceil(layout.Measure(width))).first->second;
    }

private:
    static constexpr size_t MostKnown = 4096;  // figures that change each frame must not pile up
    std::map<std::tuple<float, bool, float, std::string>, glm::vec2, std::less<>> known;
    TextLayout layout;
    uint32_t fontVersion = 0;
};

constexpr int Corner = 12;

std::shared_ptr<Texture> RoundedPlate() {
    constexpr int Side = 2 * Corner + 4;
    Bitmap plate({Side, Side}, Color());
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            // How far the pixel's centre lies outside the inner square that joins the centres of
            // the corner circles. Alpha is 1 at a distance of 11.5 and 0 at 12.5, which gives a
            // soft rim one pixel wide. Along a straight side one component is clamped to 0, and
            // the outermost pixel lies at 11.5, hence solid.
            const glm::vec2 beyond = glm::abs(glm::vec2(x, y) + 0.5f - Side / 2.0f) - (Side / 2.0f - Corner);
            plate.Set(x, y, Color::From({1, 1, 1, Corner + 0.5f - glm::length(glm::max(beyond, 0.0f))}));
        }
    return Texture::FromBitmap(plate);
}
}  // namespace

float GuiStyle::Width(std::string_view text) const {
    const float inner = Application::Current().Service<TextSizes>().Of(*this, text, TextLayout::Unlimited).x;
    return inner + padding.left + padding.right;
}

float GuiStyle::Height(std::string_view text, float width) const {
    // Padding can use up the whole width: 20 pixels with 16 on either side would leave -12, and 1
    // is used instead.
    const float room = std::max(1.0f, width - padding.left - padding.right);
    return Application::Current().Service<TextSizes>().Of(*this, text, room).y + padding.top + padding.bottom;
}

GuiSkin::GuiSkin() {
    const auto plate = RoundedPlate();
    const auto look = [&](uint32_t fill, uint8_t alpha = 255) { return GuiLook{{}, Color::Hex(fill, alpha), plate}; };
    const auto plated = [](GuiAlign align, const GuiLook& normal, const GuiLook& held) {
        return GuiStyle{.align = align,
                        .padding = {6, 3, 6, 3},
                        .border = {Corner, Corner, Corner, Corner},
                        .normal = normal,
                        .held = held};
    };
    label.wrap = true;
    box = plated(GuiAlign::UpperLeft, look(0x17232F, 230), look(0x17232F, 230));
    button = plated(GuiAlign::Center, look(0x34495C), look(0x4A657E));
    button.on = look(0x2180B3);
    button.onHeld = look(0x2994CC);
    textField = plated(GuiAlign::MiddleLeft, look(0x34495C), look(0x4A657E));
    textField.padding = {16, 0, 16, 0};
    sliderTrack = plated(GuiAlign::Center, look(0x34495C), look(0x34495C));
    sliderTrack.fixedHeight = 12;
    sliderThumb = plated(GuiAlign::Center, look(0xDDE6EE), look(0xFFFFFF));
    sliderThumb.fixedWidth = sliderThumb.fixedHeight = 36;
}

const GuiSkin& GuiSkin::Current() {
    return Application::Current().Service<GuiSkin>();
}

}  // namespace engine
