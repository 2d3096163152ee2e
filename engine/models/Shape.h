#pragma once
#include <memory>
#include <string>
#include <vector>

#include "core/reflection/Reflect.h"
#include "ui/Theme.h"

namespace engine {

class Mesh;

enum class ShapeForm : uint8_t {
    Turned,  // `outline` (radius, height) about the y axis
    Ball,    // of `size`, around its position
    Box,     // of `size`, around its position
    Slab,    // a convex `outline` (x, z) as seen from above, from height 0 up to size.y
};
DESCRIBE_ENUM(ShapeForm, Turned, Ball, Box, Slab)

struct ShapePart {
    ShapeForm form = ShapeForm::Turned;
    std::vector<glm::vec2> outline;  // clockwise
    float round = 0;                 // how far from a corner of the outline, or of a box seen from above, it bends
    int sides = 32;                  // of what is turned, and of balls
    glm::vec3 size{1};
    glm::vec3 position{0}, rotation{0};  // rotation: degrees
    Paint color;
    DESCRIBE(ShapePart, Record, form, outline, round, sides, size, position, rotation, color)
};

// What a file of content/shapes holds. Gentle bends are shaded smoothly, sharp ones keep their edge.
struct Shape {
    std::vector<ShapePart> parts;
    // Throws std::invalid_argument for a part that has too few points or sides.
    std::shared_ptr<Mesh> ToMesh(std::string name) const;
    DESCRIBE(Shape, Record, parts)
};

}  // namespace engine
