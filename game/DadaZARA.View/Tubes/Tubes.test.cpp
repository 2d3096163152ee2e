/*
 * Checks the smoothed path and the tube around it on chains of particles made by hand. The
 * smoother is judged by how far it strays and how many points it keeps, the tube by reading its
 * vertices back after a Build. Expected values follow from the shapes, such as a right angle, a
 * coil and a straight bar.
 */
#include <gtest/gtest.h>

#include "DadaZARA.View/Tubes/RopePathSmoother.h"
#include "DadaZARA.View/Tubes/TubeGeometry.h"
#include "DadaZARA/Solver/XpbdRope.h"
#include "graphics/scenery/Mesh.h"

namespace DadaZARA {
namespace {

constexpr float Radius = 0.05f;

// The particles are put in directly, with no solver step, so the chain is exactly these points.
XpbdRope Through(std::vector<Vec3> points) {
    XpbdRope rope(1, 1, Radius);
    rope.P = std::move(points);
    return rope;
}

// A coil that stands on its edge, so that the path is upright twice in each turn.
XpbdRope Coil(int turns, float size) {
    std::vector<Vec3> points;
    for (int at = 0; at <= 24 * turns; ++at) {
        // 0.2618 is 15 degrees, so 24 steps make a turn. Each turn moves on by about 0.19 in z,
        // more than the tube's width of 0.1, which keeps the loops apart.
        const float angle = 0.2618f * static_cast<float>(at);
        points.emplace_back(size * std::cos(angle), size * std::sin(angle), 0.03f * angle);
    }
    return Through(points);
}

TEST(RopePathSmoother, RoundsACornerAsFarAsItsBudgetAllowsAndLeavesTheEnds) {
    RopePathSmoother path;
    XpbdRope rope = Through({{-2, 0, 0}, {0, 0, 0}, {0, 0, 2}});
    // At a right angle a window that reaches w to both sides moves the corner by w / √8.
    const float freeReach = 3 * Radius * 4 / (2.15f * 2.15f);
    // Without budgets the reach is about 0.13. A budget of 0.02 allows twice that, 0.04, and zero
    // allows none. A list whose size differs from the particles' is ignored.
    for (const auto& [budgets, reach] : {std::pair{std::vector<float>{}, freeReach},
                                         {{0.02f, 0.02f, 0.02f}, 0.04f},
                                         {{0, 0, 0}, 0},
                                         {{0, 0}, freeReach}}) {
        rope.VisualSmoothingBudget = budgets;
        path.Build(rope, 0, 0);
        EXPECT_NEAR(path.MaxOffset, reach / std::sqrt(8.0f), 1e-4f);
        EXPECT_EQ(path.Points.front(), rope.P.front());
        EXPECT_EQ(path.Points.back(), rope.P.back());
        // The corner is at the origin, so a point's length is its distance from the bend. Samples
        // lie about 0.01 apart, and 0.02 leaves room for two.
        for (int at = 1; at + 1 < path.Count(); ++at)
            EXPECT_LT(Length(path.Points[at]), reach + 0.02f) << "points are spent on the bend alone";
    }
}

TEST(RopePathSmoother, CopesWithRopesThatAreHardlyAny) {
    RopePathSmoother path;
    // A straight chain loses its middle. Chains of no length or of NaN fall back to a single step,
    // hence two points, and a lone particle gives none.
    for (const auto& [points, count] : {std::pair{std::vector<Vec3>{{0, 0, 0}, {0.4f, 0, 0}, {1, 0, 0}}, 2},
                                        {{Vec3(1), Vec3(1), Vec3(1)}, 2},
                                        {{Vec3(0), Vec3(NAN)}, 2},
                                        {{Vec3(1)}, 0}}) {
        path.Build(Through(points), 0, 0);
        EXPECT_EQ(path.Count(), count);
    }
}

TEST(TubeGeometry, NeitherTwistsNorTurnsInsideOutWhereTheRopeStandsUpright) {
    RopePathSmoother path;
    path.Build(Coil(3, 0.3f), 0, 0);
    // The 16 sides are clamped to 12, which is the stride between rings below.
    TubeGeometry tube("tube", 16);
    tube.Build(path, {.Radius = Radius});
    ASSERT_EQ(tube.Radial(), 12);
    ASSERT_EQ(tube.Rings(), path.Count());
    const auto vertices = tube.Vertices();
    for (size_t at = 0; at + 13 < vertices.size(); at += 12) {
        const auto &one = vertices[at], &beside = vertices[at + 1], &ahead = vertices[at + 12];
        EXPECT_NEAR(Length(one.Position - path.Points[at / 12]), Radius, 1e-5f);
        // Without twist, the next ring's normal has next to no part along this ring's tangent. The
        // cross product below then shows that the triangles face outwards.
        EXPECT_LT(std::abs(Dot(ahead.Normal, Vec3(one.Tangent))), 0.01f) << "ring " << at / 12;
        EXPECT_GT(Dot(glm::cross(beside.Position - one.Position, ahead.Position - one.Position), one.Normal), 0);
    }
    // Three turns of radius 0.3 are about 5.65 long; the slack covers the rise of the coil and the
    // rounding.
    EXPECT_NEAR(vertices.back().UV.y, 3 * 6.283f * 0.3f, 0.25f);
}

TEST(TubeGeometry, EndsThatSinkIntoHandlesAreClosedFromBelow) {
    RopePathSmoother path;
    path.Build(Through({{0, 1, 0}, {1, 1, 0}}), 0.1f, 0.2f);
    TubeGeometry tube("tube", 2);
    tube.Build(path, {.Radius = Radius, .StartCap = true, .EndCap = true});
    EXPECT_EQ(tube.Vertices().size(), 4u * (path.Count() + 2));
    EXPECT_EQ(tube.Vertices().front().Position, Vec3(0, 0.9f, 0));
    EXPECT_EQ(tube.Vertices().back().Position, Vec3(1, 0.8f, 0));
    // The path leaves the start upwards and enters the other end downwards, so both caps face
    // down.
    EXPECT_EQ(tube.Vertices().front().Normal, -Up);
    EXPECT_EQ(tube.Vertices().back().Normal, -Up);
}

TEST(TubeGeometry, TheLongestRopeFitsItsIndices) {
    RopePathSmoother path;
    // At the usual spacing this coil would need over 37000 samples. It is cut to 4096, and the
    // bends are then too coarse for any to be dropped.
    path.Build(Coil(200, 0.3f), 0.1f, 0.1f);
    ASSERT_EQ(path.Count(), RopePathSmoother::MostSamples);
    TubeGeometry tube("tube", 12);
    tube.Build(path, {.Radius = Radius, .StartCap = true, .EndCap = true});
    EXPECT_EQ(tube.Mesh()->VertexCount(), 4098u * 12);
}

}  // namespace
}  // namespace DadaZARA
