#pragma once
#include <memory>
#include <string_view>

#include "core/maths/Color.h"
#include "graphics/Rect.h"

namespace engine {

class Texture;

// Pixels of the screen, from its upper left corner.
struct GuiRect {
    float x = 0, y = 0, width = 0, height = 0;

    float Right() const { return x + width; }
    float Bottom() const { return y + height; }
    glm::vec2 Centre() const { return {x + width / 2, y + height / 2}; }
    bool Contains(glm::vec2 point) const {
        return point.x >= x && point.y >= y && point.x < Right() && point.y < Bottom();
    }
    GuiRect Moved(glm::vec2 by) const { return {x + by.x, y + by.y, width, height}; }
    bool operator==(const GuiRect&) const = default;
};

enum class GuiAlign : uint8_t { UpperLeft, MiddleLeft, Center, MiddleRight };

// A control in one of its states. The background is the texture times `fill`; without a texture, `fill` alone.
struct GuiLook {
    Color text{};
    Color fill{0, 0, 0, 0};
    std::shared_ptr<Texture> texture{};
    Rect uv{{0, 0}, {1, 1}};  // the part of it that is shown
};

// How a control looks: copy one and change it. The empty style shows only its text. Lengths are pixels; the font is
// the language's.
struct GuiStyle {
    float fontSize = 14;
    bool bold = false;
    bool wrap = false;  // otherwise a long text ends in "…"
    GuiAlign align = GuiAlign::UpperLeft;
    Insets padding{};
    Insets border{};                        // of the textures, in texels: what is not stretched
    float fixedWidth = 0, fixedHeight = 0;  // of a slider's thumb and track; 0: the rectangle's
    GuiLook normal{}, held{};               // held: under a finger, or a field with the keyboard
    GuiLook on{}, onHeld{};                 // of a toggle that is on

    // What the text needs, padding included. Answers are remembered, so asking each frame is cheap.
    float Width(std::string_view text) const;
    float Height(std::string_view text, float width) const;
    float LineHeight() const { return fontSize * 1.25f; }
};

// The styles of controls that are given none. A service.
struct GuiSkin {
    GuiSkin();
    static const GuiSkin& Current();
    GuiStyle label, box, button, textField, sliderTrack, sliderThumb;
};

}  // namespace engine
