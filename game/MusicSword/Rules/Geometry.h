#pragma once
#include <array>
#include <glm/vec2.hpp>
#include <optional>
#include <utility>

// Where the sword stands and what it meets, without nodes.
namespace MusicSword {

// ---- Boxes

using Corners = std::array<glm::vec2, 4>;  // bottom left, top left, top right, bottom right

// A rectangle that may be turned.
struct Obb2D {
    glm::vec2 Center{0}, AxisX{1, 0}, AxisY{0, 1};
    float HalfX = 0, HalfY = 0;

    static Obb2D FromCorners(const Corners& corners);
    float ProjectRadius(glm::vec2 axis) const;
};

bool OverlapObbObb(const Obb2D& a, const Obb2D& b);  // touching counts

// How far the block falls straight down until it first touches the sword; none when it passes beside it.
std::optional<float> TryGetVerticalContactDistance(const Obb2D& sword, const Obb2D& block);

// Whether the two met between the last frame and this one: the number of steps that the way was cut into, or none.
std::optional<int> SweepHit(const Corners& prevSword, const Corners& currSword, Obb2D block, glm::vec2 prevBlockCenter);

// ---- The arc

// On an ellipse with the half axes a and b; p runs in half turns from its right end over the top.
float EllipseArcSpeed(float a, float b, float p);
float EllipseVerticalDist(float a, float b, float p1, float p2);
float EllipticArcLength(float a, float b, float p1, float p2);

// The hilt P slides along the upper half of an ellipse. The blade points away from F, which slides the other way
// between the two foci, so the sword leans into its swing:
//
//              . - - - .    /
//          .               P
//         |     F              |
//      x = 1                  x = 0
struct SwordArc {
    float ellipseA = 200, ellipseB = 100;
    glm::vec2 ellipseCenterOffset{0, -100};  // from where the sword rests
    float trajectoryM = 0;                   // the share that is cut away, half at each end

    struct Pose {
        glm::vec2 offset;  // of the hilt, from where it rests
        float degrees;     // counter-clockwise from upright
        glm::vec2 Place(glm::vec2 onSword) const;
    };
    Pose EvaluatePose(float x) const;
    float FocalDistance() const;

    static std::pair<glm::vec2, glm::vec2> Fun1(float p, float a, float b, float c);  // P and F
    static float Fun2(float x, float m) { return m * 0.5f + (1 - m) * x; }            // p
};

}  // namespace MusicSword
