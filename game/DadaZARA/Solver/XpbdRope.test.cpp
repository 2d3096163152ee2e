/*
 * Checks ropes and the code that works on them, with small cases whose results can be worked out
 * by hand. Straight lays out most of the ropes; the tests then call single steps of a substep
 * directly, predicting before they constrain or finish. Those steps write into the rope's own
 * arrays, so the checks read P, V, W and the rest lengths afterwards.
 */
#include "DadaZARA/Solver/XpbdRope.h"

#include <gtest/gtest.h>

#include "DadaZARA/Solver/RopeConstraints.h"
#include "DadaZARA/Solver/RopeGeo.h"
#include "DadaZARA/Solver/RopeResampling.h"
#include "DadaZARA/Solver/RopeSettings.h"
#include "DadaZARA/Solver/RopeTrials.h"

namespace DadaZARA {
namespace {

constexpr float Substep = 1.0f / 240;

// Rest length comes from `segments` and `segLen`, not from `length`, so a test can start stretched
// or slack: Straight(1, 1.1f, 1) is 0.1 too long, Straight(100, 3, 0.0625f) has 6.25 of rope over
// a distance of 3.
XpbdRope Straight(int segments, float length, float segLen = 0.1f) {
    XpbdRope rope(segments, segLen, 0.05f);
    rope.SetStraight({0, 1, 0}, {length, 1, 0});
    return rope;
}

TEST(RopeSettings, ThePublishedRulesIgnoreOnlyAutoRetractAndWhatABoardSupplies) {
    RopeSettings settings;
    bool autoRetractDiffers = false;
    const auto equivalent = [&] {
        return settings.PublishedEquivalentTo(CreateRulesSettings(false), nullptr, autoRetractDiffers);
    };
    settings.MaxDragSpeed = 14.00001f;
    EXPECT_TRUE(equivalent());
    EXPECT_TRUE(autoRetractDiffers);
    settings.MaxDragSpeed = 14.001f;
    EXPECT_FALSE(equivalent());
    // A whole new settings object also resets the drag speed, so that one field differs at a time.
    settings = {.GridHalf = 6};
    EXPECT_FALSE(equivalent());
    settings = {.KeepTaut = false};
    EXPECT_FALSE(equivalent());
}

TEST(XpbdRope, TakesADeploymentWholeOrNotAtAll) {
    XpbdRope rope = Straight(10, 1);
    rope.SetPinnedEnds(true, false);
    XpbdRope::DeploymentSnapshot shape{.Positions = std::vector(5, Vec3(1)), .Rest = {0.1f, 0.1f, 0.3f}};
    // Five points need four rest lengths. With three, the call must throw before it touches the
    // rope.
    EXPECT_THROW(rope.ResetDeployment(shape), std::invalid_argument);
    EXPECT_EQ(rope.Count(), 11);

    shape.Rest.push_back(0.1f);
    rope.ResetDeployment(shape);
    // The pin outlives the reset. Particle 2 lies between segments of 0.1 and 0.3, which average
    // twice SegLen, so its inverse mass is 0.5.
    EXPECT_EQ(rope.W, (std::vector<float>{0, 1, 0.5f, 0.5f, 1}));
    rope.SetResponsiveLength(1.2f, true);
    EXPECT_FLOAT_EQ(rope.SegmentRestLength(2), 0.6f);
    EXPECT_FLOAT_EQ(rope.StartReelPayout, 0.6f);
}

TEST(XpbdRope, FallsFreelyButNeitherAtItsPinNorThroughTheFloor) {
    XpbdRope rope = Straight(2, 0.2f);
    rope.SetPinnedEnds(true, false);
    rope.Predict(Substep, {0, -10, 0});
    EXPECT_EQ(rope.P[0], Vec3(0, 1, 0));
    EXPECT_FLOAT_EQ(rope.V[2].y, -10 * Substep * std::exp(-2 * Substep));

    // The floor at 2 is above the rope at 1: the free end is lifted to 2 plus the radius, the
    // pinned start stays. Rising about 1.05 in 1/240 s would be a speed near 250, hence the cap.
    RopeConstraints::SolveFloor(rope, 2);
    rope.FinishResponsive(Substep, 0, 2);
    EXPECT_EQ(rope.P[0].y, 1);
    EXPECT_EQ(rope.P[2].y, 2.05f);
    EXPECT_FLOAT_EQ(Length(rope.V[2]), rope.MaxSpeed);
}

TEST(XpbdRope, EvenAPinnedParticleComesBackFromNotANumber) {
    XpbdRope rope = Straight(2, 0.2f);
    rope.SetPinnedEnds(true, true);
    rope.Predict(Substep, Vec3(0));
    rope.P[0].x = rope.P[1].y = NAN;
    rope.FinishResponsive(Substep, 8, 0);
    EXPECT_EQ(rope.P, Straight(2, 0.2f).P);
}

TEST(RopeConstraints, ASegmentSharesItsCorrectionByMassAndOnlyPullsInPlay) {
    const struct {
        float length;
        bool pinned, tensionOnly;
        float start, end;
    } cases[] = {{1.1f, false, true, 0.05f, 1.05f},
                 {1.1f, true, true, 0, 1},
                 {0.8f, true, true, 0, 0.8f},
                 {0.8f, true, false, 0, 1}};
    for (const auto& expected : cases) {
        XpbdRope rope = Straight(1, expected.length, 1);
        // Zero compliance lets a single solve correct the whole error. At rest length 1, a free
        // segment of 1.1 moves both ends by 0.05; a pinned start leaves the full 0.1 to the other
        // end.
        rope.StretchCompliance = 0;
        rope.TensionOnly = expected.tensionOnly;
        rope.SetPinnedEnds(expected.pinned, false);
        RopeConstraints::SolveStretch(rope, Substep, false);
        EXPECT_NEAR(rope.P[0].x, expected.start, 1e-6f);
        EXPECT_NEAR(rope.P[1].x, expected.end, 1e-6f);
    }
}

TEST(RopeConstraints, OnlyATouchedRopeIsKeptFromFolding) {
    XpbdRope rope(2, 0.1f, 0.05f);
    const std::vector<Vec3> corner{{0, 0, 0}, {0.1f, 0, 0}, {0.1f, 0, 0.1f}};
    rope.SetShape(corner);
    RopeConstraints::SolveTurnLimit(rope);
    EXPECT_EQ(rope.P, corner);

    rope.PreventContactFold = true;
    RopeConstraints::SolveTurnLimit(rope);
    // The right angle starts with a dot product of 0, so anything above that is a gentler turn.
    EXPECT_GT(Dot(rope.P[1] - rope.P[0], rope.P[2] - rope.P[1]), 0);
    EXPECT_NEAR(Length(rope.P[1] - corner[1]), 0.15f * rope.Radius, 1e-6f);
}

TEST(RopeResampling, MergingAndSplittingKeepShapeLengthAndProtectedParticles) {
    using namespace RopeResampling;
    XpbdRope rope = Straight(40, 5, 0.125f);
    std::vector<uint8_t> kept(41);
    kept[20] = true;
    // Of 41 particles 20 remain. The first three segments keep their 0.125, so P[3] is still at
    // 0.375, and segment 3 joins three old ones.
    EXPECT_EQ(SimplifyStraightSampling(rope, kept, Merge::First), 21);
    EXPECT_EQ(SimplifyStraightSampling(rope, kept, Merge::First), 0);
    EXPECT_EQ(std::ranges::count(rope.P, 2.5f, &Vec3::x), 1);
    EXPECT_EQ(rope.P[3].x, 0.375f);
    EXPECT_EQ(rope.SegmentRestLength(3), 0.375f);

    std::vector<int> pieces;
    for (int edge = 0; edge < rope.SegCount(); ++edge) pieces.push_back(ContactSamplingPieces(rope, edge));
    EXPECT_EQ(RefineContactSampling(rope, pieces), 21);
    for (int i = 0; i < rope.Count(); ++i) EXPECT_NEAR(rope.P[i].x, 0.125f * i, 1e-6f);
    EXPECT_FLOAT_EQ(rope.RestLength, 5);

    XpbdRope fine = Straight(100, 3, 0.0625f);
    CompactResponsiveSampling(fine);
    EXPECT_EQ(fine.SegCount(), 48);
    EXPECT_NEAR(fine.P[24].x, 1.5f, 1e-5f);
    EXPECT_NEAR(fine.RestLength, 6.25f, 1e-5f);
}

TEST(RopeIntersection, RopesCrossWhereverTheirShadowsMeetButAtAnEnd) {
    const std::vector<Vec3> rope{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    const std::pair<std::vector<Vec3>, bool> cases[] = {
        {{{0.5f, 1, -1}, {0.5f, 1, 1}}, true},      // over it
        {{{0, 0, 1}, {1, 0, 0}, {2, 0, 1}}, true},  // touching in the middle of both
        {{{0.5f, 0, 0}, {0.5f, 0, 1}}, false},      // ending on it
        {{{1.5f, 0, 0}, {3, 0, 0}}, true},          // along it
        {{{2, 0, 0}, {3, 0, 0}}, false},            // end to end
        {{{0, 0, 0.001f}, {2, 0, 0.001f}}, false},
    };
    for (const auto& [other, crosses] : cases) {
        EXPECT_EQ(RopeIntersection::IntersectsXZ(rope, other), crosses) << other[0].x << other[0].z;
        EXPECT_EQ(RopeIntersection::IntersectsXZ(other, rope), crosses);
    }
    EXPECT_FALSE(RopeIntersection::IntersectsXZ(rope, rope));
}

TEST(RopeTrials, ReelingAndTryingKeepTheBooks) {
    XpbdRope rope = Straight(4, 0.4f);
    EXPECT_FLOAT_EQ(RopeReelEdge::TransferAtReel(rope, false, 0.1f), 0.1f);
    // The last segment, from 0.3 to 0.4, is halved at 0.35. Merging at the start then leaves a
    // first segment of 0.2 and five particles again.
    EXPECT_TRUE(RopeReelEdge::SplitReelEdge(rope, false));
    EXPECT_FLOAT_EQ(rope.P[4].x, 0.35f);
    RopeReelEdge::MergeReelEdge(rope, true);
    RopeStepTrial trial(rope);
    rope.Predict(Substep, Vec3(0));
    trial.RedistributeMaterial(RopeStepTrial::Toward::ContactArc, 0.15f);
    EXPECT_EQ(rope.Count(), 5);
    EXPECT_FLOAT_EQ(rope.RestLength, 0.5f);
    EXPECT_TRUE(trial.IsTrialLengthAdmissible(0.5f));

    trial.CaptureMotionTrial();
    // The goal is far off, so maxStep decides: the end moves 0.05 and keeps its distance of 0.2
    // from the pivot.
    EXPECT_TRUE(trial.RotateEndSpan({.start = true, .pivot = 1, .goal = {0.2f, 1, 5}, .maxStep = 0.05f}));
    EXPECT_NEAR(Length(rope.P[0] - Vec3(0, 1, 0)), 0.05f, 1e-5f);
    EXPECT_NEAR(Length(rope.P[0] - rope.P[1]), 0.2f, 1e-5f);
    trial.ApplyMotionTrial(0);
    EXPECT_EQ(rope.P, rope.PPrev);
    EXPECT_FLOAT_EQ(rope.SegmentRestLength(0), 0.2f);
}

}  // namespace
}  // namespace DadaZARA
