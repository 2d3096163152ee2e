#pragma once
#include <glm/mat4x4.hpp>
#include <optional>

#include "DadaZARA/Solver/RopeMath.h"
#include "core/maths/Box.h"

namespace DadaZARA {

// A perspective camera as numbers alone: enough to pick and to drag without a screen, and the same on every processor.
class RopeCamera {
public:
    // `placement` looks along its z. An aspect of 0 is that of the pixels.
    RopeCamera(const glm::mat4& placement, float fieldOfView, engine::Box pixels, float aspect = 0);
    // Straight down, with the world's z going up the screen.
    static RopeCamera LookingDown(Vec3 position, float fieldOfView, Vec2 size);

    Vec3 Position() const { return position; }
    float FieldOfView() const { return fieldOfView; }  // degrees, vertical
    const engine::Box& Pixels() const { return pixels; }

    // None for what is not in front of it.
    std::optional<Vec2> ToScreen(Vec3 point) const;
    // Where the ray through a pixel meets the horizontal plane at this height.
    std::optional<Vec3> OnPlane(Vec2 pixel, float planeY) const;

    // The tangent of half of an angle of 1 to 179 degrees.
    static float HalfSpread(float fieldOfView);

private:
    Vec3 position, right, up, forward;
    float fieldOfView;
    engine::Box pixels;
    Vec2 spread;  // from the middle to the edges, one metre ahead
};

}  // namespace DadaZARA
