/*
 * Decides for each candidate pair of segments whether it touches during a substep, and avoids
 * repeating work between calls. Get comes first: it keeps or rebuilds the pair list and sizes
 * `initial` to match, and FindContacts then refers to pairs by their place in that list.
 * FindContacts drops pairs that need no answer and hands the others in fours to Evaluate. Evaluate
 * takes the start of the substep from `initial`, letting MeasureStarts fill it when the step is
 * new, and measures the current positions each time.
 */
#include "DadaZARA/Contacts/RopeContactCache.h"

#include "DadaZARA/Contacts/PoseLanes.h"

namespace DadaZARA {

using namespace ContactFlags;

namespace {

// Asked on each query, not when the list is built, so a rope that wakes or changes its neighbours
// is treated correctly with an old list.
bool SkipPair(std::span<const XpbdRope> ropes, const SegmentPair& pair) {
    const XpbdRope &a = ropes[pair.RopeA], &b = ropes[pair.RopeB];
    return (&a == &b && a.NearbySegments(pair.I, pair.J)) || (a.ResponsiveSleeping && b.ResponsiveSleeping);
}

}  // namespace

const RopeContacts& RopeContactCache::Get(std::span<const XpbdRope> ropes, bool cache) {
    if (cache && EnvelopeContains(ropes)) {
        ++Reuses;
        return contacts;
    }
    // Which segments are neighbours along a rope changes with every turn of its reel, so that is asked later.
    contacts.Build(ropes, {.swept = true, .minimumPadding = KeepDistance, .envelope = cache ? Skin : 0},
                   RopeContacts::Skip::Adjacent);
    initial.resize(contacts.Pairs().size());
    // A place may now mean another pair, so old measurements must not be found again. No question
    // has step 0, which makes it the mark for not measured.
    for (InitialGeometry& pair : initial) pair.Step = 0;
    // A list built without the skin holds only for the positions it was built from, so the next
    // call must not reuse it.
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
    // A retracted rope leaves a record but no boxes. EnvelopeContains walks the boxes in the same
    // order and must skip the same ropes.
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
        // Compared before any box is read: a rope that was retracted or came back since would
        // shift `box` against the particles. A changed radius also makes the padding of the old
        // pairs wrong.
        if (recorded[order] != RecordOf(rope)) return false;
        if (rope.Retracted) continue;
        for (size_t i = 0; i < rope.P.size(); ++i, ++box)
            if (!box->Contains(rope.P[i]) || !box->Contains(rope.PPrev[i])) return false;
    }
    return true;
}

// Writes only to `results` and to the `initial` entries of its own pairs, which is what lets
// threads share the work. The counters are left to CountResult for the same reason.
void RopeContactCache::FindContacts(std::span<const XpbdRope> ropes, size_t first, std::span<ContactResult> results,
                                    Question question) {
    Four waiting;
    size_t count = 0;
    const auto evaluate = [&] {
        // Free lanes repeat the first waiting pair, so that Evaluate has four valid places; only
        // the first `count` answers are stored. Five pairs left after skipping make one full group
        // and one with three copies.
        std::fill(waiting.begin() + count, waiting.end(), waiting[0]);
        const auto found = Evaluate(ropes, waiting, question);
        for (size_t lane = 0; lane < count; ++lane) results[waiting[lane] - first] = found[lane];
        count = 0;
    };
    for (size_t i = 0; i < results.size(); ++i) {
        // A skipped pair gets only its flags cleared; its other fields keep what the caller had
        // there.
        results[i].Flags = 0;
        waiting[count] = first + i;
        // The place is written in any case and counted only if the pair is wanted, so the next one
        // overwrites a skipped pair without a branch.
        count += !SkipPair(ropes, contacts.Pairs()[first + i]);
        if (count == waiting.size()) evaluate();
    }
    if (count > 0) evaluate();
}

void RopeContactCache::MeasureStarts(std::span<const XpbdRope> ropes, const Four& places, uint32_t step) {
    const auto pairAt = [&](size_t place) -> const SegmentPair& { return contacts.Pairs()[place]; };
    const PoseLanes before(ropes, FourPairs(places, 0, pairAt), &XpbdRope::PPrev);
    const auto [s, t, distance, gap] = before.Closest();
    // Infinite or NaN where the centre lines meet; those lanes get their gap from the single
    // measurement below. Their planeGap stays as it is, since Evaluate consults it only for pairs
    // that did not touch at the start.
    const Vec3Lanes normal = gap * (1 / distance);
    const Lanes planeGap = before.PlaneGap(normal);
    for (int lane = 0; lane < LaneCount; ++lane) {
        InitialGeometry& start = initial[places[lane]];
        start = {step, {s[lane], t[lane], distance[lane], normal.At(lane)}, planeGap[lane]};
        if (distance[lane] <= 1e-6f) [[unlikely]]
            start.gap = Pose::Before(ropes, pairAt(places[lane])).Measure();
    }
}

std::array<ContactResult, 4> RopeContactCache::Evaluate(std::span<const XpbdRope> ropes, const Four& places,
                                                        Question question) {
    const auto each = [&](const auto& valueAt) {
        return Lanes{valueAt(places[0]), valueAt(places[1]), valueAt(places[2]), valueAt(places[3])};
    };
    const auto pairAt = [&](size_t place) -> const SegmentPair& { return contacts.Pairs()[place]; };
    // One lane without a start for this step has all four measured again. That repeats the same
    // previous positions, but none of the four is then flagged as reused.
    const bool reused = std::ranges::all_of(places, [&](size_t place) { return initial[place].Step == question.step; });
    if (!reused) MeasureStarts(ropes, places, question.step);

    const Lanes radius =
        each([&](size_t place) { return ropes[pairAt(place).RopeA].Radius + ropes[pairAt(place).RopeB].Radius; });
    const auto normal = [&](int axis) { return each([&](size_t place) { return initial[place].gap.Normal[axis]; }); };
    const PoseLanes now(ropes, FourPairs(places, 0, pairAt));
    // Along a fixed normal the gap between two points moving in straight lines changes linearly.
    // If every end of B is beyond every end of A by more than the radii both then and now, it was
    // so all the way, and the costly swept search can be left out.
    const Lanes planeGap = Min(now.PlaneGap({normal(0), normal(1), normal(2)}),
                               each([&](size_t place) { return initial[place].planeGap; }));
    const Mask touched = each([&](size_t place) { return initial[place].gap.Distance; }) <= radius + SweptSlack;
    const Mask parted = ~touched & (planeGap > radius + (SweptSlack + 0.00001f));
    const Mask near = now.Closest().distance <= radius + KeepDistance;

    // Touching at the start outranks being near now, and only a pair that is neither can become a
    // closing neighbour.
    const Mask flags = (touched ? Mask(Keep | Swept | (reused ? CachedSweep : 0))
                                : (near ? Mask(Keep) : Mask(question.retainBroadphase ? ClosingNeighbor : 0))) |
                       (parted & SeparatingPlane) | (Tested | (reused ? ReusedInitial : 0));
    std::array<ContactResult, 4> results;
    for (int lane = 0; lane < LaneCount; ++lane) {
        const SegmentPair& pair = pairAt(places[lane]);
        // Unless the swept search runs, the result carries the geometry of the start, even for a
        // pair kept because it is near now.
        SegmentGap gap = initial[places[lane]].gap;
        int found = flags[lane];
        // Only pairs that neither touched at the start nor are parted by the plane need the
        // search, one at a time. A hit turns a closing neighbour into a contact; a miss leaves the
        // flags as they were.
        if (!(touched | parted)[lane] &&
            FindSweptContact(Pose::Before(ropes, pair), Pose::Now(ropes, pair), radius[lane], gap))
            found = (found & ~ClosingNeighbor) | Keep | Swept;
        results[lane] = {gap.S, gap.T, gap.Normal, static_cast<uint8_t>(found)};
    }
    return results;
}

}  // namespace DadaZARA
