#include "DadaZARA/Contacts/RopePairContacts.h"

#include <bit>

#include "DadaZARA/Contacts/PoseLanes.h"
#include "DadaZARA/Solver/RopeActivity.h"
#include "DadaZARA/Solver/RopeJobs.h"
#include "DadaZARA/Solver/RopeSubstep.h"

namespace DadaZARA {
namespace {

// Ropes at rest lie a little in one another. Correcting all of it would make them lose and find their contact in turns.
constexpr float Allowance = 0.0003f, CorrectedShare = 0.98f;
// The most that one contact moves a particle, in radii of the thinner rope.
constexpr float OrdinaryStep = 0.7f, CrossedStep = 1.2f;

}  // namespace

RopePairContacts::RopePairContacts(RopeSubstep& step, RopeActivity& activity) : step(step), activity(activity) {
    contacts.reserve(2048);
}

void RopePairContacts::BuildResponsiveContacts(std::span<const SegmentPair> candidates, Keep keep,
                                               const RopeJobs* jobs) {
    const RopeContactCache::Question question{step.serial, keep == Keep::Neighbors};
    const auto find = [&](int begin, int end) {
        cache.FindContacts(step.ropes, begin, std::span(hits).subspan(begin, end - begin), question);
    };
    const int count = static_cast<int>(candidates.size());
    hits.resize(candidates.size());
    if (jobs)
        jobs->Share(count, 64, find);
    else
        find(0, count);

    contacts.clear();
    for (int i = 0; i < count; ++i) {
        const uint8_t flags = hits[i].Flags;
        cache.CountResult(flags);
        if (flags & (ContactFlags::Keep | ContactFlags::ClosingNeighbor)) contacts.push_back({candidates[i], hits[i]});
        // A rope that is woken has moved: the remaining pairs are looked at again.
        if (flags & ContactFlags::Keep && JoinAndWake(candidates[i])) find(i + 1, count);
    }
}

// True when one of the two slept.
bool RopePairContacts::JoinAndWake(const SegmentPair& pair) {
    activity.JoinResponsiveIsland(pair.RopeA, pair.RopeB);
    if (!step.ropes[pair.RopeA].ResponsiveSleeping && !step.ropes[pair.RopeB].ResponsiveSleeping) return false;
    activity.WakeResponsiveContact(pair.RopeA, step.h);
    activity.WakeResponsiveContact(pair.RopeB, step.h);
    return true;
}

// One after the other, each seeing what those before it did. Most need nothing done, so four are measured at once, and
// the measuring starts again behind the first that has moved a particle.
void RopePairContacts::SolveResponsivePairs() {
    for (size_t next = 0; next < contacts.size();) next += ResolveUpToFour(next);
}

size_t RopePairContacts::ResolveUpToFour(size_t first) {
    const auto pairs = FourPairs(contacts, first, [](const Contact& one) -> auto& { return one.Pair; });
    const auto each = [&](const auto& valueOf) {
        const auto at = [&](size_t lane) { return valueOf(contacts[std::min(first + lane, contacts.size() - 1)]); };
        return Lanes{at(0), at(1), at(2), at(3)};
    };
    const Lanes radius =
        each([&](const Contact& one) { return step.ropes[one.Pair.RopeA].Radius + step.ropes[one.Pair.RopeB].Radius; });
    const PoseLanes pose(step.ropes, pairs);
    const auto [s, t, distance, gap] = pose.Closest();
    const Lanes depth = radius - distance;
    // Where the two met on their way, B should still be ahead of A.
    const auto normal = [&](int axis) { return each([&](const Contact& one) { return one.Hit.Normal[axis]; }); };
    const Vec3Lanes met = pose.Gap(each([](const Contact& one) { return one.Hit.S; }),
                                   each([](const Contact& one) { return one.Hit.T; }));
    const Lanes ahead = Dot(met, {normal(0), normal(1), normal(2)});

    const unsigned doubtful = Bits((depth > Allowance) | (ahead < 0));
    const int lane = std::countr_zero(doubtful | 1u << LaneCount);
    const Lanes passed = Mask{0, 1, 2, 3} < lane ? depth : Lanes(0);
    for (int i = 0; i < LaneCount; ++i) step.residual = Max(passed[i], step.residual);
    if (lane == LaneCount) return LaneCount;

    // Segments that went through each other go back the way they came; the nearest way out would be onwards.
    const auto& [pair, hit] = contacts[first + lane];
    if (hit.Flags & ContactFlags::Swept && PassedThrough(met.At(lane), hit.Normal, radius[lane])) {
        PushApart(pair, {hit.S, hit.T, 0, hit.Normal}, radius[lane] - ahead[lane], CrossedStep);
    } else {
        const Vec3 away = distance[lane] > 1e-6f ? gap.At(lane) * (1 / distance[lane]) : Up;
        PushApart(pair, {s[lane], t[lane], distance[lane], away}, depth[lane], OrdinaryStep);
    }
    return lane + 1;
}

void RopePairContacts::PushApart(const SegmentPair& pair, const SegmentGap& gap, float depth, float stepRadii) {
    step.residual = Max(depth, step.residual);
    if (!(depth > Allowance)) return;
    step.ropes[pair.RopeA].PreventContactFold = step.ropes[pair.RopeB].PreventContactFold = true;

    const int ropes[] = {pair.RopeA, pair.RopeA, pair.RopeB, pair.RopeB};
    const int particles[] = {pair.I, pair.I + 1, pair.J, pair.J + 1};
    const float shares[] = {gap.S - 1, -gap.S, 1 - gap.T, gap.T};
    Vec3 mobilities[4];
    float response = 0;
    for (int i = 0; i < 4; ++i) {
        const Vec3 gradient = gap.Normal * shares[i];
        mobilities[i] = step.ContactMobility(ropes[i], particles[i], gradient);
        response += Dot(gradient, mobilities[i]);
    }
    if (response < 1e-7f) return;

    const float longestStep = stepRadii * Min(step.ropes[pair.RopeA].Radius, step.ropes[pair.RopeB].Radius);
    const float lambda = (depth - Allowance) * CorrectedShare / response;
    for (int i = 0; i < 4; ++i) {
        const Vec3 correction = Shortened(mobilities[i] * lambda, longestStep);
        step.ApplyContactCorrection(ropes[i], particles[i], correction);
        if (step.IsDriven(ropes[i], particles[i]) && Squared(correction) > 1e-10f) step.contactLimited = true;
    }
}

float RopePairContacts::ResponsiveContactResidual() const {
    float deepest = 0;
    for (const auto& [pair, hit] : contacts) {
        const float radius = step.ropes[pair.RopeA].Radius + step.ropes[pair.RopeB].Radius;
        const Pose pose = Pose::Now(step.ropes, pair);
        deepest = Max(radius - pose.Distance(), deepest);
        if (const Vec3 gap = pose.Gap(hit.S, hit.T);
            hit.Flags & ContactFlags::Swept && PassedThrough(gap, hit.Normal, radius))
            deepest = Max(radius - Dot(gap, hit.Normal), deepest);
        if (deepest > ResponsiveIterationContactTolerance) break;
    }
    return deepest;
}

void RopePairContacts::MeasureCrossings() {
    for (const auto& [pair, hit] : contacts) {
        if (pair.RopeA == pair.RopeB) continue;
        const float radius = step.ropes[pair.RopeA].Radius + step.ropes[pair.RopeB].Radius;
        const SegmentGap before = Pose::Before(step.ropes, pair).Measure();
        if (before.Distance < 0.1f * radius) continue;  // already inside one another: no telling which side is which
        const Vec3 gap = Pose::Now(step.ropes, pair).Gap(before.S, before.T);
        const float along = Dot(gap, before.Normal);
        if (along < -0.1f * radius && Length(gap - before.Normal * along) <= radius)
            ResponsiveCrossedSegments.insert({{pair.RopeA, pair.I}, {pair.RopeB, pair.J}});
    }
}

}  // namespace DadaZARA
