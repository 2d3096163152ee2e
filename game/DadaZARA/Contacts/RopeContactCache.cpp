#include "DadaZARA/Contacts/RopeContactCache.h"

namespace DadaZARA {

using namespace ContactFlags;

const RopeContacts& RopeContactCache::Get(std::span<const XpbdRope> ropes, bool cache) {
    if (cache && EnvelopeContains(ropes)) {
        ++Reuses;
        return contacts;
    }
    // Which segments are neighbours along a rope changes with every turn of its reel, so that is asked later.
    contacts.Build(ropes, {.swept = true, .minimumPadding = KeepDistance, .envelope = cache ? Skin : 0},
                   RopeContacts::Skip::Adjacent);
    initial.resize(contacts.Pairs().size());
    for (InitialGeometry& pair : initial) pair.Step = 0;
    hasEnvelope = cache;
    if (cache) RecordEnvelope(ropes);
    ++Builds;
    return contacts;
}

const RopeContacts* RopeContactCache::CachedHandleBounds(std::span<const XpbdRope> ropes, bool cache) const {
    return cache && EnvelopeContains(ropes) ? &contacts : nullptr;
}

void RopeContactCache::RecordEnvelope(std::span<const XpbdRope> ropes) {
    recorded.clear();
    envelope.clear();
    for (const XpbdRope& rope : ropes) {
        recorded.push_back(RecordOf(rope));
        if (rope.Retracted) continue;
        for (size_t i = 0; i < rope.P.size(); ++i)
            envelope.push_back(Bounds3::Of(rope.P[i], rope.PPrev[i]).Grown(Skin));
    }
}

bool RopeContactCache::EnvelopeContains(std::span<const XpbdRope> ropes) const {
    if (!hasEnvelope || ropes.size() != recorded.size()) return false;
    const Bounds3* box = envelope.data();
    for (size_t order = 0; order < ropes.size(); ++order) {
        const XpbdRope& rope = ropes[order];
        if (recorded[order] != RecordOf(rope)) return false;
        if (rope.Retracted) continue;
        for (size_t i = 0; i < rope.P.size(); ++i, ++box)
            if (!box->Contains(rope.P[i]) || !box->Contains(rope.PPrev[i])) return false;
    }
    return true;
}

ContactResult RopeContactCache::FindContact(std::span<const XpbdRope> ropes, size_t index, Question question) {
    const SegmentPair& pair = contacts.Pairs()[index];
    const XpbdRope &a = ropes[pair.RopeA], &b = ropes[pair.RopeB];
    if ((&a == &b && a.NearbySegments(pair.I, pair.J)) || (a.ResponsiveSleeping && b.ResponsiveSleeping)) return {};

    const float radius = a.Radius + b.Radius, parted = radius + SweptSlack + 0.00001f;
    InitialGeometry& start = initial[index];
    const bool reused = start.Step == question.step;
    if (!reused) {
        const Pose before = Pose::Before(ropes, pair);
        start.Step = question.step;
        start.gap = before.Measure();
        start.Separated = before.SeparatedOnPlane(start.gap.Normal, parted);
    }

    SegmentGap gap = start.gap;
    const auto result = [&](int flags) {
        return ContactResult{gap.S, gap.T, gap.Normal, static_cast<uint8_t>(flags | Tested | reused * ReusedInitial)};
    };
    if (gap.Distance <= radius + SweptSlack) return result(Keep | Swept | reused * CachedSweep);

    const Pose now = Pose::Now(ropes, pair);
    const int noContact = question.retainBroadphase ? ClosingNeighbor : 0;
    const auto byDistance = [&] { return now.Distance() <= radius + KeepDistance ? Keep : noContact; };
    if (const float beyond = now.PlaneGap(gap.Normal); start.Separated && beyond > parted)
        return result(SeparatingPlane | (beyond > radius + KeepDistance + 0.00001f ? noContact : byDistance()));
    if (FindSweptContact(Pose::Before(ropes, pair), now, radius, gap)) return result(Keep | Swept);
    return result(byDistance());
}

void RopeContactCache::CountResult(uint8_t flags) {
    SweptQueries += (flags & Tested) != 0;
    InitialGeometryBuilds += (flags & (Tested | ReusedInitial)) == Tested;
    InitialGeometryReuses += (flags & ReusedInitial) != 0;
    CachedSweptResults += (flags & CachedSweep) != 0;
    SeparatedSweptResults += (flags & SeparatingPlane) != 0;
}

}  // namespace DadaZARA
