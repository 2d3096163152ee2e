#pragma once
#include "MatchArrow/View/ArrowShape.h"
#include "graphics/Sprite.h"
#include "ui/Graphic.h"

namespace MatchArrow {

// One arrow in its graphic's colour: the glow, over it the lip, over that the line. All arrows share one material.
class MatchArrowGraphic : public Graphic {
public:
    MatchArrowGraphic() { material = "MatchArrow/UI/Arrow"; }

    void SetAppearance(ArrowShape::Appearance appearance, float lipHeight, SpriteRef skinSprite = {});
    void SetPath(std::span<const glm::vec2> tailFirst);
    void SetTrim(float startDistance, float endDistance);
    void SetHighlight(Color tint, float padding);  // around the line; 0 for none
    const ArrowShape& Shape() const { return shape; }

    // ---- Without a caller in the game: a board finds the line of a tap itself
    std::string DebuggerSummary() const { return shape.DebuggerSummary(highlightPadding); }
    // With `hit`, along what is visible.
    static constexpr float HitTestPadding = 8;
    Event<> Clicked;
    uint8_t Handles() const override { return hit ? Click : 0; }
    bool Touched(glm::vec2 point) const override { return hit && shape.Contains(point, HitTestPadding); }
    void OnClick(PointerEvent&) override { Clicked(); }

    DESCRIBE(MatchArrowGraphic, Graphic)

protected:
    void Build(DrawMesh& mesh) override;
    Color Tint() const override { return {}; }  // the glow has a colour of its own
    void OnRecolored(Color) override { Rebuild(); }

private:
    ArrowShape shape;
    SpriteRef skin;
    float lip = 0, highlightPadding = 0;
    Color highlightColor;
};

}  // namespace MatchArrow
