/*
 * Decides whether two segments that move straight from one pose to another come too near.
 * FindSweptContact steps forward from the start until they touch or no longer can, while
 * MotionSafe halves the way until every part is proven clear. What stays undecided counts as a
 * touch in the one and as not safe in the other.
 */
#include "DadaZARA/Contacts/SegmentPair.h"

// Both tests advance conservatively: no two points of the segments approach faster than their fastest pair of ends, so
// segments that are d apart cannot meet before d / speed of the way has passed.
namespace DadaZARA {
namespace {

// Movement over the whole way, so a distance divided by it is a share of that way between 0 and 1.
float ApproachSpeed(const Pose& start, const Pose& end) {
    const Vec3 a0 = end.A0 - start.A0, a1 = end.A1 - start.A1, b0 = end.B0 - start.B0, b1 = end.B1 - start.B1;
    return Sqrt(Max(Max(Squared(a0 - b0), Squared(a0 - b1)), Max(Squared(a1 - b0), Squared(a1 - b1))));
}

struct Bisection {
    const Pose &start, &end;
    float clearance, speed;
    // Shared by both halves of every split, so it limits the measurements of the whole search.
    int remaining = 16;

    bool IntervalSafe(float from, float to, int depth) {
        if (remaining-- <= 0) return false;
        const float middle = (from + to) / 2, distance = start.Towards(end, middle).Distance();
        // From the middle, either end is half the interval away. A distance of 0.5 and a speed of
        // 0.6 over the full way leave at least 0.2.
        if (clearance <= distance - 0.5f * (to - from) * speed) return true;
        if (depth > 9 || distance < clearance) return false;
        return IntervalSafe(from, middle, depth + 1) && IntervalSafe(middle, to, depth + 1);
    }
};

}  // namespace

Vec3 Pose::NormalAcross() const {
    const Vec3 across = glm::cross(A1 - A0, B1 - B0);
    const float length = Length(across);
    return length > 1e-5f ? across / length : Up;
}

bool FindSweptContact(const Pose& start, const Pose& end, float radius, SegmentGap& gap) {
    if (gap.Distance <= radius + SweptSlack) return true;
    const float speed = ApproachSpeed(start, end);
    if (speed < 1e-7f || speed < gap.Distance - radius) return false;

    float passed = 0;
    for (int round = 0;; ++round) {
        // Nine tenths of the possible advance stays short of the meeting; the minimum keeps the
        // search moving when the gap is almost closed.
        passed += Max(0.9f * (gap.Distance - radius) / speed, 0.0001f);
        if (passed > 1) return false;
        if (round == 9) return true;
        gap = start.Towards(end, passed).Measure();
        if (gap.Distance <= radius + SweptSlack) return true;
        if (gap.Distance - radius > speed * (1 - passed)) return false;
    }
}

bool MotionSafe(const Pose& start, const Pose& end, float clearance) {
    const SegmentGap gap = start.Measure();
    clearance = Min(clearance, gap.Distance);
    if (clearance <= 0) return true;
    // All points move straight, so a plane gap that suffices at both ends suffices in between.
    if (gap.Distance > 1e-5f && clearance <= Min(start.PlaneGap(gap.Normal), end.PlaneGap(gap.Normal))) return true;
    return Bisection{start, end, clearance, ApproachSpeed(start, end)}.IntervalSafe(0, 1, 0);
}

}  // namespace DadaZARA
