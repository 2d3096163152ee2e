/*
 * Finds overlapping segment boxes by sorting them along one axis and sweeping over them. Prepare
 * makes the boxes and SortSegments lays them out in sorted arrays; this must happen before
 * BuildPairs or Query, which both search those arrays through Sweep. Build does the preparation
 * and the pairing in one call. Pairs and query results name ropes by their place in the span given
 * to Prepare, so BuildPairs needs the same ropes in the same order.
 */
#include "DadaZARA/Contacts/RopeContacts.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

#include "DadaZARA/Solver/Lanes.h"

namespace DadaZARA {
namespace {

// A number that sorts as the float does, with NaN before everything: the order is total whatever a rope holds.
uint32_t SortKey(float value) {
    if (std::isnan(value)) return 0;
    // Adding zero turns -0 into +0, so that the two get equal keys.
    const auto bits = std::bit_cast<uint32_t>(value + 0.0f);
    // Negative floats grow in their bits as they fall in value, so they are inverted; the others
    // get the top bit and land above them. -1 becomes 0x407FFFFF, 0 becomes 0x80000000 and 1
    // becomes 0xBF800000.
    return bits >> 31 ? ~bits : bits | 0x8000'0000;
}

// By the upper half, a byte at a time; equal keys keep their order.
void RadixSort(std::vector<uint64_t>& values, std::vector<uint64_t>& spare) {
    // One pass counts all four digits, because reordering the values does not change how often a
    // digit occurs.
    std::array<std::array<uint32_t, 256>, 4> places{};
    const auto digit = [](uint64_t value, size_t byte) { return value >> (32 + 8 * byte) & 0xFF; };
    for (const uint64_t value : values)
        for (size_t byte = 0; byte < 4; ++byte) ++places[byte][digit(value, byte)];
    spare.resize(values.size());
    for (size_t byte = 0; byte < 4; ++byte) {
        uint32_t next = 0;
        // Turns counts into starting places: 3, 0, 2 become 0, 3, 3.
        for (uint32_t& place : places[byte]) next += std::exchange(place, next);
        // Going through the values in order keeps equal digits in order, without which a later
        // pass would undo the earlier ones.
        for (const uint64_t value : values) spare[places[byte][digit(value, byte)]++] = value;
        values.swap(spare);
    }
}

}  // namespace

void RopeContacts::Prepare(std::span<const XpbdRope> ropes, const Boxes& boxes) {
    entries.clear();
    Bounds3 extent;
    for (int order = 0; order < std::ssize(ropes); ++order) {
        const XpbdRope& rope = ropes[order];
        if (rope.Retracted) continue;
        // A rope of radius 0.05 gets 0.0575 with the default boxes, and 0.055 when swept with an
        // envelope of 0.005 and a smaller minimum padding.
        const float padding = boxes.projectToXZ
                                  ? boxes.minimumPadding
                                  : Max(rope.Radius * (boxes.swept ? 1 : 1.15f), boxes.minimumPadding) + boxes.envelope;
        const std::vector<Vec3>& before = boxes.swept ? rope.PPrev : rope.P;
        // Neighbouring segments share a particle, so its box is carried over to the next one. A
        // rope in play must have at least one particle.
        Bounds3 first = Bounds3::Of(rope.P[0], before[0]);
        for (int i = 0; i < rope.SegCount(); ++i) {
            const Bounds3 second = Bounds3::Of(rope.P[i + 1], before[i + 1]);
            Bounds3 box = first.With(second);
            if (boxes.projectToXZ) box = {Horizontal(box.Min), Horizontal(box.Max)};
            box = box.Grown(padding);
            entries.push_back({box, {order, i}});
            extent = extent.With(box);
            first = second;
        }
    }
    SortSegments(extent);
}

// Exchanges x with the sweep's axis: with axis 1, (1, 5, 2) becomes (5, 1, 2). Overlap is
// unaffected as long as stored and queried boxes are both turned.
Bounds3 RopeContacts::InSweepOrder(Bounds3 box) const {
    const auto turned = [&](Vec3 point) {
        return axis == 0 ? point : axis == 1 ? Vec3(point.y, point.x, point.z) : Vec3(point.z, point.y, point.x);
    };
    return {turned(box.Min), turned(box.Max)};
}

void RopeContacts::SortSegments(const Bounds3& extent) {
    const Vec3 size = extent.Max - extent.Min;
    // A tie between x and z goes to x, and y must beat both.
    axis = size.y > size.x && size.y > size.z ? 1 : size.x < size.z ? 2 : 0;

    const size_t count = entries.size();
    order.resize(count);
    // The key fills the upper half and the entry's index the lower, so the sort carries the index
    // along and boxes with equal keys stay in rope order.
    for (size_t i = 0; i < count; ++i) order[i] = uint64_t{SortKey(InSweepOrder(entries[i].box).Min.x)} << 32 | i;
    RadixSort(order, spare);

    segments.resize(count);
    sweepMax.resize(count);
    // Loading several lanes from the last box reads beyond it, so each array has room for one more
    // group.
    for (auto* values : {&minX, &maxX, &minY, &maxY, &minZ, &maxZ}) values->resize(count + LaneCount);
    float farthest = -LargestFloat;
    for (size_t i = 0; i < count; ++i) {
        const Entry& entry = entries[static_cast<uint32_t>(order[i])];
        const Bounds3 box = InSweepOrder(entry.box);
        segments[i] = entry.segment;
        minX[i] = box.Min.x, minY[i] = box.Min.y, minZ[i] = box.Min.z;
        maxX[i] = box.Max.x, maxY[i] = box.Max.y, maxZ[i] = box.Max.z;
        // A running maximum never falls, which Query needs for its binary search: ends at 3, 9, 4
        // give 3, 9, 9.
        sweepMax[i] = farthest = Max(box.Max.x, farthest);
    }
    // The last group of lanes is filled up with boxes that overlap nothing.
    std::fill_n(minX.begin() + std::ssize(segments), LaneCount, NAN);
}

// Calls `found` with the place of every box from `first` on that overlaps `box`, in order.
template <class Found>
void RopeContacts::Sweep(size_t first, const Bounds3& box, const Found& found) const {
    // Written as a negation so that a NaN beginning, which sorts first, does not end the sweep
    // before the real boxes.
    const auto reaches = [&](size_t i) { return i < segments.size() && !(minX[i] > box.Max.x); };
    for (size_t block = first; reaches(block); block += 64) {
        // Collected first: which boxes overlap is too irregular to branch on.
        uint64_t overlapping = 0;
        // One bit for each box of the block. A comparison with NaN is false, so such boxes and the
        // filling never set a bit.
        for (size_t i = block; i < block + 64 && reaches(i); i += LaneCount)
            overlapping |= uint64_t{Bits((Load(&minX[i]) <= box.Max.x) & (Load(&maxX[i]) >= box.Min.x) &
                                         (Load(&minY[i]) <= box.Max.y) & (Load(&maxY[i]) >= box.Min.y) &
                                         (Load(&minZ[i]) <= box.Max.z) & (Load(&maxZ[i]) >= box.Min.z))}
                           << (i - block);
        // Takes the lowest set bit and clears it, which reports the places in rising order: bits 1
        // and 3 give block + 1 and block + 3.
        for (; overlapping; overlapping &= overlapping - 1) found(block + std::countr_zero(overlapping));
    }
}

void RopeContacts::BuildPairs(std::span<const XpbdRope> ropes, Skip skip, size_t maxPairs, size_t phase) {
    pairs.clear();
    const size_t count = segments.size();
    // The phase only turns the order of the outer loop, so without a limit the same pairs are
    // found from any start. An empty list must not reach the remainder.
    for (size_t turn = 0, i = count ? phase % count : 0; turn < count; ++turn, i = i + 1 < count ? i + 1 : 0) {
        const Segment a = segments[i];
        const auto neighbors = [&](int other) {
            return skip == Skip::Adjacent ? std::abs(a.Index - other) <= 1
                                          : ropes[a.RopeOrder].NearbySegments(a.Index, other);
        };
        // Looking only at later places reports a pair once and keeps a box from meeting itself.
        Sweep(i + 1, {{minX[i], minY[i], minZ[i]}, {maxX[i], maxY[i], maxZ[i]}}, [&](size_t place) {
            const Segment b = segments[place];
            if (a.RopeOrder != b.RopeOrder || !neighbors(b.Index))
                pairs.push_back({a.RopeOrder, a.Index, b.RopeOrder, b.Index});
        });
        // Tested after a whole box, whose last pairs may exceed the limit and are cut off.
        if (pairs.size() >= maxPairs) return pairs.resize(maxPairs);
    }
}

void RopeContacts::Build(std::span<const XpbdRope> ropes, const Boxes& boxes, Skip skip) {
    Prepare(ropes, boxes);
    BuildPairs(ropes, skip);
}

void RopeContacts::BuildProjectedPairs(std::span<const XpbdRope> ropes, float padding) {
    Build(ropes, {.swept = true, .minimumPadding = padding, .projectToXZ = true});
}

void RopeContacts::Query(const Bounds3& box, std::vector<Segment>& results) const {
    results.clear();
    const Bounds3 turned = InSweepOrder(box);
    // Every box before this place ends short of the queried one. With running maxima 3, 9, 9 a box
    // beginning at 5 starts at place 1; the box at place 2 that ends at 4 is still visited, and
    // rejected by Sweep.
    const auto first = std::ranges::lower_bound(sweepMax, turned.Min.x) - sweepMax.begin();
    Sweep(static_cast<size_t>(first), turned, [&](size_t place) { results.push_back(segments[place]); });
}

}  // namespace DadaZARA
