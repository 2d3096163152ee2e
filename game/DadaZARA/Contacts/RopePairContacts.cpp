#include "DadaZARA/Contacts/RopePairContacts.h"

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
    contacts.clear();
    if (!jobs) {
        for (size_t i = 0; i < candidates.size(); ++i)
            Gather(candidates[i], cache.FindContact(step.ropes, i, question));
        return;
    }
    hits.resize(candidates.size());
    jobs->Share(static_cast<int>(hits.size()), 64, [&](int begin, int end) {
        for (int i = begin; i < end; ++i) hits[i] = cache.FindContact(step.ropes, i, question);
    });
    for (size_t i = 0; i < candidates.size(); ++i) Gather(candidates[i], hits[i]);
}

void RopePairContacts::Gather(const SegmentPair& pair, const ContactResult& hit) {
    cache.CountResult(hit.Flags);
    if (hit.Flags & ContactFlags::Keep) {
        activity.JoinResponsiveIsland(pair.RopeA, pair.RopeB);
        activity.WakeResponsiveContact(pair.RopeA, step.h);
        activity.WakeResponsiveContact(pair.RopeB, step.h);
    }
    if (hit.Flags & (ContactFlags::Keep | ContactFlags::ClosingNeighbor)) contacts.push_back({pair, hit});
}

void RopePairContacts::SolveResponsivePairs() {
    for (const Contact& contact : contacts) ResolveResponsivePair(contact);
}

void RopePairContacts::ResolveResponsivePair(const Contact& contact) {
    const auto& [pair, hit] = contact;
    const float radiusA = step.ropes[pair.RopeA].Radius, radiusB = step.ropes[pair.RopeB].Radius;
    const float radius = radiusA + radiusB;
    const Pose pose = Pose::Now(step.ropes, pair);

    // Segments that went through each other go back the way they came; the nearest way out would be onwards.
    if (hit.Flags & ContactFlags::Swept)
        if (const Vec3 gap = pose.Gap(hit.S, hit.T); PassedThrough(gap, hit.Normal, radius))
            return PushApart(pair, {hit.S, hit.T, 0, hit.Normal}, radius - Dot(gap, hit.Normal),
                             CrossedStep * Min(radiusA, radiusB));
    if (hit.Flags & ContactFlags::SeparatingPlane && pose.SeparatedOnPlane(hit.Normal, radius + 0.00001f)) return;

    const auto [s, t] = pose.Closest();
    const Vec3 gap = pose.Gap(s, t);
    if (!(Squared(gap) < radius * radius)) return;
    const float distance = Length(gap);
    PushApart(pair, {s, t, distance, distance > 1e-6f ? gap * (1 / distance) : Up}, radius - distance,
              OrdinaryStep * Min(radiusA, radiusB));
}

void RopePairContacts::PushApart(const SegmentPair& pair, const SegmentGap& gap, float depth, float longestStep) {
    step.residual = Max(depth, step.residual);
    if (depth <= Allowance) return;
    step.ropes[pair.RopeA].PreventContactFold = step.ropes[pair.RopeB].PreventContactFold = true;

    const int ropes[] = {pair.RopeA, pair.RopeA, pair.RopeB, pair.RopeB};
    const int particles[] = {pair.I, pair.I + 1, pair.J, pair.J + 1};
    const float shares[] = {gap.S - 1, -gap.S, 1 - gap.T, gap.T};
    Vec3 mobilities[4];
    float response = 0;
#pragma unroll
    for (int i = 0; i < 4; ++i) {
        const Vec3 gradient = gap.Normal * shares[i];
        mobilities[i] = step.ContactMobility(ropes[i], particles[i], gradient);
        response += Dot(gradient, mobilities[i]);
    }
    if (response < 1e-7f) return;

    const float lambda = (depth - Allowance) * CorrectedShare / response;
#pragma unroll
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
