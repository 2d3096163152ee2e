/*
 * Keeps a copy of the last measured pose of the ropes and works out how far each particle may be
 * moved when the tubes are rounded. EnsureRenderSmoothing returns early while the ropes equal that
 * copy. Otherwise it finds neighbouring segment pairs, measures them and lowers the budgets, in
 * that order, because each step reads the result of the one before. Budgets are written into the
 * ropes themselves, while distances stay here, index for index with the pairs.
 */
#include "DadaZARA/World/RopeRenderPoses.h"

#include "DadaZARA/Contacts/PoseLanes.h"
#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

RopeRenderPoses::Traits RopeRenderPoses::TraitsOf(const XpbdRope& rope) {
    return {rope.TopologyVersion, rope.RestVersion, rope.SelfCollisionSkip(),
            rope.Radius,          rope.Retracted,   rope.AdaptiveRestDistribution};
}

float RopeRenderPoses::JudgePadding() const {
    float padding = 0;
    for (const XpbdRope& rope : world.Ropes)
        if (!rope.Retracted) padding = Max(Max(world.Settings().FreeEnterScale, 1) * rope.Radius, padding);
    return padding;
}

bool RopeRenderPoses::IsCurrent() const {
    // The size test comes first, as the loop indexes both lists. The padding can change with the
    // settings while no particle moves.
    if (poses.size() != world.Ropes.size() || JudgePadding() != preparedJudgePadding) return false;
    for (size_t i = 0; i < poses.size(); ++i)
        if (poses[i].traits != TraitsOf(world.Ropes[i]) || poses[i].points != world.Ropes[i].P) return false;
    return true;
}

void RopeRenderPoses::EnsureRenderSmoothing() {
    if (IsCurrent()) return;
    ++revision;
    float padding = 0;
    for (const XpbdRope& rope : world.Ropes) padding = Max(2.5f * rope.Radius, padding);
    preparedJudgePadding = JudgePadding();
    // With equal radii r, a FreeEnterScale of 2 needs 2r of the 2.5r searched and is covered; 3 is
    // not.
    coversJudge = preparedJudgePadding <= padding;

    neighbors.Build(world.Ropes, {.minimumPadding = padding});
    MeasureRenderDistances();
    LimitVisualBudgets();

    poses.resize(world.Ropes.size());
    for (size_t i = 0; i < poses.size(); ++i) {
        XpbdRope& rope = world.Ropes[i];
        RenderPose& pose = poses[i];
        // Must run before the copy below overwrites the old budgets. A move that leaves them equal
        // doesn't raise this revision.
        if (pose.budgets != rope.VisualSmoothingBudget) ++rope.VisualSmoothingRevision;
        pose.points.reserve(rope.P.capacity());
        pose.budgets.reserve(rope.P.capacity());
        pose.traits = TraitsOf(rope);
        pose.points = rope.P;
        pose.budgets = rope.VisualSmoothingBudget;
    }
}

void RopeRenderPoses::MeasureRenderDistances() {
    const int count = static_cast<int>(Pairs().size());
    distances.resize(Pairs().size());
    const auto measure = [this](int begin, int end) {
        const std::span<const XpbdRope> ropes = world.Ropes;
        const auto padding = [&](int rope) { return Max(preparedJudgePadding, 1.15f * ropes[rope].Radius); };
        for (int first = begin; first < end; first += LaneCount) {
            const auto pairs = FourPairs(Pairs(), first, std::identity());
            const auto reach = [&](int lane) { return padding(pairs[lane]->RopeA) + padding(pairs[lane]->RopeB); };
            const PoseLanes pose(ropes, pairs);
            const auto [s, t, distance, gap] = pose.Closest();
            const Mask inRange = pose.BoxGap() <= Lanes{reach(0), reach(1), reach(2), reach(3)};
            // The last group may be partly filled: with end at 10, the group from 8 stores two
            // lanes.
            for (int lane = 0; lane < LaneCount && first + lane < end; ++lane)
                distances[first + lane] = {s[lane], t[lane], distance[lane], inRange[lane] != 0};
        }
    };
    if (world.jobs.UseContactJobs && count >= world.jobs.renderPairs)
        world.jobs.Share(count, 96, measure);
    else
        measure(0, count);
}

// Each of two segments may use a little less than half of the room between them.
void RopeRenderPoses::LimitVisualBudgets() {
    // Limits below can only lower a budget, so without this reset it would stay small after the
    // ropes part.
    for (XpbdRope& rope : world.Ropes)
        rope.VisualSmoothingBudget.assign(rope.P.size(), MaxCurveOffsetRadii * rope.Radius);
    const auto limit = [](XpbdRope& rope, int edge, float room) {
        // With both radii 0.1 and a distance of 0.3, room is 0.1 and the allowance 0.005 + 0.045 =
        // 0.05. Overlapping tubes make room negative, and the result stops at 0.
        const float allowance = Max(ContactCurveOffsetRadii * rope.Radius + 0.45f * room, 0);
        for (float& budget : std::span(&rope.VisualSmoothingBudget[edge], 2)) budget = Min(allowance, budget);
    };
    for (size_t i = 0; i < distances.size(); ++i) {
        const SegmentPair& pair = Pairs()[i];
        XpbdRope &a = world.Ropes[pair.RopeA], &b = world.Ropes[pair.RopeB];
        const float room = distances[i].Distance - a.Radius - b.Radius;
        limit(a, pair.I, room);
        limit(b, pair.J, room);
    }
}

}  // namespace DadaZARA
