/*
 * Turns a smoothed path into the vertices and triangles of a round tube. The constructor settles
 * the sides, their unit circle and the bounds; each Build then makes sure of room, computes a ring
 * for every path point and a collapsed one for each cap, and uploads them. The indices depend on
 * the capacity alone, so a shorter path merely narrows the drawn range.
 */
#include "DadaZARA.View/Tubes/TubeGeometry.h"

#include <algorithm>
#include <bit>
#include <numbers>
#include <utility>

#include "DadaZARA.View/Tubes/RopePathSmoother.h"
#include "graphics/scenery/Mesh.h"

// Each ring takes its bearings from the one before, turned no more than the path turns (parallel transport). Bearings
// from a fixed "up" would flip wherever a rope stands upright, and wring the tube there.
namespace DadaZARA {
namespace {

using engine::VertexValue;

// The two extra rings are the caps: 4098 rings of 12 sides make 49176 vertices.
constexpr int UsualRings = 256, MostRings = RopePathSmoother::MostSamples + 2;
static_assert(MostRings * TubeGeometry::MostSides <= 65536, "indices have 16 bits");

// A vector too short to have a direction gives zero instead of a division by almost nothing.
Vec3 Unit(Vec3 value) {
    const float length = Length(value);
    return length > 1e-5f ? value * (1 / length) : Vec3(0);
}

// Near the upright a cross product with Up would vanish, so the x axis takes over: the tangent (0,
// 1, 0) gives (0, 0, -1).
Vec3 Perpendicular(Vec3 tangent) {
    return Unit(glm::cross(tangent, std::abs(tangent.y) < 0.9f ? Up : Vec3(1, 0, 0)));
}

std::vector<VertexValue> VertexLayout() {
    using enum VertexValue::Kind;
    using enum VertexValue::Form;
    // Must match the order and sizes of the fields in Vertex, which is uploaded as it is.
    return {{Position, Float3}, {Normal, Float3}, {Tangent, Float4}, {Uv, Float2}};
}

}  // namespace

TubeGeometry::TubeGeometry(std::string name, int sides)
    : mesh(std::make_shared<engine::Mesh>(std::move(name), VertexLayout())),
      radial(std::clamp(sides, FewestSides, MostSides)) {
    for (int side = 0; side < radial; ++side) {
        const double angle = 2 * std::numbers::pi * side / radial;
        circle[side] = {std::cos(angle), std::sin(angle)};
    }
    mesh->SetBounds({Vec3(-20), Vec3(20)});
    EnsureBuffers(UsualRings);
    // Room is there from the start, but nothing is drawn before the first Build.
    mesh->SetRange(0, 0);
}

void TubeGeometry::EnsureBuffers(int rings) {
    if (rings <= capacityRings) return;
    // Powers of two make growth rare: 300 rings get room for 512. For 4098 that would be 8192, so
    // the limit cuts it.
    capacityRings = std::min(static_cast<int>(std::bit_ceil(static_cast<unsigned>(rings))), MostRings);
    std::vector<uint16_t> indices;
    indices.reserve(6 * capacityRings * radial);
    for (int ring = 0; ring + 1 < capacityRings; ++ring)
        for (int side = 0; side < radial; ++side) {
            // The remainder joins the last side to the first. With 4 sides, side 3 of ring 0 gives
            // 3, 0, 7 and 0, 4, 7.
            const int one = ring * radial + side, next = ring * radial + (side + 1) % radial;
            for (const int corner : {one, next, one + radial, next, next + radial, one + radial})
                indices.push_back(static_cast<uint16_t>(corner));
        }
    mesh->Resize(capacityRings * radial, static_cast<uint32_t>(indices.size()));
    mesh->WriteIndices(0, indices);
    vertices.reserve(capacityRings * radial);
}

void TubeGeometry::Build(const RopePathSmoother& path, const Form& form) {
    const int rings = path.Count() + form.StartCap + form.EndCap;
    EnsureBuffers(rings);
    vertices.resize(rings * radial);

    const glm::mat3 axes(form.ToLocal);
    Vec3 normal(0), last = path.Points[0];
    float length = 0;
    for (int ring = 0; ring < rings; ++ring) {
        // With both caps and 5 points, ring 0 wants point -1 and ring 6 point 5. Clamping gives
        // them the end points, and the difference marks them as caps.
        const int wanted = ring - form.StartCap, point = std::clamp(wanted, 0, path.Count() - 1);
        const Vec3 center = path.Points[point];
        length += Length(center - std::exchange(last, center));
        const Vec3 tangent = Squared(path.Tangents[point]) < 1e-12f ? Up : Unit(path.Tangents[point]);
        // Taking away the part along the new tangent carries the bearing over. It is zero at the
        // first ring, which therefore picks a fresh perpendicular.
        normal -= tangent * Dot(normal, tangent);
        normal = Squared(normal) < 1e-8f ? Perpendicular(tangent) : Unit(normal);

        // Positions keep the scale of ToLocal, while normals are brought back to length 1.
        const Vec3 middle(form.ToLocal * glm::vec4(center, 1));
        const Vec3 across = axes * normal, over = axes * glm::cross(tangent, normal);
        const Vec3 unitAcross = Unit(across), unitOver = Unit(over);
        const bool isCap = wanted != point;
        const float radius = isCap ? 0 : form.Radius;
        const Vec3 capNormal = isCap ? Unit(axes * (ring == 0 ? -tangent : tangent)) : Vec3(0);
        // A cap's vertices all lie at its centre, so the band to the neighbouring ring, which has
        // the same centre, becomes a flat disc.
        for (int side = 0; side < radial; ++side) {
            const float cosine = circle[side].x, sine = circle[side].y;
            vertices[ring * radial + side] = {middle + (across * cosine + over * sine) * radius,
                                              isCap ? capNormal : unitAcross * cosine + unitOver * sine,
                                              {unitOver * cosine - unitAcross * sine, 1},
                                              {float(side) / float(radial), length}};
        }
    }
    mesh->WriteVertices<Vertex>(0, vertices);
    mesh->SetRange(0, 6 * (rings - 1) * radial);
}

}  // namespace DadaZARA
