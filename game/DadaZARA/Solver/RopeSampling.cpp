/*
 * Decides when and where ropes get fewer or more particles, and leaves the change itself to
 * RopeResampling. Once a frame UpdateAdaptiveMerging may flag the particles near contacts and
 * crossings and merge the straight runs between them. Before a substep RefineApproachingSampling
 * plans pieces for long segments, then drops the plan where nothing is within reach. Both lay the
 * particles of all ropes end to end in flat arrays, with firstParticle as the offsets, so
 * NumberParticles must run again after counts have changed. A split requests a later merge, which
 * waits for calm.
 */
#include "DadaZARA/Solver/RopeSampling.h"

#include <algorithm>
#include <utility>

#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

using namespace RopeResampling;

namespace {

constexpr float SelfClearance = 0.015f;  // between the surfaces of two stretches of one rope
// A merge moves a rope a little. If that could bring it within the clearance at which it is split, the two would take
// turns for ever, and each turn wakes the whole board.
constexpr float MergeMargin = 2 * kStrictTolerance;

}  // namespace

void RopeSampling::Reset() {
    mergePending = false;
    quietSeconds = 0;
}

size_t RopeSampling::NumberParticles() {
    firstParticle.clear();
    size_t count = 0;
    // Ropes of 10, 12 and 8 particles start at 0, 10 and 22, and 30 is returned.
    for (const XpbdRope& rope : world.Ropes) firstParticle.push_back(std::exchange(count, count + rope.P.size()));
    return count;
}

bool RopeSampling::WithinSamplingClearance(const SegmentPair& pair, float clearance) const {
    // Either pose is enough: a pair that was close when the substep began counts as close even if
    // it has parted since.
    return Pose::Now(world.Ropes, pair).Distance() <= clearance ||
           Pose::Before(world.Ropes, pair).Distance() <= clearance;
}

// ---- Merging

bool RopeSampling::CanMergeSampling() const {
    return world.Settings().AdaptiveSampling && !world.IsWarming() && !world.gestures.IsPointerDragging() &&
           !world.retraction.IsRetractionAnimating() && !world.StressTest &&
           std::ranges::none_of(world.Handles, [](const RopeHandle& handle) {
               return !handle.Hidden && (handle.MoveActive || handle.PendingMove);
           });
}

void RopeSampling::UpdateAdaptiveMerging(float dt) {
    if (!world.Settings().AdaptiveSampling || world.IsWarming()) return;
    if (!CanMergeSampling()) {
        // Any disturbance asks for a merge afterwards and starts the wait anew.
        mergePending = true;
        quietSeconds = 0;
        return;
    }
    const auto isFresh = [](const XpbdRope& rope) { return !rope.Retracted && NeedsInitialSamplingMerge(rope); };
    // A first merge does not wait for the delay, but it too needs CanMergeSampling.
    if (std::ranges::any_of(world.Ropes, isFresh)) MergeAdaptiveSampling(Merge::First);
    // Time counts only while a merge is pending. With frames of 0.04 s the merge comes in the
    // fourth calm one, at 0.16 s.
    if (!mergePending || (quietSeconds += dt) < SamplingMergeDelay) return;
    Reset();
    MergeAdaptiveSampling(Merge::Repeat);
}

void RopeSampling::MergeAdaptiveSampling(Merge merge) {
    // NumberParticles also fills firstParticle, on which the flags below depend.
    protectedPoints.assign(NumberParticles(), false);
    float thickest = 0, tolerance = 0;
    for (const XpbdRope& rope : world.Ropes) {
        if (rope.Retracted) continue;
        thickest = Max(thickest, rope.Radius);
        tolerance = Max(tolerance, SamplingMergeTolerance(rope));
    }

    // Between two of the thickest ropes, of radius t, the clearance below leaves 1.1 t + 0.06 from
    // surface to surface. The envelope is half of that.
    contacts.Build(world.Ropes, {.swept = true, .envelope = 0.55f * thickest + 0.03f});
    for (const SegmentPair& pair : contacts.Pairs()) {
        const float radius = world.Ropes[pair.RopeA].Radius + world.Ropes[pair.RopeB].Radius;
        // With radii of 0.1, two stretches of one rope are protected within 0.2155 and two ropes
        // within 0.37.
        const float clearance =
            pair.RopeA == pair.RopeB ? radius + SelfClearance + MergeMargin : 1.55f * radius + 0.06f;
        if (WithinSamplingClearance(pair, clearance)) ProtectSamplingEdges(pair);
    }
    // Where ropes cross as seen from above, a merge must not change what the judge sees.
    contacts.BuildProjectedPairs(world.Ropes, tolerance + 2e-5f);
    for (const SegmentPair& pair : contacts.Pairs())
        if (pair.RopeA != pair.RopeB) ProtectSamplingEdges(pair);

    // Merging one rope leaves the flags alone, so the offsets taken before the first merge hold
    // for all of them.
    for (size_t i = 0; i < world.Ropes.size(); ++i)
        if (XpbdRope& rope = world.Ropes[i]; !rope.Retracted)
            RemovedStraightParticles +=
                SimplifyStraightSampling(rope, std::span(protectedPoints).subspan(firstParticle[i]), merge);
}

// Both segments' particles, and one more on each side.
void RopeSampling::ProtectSamplingEdges(const SegmentPair& pair) {
    // Edge 5 flags particles 4 to 7. Without the limits an edge near an end would flag particles
    // of the neighbouring rope in the flat array.
    for (const auto [rope, edge] : {RopeContacts::Segment{pair.RopeA, pair.I}, {pair.RopeB, pair.J}})
        for (int i = std::max(0, edge - 1); i <= std::min(world.Ropes[rope].SegCount(), edge + 2); ++i)
            protectedPoints[firstParticle[rope] + i] = true;
}

// ---- Splitting

void RopeSampling::RefineApproachingSampling(float h) {
    // In a sleeping world nothing approaches anything.
    if (!world.Settings().AdaptiveSampling || world.IsWarming() || world.Sleeping || !CountPieces()) return;
    // Pairs are prepared for the largest motion of any rope, since the query for one rope adds
    // only that rope's own.
    contacts.Prepare(world.Ropes, {.swept = true, .envelope = MeasureMotion(h)});
    for (int rope = 0; rope < std::ssize(world.Ropes); ++rope)
        for (int edge = 0; edge < world.Ropes[rope].SegCount(); ++edge)
            if (int& count = pieces[firstParticle[rope] + edge]; count > 1 && !ApproachesSamplingContact(rope, edge))
                count = 1;

    KeepWithinMost();
    for (size_t i = 0; i < world.Ropes.size(); ++i) {
        const int added = RefineContactSampling(world.Ropes[i], std::span(pieces).subspan(firstParticle[i]));
        if (added == 0) continue;
        SplitContactParticles += added;
        mergePending = true;
        quietSeconds = 0;
    }
}

void RopeSampling::KeepWithinMost() {
    // Earlier segments are served first. With room for 3 more particles, counts of 1, 3 and 4
    // become 1, 3 and 2. Without room all become 1 and nothing is split.
    int room = std::max(MostParticles - static_cast<int>(pieces.size()), 0);
    for (int& count : pieces) {
        count = std::min(count, room + 1);
        room -= std::max(count - 1, 0);
    }
}

// False when no segment is long enough to be split.
bool RopeSampling::CountPieces() {
    // One entry for each particle, so the last of each rope belongs to no segment and stays 1.
    pieces.assign(NumberParticles(), 1);
    bool any = false;
    for (size_t i = 0; i < world.Ropes.size(); ++i) {
        const XpbdRope& rope = world.Ropes[i];
        // Written without a short cut, because each segment needs its count even after a long one
        // was found.
        for (int edge = 0; edge < rope.SegCount(); ++edge)
            any |= (pieces[firstParticle[i] + edge] = rope.Retracted ? 1 : ContactSamplingPieces(rope, edge)) > 1;
    }
    return any;
}

// Returns the largest.
float RopeSampling::MeasureMotion(float h) {
    const RopeSettings& settings = world.Settings();
    motion.assign(world.Ropes.size(), 0);
    for (size_t index = 0; index < motion.size(); ++index) {
        const XpbdRope& rope = world.Ropes[index];
        if (rope.Retracted) continue;
        float fastest = 0;
        for (size_t i = 0; i < rope.P.size(); ++i)
            fastest = Max(Max(Squared(rope.V[i] * h), Squared(rope.P[i] - rope.PPrev[i])), fastest);
        // An estimate on the large side: what gravity adds in one step (0.00017 at 9.81 and 1/240
        // s), the fastest particle by its velocity or its last way, and a margin. The maximum is
        // kept squared, so one root is enough.
        float& way = motion[index] = Length(settings.Gravity) * h * h + Sqrt(fastest) + 0.35f * rope.Radius + 0.01f;
        if (rope.PinStart) way = Max(Length(rope.PinStartPos - rope.P.front()), way);
        if (rope.PinEnd) way = Max(Length(rope.PinEndPos - rope.P.back()), way);
    }
    // A handle may set off faster than the particles of its rope move yet, so its highest speed is
    // added.
    for (const RopeHandle& handle : world.Handles)
        if (!handle.Hidden && (world.gestures.IsDragging(handle) || handle.MoveActive || handle.PendingMove))
            motion[handle.RopeIndex] +=
                std::max({world.Handles.MaxSpeedFor(handle), settings.MaxLiftSpeed, settings.MaxDropSpeed}) * h;
    // There is at least one rope here, since CountPieces found a long segment; an empty range
    // would have no maximum.
    return std::ranges::max(motion);
}

bool RopeSampling::ApproachesSamplingContact(int index, int edge) {
    const XpbdRope& rope = world.Ropes[index];
    const Bounds3 box =
        Bounds3::Of(rope.P[edge], rope.P[edge + 1]).With(Bounds3::Of(rope.PPrev[edge], rope.PPrev[edge + 1]));
    contacts.Query(box.Grown(rope.Radius + motion[index]), neighbors);
    return std::ranges::any_of(neighbors, [&](RopeContacts::Segment other) {
        const SegmentPair pair{index, edge, other.RopeOrder, other.Index};
        // Within one rope no motion is added. This clearance is smaller than the one for merging
        // by MergeMargin, which keeps the two from alternating.
        if (other.RopeOrder == index)
            return !rope.NearbySegments(edge, other.Index) &&
                   WithinSamplingClearance(pair, 2 * rope.Radius + SelfClearance);
        return WithinSamplingClearance(
            pair, rope.Radius + world.Ropes[other.RopeOrder].Radius + motion[index] + motion[other.RopeOrder]);
    });
}

}  // namespace DadaZARA
