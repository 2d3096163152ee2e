/*
 * Turns the particles of one rope into a tube mesh and decides how that tube looks. A rebuild
 * first compares the inputs of the last mesh with the present ones, and only a difference leads on
 * to smoothing the path and filling the geometry. Radius and attachment depth are merely stored
 * until the next rebuild picks them up, whereas tint, highlight, skin and look reach the renderer
 * at once through ApplyAppearance.
 */
#include "DadaZARA.View/RopeTubeRenderer.h"

#include <glm/ext/matrix_transform.hpp>

#include "DadaZARA/World/RopeWorld.h"
#include "core/Changes.h"
#include "core/Node.h"

namespace DadaZARA {

using namespace engine;

RopeTubeRenderer& RopeTubeRenderer::Create(RopeWorld& world, int rope, int radial, RopeMaterial material,
                                           std::string name) {
    Node& node = world.node.AddChild(std::move(name));
    auto& tube = node.Add<RopeTubeRenderer>();
    tube.world = &world;
    tube.ropeIndex = rope;
    // Rope() reads both the world and the index, so they have to be set before this.
    tube.SetVisualRadius(tube.Rope().Radius);
    tube.geometry.emplace(node.Name() + "_tube", radial);
    tube.renderer = &node.Add<MeshRenderer>();
    tube.renderer->mesh = tube.geometry->Mesh();
    tube.renderer->material = std::move(material);
    return tube;
}

const XpbdRope& RopeTubeRenderer::Rope() const {
    return world->Ropes[ropeIndex];
}

// ---- Shape

void RopeTubeRenderer::Rebuild() {
    world->poses.EnsureRenderSmoothing();
    RebuildPrepared();
}

void RopeTubeRenderer::RebuildGathering(Vec3 anchor, float remaining) {
    // From 0.001 down the radius becomes 0, and PrepareGeometry then switches the renderer off
    // instead of asking for a collapsed tube.
    RadiusScale = remaining > 0.001f ? 1 : 0;
    // Scales about the anchor. With 0.25 remaining and the anchor at x = 4, a point at x = 8 goes
    // to 4 * 0.75 + 8 * 0.25 = 5, while the anchor stays put.
    RebuildPrepared(glm::scale(glm::translate(glm::mat4(1), anchor * (1 - remaining)), Vec3(remaining)));
}

void RopeTubeRenderer::RebuildPrepared(const glm::mat4& pose) {
    if (PrepareGeometry(pose)) BuildGeometry(Rope());
}

bool RopeTubeRenderer::PrepareGeometry(const glm::mat4& pose) {
    const XpbdRope& rope = Rope();
    // The node's own transform is part of the comparison, so moving the node makes the mesh stale
    // even if no particle moved.
    const Inputs now{glm::inverse(node.ToWorld()) * pose, RadiusScale * visualRadius, startDepth, endDepth,
                     rope.VisualSmoothingRevision};
    if (built == now && builtPoints == rope.P) return false;
    built = now;
    builtPoints.reserve(rope.P.capacity());
    builtPoints = rope.P;

    const bool seen = now.radius > 1e-5f && rope.Count() >= 2;
    renderer->SetEnabled(seen);
    return seen;
}

void RopeTubeRenderer::BuildGeometry(const XpbdRope& rope) {
    smoother.Build(rope, startDepth, endDepth);
    geometry->Build(smoother, {built->toLocal, built->radius, startDepth > 0, endDepth > 0});
}

void RopeTubeRenderer::SetVisualRadius(float radius) {
    visualRadius = radius * VisualRadiusScale;
}

void RopeTubeRenderer::SetAttachmentDepth(bool start, float depth) {
    (start ? startDepth : endDepth) = depth;
}

Bounds3 RopeTubeRenderer::WorldBounds() const {
    const std::vector<Vec3>& points = Rope().P;
    return Bounds3::Of(points)
        .With(Bounds3::Of(points.front() - Up * startDepth, points.back() - Up * endDepth))
        .Grown(visualRadius);
}

// ---- Looks

void RopeTubeRenderer::SetTint(glm::vec4 color, float smoothness) {
    tint = color;
    ApplyAppearance(smoothness);
}

void RopeTubeRenderer::SetHighlight(bool on) {
    if (Changes(highlighted, on)) ApplyAppearance();
}

void RopeTubeRenderer::SetSkin(RopeSkin value, std::string requestedId) {
    skin = std::move(value);
    skinId = std::move(requestedId);
    skinFellBack = !skin || !RopeRenderAssets::IsUsable(skin->Material);
    // Dropped before the appearance is applied, or the old tiling and emission would hide those of
    // the new skin.
    look.reset();
    ApplyAppearance();
}

void RopeTubeRenderer::SetLook(float lengthTiling, glm::vec4 emission) {
    look = Look{Max(lengthTiling, 0), emission};
    ApplyAppearance();
}

float RopeTubeRenderer::LengthTiling() const {
    return look ? look->lengthTiling : skin ? skin->LengthTiling : RopeSkinSO().LengthTiling;
}

glm::vec4 RopeTubeRenderer::Emission() const {
    return look ? look->emission : (skin ? skin->Emission : RopeSkinSO().Emission).ToVector();
}

void RopeTubeRenderer::ApplyAppearance(float smoothness) {
    RopeRenderAssets::ApplySkin(*renderer, skin, highlighted ? HighlightColor(tint) : tint, smoothness, LengthTiling(),
                                Emission());
}

}  // namespace DadaZARA
