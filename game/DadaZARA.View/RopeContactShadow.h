#pragma once
#include <optional>
#include <span>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

class RopeWorld;

// Darkens the floor right under the ropes and handles of a world: ribbons and blobs in one mesh, which fade and widen
// as what casts them is lifted. It is made again only when something that it shows has changed.
class RopeContactShadow : public engine::Component {
public:
    static constexpr int MaxVertices = 60000, MaxRingsPerRope = 96, RibbonColumns = 4, HandleRingSegments = 12;

    static RopeContactShadow& Ensure(RopeWorld& world);  // on a child of its node
    void Bind(RopeWorld& value) { world = &value; }      // otherwise the nearest above

    float Opacity = 0.42f;
    float BaseWidth = 0.16f;   // metres from the middle to the edge, on the floor
    float FadeHeight = 0.28f;  // above which nothing casts one; 0: no fading
    float Spread = 0.65f;
    bool EnabledShadows = true;

    engine::Mesh::Bounds WorldBounds() const;
    std::span<const engine::MeshVertex> Vertices() const { return vertices; }
    int LastVertexCount() const { return static_cast<int>(vertices.size()); }
    int LastSampleCount() const { return static_cast<int>(signature.size()); }
    bool HasMesh() const { return built.has_value(); }
    int RebuildCount = 0, SkippedFrames = 0;

    DESCRIBE(RopeContactShadow, Component, Opacity, BaseWidth, FadeHeight, Spread, EnabledShadows)

protected:
    void OnCreated() override;
    void OnEnabled() override { built.reset(); }
    void OnLateUpdate() override;

private:
    struct Inputs {
        float opacity, baseWidth, fadeHeight, spread, floorY;
        uint32_t visibility;  // a hash of which ropes and handles are there
        bool SameAs(const Inputs& other) const;
    };
    uint32_t VisibilityHash() const;
    bool SignatureChanged();
    void ApplyOpacity();
    void Rebuild();
    float Strength(Vec3 point) const;
    void AddRibbon(std::span<const Vec3> points);
    void AddBlob(Vec3 center);
    void AddVertex(Vec3 place, float alpha, Vec2 uv);

    engine::Ref<RopeWorld> world;
    engine::Ref<engine::MeshRenderer> renderer;
    std::optional<Inputs> built;
    std::vector<Vec3> signature, sampled;
    std::vector<engine::MeshVertex> vertices;
    std::vector<uint16_t> triangles;
};

}  // namespace DadaZARA
