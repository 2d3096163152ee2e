/*
 * Rectangle arithmetic on two corners; each operation returns a new value and leaves its operands
 * alone. Nothing puts the corners in order, so a box can be inside out. Intersection gives such a
 * box when its operands lie apart, and Empty reports it.
 */
#pragma once
#include <glm/common.hpp>
#include <glm/vec2.hpp>

namespace engine {

// An edge-aligned rectangle; y goes up.
struct Box {
    glm::vec2 min{0}, max{0};

    static Box FromSize(glm::vec2 corner, glm::vec2 size) { return {corner, corner + size}; }
    static Box Around(glm::vec2 centre, glm::vec2 size) { return {centre - size * 0.5f, centre + size * 0.5f}; }

    glm::vec2 Size() const { return max - min; }
    glm::vec2 Centre() const { return (min + max) * 0.5f; }
    // From (0, 0) at the lower left to (1, 1) at the upper right corner.
    glm::vec2 At(glm::vec2 share) const { return min + Size() * share; }
    bool Empty() const { return max.x <= min.x || max.y <= min.y; }
    // The left and lower edges belong to the box, the right and upper ones do not, so a point on
    // the border of two neighbours lies in one only.
    bool Contains(glm::vec2 point) const {
        return point.x >= min.x && point.y >= min.y && point.x < max.x && point.y < max.y;
    }
    Box Intersection(const Box& other) const { return {glm::max(min, other.min), glm::min(max, other.max)}; }
    Box Joined(const Box& other) const { return {glm::min(min, other.min), glm::max(max, other.max)}; }
    // A negative `by` shrinks the box.
    Box Grown(float by) const { return {min - by, max + by}; }
    bool operator==(const Box&) const = default;
};

}  // namespace engine
