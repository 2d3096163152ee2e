#pragma once
#include <glm/common.hpp>
#include <glm/vec2.hpp>

namespace engine {

// An upright rectangle; y points up.
struct Rect {
    glm::vec2 min{0}, max{0};

    static Rect FromSize(glm::vec2 corner, glm::vec2 size) { return {corner, corner + size}; }
    static Rect Around(glm::vec2 center, glm::vec2 size) { return {center - size * 0.5f, center + size * 0.5f}; }

    glm::vec2 Size() const { return max - min; }
    glm::vec2 Center() const { return (min + max) * 0.5f; }
    // From (0, 0) at the lower left to (1, 1) at the upper right corner.
    glm::vec2 At(glm::vec2 share) const { return min + Size() * share; }
    bool Empty() const { return max.x <= min.x || max.y <= min.y; }
    bool Contains(glm::vec2 point) const {
        return point.x >= min.x && point.y >= min.y && point.x <= max.x && point.y <= max.y;
    }
    Rect Intersection(const Rect& other) const { return {glm::max(min, other.min), glm::min(max, other.max)}; }
    Rect Grown(float by) const { return {min - by, max + by}; }
    bool operator==(const Rect&) const = default;
};

// Distances from the four sides: nine-slice borders, paddings, a phone's safe area.
struct Insets {
    float left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Insets&) const = default;
};

}  // namespace engine
