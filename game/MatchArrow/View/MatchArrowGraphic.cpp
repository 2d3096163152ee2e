/*
 * Draws one arrow from a path, a trim and a look: the setters store or pass on their values and
 * ask for a rebuild, and Build stacks the layers.
 */
#include "MatchArrow/View/MatchArrowGraphic.h"

namespace MatchArrow {

void MatchArrowGraphic::SetAppearance(ArrowShape::Appearance appearance, float lipHeight, SpriteRef skinSprite) {
    skin = std::move(skinSprite);
    lip = lipHeight;
    appearance.skinUvRect = skin ? skin->uv : Rect();
    // ShapeFor gives a tile length even without a skin, so it is cleared here.
    if (!skin) appearance.skinTileLength = 0;
    shape.SetAppearance(appearance);
    Rebuild();
}

void MatchArrowGraphic::SetPath(std::span<const glm::vec2> tailFirst) {
    shape.SetPath(tailFirst);
    Rebuild();
}

void MatchArrowGraphic::SetTrim(float startDistance, float endDistance) {
    shape.SetTrim(startDistance, endDistance);
    Rebuild();
}

void MatchArrowGraphic::SetHighlight(Color tint, float padding) {
    // Feedback repeats this call on every tick; equal values cost no rebuild.
    if (tint == highlightColor && padding == highlightPadding) return;
    highlightColor = tint;
    highlightPadding = padding;
    Rebuild();
}

void MatchArrowGraphic::Build(DrawMesh& mesh) {
    const Color solid = color.WithAlpha(255);
    if (highlightPadding > 0)
        shape.AddLayer(mesh, {.color = highlightColor, .padding = highlightPadding, .offset = {0, -lip / 2}});
    if (lip > 0) shape.AddLayer(mesh, {.color = solid, .offset = {0, -lip}, .isLip = true});
    shape.AddLayer(mesh, {.color = solid});
    Show(0, mesh, skin ? skin->texture : nullptr);
}

REGISTER(MatchArrowGraphic)

}  // namespace MatchArrow
