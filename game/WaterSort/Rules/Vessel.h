#pragma once
#include <glm/vec2.hpp>
#include <span>
#include <vector>

namespace WaterSort {

// Where a drink stands in a bottle that is tilted, seen from the side: it covers the same area however the bottle is
// held. Angles are degrees counter-clockwise about the origin; a level is a height after that turn.
class Vessel {
public:
    // The right wall from the bottom to the mouth; the left one is its mirror image in x = 0.
    explicit Vessel(std::span<const glm::vec2> rightWall);

    float AreaBelow(float level, float angle) const;
    float LevelOf(float area, float angle) const;
    float Bottom(float angle) const;
    glm::vec2 Chord(float level, float angle) const;  // the left and the right end of the surface

    // How far it must lean for so much drink to reach `lip`, a point of the mouth's left half.
    float SpillAngle(float area, glm::vec2 lip) const;

private:
    template <class Visit>
    void EachEdge(float angle, const Visit& visit) const;

    std::vector<glm::vec2> outline;  // counter-clockwise
    float reach = 0;                 // of the farthest point
};

glm::vec2 Turned(glm::vec2 point, float angle);

}  // namespace WaterSort
