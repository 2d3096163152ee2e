#pragma once
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>

#include "graphics/Rect.h"

namespace engine {

struct Ray {
    glm::vec3 origin{0}, direction{0, 0, 1};  // of length 1
};

// How a camera turns the world into pixels: mathematics only, for drawing, for picking, and for cameras that never
// draw. The world is left-handed: x right, y up, z away from the viewer.
struct CameraView {
    glm::mat4 placement{1};  // of the camera in the world; it looks along its z. Scale is left out
    bool orthographic = false;
    float fieldOfView = 60;  // degrees from the lower to the upper edge
    float halfHeight = 5;    // orthographic: world units from the middle to the upper edge
    float nearPlane = 0.3f, farPlane = 1000;
    Rect pixels{{0, 0}, {1, 1}};  // the part of the target that it fills, from the lower left
    float aspect = 0;             // width by height; 0: that of `pixels`

    glm::mat4 View() const;
    glm::mat4 Projection() const;
    glm::mat4 ViewProjection() const { return Projection() * View(); }

    // x and y in pixels of the target, z the distance in front of the camera; 0 or less is not seen.
    glm::vec3 ToScreen(glm::vec3 world) const;
    glm::vec3 ToWorld(glm::vec3 screen) const;
    // Starts at the camera's own place, for orthographic ones beside it.
    Ray RayThrough(glm::vec2 pixel) const;
};

}  // namespace engine
