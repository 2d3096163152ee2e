#pragma once
#include <glm/vec4.hpp>
#include <string>

#include "immediate/GuiStyle.h"

namespace DadaZARA {

// How the developers' panels look at one scale. Another scale wants a new sheet.
struct ShellStyles {
    static constexpr float ScrollThumbMinLogical = 64;

    explicit ShellStyles(float ppu);
    static float UiScale();  // pixels for a logical unit, on the screen as it is now

    float ppu;
    float Px(float logical) const { return ppu * logical; }

    bool asciiOnly;  // the font has no Chinese
    std::string_view T(std::string_view chinese, std::string_view english) const {
        return asciiOnly ? english : chinese;
    }
    std::string_view foldOpen, foldClosed;  // marks that the font has

    engine::GuiStyle title, context, body, small, tech, warn;
    engine::GuiStyle bodyMono;  // a slider's value
    engine::GuiStyle button, accent, danger, tab, activeTab, card, field;
    engine::GuiStyle toggleCaption;
    engine::GuiStyle scrollTrack, scrollThumb, sliderTrack, sliderThumb;
};

engine::Color Rgb(float red, float green, float blue, float alpha = 1);
void SetFlatBackground(engine::GuiStyle& style, engine::Color normal, engine::Color held);

// Wrapped at this width, and a little more than one line at least; 0 for an empty text.
float StyleTextHeight(const engine::GuiStyle& style, std::string_view text, float width);
// Without line breaks, and ending in "…" where it would wrap.
std::string TruncateOneLine(const engine::GuiStyle& style, std::string text, float width);

}  // namespace DadaZARA
