/*
 * Grows, splits and merges the segment at a reel, and judges, undoes or partly repeats one rope's
 * step. The reel functions edit the parallel arrays together and leave sizes and sums to one
 * helper. A trial compares the snapshot made before prediction, PPrev and prediction as Predict
 * left them, and the shape captured later. Its snapshots match the rope index by index, so no
 * particle may come or go while a trial is in use.
 */
#include "DadaZARA/Solver/RopeTrials.h"

#include <algorithm>
#include <numeric>

#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA {
namespace {

int EndEdge(const XpbdRope& rope, bool start) {
    return start ? 0 : rope.SegCount() - 1;
}

// After one particle and one rest length were inserted or erased.
void ChangeTopology(XpbdRope& rope) {
    // Resize sets every weight to 1, so these are put back after it. It fits prediction without
    // moving its values: split or merge before Predict, not between it and the finish.
    const std::vector<float> weights = rope.W;
    rope.Resize(rope.SegCount());
    rope.W = weights;
    rope.SetPinnedEnds(rope.PinStart, rope.PinEnd);
    rope.RebuildRestLengths();
    ++rope.TopologyVersion;
}

float TurnCosine(const std::vector<Vec3>& points, int at) {
    const Vec3 in = points[at] - points[at - 1], out = points[at + 1] - points[at];
    // A segment without length has no direction and counts as straight on.
    const float lengths = Length(in) * Length(out);
    return lengths > 1e-12f ? Dot(in, out) / lengths : 1;
}

float Sum(const std::vector<float>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0f);
}

void PinWhereItLies(XpbdRope& rope) {
    rope.PinStartPos = rope.P.front();
    rope.PinEndPos = rope.P.back();
}

}  // namespace

// ---- The reel's edge

float RopeReelEdge::TransferAtReel(XpbdRope& rope, bool start, float delta) {
    float& rest = rope.rest[EndEdge(rope, start)];
    // Reeling in stops at 0.12 of SegLen, or at once if the segment is already shorter. With
    // SegLen 0.1, rest 0.05 and delta -0.045, next is 0.012 and paid -0.038.
    const float next = Max(Min(rest, 0.12f * rope.SegLen), rest + delta), paid = next - rest;
    rest = next;
    (start ? rope.StartReelPayout : rope.EndReelPayout) += paid;
    rope.RebuildRestLengths();
    return paid;
}

bool RopeReelEdge::SplitReelEdge(XpbdRope& rope, bool start) {
    const int edge = EndEdge(rope, start), added = edge + 1;
    // Each half stays above 0.75 of SegLen, clear of the 0.65 that asks for a merge, so a split is
    // not undone at once.
    if (rope.rest[edge] <= 1.5f * rope.SegLen) return false;
    const Vec3 middle = Lerp(rope.P[edge], rope.P[added], 0.5f);
    rope.P.insert(rope.P.begin() + added, middle);
    rope.PPrev.insert(rope.PPrev.begin() + added, middle);
    rope.V.insert(rope.V.begin() + added, Lerp(rope.V[edge], rope.V[added], 0.5f));
    rope.W.insert(rope.W.begin() + added, 1);
    const float half = rope.rest[edge] /= 2;
    rope.rest.insert(rope.rest.begin() + added, half);
    ChangeTopology(rope);
    return true;
}

bool RopeReelEdge::WantsMergeReelEdge(const XpbdRope& rope, bool start) {
    return rope.SegCount() >= 3 && rope.rest[EndEdge(rope, start)] < 0.65f * rope.SegLen;
}

void RopeReelEdge::MergeReelEdge(XpbdRope& rope, bool start) {
    if (rope.SegCount() < 2) return;
    // The inner particle goes, never the end itself, which may be pinned. Its two segments become
    // one, and the sum stays.
    const int removed = start ? 1 : rope.SegCount() - 1;
    rope.rest[removed - 1] += rope.rest[removed];
    for (auto* points : {&rope.P, &rope.PPrev, &rope.V}) points->erase(points->begin() + removed);
    for (auto* values : {&rope.W, &rope.rest}) values->erase(values->begin() + removed);
    ChangeTopology(rope);
}

// ---- Going back on a step

void RopeStepTrial::RestoreReelStep() {
    rope.rest = before.Rest;
    rope.StartReelPayout = before.StartPayout;
    rope.EndReelPayout = before.EndPayout;
    rope.RebuildRestLengths();
}

void RopeStepTrial::RestorePrediction() {
    rope.P = rope.prediction;
    rope.PinStartPos = before.PinStartPos;
    rope.PinEndPos = before.PinEndPos;
    RestoreReelStep();
    // The multipliers belong to the corrections just thrown away; the next pass must start from
    // zero.
    rope.ResetMultipliers();
}

bool RopeStepTrial::WereNearbySegments(int a, int b) const {
    // Segments of mixed length make an index distance say little, so the material between the two
    // counts as well. With radius 0.05 the limit is 0.11: three segments of 0.03 between them
    // still make them neighbours.
    const auto [first, last] = std::minmax(a, b);
    return last - first <= (rope.AdaptiveRestDistribution ? 1 : rope.SelfCollisionSkip()) ||
           std::accumulate(&before.Rest[first + 1], &before.Rest[last], 0.0f) < 2.2f * rope.Radius;
}

void RopeStepTrial::UpdateVelocity(float h) {
    for (int i = 0; i < rope.Count(); ++i) rope.V[i] = rope.W[i] > 0 ? (rope.P[i] - rope.PPrev[i]) / h : Vec3(0);
}

void RopeStepTrial::ApplyFloorFriction(float h, float floorY, float gravity, float friction) {
    for (int i = 0; i < rope.Count(); ++i) {
        if (rope.W[i] <= 0 || rope.P[i].y > floorY + rope.Radius + 0.0002f) continue;
        const Vec3 sliding = Horizontal(rope.V[i]);
        // Friction takes at most this much speed and so cannot reverse the sliding. With gravity
        // 10, friction 0.5 and h 0.01 that is 0.05: 0.2 becomes 0.15, and 0.03 stops. Needs the
        // velocities of UpdateVelocity.
        rope.V[i] = sliding - Shortened(sliding, gravity * friction * h) + Up * Max(rope.V[i].y, 0);
    }
}

bool RopeStepTrial::IsTrialLengthAdmissible(float materialLimit) const {
    constexpr float Cosine80 = 0.173648f;
    if (rope.RestLength > materialLimit + 0.0001f) return false;
    // Turns up to 80 degrees pass; a sharper one passes only if it was as sharp before. From 100
    // to 95 degrees is allowed, from 30 to 85 is not.
    for (int i = 1; i < rope.SegCount() && rope.PreventContactFold; ++i)
        if (TurnCosine(rope.P, i) < Min(Cosine80, TurnCosine(rope.PPrev, i) - 1e-6f)) return false;
    for (int i = 0; i < rope.SegCount(); ++i) {
        const float overBefore = Length(rope.PPrev[i + 1] - rope.PPrev[i]) - before.Rest[i];
        if (Length(rope.P[i + 1] - rope.P[i]) - rope.rest[i] > Max(0.1f * rope.rest[i] + 0.001f, overBefore))
            return false;
    }
    // Small excesses that pass one by one can add up, so the whole path is checked too. An excess
    // from before the step may stay, but not grow.
    const float path = RopeGeo::PolylineLength(rope.P), pathBefore = RopeGeo::PolylineLength(rope.PPrev);
    return path <= Max(materialLimit + 0.01f, pathBefore) + 1e-5f &&
           path <= Max(rope.MaterialPathLimit(), rope.RestLength + pathBefore - Sum(before.Rest)) + 1e-5f;
}

void RopeStepTrial::RedistributeMaterial(Toward target, float maxSpan) {
    const auto count = static_cast<float>(rope.SegCount());
    const bool capped = maxSpan > 0;
    if (capped && count * maxSpan < rope.RestLength) return;

    std::vector targets(rope.rest.size(), rope.RestLength / count);
    if (target == Toward::ContactArc) {
        const float shortest = Min(0.25f * rope.SegLen, rope.RestLength / count);
        for (int i = 0; i < rope.SegCount(); ++i)
            targets[i] = Min(Max(Length(rope.PPrev[i + 1] - rope.PPrev[i]), shortest), capped ? maxSpan : LargestFloat);
        // Scaling could break the cap, so with one the difference is spread towards the bound that has room for it.
        const float sum = Sum(targets), bound = !capped ? 0 : sum < rope.RestLength ? maxSpan : shortest;
        // Without a cap the bound is 0 and this is plain scaling: sum 2.5 for a RestLength of 2
        // gives share 0.2, so each target keeps 0.8. With four segments, cap 0.6, sum 1.8 and
        // RestLength 2, share is 1/3: 0.3 becomes 0.4, and 0.6 stays.
        const float room = count * bound - sum, share = std::abs(room) > 1e-7f ? (rope.RestLength - sum) / room : 0;
        for (float& length : targets) length += (bound - length) * share;
    }
    for (size_t i = 0; i < targets.size(); ++i) rope.rest[i] += 0.35f * (targets[i] - rope.rest[i]);
    rope.RebuildRestLengths();
}

// ---- A trial

void RopeStepTrial::ApplyMotionTrial(float fraction) {
    const float share = Clamp01(fraction);
    // At 0 the start is returned as it is, since even a zero share of a captured value that is not
    // finite would spoil it.
    const auto blend = [&](auto from, auto to) { return share > 0 ? from + (to - from) * share : from; };
    std::ranges::transform(rope.PPrev, trial.Positions, rope.P.begin(), blend);
    std::ranges::transform(before.Rest, trial.Rest, rope.rest.begin(), blend);
    rope.StartReelPayout = blend(before.StartPayout, trial.StartPayout);
    rope.EndReelPayout = blend(before.EndPayout, trial.EndPayout);
    rope.RebuildRestLengths();
    PinWhereItLies(rope);
}

bool RopeStepTrial::RotateEndSpan(const Turn& turn) {
    const Vec3 pivot = trial.Positions[turn.pivot];
    Vec3 from = trial.Positions[rope.EndParticle(turn.start)] - pivot, to = turn.goal - pivot;
    // A chord is twice the radius times the sine of half the angle, which limits the turn by the
    // end's path. Radius 1 and maxStep 0.2 give 0.1, so the cosine below is at least 0.98.
    const float halfSine = Min(turn.maxStep / (2 * Length(from)), 1);
    if (turn.horizontalOnly) from.y = to.y = 0;
    if (Length(from) < 1e-6f || Length(to) < 1e-6f) return false;

    // From sines and cosines alone: the angle itself is never needed.
    const float cosine = Max(Dot(from, to) / (Length(from) * Length(to)), 1 - 2 * halfSine * halfSine);
    const Vec3 across = glm::cross(from, to);
    // Parallel or opposite directions give no axis to turn about.
    if (!(halfSine > 0) || cosine >= 1 || Squared(across) < 1e-20f) return false;
    const Vec3 axis = across / Length(across);
    const float sine = Sqrt(1 - cosine * cosine);
    // Read from the captured shape, so repeated calls do not add up. Particles beyond the pivot
    // keep what P holds.
    for (int i = turn.start ? 0 : turn.pivot; i <= (turn.start ? turn.pivot : rope.SegCount()); ++i) {
        const Vec3 arm = trial.Positions[i] - pivot;
        rope.P[i] = pivot + arm * cosine + glm::cross(axis, arm) * sine + axis * (Dot(axis, arm) * (1 - cosine));
    }
    PinWhereItLies(rope);
    return true;
}

}  // namespace DadaZARA
