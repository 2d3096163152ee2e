#pragma once
#include <glm/vec4.hpp>

#include "immediate/Gui.h"

namespace DadaZARA {

// The sliders and scroll bars of the developers' panels, drawn once. Copy a style and give it its fixed sizes.
class RopeHudSkin {
public:
    RopeHudSkin();
    static const RopeHudSkin& Current();

    engine::GuiStyle SliderTrack, SliderThumb, ScrollTrack, ScrollThumb, ScrollThumbHot;

    // With the track filled up to the thumb; a plain slider when a style is missing. Gives the new value.
    float DrawSlider(engine::Gui& gui, const engine::GuiRect& rect, float value, float min, float max,
                     const engine::GuiStyle* trackStyle, const engine::GuiStyle* thumbStyle) const;
    void DrawBackdrop(engine::Gui& gui, const engine::GuiRect& rect, float percent, float thumbSize,
                      float trackHeight) const;

    // A rounded rectangle in the middle of a square picture. Lengths are texels.
    struct Form {
        int size;
        glm::vec2 shape;
        float corner;
        glm::vec4 fill, edge{0};
        float edgeWidth = 0;
        glm::vec4 glow{0};
        float glowWidth = 0;
    };
    static std::shared_ptr<engine::Texture> Shape(const Form& form);
    static engine::GuiStyle Nine(std::shared_ptr<engine::Texture> texture, engine::Insets border);

private:
    engine::GuiStyle track, fill;
};

}  // namespace DadaZARA
