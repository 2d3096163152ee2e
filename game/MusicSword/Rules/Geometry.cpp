// Two rectangles are apart when one of their four edge directions parts them (the separating axis theorem). The same
// four projections give the time of first contact of a straight fall. A swing is no straight line, so there both shapes
// are moved in steps of half their smallest side.
#include "MusicSword/Rules/Geometry.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>
#include <numbers>

namespace MusicSword {
namespace {
constexpr float Pi = std::numbers::pi_v<float>;

std::array<glm::vec2, 4> AxesOf(const Obb2D& a, const Obb2D& b) {
    return {a.AxisX, a.AxisY, b.AxisX, b.AxisY};
}

bool IsSeparatedOnAxis(const Obb2D& a, const Obb2D& b, glm::vec2 axis) {
    return std::abs(glm::dot(axis, a.Center - b.Center)) > a.ProjectRadius(axis) + b.ProjectRadius(axis);
}

// Narrows the part of the fall in which the two overlap on this axis; false when nothing is left of it.
bool ClipVerticalContact(const Obb2D& sword, const Obb2D& block, glm::vec2 axis, float& enter, float& exit) {
    const float reach = sword.ProjectRadius(axis) + block.ProjectRadius(axis);
    // After a fall of d the centres lie apart + speed * d from each other on this axis, and the
    // two overlap while that is between -reach and reach. On the upright axis with reach 30 and
    // apart 200, speed is -1, so they overlap from d = 170 to d = 230.
    const float apart = glm::dot(axis, block.Center - sword.Center), speed = -axis.y;
    // A fall at right angles to the axis changes nothing on it, so they overlap there throughout
    // or not at all, and the division below is avoided.
    if (std::abs(speed) < 1e-6f) return reach >= std::abs(apart);
    const float one = (-reach - apart) / speed, other = (reach - apart) / speed;
    enter = std::max(enter, std::min(one, other));
    exit = std::min(exit, std::max(one, other));
    return enter <= exit;
}

// A way of 100 with a smallest side of 20 gives 10 steps. The cap bounds the work, so on a way
// longer than 8 sides the steps grow beyond half a side. A way that is not a number would pass
// through the clamp and has no int value.
int ComputeSubsteps(float relativeDisplacement, float smallestExtent) {
    constexpr float MaxSubsteps = 16, MinSubstepSize = 0.0001f;
    if (!std::isfinite(relativeDisplacement)) return 1;
    const float steps = std::ceil(relativeDisplacement / std::max(smallestExtent * 0.5f, MinSubstepSize));
    return static_cast<int>(std::clamp(steps, 1.0f, MaxSubsteps));
}

// The farthest corner counts, since the tip of a turning sword covers more ground than its middle.
float MaxCornerDelta(const Corners& a, const Corners& b) {
    float most = 0;
    for (size_t i = 0; i < a.size(); ++i) most = std::max(most, glm::distance(a[i], b[i]));
    return most;
}

// Blending the corners of a turned rectangle shrinks it on the way: halfway through a turn of 60
// degrees its sides are at about 87 percent.
Corners LerpCorners(Corners a, const Corners& b, float share) {
    for (size_t i = 0; i < a.size(); ++i) a[i] = glm::mix(a[i], b[i], share);
    return a;
}
}  // namespace

// ---- Boxes

Obb2D Obb2D::FromCorners(const Corners& corners) {
    const glm::vec2 bottom = corners[3] - corners[0], left = corners[1] - corners[0];
    Obb2D box{
        .Center = (corners[0] + corners[2]) * 0.5f, .HalfX = glm::length(bottom) / 2, .HalfY = glm::length(left) / 2};
    // A side without length has no direction to normalize, so the default axis stays.
    if (box.HalfX > 0) box.AxisX = glm::normalize(bottom);
    if (box.HalfY > 0) box.AxisY = glm::normalize(left);
    return box;
}

float Obb2D::ProjectRadius(glm::vec2 axis) const {
    return HalfX * std::abs(glm::dot(axis, AxisX)) + HalfY * std::abs(glm::dot(axis, AxisY));
}

bool OverlapObbObb(const Obb2D& a, const Obb2D& b) {
    return std::ranges::none_of(AxesOf(a, b), [&](glm::vec2 axis) { return IsSeparatedOnAxis(a, b, axis); });
}

std::optional<float> TryGetVerticalContactDistance(const Obb2D& sword, const Obb2D& block) {
    // Starting at 0 makes a block that already overlaps yield 0, and one that has the sword above
    // it yield none. All axes narrow the same interval, because the shapes touch only while they
    // overlap on every axis at once.
    float enter = 0, exit = INFINITY;
    for (const glm::vec2 axis : AxesOf(sword, block))
        if (!ClipVerticalContact(sword, block, axis, enter, exit)) return {};
    return std::isfinite(enter) ? std::optional(enter) : std::nullopt;
}

std::optional<int> SweepHit(const Corners& prevSword, const Corners& currSword, Obb2D block,
                            glm::vec2 prevBlockCenter) {
    const Obb2D sword = Obb2D::FromCorners(currSword);
    const glm::vec2 center = block.Center;
    // The two ways are added, since sword and block may move towards each other.
    const int steps = ComputeSubsteps(MaxCornerDelta(prevSword, currSword) + std::abs(center.y - prevBlockCenter.y),
                                      2 * std::min({block.HalfX, block.HalfY, sword.HalfX, sword.HalfY}));
    // The pose of the last frame itself is not tested; the last step is the current pose.
    for (int step = 1; step <= steps; ++step) {
        const float share = static_cast<float>(step) / static_cast<float>(steps);
        block.Center = glm::mix(prevBlockCenter, center, share);
        if (OverlapObbObb(Obb2D::FromCorners(LerpCorners(prevSword, currSword, share)), block)) return steps;
    }
    return {};
}

// ---- The arc

float EllipseArcSpeed(float a, float b, float p) {
    // This is length per radian, not per unit of p, which is why EllipticArcLength multiplies by
    // Pi. With half axes 200 and 100 it is 200 at the top and 100 at the ends.
    return std::hypot(a * std::sin(p * Pi), b * std::cos(p * Pi));
}

float EllipseVerticalDist(float, float b, float p1, float p2) {
    return std::abs(b * std::sin(p2 * Pi) - b * std::sin(p1 * Pi));
}

// By Simpson's rule.
float EllipticArcLength(float a, float b, float p1, float p2) {
    constexpr int Panels = 16;
    const float step = std::abs(p2 - p1) / Panels;
    float sum = 0;
    for (int panel = 0; panel < Panels; ++panel) {
        const float p = std::min(p1, p2) + static_cast<float>(panel) * step;
        sum += EllipseArcSpeed(a, b, p) + 4 * EllipseArcSpeed(a, b, p + step / 2) + EllipseArcSpeed(a, b, p + step);
    }
    return sum * step / 6 * Pi;
}

glm::vec2 SwordArc::Pose::Place(glm::vec2 onSword) const {
    const glm::vec2 across(std::cos(glm::radians(degrees)), std::sin(glm::radians(degrees)));
    return offset + across * onSword.x + glm::vec2(-across.y, across.x) * onSword.y;
}

SwordArc::Pose SwordArc::EvaluatePose(float x) const {
    const auto [hilt, focus] = Fun1(Fun2(x, trajectoryM), ellipseA, ellipseB, FocalDistance());
    // The angle is that of the line from F to P. With the default fields, x = 0.5 gives no offset
    // and 0 degrees, and x = 0 puts the hilt 200 to the right and 100 down, with the blade at -90
    // degrees.
    return {ellipseCenterOffset + hilt, glm::degrees(std::atan2(focus.x - hilt.x, hilt.y - focus.y))};
}

float SwordArc::FocalDistance() const {
    // An ellipse that is not wider than high gets 0, so F then stays in the centre.
    return std::sqrt(std::max(ellipseA * ellipseA - ellipseB * ellipseB, 0.0f));
}

std::pair<glm::vec2, glm::vec2> SwordArc::Fun1(float p, float a, float b, float c) {
    return {{a * std::cos(Pi * p), b * std::sin(Pi * p)}, {std::clamp(p, 0.0f, 1.0f) * 2 * c - c, 0}};
}

}  // namespace MusicSword
