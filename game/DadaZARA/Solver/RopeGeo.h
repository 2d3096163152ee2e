#pragma once
#include <span>

#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

// A place on each of two segments, 0 at its first point and 1 at its second.
struct SegmentPlaces {
    float S = 0, T = 0;
};

// Segments and polylines in space.
namespace RopeGeo {

inline constexpr float PointLike = 1e-8f;  // a squared length

Vec3 ClosestPointOnSegment(Vec3 a, Vec3 b, Vec3 point);

// Parallel segments are measured from the start of the first.
inline SegmentPlaces ClosestSegSeg(Vec3 p1, Vec3 q1, Vec3 p2, Vec3 q2) {
    const Vec3 d1 = q1 - p1, d2 = q2 - p2, r = p1 - p2;
    const float a = Squared(d1), e = Squared(d2), f = Dot(d2, r);
    if (a <= PointLike) [[unlikely]]
        return {0, e <= PointLike ? 0 : Clamp01(f / e)};
    const float c = Dot(d1, r);
    if (e <= PointLike) [[unlikely]]
        return {Clamp01(-c / a), 0};

    const float b = Dot(d1, d2), divisor = a * e - b * b;
    const float s = divisor > 1e-6f * a * e ? Clamp01((b * f - c * e) / divisor) : 0;
    const float t = (b * s + f) / e;
    if (t < 0) return {Clamp01(-c / a), 0};
    if (t > 1) return {Clamp01((b - c) / a), 1};
    return {s, t};
}

inline float SegSegDistance(Vec3 p1, Vec3 q1, Vec3 p2, Vec3 q2) {
    const auto [s, t] = ClosestSegSeg(p1, q1, p2, q2);
    return Length(Lerp(p2, q2, t) - Lerp(p1, q1, s));
}

float PolylineLength(std::span<const Vec3> points);

struct PolylineGap {
    float distance = Sqrt(LargestFloat);  // so far when one of the lines has no segment
    int segmentA = 0, segmentB = 0;
    Vec3 pointA{0}, pointB{0};
};
PolylineGap PolylineDistance(std::span<const Vec3> a, std::span<const Vec3> b);

}  // namespace RopeGeo

// Shadows on the floor: heights are ignored.
namespace RopeIntersection {

// Whether two ropes cross or touch anywhere but at an end of one of them. A rope does not cross itself.
bool IntersectsXZ(std::span<const Vec3> a, std::span<const Vec3> b);
// Of the line from a to b: 1, -1, or 0 for on it.
int Side(Vec3 a, Vec3 b, Vec3 point);
bool OnSegment(Vec3 point, Vec3 a, Vec3 b);
bool SharedPin(Vec3 pin, Vec3 p, Vec3 q, Vec3 r, Vec3 s);  // on both p–q and r–s

}  // namespace RopeIntersection
}  // namespace DadaZARA
