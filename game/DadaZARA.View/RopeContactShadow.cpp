/*
 * A late update decides whether the mesh still fits the world, and makes it anew if not. Two
 * things are compared: the settings with what is hidden, kept in `built`, and a sampled list of
 * positions, kept in `signature`. A rebuild lays ribbons along the ropes and blobs under the
 * handles, all at one height, and hands them to a single renderer. Heights and strengths are
 * worked out from `built->floorY`, so `built` has to be filled before a vertex is added.
 */
#include "DadaZARA.View/RopeContactShadow.h"

#include <glm/gtc/constants.hpp>

#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Node.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeContactShadow)

namespace {

constexpr float AboveFloor = 0.001f;

// Of how many particles one is taken.
size_t StepFor(size_t particles) {
    // Rounded up, so that no rope gives more than 96 samples: 96 particles are taken one by one,
    // 97 by twos, which leaves 49. The least step of 1 is for an empty rope, as AddRibbon divides
    // by the step.
    constexpr size_t Most = RopeContactShadow::MaxRingsPerRope;
    return std::max<size_t>((particles + Most - 1) / Most, 1);
}

}  // namespace

RopeContactShadow& RopeContactShadow::Ensure(RopeWorld& world) {
    Node* node = world.node.Find("RopeContactShadow");
    auto& shadow = (node ? *node : world.node.AddChild("RopeContactShadow")).GetOrAdd<RopeContactShadow>();
    shadow.Bind(world);
    return shadow;
}

void RopeContactShadow::OnCreated() {
    renderer = &node.GetOrAdd<MeshRenderer>();
    renderer->mesh = std::make_shared<Mesh>("RopeContactShadowMesh");
    renderer->state.twoSided = true;
    BlendOverBoard(*renderer, RopeLayer::ContactShadow);
}

Mesh::Bounds RopeContactShadow::WorldBounds() const {
    return renderer ? renderer->mesh->GetBounds() : Mesh::Bounds{node.WorldPosition(), node.WorldPosition()};
}

bool RopeContactShadow::Inputs::SameAs(const Inputs& other) const {
    using Maths::Approximately;
    return Approximately(opacity, other.opacity) && Approximately(baseWidth, other.baseWidth) &&
           Approximately(fadeHeight, other.fadeHeight) && Approximately(spread, other.spread) &&
           Approximately(floorY, other.floorY) && visibility == other.visibility;
}

void RopeContactShadow::OnLateUpdate() {
    if (!world) world = node.InAncestors<RopeWorld>();
    if (!world || !renderer) return;
    if (!renderer->material) renderer->material = RopeRenderAssets::ContactShadow();
    const bool active = renderer->material && EnabledShadows && world->FrameCount > 0;
    renderer->SetEnabled(active);
    // With `built` forgotten, the next active frame rebuilds, whatever has moved in between.
    if (!active) return built.reset();

    const Inputs now{Opacity, BaseWidth, FadeHeight, Spread, world->FloorY(), VisibilityHash()};
    if (!built || !built->SameAs(now)) {
        built = now;
        ApplyOpacity();
        // Called for what it stores: without the present positions in `signature`, the next frame
        // would find a change and rebuild once more.
        SignatureChanged();
        Rebuild();
    } else if (!world->Sleeping && SignatureChanged()) {
        Rebuild();
    } else {
        ++SkippedFrames;
    }
}

uint32_t RopeContactShadow::VisibilityHash() const {
    auto hash = static_cast<uint32_t>(world->Ropes.size()) + 527;
    for (const XpbdRope& rope : world->Ropes) hash = hash * 31 + rope.Retracted;
    hash = hash * 31 + static_cast<uint32_t>(world->Handles.size());
    for (const RopeHandle& handle : world->Handles) hash = hash * 31 + handle.Hidden;
    return hash;
}

bool RopeContactShadow::SignatureChanged() {
    sampled.clear();
    for (const XpbdRope& rope : world->Ropes)
        for (size_t at = 0; at < rope.P.size(); at += StepFor(rope.P.size())) sampled.push_back(rope.P[at]);
    for (const RopeHandle& handle : world->Handles)
        if (handle.Tr) sampled.push_back(handle.Tr->WorldPosition());
    // After the swap `signature` holds this frame and `sampled` the one before, and both keep
    // their memory. The comparison is exact.
    sampled.swap(signature);
    return sampled != signature;
}

void RopeContactShadow::ApplyOpacity() {
    const Material& material = *renderer->material;
    const glm::vec4 color(material.Declares("_Color") ? Vec3(material.GetVector("_Color")) : Vec3(0.02f, 0.02f, 0.025f),
                          1);
    renderer->properties.Set("_Opacity", Clamp01(Opacity));
    for (const PropertyId id : {"_Color", "_BaseColor"}) renderer->properties.Set(id, color);
}

void RopeContactShadow::Rebuild() {
    vertices.clear();
    triangles.clear();
    for (const XpbdRope& rope : world->Ropes)
        if (!rope.Retracted) AddRibbon(rope.P);
    for (const RopeHandle& handle : world->Handles)
        if (!handle.Hidden && handle.Tr) AddBlob(handle.Tr->WorldPosition());

    Mesh& mesh = *renderer->mesh;
    mesh.Resize(static_cast<uint32_t>(vertices.size()), static_cast<uint32_t>(triangles.size()));
    mesh.WriteVertices<MeshVertex>(0, vertices);
    mesh.WriteIndices(0, triangles);
    const Vec3 middle = Up * (built->floorY + AboveFloor), half(100, 0.5f, 100);
    mesh.SetBounds({middle - half, middle + half});
    ++RebuildCount;
}

// 1 on the floor or below it, 0 from FadeHeight up: with 0.28, a point 0.14 above the floor gets
// 0.5. A FadeHeight close to 0 is caught before it divides.
float RopeContactShadow::Strength(Vec3 point) const {
    return FadeHeight <= 1e-4f ? 1 : Clamp01(1 - Max(point.y - built->floorY, 0) / FadeHeight);
}

void RopeContactShadow::AddVertex(Vec3 place, float alpha, Vec2 uv) {
    vertices.push_back(
        {.position = {place.x, built->floorY + AboveFloor, place.z}, .color = Color::From({1, 1, 1, alpha}), .uv = uv});
}

void RopeContactShadow::AddRibbon(std::span<const Vec3> points) {
    const size_t step = StepFor(points.size()), sections = (points.size() + step - 1) / step;
    // One section has no length, and `along` would divide by zero. A rope that would pass
    // MaxVertices is left out whole, so the indices stay within 16 bits.
    if (sections < 2 || vertices.size() + RibbonColumns * sections > MaxVertices) return;
    for (size_t section = 0; section < sections; ++section) {
        const size_t at = section * step;
        // From the sample before to the one after, cut off at the rope's ends. Where these nearly
        // coincide seen from above, +z stands in, since a zero vector cannot be normalised.
        const Vec3 ahead = Horizontal(points[std::min(at + step, points.size() - 1)] - points[at - std::min(at, step)]);
        const Vec3 direction = Squared(ahead) < 1e-8f ? Vec3(0, 0, 1) : glm::normalize(ahead);
        const float strength = Strength(points[at]), along = float(section) / float(sections - 1);
        const Vec3 side = Vec3(-direction.z, 0, direction.x) * BaseWidth * (1 + (1 - strength) * Spread / 2);

        // Indices count from this section's first vertex, which is added only below: 0 to 3 are
        // its own, 4 to 7 the next section's. The last section has no next one and adds no
        // triangles.
        if (section + 1 < sections)
            for (size_t column = 0; column + 1 < RibbonColumns; ++column)
                for (const size_t corner : {0, 1, 4, 1, 5, 4})
                    triangles.push_back(static_cast<uint16_t>(vertices.size() + column + corner));
        AddVertex(points[at] + side, 0, {0, along});
        AddVertex(points[at] + side * 0.62f, strength * strength, {0.25f, along});
        AddVertex(points[at] - side * 0.62f, strength * strength, {0.75f, along});
        AddVertex(points[at] - side, 0, {1, along});
    }
}

void RopeContactShadow::AddBlob(Vec3 center) {
    const size_t first = vertices.size();
    if (first + HandleRingSegments + 2 > MaxVertices) return;
    const float strength = Strength(center), radius = BaseWidth * ((1 - strength) * Spread + 0.9f);
    AddVertex(center, 0.9f * strength * strength, Vec2(0.5f));
    // Thirteen rim vertices for twelve segments, the last in the place of the first, so `first +
    // corner + 1` exists for corner 12 too. With the middle they are the 14 checked for above.
    for (size_t corner = 0; corner <= HandleRingSegments; ++corner) {
        const float angle = glm::two_pi<float>() * float(corner) / HandleRingSegments;
        const Vec2 outwards(std::cos(angle), std::sin(angle));
        AddVertex(center + Vec3(outwards.x, 0, outwards.y) * radius, 0, 0.5f + 0.5f * outwards);
        if (corner == 0) continue;
        for (const size_t index : {first, first + corner, first + corner + 1})
            triangles.push_back(static_cast<uint16_t>(index));
    }
}

}  // namespace DadaZARA
