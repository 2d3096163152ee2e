#pragma once
#include <algorithm>
#include <array>

#include "DadaZARA/Contacts/SegmentPair.h"
#include "DadaZARA/Solver/Lanes.h"

// Four segment pairs measured at once and without a branch. Measuring pairs is most of a frame's work, and one at a
// time the processor spends it waiting for divisions and guessing which end is nearest. Each lane gives what Pose does.
namespace DadaZARA {

struct Vec3Lanes {
    Lanes x, y, z;

    Vec3Lanes operator+(const Vec3Lanes& other) const { return {x + other.x, y + other.y, z + other.z}; }
    Vec3Lanes operator-(const Vec3Lanes& other) const { return {x - other.x, y - other.y, z - other.z}; }
    Vec3Lanes operator*(Lanes factor) const { return {x * factor, y * factor, z * factor}; }
    Vec3 At(int lane) const { return {x[lane], y[lane], z[lane]}; }
};

inline Lanes Dot(const Vec3Lanes& a, const Vec3Lanes& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

class PoseLanes {
public:
    using Pairs = std::array<const SegmentPair*, LaneCount>;
    // `points` is &XpbdRope::P or &XpbdRope::PPrev.
    [[gnu::always_inline]] PoseLanes(std::span<const XpbdRope> ropes, const Pairs& pairs,
                                     std::vector<Vec3> XpbdRope::* points = &XpbdRope::P) {
        std::array<const Vec3*, LaneCount> a, b;
        for (int lane = 0; lane < LaneCount; ++lane) {
            const SegmentPair& pair = *pairs[lane];
            a[lane] = &(ropes[pair.RopeA].*points)[pair.I];
            b[lane] = &(ropes[pair.RopeB].*points)[pair.J];
        }
        Gather(a, A0, A1);
        Gather(b, B0, B1);
    }

    Vec3Lanes A0, A1, B0, B1;

    Vec3Lanes Gap(Lanes s, Lanes t) const { return (B0 + (B1 - B0) * t) - (A0 + (A1 - A0) * s); }
    Lanes PlaneGap(const Vec3Lanes& normal) const {
        return Min(Dot(normal, B0 - A0), Dot(normal, B1 - A0)) - Max(Dot(normal, A1 - A0), Lanes(0));
    }
    // Between the segments' boxes, along the axis on which they are farthest apart.
    Lanes BoxGap() const {
        const auto along = [&](Lanes Vec3Lanes::* axis) {
            return Max(Min(B0.*axis, B1.*axis) - Max(A0.*axis, A1.*axis),
                       Min(A0.*axis, A1.*axis) - Max(B0.*axis, B1.*axis));
        };
        return Max(Max(along(&Vec3Lanes::x), along(&Vec3Lanes::y)), along(&Vec3Lanes::z));
    }

    struct Nearest {
        Lanes s, t, distance;
        Vec3Lanes gap;
    };
    // As RopeGeo::ClosestSegSeg, with every case computed and the right one chosen.
    [[gnu::always_inline]] Nearest Closest() const {
        const Vec3Lanes d1 = A1 - A0, d2 = B1 - B0, r = A0 - B0;
        const Lanes a = Dot(d1, d1), e = Dot(d2, d2), f = Dot(d2, r), c = Dot(d1, r), b = Dot(d1, d2), zero = 0;
        const Mask aIsLine = a > RopeGeo::PointLike, bIsLine = e > RopeGeo::PointLike;
        const Lanes divisor = a * e - b * b;
        const Lanes inner = (aIsLine & (divisor > 1e-6f * a * e)) ? Clamp01((b * f - c * e) / divisor) : zero;
        const Lanes beyond = bIsLine ? (b * inner + f) / e : Lanes(-1);
        const Lanes atAnEnd = Clamp01((beyond < 0 ? -c : b - c) / a);
        const Lanes s = (aIsLine & ((beyond < 0) | (beyond > 1))) ? atAnEnd : inner, t = Clamp01(beyond);
        const Vec3Lanes gap = Gap(s, t);
        return {s, t, __builtin_elementwise_sqrt(Dot(gap, gap)), gap};
    }

private:
    // A segment's two points are six floats in a row, read as the first four and the last four.
    [[gnu::always_inline]] static void Gather(const std::array<const Vec3*, LaneCount>& segments, Vec3Lanes& first,
                                              Vec3Lanes& second) {
        const auto columns = [&](int offset) {
            const auto row = [&](int lane) { return Load(reinterpret_cast<const float*>(segments[lane]) + offset); };
            return Transposed({row(0), row(1), row(2), row(3)});
        };
        const auto front = columns(0), back = columns(2);
        first = {front[0], front[1], front[2]};
        second = {front[3], back[2], back[3]};
    }
};

// The pairs of the four items from `first` on; the last one again where there are no more.
template <class Items, class PairOf>
PoseLanes::Pairs FourPairs(const Items& items, size_t first, const PairOf& pairOf) {
    const auto at = [&](size_t lane) { return &pairOf(items[std::min(first + lane, items.size() - 1)]); };
    return {at(0), at(1), at(2), at(3)};
}

}  // namespace DadaZARA
