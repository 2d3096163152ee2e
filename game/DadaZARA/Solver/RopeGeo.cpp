/*
 * Measures distances between segments and polylines in space, and tells whether the shadows of two
 * ropes cross on the floor. Both searches go through all pairs of segments but use bounding boxes
 * to pass over those that cannot matter. The shadow test builds on Side, which gives 0 within a
 * small tolerance of a line; OnSegment limits that line to a segment, and SegmentsCross combines
 * both and forgives contact at a rope's end.
 */
#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA {

Vec3 RopeGeo::ClosestPointOnSegment(Vec3 a, Vec3 b, Vec3 point) {
    const float squared = Squared(b - a);
    // A point beyond the end gives a share above 1, such as 1.3, and is clamped to b. For a
    // point-like segment the division would be by almost nothing, so a stands for all of it.
    return squared < PointLike ? a : Lerp(a, b, Clamp01(Dot(point - a, b - a) / squared));
}

float RopeGeo::PolylineLength(std::span<const Vec3> points) {
    float length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += Length(points[i] - points[i - 1]);
    return length;
}

RopeGeo::PolylineGap RopeGeo::PolylineDistance(std::span<const Vec3> a, std::span<const Vec3> b) {
    PolylineGap nearest;
    float best = LargestFloat;
    for (size_t i = 0; i + 1 < a.size(); ++i)
        for (size_t j = 0; j + 1 < b.size(); ++j) {
            const Bounds3 one = Bounds3::Of(a[i], a[i + 1]), other = Bounds3::Of(b[j], b[j + 1]);
            // The gap between the boxes is never more than that between the segments. Boxes 3
            // apart in x and 4 in z give 25, so with a best of 16 the pair is passed over.
            if (Squared(glm::max(glm::max(one.Min - other.Max, other.Min - one.Max), 0.0f)) >= best) continue;
            const auto [s, t] = ClosestSegSeg(a[i], a[i + 1], b[j], b[j + 1]);
            const Vec3 onA = Lerp(a[i], a[i + 1], s), onB = Lerp(b[j], b[j + 1], t);
            // Written this way round, a NaN distance is not taken as the nearest.
            if (!(Squared(onB - onA) < best)) continue;
            best = Squared(onB - onA);
            nearest = {Sqrt(best), static_cast<int>(i), static_cast<int>(j), onA, onB};
        }
    return nearest;
}

namespace RopeIntersection {
namespace {

constexpr float Tolerance = 1e-5f;

bool ShadowsApart(const Bounds3& a, const Bounds3& b, float margin) {
    return a.Max.x + margin < b.Min.x || b.Max.x + margin < a.Min.x || a.Max.z + margin < b.Min.z ||
           b.Max.z + margin < a.Min.z;
}

// Of two segments on one line, along the axis on which they extend more.
float Overlap(const Bounds3& a, const Bounds3& b) {
    const Vec3 extent = glm::max(a.Max - a.Min, b.Max - b.Min);
    // On the shorter axis a line may hardly extend at all, and its overlap would say nothing.
    // Spans 0 to 4 and 3 to 9 overlap by 1; a gap comes out negative.
    const int axis = extent.x >= extent.z ? 0 : 2;
    return Min(a.Max[axis], b.Max[axis]) - Max(a.Min[axis], b.Min[axis]);
}

bool SegmentsCross(Vec3 p, Vec3 q, Vec3 r, Vec3 s, std::span<const Vec3> ropeEnds) {
    const int sideR = Side(p, q, r), sideS = Side(p, q, s), sideP = Side(r, s, p), sideQ = Side(r, s, q);
    // Opposite sides both ways mean a true crossing. Ends that lie on the other segment give a
    // side of 0 and need tests of their own.
    const bool touch = (sideR * sideS < 0 && sideP * sideQ < 0) || OnSegment(r, p, q) || OnSegment(s, p, q) ||
                       OnSegment(p, r, s) || OnSegment(q, r, s);
    if (!touch) return false;
    const bool inLine = sideR == 0 && sideS == 0 && sideP == 0 && sideQ == 0;
    // Ropes that run along one another count as crossing even if they share an end, so this comes
    // before the pins.
    if (inLine && Overlap(Bounds3::Of(p, q), Bounds3::Of(r, s)) > Tolerance) return true;
    // Segments that are not in line meet in one point, so a rope's end on both of them is that
    // point.
    for (const Vec3 end : ropeEnds)
        if (SharedPin(end, p, q, r, s)) return false;
    return true;
}

}  // namespace

bool IntersectsXZ(std::span<const Vec3> a, std::span<const Vec3> b) {
    if (a.size() < 2 || b.size() < 2 || a.data() == b.data()) return false;
    const Bounds3 allOfB = Bounds3::Of(b);
    if (ShadowsApart(Bounds3::Of(a), allOfB, 0)) return false;

    const Vec3 ropeEnds[] = {a.front(), a.back(), b.front(), b.back()};
    for (size_t i = 0; i + 1 < a.size(); ++i) {
        const Bounds3 segment = Bounds3::Of(a[i], a[i + 1]);
        if (ShadowsApart(segment, allOfB, Tolerance)) continue;
        for (size_t j = 0; j + 1 < b.size(); ++j)
            if (!ShadowsApart(segment, Bounds3::Of(b[j], b[j + 1]), Tolerance) &&
                SegmentsCross(a[i], a[i + 1], b[j], b[j + 1], ropeEnds))
                return true;
    }
    return false;
}

// The cross product is the distance from the line times the length of a–b, so the tolerance grows
// with that length too. From (0, 0) to (2, 0) in x and z, a point at z = 1 gives 2 and hence 1. If
// a equals b the result is 0 for every point.
int Side(Vec3 a, Vec3 b, Vec3 point) {
    const double x = double{b.x} - a.x, z = double{b.z} - a.z;
    const double cross = x * (double{point.z} - a.z) - z * (double{point.x} - a.x);
    const double tolerance = (std::abs(x) + std::abs(z)) * 1e-5;
    return (cross > tolerance) - (cross < -tolerance);
}

// Side alone would accept the whole endless line, and the box alone the empty corners beside a
// slanting segment.
bool OnSegment(Vec3 point, Vec3 a, Vec3 b) {
    const Bounds3 box = Bounds3::Of(a, b).Grown(Tolerance);
    return point.x >= box.Min.x && point.x <= box.Max.x && point.z >= box.Min.z && point.z <= box.Max.z &&
           Side(a, b, point) == 0;
}

bool SharedPin(Vec3 pin, Vec3 p, Vec3 q, Vec3 r, Vec3 s) {
    return OnSegment(pin, p, q) && OnSegment(pin, r, s);
}

}  // namespace RopeIntersection
}  // namespace DadaZARA
