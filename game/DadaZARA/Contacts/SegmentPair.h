#pragma once
#include <span>

#include "DadaZARA/Solver/RopeGeo.h"
#include "DadaZARA/Solver/XpbdRope.h"

// Two segments, A and B, and how near they come. A radius is always the sum of both ropes'.
namespace DadaZARA {

// Segment I of one rope and segment J of another, or of the same.
struct SegmentPair {
    int RopeA, I, RopeB, J;
};

// Where two segments are nearest.
struct SegmentGap {
    float S = 0, T = 0, Distance = 0;
    Vec3 Normal{0};  // from A to B
};

// Both segments of a pair at one moment. PoseLanes measures four of them at once and must give the same.
struct Pose {
    Vec3 A0, A1, B0, B1;

    static Pose Now(std::span<const XpbdRope> ropes, const SegmentPair& pair) {
        return Of(&ropes[pair.RopeA].P[pair.I], &ropes[pair.RopeB].P[pair.J]);
    }
    // At the start of the substep.
    static Pose Before(std::span<const XpbdRope> ropes, const SegmentPair& pair) {
        return Of(&ropes[pair.RopeA].PPrev[pair.I], &ropes[pair.RopeB].PPrev[pair.J]);
    }
    static Pose Of(const Vec3* a, const Vec3* b) { return {a[0], a[1], b[0], b[1]}; }
    Pose Towards(const Pose& end, float share) const {
        return {Lerp(A0, end.A0, share), Lerp(A1, end.A1, share), Lerp(B0, end.B0, share), Lerp(B1, end.B1, share)};
    }

    SegmentPlaces Closest() const { return RopeGeo::ClosestSegSeg(A0, A1, B0, B1); }
    float Distance() const { return RopeGeo::SegSegDistance(A0, A1, B0, B1); }
    Vec3 Gap(float s, float t) const { return Lerp(B0, B1, t) - Lerp(A0, A1, s); }
    // Of segments that meet: across both, or else up.
    Vec3 Normal(Vec3 gap, float distance) const { return distance > 1e-6f ? gap * (1 / distance) : NormalAcross(); }
    SegmentGap Measure() const {
        const auto [s, t] = Closest();
        const Vec3 gap = Gap(s, t);
        const float distance = Length(gap);
        return {s, t, distance, Normal(gap, distance)};
    }

    // How far all of B lies beyond all of A.
    float PlaneGap(Vec3 normal) const {
        return Min(Dot(normal, B0 - A0), Dot(normal, B1 - A0)) - Max(Dot(normal, A1 - A0), 0);
    }
    bool SeparatedOnPlane(Vec3 normal, float clearance) const { return PlaneGap(normal) > clearance; }

private:
    Vec3 NormalAcross() const;
};

inline constexpr float SweptSlack = 0.0005f;  // this near is touching

// Whether a `gap` that was along `normal` now points against it, without having slipped far aside: the two have gone
// through each other.
inline bool PassedThrough(Vec3 gap, Vec3 normal, float radius) {
    const float along = Dot(gap, normal);
    return along < 0 && Squared(gap - normal * along) < 1.1f * radius * radius;
}

// Whether the segments touch on their straight way from `start` to `end`. `gap` comes in as that of `start`; its places
// and normal go out as those of the touch. A case that cannot be decided in nine rounds is a touch.
bool FindSweptContact(const Pose& start, const Pose& end, float radius, SegmentGap& gap);

// Whether they surely stay `clearance` apart on that way, or as far as they were if that is less. No world asks.
bool MotionSafe(const Pose& start, const Pose& end, float clearance);

}  // namespace DadaZARA
