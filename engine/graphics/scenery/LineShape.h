#pragma once
#include <glm/vec3.hpp>
#include <span>
#include <vector>

#include "graphics/scenery/Mesh.h"

namespace engine {

// A line with a width in space, turned towards the camera.
struct LineStyle {
    bool closed = false;
    float startWidth = 0.1f, endWidth = 0.1f;
    std::vector<Color> colors = {Color()};  // spread evenly from start to end
    int capCorners = 0;                     // between the sides of an end; 0: cut straight
    int joinCorners = 0;                    // on the outer side of a bend; 0: pointed
    bool operator==(const LineStyle&) const = default;
};

// One strip without overlaps, so that transparent lines show no joints. Points that lie on one another count once.
// `viewpoint` is the camera's place; with `parallel` it is the direction in which it looks instead. `uv.x` runs from 0
// to 1 along the line, `uv.y` across it.
void ShapeLine(std::span<const glm::vec3> points, const LineStyle& style, glm::vec3 viewpoint, bool parallel,
               std::vector<MeshVertex>& vertices, std::vector<uint16_t>& indices);

}  // namespace engine
