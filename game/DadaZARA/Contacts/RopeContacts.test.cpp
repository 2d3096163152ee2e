/*
 * Checks the sweep, the four-lane measurement and the cache against slower or hand-worked answers.
 * Heap supplies tangled ropes from a fixed seed for the comparisons with brute force and with
 * single poses. The cache test uses two crossing segments instead, so that its flags and its
 * number of builds can be followed by hand.
 */
#include "DadaZARA/Contacts/RopeContacts.h"

#include <gtest/gtest.h>

#include <set>

#include "DadaZARA/Contacts/PoseLanes.h"
#include "DadaZARA/Contacts/RopeContactCache.h"
#include "core/maths/Random.h"

namespace DadaZARA {
namespace {

using Segment = RopeContacts::Segment;

// Random walks; some of their steps are none, and some are parallel.
std::vector<XpbdRope> Heap(Vec3 spread) {
    engine::Random random(3);
    std::vector<XpbdRope> ropes(6, XpbdRope(50, 0.1f, 0.05f));
    for (XpbdRope& rope : ropes) {
        for (int i = 1; i < rope.Count(); ++i) {
            const Vec3 step{random.Real(-1, 1), random.Real(-1, 1), random.Real(-1, 1)};
            // At i = 35 both conditions hold and the empty step wins. Empty steps give segments
            // without length, which the measurement has to treat as points.
            rope.P[i] = rope.P[i - 1] + spread * (i % 7 == 0 ? Vec3(0) : i % 5 == 0 ? Vec3(1, 0, 0) : step);
        }
        rope.SetShape(rope.P);
    }
    return ropes;
}

TEST(RopeContacts, FindsWhatComparingAllBoxesFindsAlongAnyAxis) {
    for (const Vec3 spread : {Vec3(0.4f, 0.1f, 0.1f), Vec3(0.1f, 0.4f, 0.1f), Vec3(0.1f, 0.1f, 0.9f)}) {
        std::vector<XpbdRope> ropes = Heap(spread);
        // A retracted rope has no boxes but keeps its number, so the others are still 0, 1, 3, 4
        // and 5.
        ropes[2].Retracted = true;
        std::vector<Segment> all;
        for (const int rope : {0, 1, 3, 4, 5})
            for (int edge = 0; edge < 50; ++edge) all.push_back({rope, edge});
        const auto box = [&](Segment of) {
            // Grown by the radius alone, as a swept build without extra padding does; the default
            // build would use 1.15 of it.
            return Bounds3::Of(ropes[of.RopeOrder].P[of.Index], ropes[of.RopeOrder].P[of.Index + 1]).Grown(0.05f);
        };

        RopeContacts contacts;
        contacts.Build(ropes, {.swept = true});
        // Multisets, so that a pair reported twice is noticed.
        std::multiset<std::pair<Segment, Segment>> found, expected;
        // A is whichever box begins first in the sweep, so each pair is put in segment order
        // before comparing.
        for (const SegmentPair& pair : contacts.Pairs())
            found.insert(std::minmax({Segment{pair.RopeA, pair.I}, Segment{pair.RopeB, pair.J}}));
        std::vector<Segment> queried;
        for (const Segment a : all) {
            std::vector<Segment> around;
            std::ranges::copy_if(all, std::back_inserter(around), [&](Segment b) { return box(a).Overlaps(box(b)); });
            contacts.Query(box(a), queried);
            // Query answers in sweep order, while `around` follows `all`, which is already in
            // segment order.
            std::ranges::sort(queried);
            ASSERT_EQ(queried, around);
            // a < b takes each pair once and drops the segment itself, which its own box always
            // overlaps.
            for (const Segment b : around)
                if (a < b && (a.RopeOrder != b.RopeOrder || !ropes[a.RopeOrder].NearbySegments(a.Index, b.Index)))
                    expected.insert({a, b});
        }
        EXPECT_EQ(found, expected);
    }
}

TEST(RopeContacts, ASweepMayBeginElsewhereAndEndEarly) {
    const std::vector<XpbdRope> ropes = Heap(Vec3(0.1f));
    RopeContacts contacts;
    contacts.Prepare(ropes, {});
    const auto sweep = [&](size_t maxPairs, size_t phase) {
        contacts.BuildPairs(ropes, RopeContacts::Skip::Adjacent, maxPairs, phase);
        std::vector<std::array<int, 4>> found;
        for (const SegmentPair& pair : contacts.Pairs()) found.push_back({pair.RopeA, pair.I, pair.RopeB, pair.J});
        return found;
    };
    auto all = sweep(SIZE_MAX, 0);
    const auto turned = sweep(SIZE_MAX, 100'003);
    // Makes sure the large phase really begins elsewhere; a multiple of the segment count would
    // leave the order unchanged and prove nothing.
    EXPECT_NE(turned, all);
    // Turning the full list to the first pair of the other sweep must give that sweep exactly:
    // nothing lost, doubled or swapped.
    std::ranges::rotate(all, std::ranges::find(all, turned[0]));
    EXPECT_EQ(turned, all);
    EXPECT_EQ(sweep(7, 100'003), std::vector(turned.begin(), turned.begin() + 7));
}

TEST(RopeContacts, ARopeThatIsNoNumberHidesNoOtherPair) {
    std::vector<XpbdRope> ropes = Heap(Vec3(0.1f));
    RopeContacts without, with;
    // Taking the rope out of play gives the count that must remain when its points are NaN. Only
    // the numbers of pairs are compared, not their order.
    ropes[3].Retracted = true;
    without.Build(ropes, {});
    ropes[3].Retracted = false;
    std::ranges::fill(ropes[3].P, Vec3(NAN));
    with.Build(ropes, {});
    EXPECT_EQ(with.Pairs().size(), without.Pairs().size());
}

TEST(PoseLanes, MeasuresExactlyAsOnePoseDoes) {
    const std::vector<XpbdRope> ropes = Heap(Vec3(0.1f));
    RopeContacts contacts;
    contacts.Build(ropes, {});
    // Guards against passing on an almost empty list.
    ASSERT_GT(contacts.Pairs().size(), 1000u);
    for (size_t first = 0; first < contacts.Pairs().size(); first += LaneCount) {
        const auto pairs = FourPairs(contacts.Pairs(), first, std::identity());
        const auto nearest = PoseLanes(ropes, pairs).Closest();
        for (int lane = 0; lane < LaneCount; ++lane) {
            const SegmentGap one = Pose::Now(ropes, *pairs[lane]).Measure();
            // Compared without tolerance: the lanes must give the same floats as a single pose,
            // not merely close ones.
            ASSERT_EQ(Vec3(nearest.s[lane], nearest.t[lane], nearest.distance[lane]), Vec3(one.S, one.T, one.Distance));
        }
    }
}

TEST(RopeContactCache, CatchesARopeThatJumpedThroughAnotherAndKeepsItsPairsWhileNothingMoves) {
    using namespace ContactFlags;
    std::vector<XpbdRope> ropes(2, XpbdRope(1, 1, 0.05f));
    ropes[0].SetStraight({-1, 0, 0}, {1, 0, 0});
    RopeContactCache cache;
    uint32_t step = 0;
    // The second rope crosses the first at a right angle. Its previous height is `from`, and only
    // its current points are moved to `to`.
    const auto move = [&](float from, float to) {
        ropes[1].SetStraight({0, from, -0.5f}, {0, from, 0.5f});
        for (Vec3& point : ropes[1].P) point.y = to;
        ContactResult hit;
        // Get must run before FindContacts, and raising the step first keeps it from ever being 0.
        if (!cache.Get(ropes, true).Pairs().empty()) cache.FindContacts(ropes, 0, {&hit, 1}, {++step, false});
        return hit;
    };
    // The rope is 0.3 away both before and after, so only the swept search can find the hit. The
    // normal points up because B began above A.
    const ContactResult through = move(0.3f, -0.3f);
    EXPECT_EQ(through.Flags, Tested | Keep | Swept);
    EXPECT_EQ(through.Normal, Up);
    // The radii add up to 0.1 and contacts are kept up to 0.11. At 0.105 the pair is near enough
    // to keep although a plane parts it; at 0.115 it is only parted.
    EXPECT_EQ(move(0.3f, 0.105f).Flags, Tested | Keep | SeparatingPlane);
    EXPECT_EQ(move(0.3f, 0.115f).Flags, Tested | SeparatingPlane);
    // The first move recorded heights from -0.305 to 0.305, skin included, so the next two stay
    // inside and reuse the list.
    EXPECT_EQ(cache.Builds, 1);
    ++ropes[0].TopologyVersion;
    move(0.2f, 0.2f);
    // The raised topology version caused the second build, with an envelope from 0.195 to 0.205
    // around this rope; 0.206 leaves it and causes the third.
    move(0.2f, 0.206f);
    EXPECT_EQ(cache.Builds, 3);

    const Pose start{{-1, 0, 0}, {1, 0, 0}, {0, 0.3f, -1}, {0, 0.3f, 1}};
    EXPECT_TRUE(MotionSafe(start, {start.A0, start.A1, {0, 0.2f, -1}, {0, 0.2f, 1}}, 0.1f));
    // The end is as far away as the start, so the answer must come from the way between them.
    EXPECT_FALSE(MotionSafe(start, {start.A0, start.A1, {0, -0.3f, -1}, {0, -0.3f, 1}}, 0.1f));
}

}  // namespace
}  // namespace DadaZARA
