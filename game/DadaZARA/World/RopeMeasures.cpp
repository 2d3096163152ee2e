/*
 * Gathers the worst figures of one pose by raising maxima as segments, pairs and floor contacts
 * are fed in. Begin clears everything and measures stretch along each rope, AddPair takes in the
 * distance between two segments, and AddFloor compares particles with the floor. All of them raise
 * the same metrics, and FramePenetration is shared by pairs and floor, so its place belongs to
 * whichever was deepest.
 */
#include "DadaZARA/World/RopeMeasures.h"

namespace DadaZARA {
namespace {

// True when that changed it.
bool Raise(float& most, float value) {
    // Written as a negated comparison so that a NaN is turned away and cannot become the maximum.
    if (!(value > most)) return false;
    most = value;
    return true;
}

}  // namespace

void RopeMeasures::Begin(std::span<const XpbdRope> ropes) {
    metrics = {};
    pairCount = 0;
    // One entry for each rope, which AddPair then indexes without a check.
    nearest.assign(ropes.size(), {});
    deepest = closest = {};
    closestDistance = LargestFloat;

    for (const XpbdRope& rope : ropes) {
        if (rope.Retracted) continue;
        float path = 0;
        for (int i = 0; i < rope.SegCount(); ++i) {
            const float length = Length(rope.P[i + 1] - rope.P[i]), rest = rope.SegmentRestLength(i);
            // The lower bound keeps a segment of rest length 0 from dividing by zero.
            Raise(metrics.FrameMaxSegmentStretch, length / Max(rest, 1e-6f));
            // A segment may exceed its allowed stretch by 0.001 before it counts. The whole path
            // is held against its own limit below, and the larger excess stays.
            Raise(metrics.FrameLengthViolation, length - XpbdRope::MaxSegmentStretch * rest - 0.001f);
            path += length;
        }
        Raise(metrics.FramePathExcess, path - rope.RestLength);
        Raise(metrics.FrameLengthViolation, path - rope.MaterialPathLimit());
    }
}

void RopeMeasures::AddPair(std::span<const XpbdRope> ropes, const SegmentPair& pair, SegmentPlaces places,
                           float distance) {
    ++pairCount;
    const bool self = pair.RopeA == pair.RopeB;
    // Interpolates the two nearest points along their segments. It is called only when a record
    // falls, so ordinary pairs do not pay for it.
    const auto place = [&] {
        const Pose pose = Pose::Now(ropes, pair);
        return Place{self ? "self" : "inter", pair, Lerp(pose.A0, pose.A1, places.S), Lerp(pose.B0, pose.B1, places.T)};
    };
    // A rope is not its own neighbour; self pairs count only towards penetration and overlap.
    if (!self) {
        if (distance < nearest[pair.RopeA].JudgeMin) nearest[pair.RopeA] = {distance, pair.RopeB};
        if (distance < nearest[pair.RopeB].JudgeMin) nearest[pair.RopeB] = {distance, pair.RopeA};
        if (distance < closestDistance) {
            closestDistance = distance;
            closest = place();
        }
    }
    // Distances run between centre lines. With two radii of 0.1 and a distance of 0.15 the
    // penetration is 0.05, and the visual overlap 0.196 - 0.15 = 0.046.
    const float radius = ropes[pair.RopeA].Radius + ropes[pair.RopeB].Radius;
    Raise(self ? metrics.FrameSelfPenetration : metrics.FrameInterPenetration, radius - distance);
    if (Raise(metrics.FramePenetration, radius - distance)) deepest = place();
    Raise(metrics.FrameVisualOverlap, 0.98f * radius - distance);
}

void RopeMeasures::AddFloor(std::span<const XpbdRope> ropes, float floorY) {
    for (int index = 0; index < std::ssize(ropes); ++index) {
        const XpbdRope& rope = ropes[index];
        for (int i = 0; i < rope.Count() && !rope.Retracted; ++i) {
            const Vec3 point = rope.P[i];
            // With the floor at 0 and radius 0.1, a particle at height 0.07 is 0.03 too deep.
            const float depth = floorY + rope.Radius - point.y;
            Raise(metrics.FrameFloorPenetration, depth);
            // Pairs have already raised this figure, so the floor becomes the deepest place only
            // if it is worse. The -1 entries stand for the absent second segment.
            if (Raise(metrics.FramePenetration, depth))
                deepest = {"floor", {index, i, -1, -1}, point, {point.x, floorY, point.z}};
        }
    }
}

}  // namespace DadaZARA
