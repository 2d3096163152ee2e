/*
 * Keeps one rope's particles and rest lengths and takes it through a substep. Predict stores the
 * start in PPrev and the uncorrected goal in prediction; others then correct P, and
 * FinishResponsive makes velocities from all three. Whoever writes rest must call
 * RebuildRestLengths, because prefix and RestLength are derived from it. Resizing resets the
 * weights, so those of pins and of uneven segments have to be set again afterwards.
 */
#include "DadaZARA/Solver/XpbdRope.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "core/maths/Maths.h"

namespace DadaZARA {
namespace {

// With room for the particles that contacts will ask for.
template <class Value>
void Fit(std::vector<Value>& values, size_t count, size_t room) {
    // Old values survive and only new places become 0; inserting and erasing particles relies on
    // that.
    values.reserve(room);
    values.resize(count, Value(0));
}

float Decay(float rate, float h) {
    // Exponential, so two steps of h / 2 keep as much as one of h.
    return static_cast<float>(engine::Maths::Exp(-rate * h));
}

}  // namespace

XpbdRope::XpbdRope(int segments, float segLen, float radius)
    : SegLen(segLen), Radius(radius), InitialLength(static_cast<float>(segments) * segLen) {
    Allocate(segments);
    std::ranges::fill(rest, segLen);
    RebuildRestLengths();
}

void XpbdRope::Resize(int segments) {
    if (segments < 1) throw std::invalid_argument("segments");
    const size_t count = static_cast<size_t>(segments) + 1;
    // Growing past the capacity reserves at least double: 21 particles get room for 64, and later
    // additions up to that need no new memory here.
    const size_t room = count <= P.capacity() ? count : std::bit_ceil(2 * count);
    for (auto* points : {&P, &PPrev, &V, &prediction, &work.mobility}) Fit(*points, count, room);
    for (auto* values : {&W, &prefix}) Fit(*values, count, room);
    for (auto* values : {&rest, &work.stretchLambda, &work.spans}) Fit(*values, count - 1, room);
    Fit(work.longLambda, count * kStrides.size(), room * kStrides.size());
    VisualSmoothingBudget.reserve(room);
    std::ranges::fill(W, 1.0f);
    ResetMultipliers();
}

void XpbdRope::Allocate(int segments) {
    Resize(segments);
    for (auto* points : {&P, &PPrev, &V}) std::ranges::fill(*points, Vec3(0));
    std::ranges::fill(rest, 0.0f);
}

void XpbdRope::SetShape(std::span<const Vec3> points) {
    // Surplus points are ignored, and particles without a point stay as they are. Equal P and
    // PPrev with no velocity put the rope at rest.
    for (size_t i = 0; i < std::min(points.size(), P.size()); ++i) {
        P[i] = PPrev[i] = points[i];
        V[i] = Vec3(0);
    }
}

void XpbdRope::SetStraight(Vec3 from, Vec3 to) {
    for (int i = 0; i < Count(); ++i) P[i] = Lerp(from, to, static_cast<float>(i) / static_cast<float>(SegCount()));
    // P is already in place; this is for PPrev and the velocities.
    SetShape(P);
}

void XpbdRope::Translate(Vec3 delta) {
    for (Vec3& point : P) point += delta;
    // PPrev moves along, or the shift would turn into velocity. Prediction does not, so this
    // belongs between substeps.
    for (Vec3& point : PPrev) point += delta;
    if (PinStart) PinStartPos += delta;
    if (PinEnd) PinEndPos += delta;
}

void XpbdRope::SetPinnedEnds(bool start, bool end) {
    PinStart = start;
    PinEnd = end;
    W.front() = start ? 0 : 1;
    W.back() = end ? 0 : 1;
}

void XpbdRope::ApplyPins() {
    if (PinStart) P.front() = PinStartPos;
    if (PinEnd) P.back() = PinEndPos;
}

// ---- Rest lengths

void XpbdRope::RebuildRestLengths() {
    // Each entry is the material from the start to that particle: rests of 0.1, 0.2 and 0.1 give
    // 0, 0.1, 0.3 and 0.4.
    float sum = prefix[0] = 0;
    for (size_t i = 0; i < rest.size(); ++i) prefix[i + 1] = sum += rest[i];
    RestLength = sum;
    ++RestVersion;
}

void XpbdRope::SetResponsiveLength(float length, bool start) {
    // Uneven segments keep their proportions; otherwise all become equal.
    if (AdaptiveRestDistribution) {
        const float scale = length / Max(RestLength, 1e-7f);
        for (float& segment : rest) segment *= scale;
    } else {
        std::ranges::fill(rest, length / static_cast<float>(SegCount()));
    }
    (start ? StartReelPayout : EndReelPayout) += length - RestLength;
    // Must come last: the payout above is measured against the old RestLength.
    RebuildRestLengths();
}

bool XpbdRope::HasSettledLength() const {
    float path = 0;
    for (size_t i = 0; i < rest.size(); ++i) {
        const float length = Length(P[i + 1] - P[i]);
        // Only stretching counts; a slack segment passes.
        if (length > MaxSegmentStretch * rest[i] + 0.00101f) return false;
        path += length;
    }
    return path <= MaterialPathLimit() + 0.0001f;
}

bool XpbdRope::HasMixedSampling() const {
    const auto [shortest, longest] = std::ranges::minmax(rest);
    return shortest > 1e-7f && longest > 1.75f * shortest;
}

int XpbdRope::SelfCollisionSkip() const {
    // As many segments as cover 2.2 radii, and one more: radius 0.05 and SegLen 0.02 give 5.5, so
    // 6 + 1 = 7. The clamp comes before the cast, which is undefined for a float too large for an
    // int.
    return std::max(3, static_cast<int>(Min(Max(std::ceil(2.2f * Radius / SegLen), 0), 1e6f)) + 1);
}

// ---- Saving and restoring

XpbdRope::DeploymentSnapshot XpbdRope::CaptureDeployment() const {
    // Weights are left out; ResetDeployment makes them again from the pins and rest lengths.
    return {.Positions = P,
            .Previous = PPrev,
            .Velocities = V,
            .Rest = rest,
            .StartPayout = StartReelPayout,
            .EndPayout = EndReelPayout,
            .PinStartPos = PinStartPos,
            .PinEndPos = PinEndPos,
            .HasPins = true,
            .AdaptiveSampling = AdaptiveRestDistribution,
            .Simplified = simplified};
}

void XpbdRope::ResetDeployment(const DeploymentSnapshot& snapshot) {
    if (snapshot.Positions.size() < 2) return;
    if (!snapshot.Rest.empty() && snapshot.Positions.size() != snapshot.Rest.size() + 1)
        throw std::invalid_argument("部署快照结构不一致：rest 段数与点数不匹配");

    // Goes first, because it resets weights, PPrev and velocities and may set simplified; the
    // lines below then overwrite these from the snapshot. Whether an end is pinned stays as the
    // rope has it.
    Deploy(snapshot.Positions, snapshot.Rest, snapshot.StartPayout, snapshot.EndPayout);
    AdaptiveRestDistribution = snapshot.AdaptiveSampling || HasMixedSampling();
    simplified = snapshot.Simplified;
    if (AdaptiveRestDistribution) RestoreAdaptiveMass();
    ResponsiveSleeping = false;
    if (snapshot.Previous.size() == P.size()) PPrev = snapshot.Previous;
    if (snapshot.Velocities.size() == P.size()) V = snapshot.Velocities;
    if (!snapshot.HasPins) return;
    PinStartPos = snapshot.PinStartPos;
    PinEndPos = snapshot.PinEndPos;
}

void XpbdRope::Deploy(std::span<const Vec3> positions, std::span<const float> restLengths, float startPayout,
                      float endPayout) {
    // Both checks precede the first change, so bad input leaves the rope as it was.
    if (positions.size() < 2) return;
    if (!restLengths.empty() && positions.size() != restLengths.size() + 1)
        throw std::invalid_argument("部署数据结构不一致：rest 段数与点数不匹配");

    Resize(static_cast<int>(positions.size()) - 1);
    for (size_t i = 0; i < rest.size(); ++i) rest[i] = restLengths.empty() ? SegLen : restLengths[i];
    RebuildRestLengths();
    // Judged by the average: with SegLen 0.1, ten segments of 1.2 in total average 0.12, above
    // 0.115. It is never cleared here.
    if (RestLength / static_cast<float>(SegCount()) > 1.15f * SegLen) simplified = true;
    SetPinnedEnds(PinStart, PinEnd);
    SetShape(positions);
    StartReelPayout = startPayout;
    EndReelPayout = endPayout;
    ++TopologyVersion;
}

void XpbdRope::FinishSamplingChange() {
    // Expects rest and the particle arrays to be filled and of matching size.
    RestoreAdaptiveMass();
    RebuildRestLengths();
    SetPinnedEnds(PinStart, PinEnd);
    AdaptiveRestDistribution = true;
    ResponsiveSleeping = false;
    ++TopologyVersion;
}

void XpbdRope::RestoreAdaptiveMass() {
    // A particle carries half of each neighbouring segment, so longer ones make it heavier: with
    // SegLen 0.1, two of 0.2 give an inverse mass of 0.5. The ends are left to SetPinnedEnds.
    for (size_t i = 1; i < rest.size(); ++i) W[i] = SegLen / Max(1e-6f, (rest[i - 1] + rest[i]) / 2);
}

// ---- One substep

void XpbdRope::ResetMultipliers() {
    std::ranges::fill(work.stretchLambda, 0.0f);
    std::ranges::fill(work.longLambda, 0.0f);
}

void XpbdRope::Predict(float h, Vec3 gravity) {
    ResetMultipliers();
    PPrev = P;
    const float kept = Decay(Damping, h);
    const Vec3 pull = gravity * h;
    for (size_t i = 0; i < P.size(); ++i) {
        if (W[i] <= 0) continue;
        // The new velocity moves the particle in the same step, already damped and capped, so no
        // prediction goes further than MaxSpeed * h.
        V[i] = Shortened((V[i] + pull) * kept, MaxSpeed);
        P[i] += V[i] * h;
    }
    prediction = P;
}

// Only a fifth of what the constraints corrected becomes velocity. With all of it, the few passes of a substep leave
// ropes trembling.
void XpbdRope::FinishResponsive(float h, float damping, float floorY) {
    const float perSecond = 1 / h, resting = floorY + Radius + FloorBand;
    for (size_t i = 0; i < P.size(); ++i) {
        // Pinned ones too: a dragged end is moved by its neighbours, and its handle follows it.
        const bool lost = !IsFinite(P[i]);
        // One value that is not finite would spread to its neighbours, so the particle returns to
        // the start of the substep and stops.
        if (lost) P[i] = PPrev[i];
        if (lost || W[i] <= 0) {
            V[i] = Vec3(0);
            continue;
        }
        // If prediction alone gives a speed of 1 and the corrected path 0.5, the result is 0.9.
        Vec3 velocity = Lerp((prediction[i] - PPrev[i]) * perSecond, (P[i] - PPrev[i]) * perSecond, 0.2f);
        if (P[i].y <= resting) velocity.y = Max(velocity.y, 0);
        V[i] = Shortened(velocity, MaxSpeed);
    }
    DampRelativeVelocity(h, damping, 2);
}

void XpbdRope::DampRelativeVelocity(float h, float rate, int passes) {
    if (rate <= 0) return;
    const float share = 1 - Decay(rate, h);
    for (int pass = 0; pass < passes; ++pass)
        for (size_t i = 1; i + 1 < V.size(); ++i) {
            // Pinned neighbours are left out: their velocity is 0 here and would brake the rope.
            // Particles that move alike are not slowed at all.
            const bool before = W[i - 1] > 0, after = W[i + 1] > 0;
            if (W[i] <= 0 || (!before && !after)) continue;
            const Vec3 around = before && after ? (V[i - 1] + V[i + 1]) * 0.5f : V[before ? i - 1 : i + 1];
            // Written in place, so the next particle already sees this one's new velocity.
            V[i] = Lerp(V[i], around, share);
        }
}

}  // namespace DadaZARA
