#pragma once
#include <limits>
#include <optional>
#include <span>

#include "graphics/Sprite.h"
#include "immediate/Gui.h"

namespace DadaZARA {

// Pixels.
struct SliderMetrics {
    engine::GuiRect Label, Value, Slider;
    float ThumbWidth, ThumbHeight, TrackHeight, LeftInset, RightInset, ValueRightPad;
};

// One column of an immediate-mode panel: each call places a control at the cursor and moves the cursor on. A page runs
// through a flow without a Gui to learn its height, and then through one that draws; both lay out the same, and the
// first answers that nothing was touched. Lengths are logical units unless they say otherwise.
class RopeContentFlow {
public:
    using GuiStyle = engine::GuiStyle;
    using GuiRect = engine::GuiRect;

    static constexpr float TouchHeight = 44, RowGap = 8, GroupGap = 20, Indent = 8;
    static constexpr float SliderThumbLogical = 36, SliderTrackLogical = 12, SliderHitLogical = 44;
    static constexpr float ValueRightPadLogical = 10, ScrollbarWidthLogical = 24, ScrollbarGapLogical = 6;

    RopeContentFlow(float widthPixels, float ppu, engine::Gui* gui);

    engine::Gui* const Draw;  // none: it only lays out
    const float Width;        // pixels, as the next three
    float Y = 0;
    float ContentX() const { return Px(indent); }
    float ContentWidth() const;
    float Px(float logical) const { return ppu * logical; }

    void Space(float logical);
    void GroupGapSpace() { Space(GroupGap); }
    void BeginIndent() { indent += Indent; }
    void EndIndent();

    // ---- Controls
    float Text(const GuiStyle& style, std::string_view text);  // gives its height in pixels
    bool Button(const GuiStyle& style, std::string_view label, float height = TouchHeight,
                std::optional<float> widthPixels = {});
    struct RowButton {
        std::string_view label;
        bool enabled = true;
    };
    // Two abreast where there is room. Gives the one that was pressed, or -1; so do the cards and the swatches.
    int ButtonRow(const GuiStyle& style, const std::vector<RowButton>& buttons, float height = TouchHeight);
    bool Toggle(const GuiStyle& style, std::string_view label, bool value, float height = TouchHeight);
    std::string TextField(std::string_view value, const GuiStyle& style, float height = TouchHeight);

    struct SliderStyles {
        const GuiStyle &label, &value;
        const GuiStyle *track = nullptr, *thumb = nullptr;  // without both, a plain slider
    };
    // The new value, if it was moved.
    std::optional<float> Slider(const SliderStyles& styles, std::string_view label, std::string_view valueText,
                                float value, float min, float max);

    struct SkinCard {
        std::string id, name;
        engine::SpriteRef preview;
    };
    int SkinCards(const GuiStyle& nameStyle, std::span<const SkinCard> cards, std::string_view selectedId,
                  float cardHeight);
    int Swatches(std::span<const glm::vec4> colors, int selected, float size);
    GuiRect Reserve(float height, float width = 0);  // for the caller to draw into; 0: the whole column

    // ---- What it has laid out, in pixels
    std::vector<GuiRect> Rects;
    std::vector<SliderMetrics> Sliders;
    float MinControlHeight = std::numeric_limits<float>::max();
    GuiRect LastRect() const { return Rects.empty() ? GuiRect() : Rects.back(); }

private:
    GuiRect Record(const GuiRect& rect);
    GuiRect RecordControl(const GuiRect& rect);
    GuiRect NextControl(float widthPixels, float height);
    void DrawSkinCard(const GuiRect& rect, const SkinCard& card, bool selected, const GuiStyle& nameStyle) const;

    float ppu, indent = 0;
};

}  // namespace DadaZARA
