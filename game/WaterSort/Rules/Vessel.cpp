// The area below a level is the integral of x along the outline's edges, each cut off at that level. It grows with the
// level, and what stays below the lip shrinks with the angle, so halving finds both.
#include "WaterSort/Rules/Vessel.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

namespace WaterSort {

namespace {
// The point between the two at which `isBeyond` begins to hold.
template <class Test>
float Bisect(float low, float high, const Test& isBeyond) {
    for (int step = 0; step < 16; ++step) {
        const float middle = (low + high) / 2;
        (isBeyond(middle) ? high : low) = middle;
    }
    return (low + high) / 2;
}

float AcrossAt(glm::vec2 from, glm::vec2 to, float y) {
    return std::lerp(from.x, to.x, (y - from.y) / (to.y - from.y));
}
}  // namespace

glm::vec2 Turned(glm::vec2 point, float angle) {
    const float cosine = std::cos(glm::radians(angle)), sine = std::sin(glm::radians(angle));
    return {point.x * cosine - point.y * sine, point.x * sine + point.y * cosine};
}

Vessel::Vessel(std::span<const glm::vec2> rightWall) : outline(rightWall.begin(), rightWall.end()) {
    for (size_t index = rightWall.size(); index-- > 0;) {
        outline.emplace_back(-rightWall[index].x, rightWall[index].y);
        reach = std::max(reach, glm::length(rightWall[index]));
    }
}

// Level edges are left out: they neither hold anything nor cross a surface.
template <class Visit>
void Vessel::EachEdge(float angle, const Visit& visit) const {
    const glm::vec2 right = Turned({1, 0}, angle), up(-right.y, right.x);
    glm::vec2 from = right * outline.back().x + up * outline.back().y;
    for (const glm::vec2 corner : outline) {
        const glm::vec2 to = right * corner.x + up * corner.y;
        if (from.y != to.y) visit(from, to);
        from = to;
    }
}

float Vessel::AreaBelow(float level, float angle) const {
    float area = 0;
    EachEdge(angle, [&](glm::vec2 from, glm::vec2 to) {
        const float begin = std::min(from.y, level), end = std::min(to.y, level);
        if (begin != end) area += AcrossAt(from, to, (begin + end) / 2) * (end - begin);
    });
    return area;
}

float Vessel::Bottom(float angle) const {
    float lowest = reach;
    EachEdge(angle, [&](glm::vec2 from, glm::vec2 to) { lowest = std::min({lowest, from.y, to.y}); });
    return lowest;
}

float Vessel::LevelOf(float area, float angle) const {
    return Bisect(Bottom(angle), reach, [&](float level) { return AreaBelow(level, angle) >= area; });
}

glm::vec2 Vessel::Chord(float level, float angle) const {
    glm::vec2 ends(reach, -reach);
    EachEdge(angle, [&](glm::vec2 from, glm::vec2 to) {
        if ((from.y < level) == (to.y < level)) return;
        const float x = AcrossAt(from, to, level);
        ends = {std::min(ends.x, x), std::max(ends.y, x)};
    });
    return ends.x <= ends.y ? ends : glm::vec2(0);
}

float Vessel::SpillAngle(float area, glm::vec2 lip) const {
    constexpr float Steepest = 108;
    return Bisect(0, Steepest, [&](float angle) { return AreaBelow(Turned(lip, angle).y, angle) <= area; });
}

}  // namespace WaterSort
