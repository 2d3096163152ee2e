#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "DadaZARA/Contacts/SegmentPair.h"

namespace DadaZARA {

// Finds the segments that may touch: one box for each segment of every rope in play, sorted along the axis on which
// they spread most, and swept. It holds the result of its last build and keeps its memory.
class RopeContacts {
public:
    struct Segment {
        int RopeOrder, Index;
        auto operator<=>(const Segment&) const = default;  // by rope, then by edge
    };

    struct Boxes {
        bool swept = false;        // around the start of the substep too
        float minimumPadding = 0;  // otherwise the rope's radius, or 1.15 of it when not swept
        float envelope = 0;        // on top of that
        bool projectToXZ = false;  // shadows on the floor, with the minimum padding alone
    };
    void Prepare(std::span<const XpbdRope> ropes, const Boxes& boxes);

    // Which pairs within one rope are left out.
    enum class Skip { Adjacent, MaterialNeighbors };
    // In the order of the sweep, which is the order in which contacts are solved. A is the one that begins first.
    // Who can afford only `maxPairs` begins the sweep at another `phase` each time, so that all get their turn; a
    // world takes them all.
    void BuildPairs(std::span<const XpbdRope> ropes, Skip skip, size_t maxPairs = SIZE_MAX, size_t phase = 0);
    void Build(std::span<const XpbdRope> ropes, const Boxes& boxes, Skip skip = Skip::MaterialNeighbors);
    void BuildProjectedPairs(std::span<const XpbdRope> ropes, float padding);
    std::span<const SegmentPair> Pairs() const { return pairs; }

    // Replaces `results` by the prepared segments whose boxes overlap this one.
    void Query(const Bounds3& box, std::vector<Segment>& results) const;

private:
    void SortSegments(const Bounds3& extent);
    Bounds3 InSweepOrder(Bounds3 box) const;
    template <class Found>
    void Sweep(size_t first, const Bounds3& box, const Found& found) const;

    struct Entry {
        Bounds3 box;
        Segment segment;
    };
    std::vector<Entry> entries;          // rope by rope
    std::vector<uint64_t> order, spare;  // where a box begins, and its place in `entries`
    int axis = 0;

    // Sorted, with the sweep's axis in x, and one array for each coordinate so that several boxes are tested at once.
    std::vector<float> minX, maxX, minY, maxY, minZ, maxZ;
    std::vector<float> sweepMax;  // the largest maxX up to each box
    std::vector<Segment> segments;
    std::vector<SegmentPair> pairs;
};

}  // namespace DadaZARA
