/*
 * Reduces a camera's placement matrix to a position and three unit axes, then maps between world
 * points and pixels. ToScreen divides by depth and spread; OnPlane runs the same scaling backwards
 * to get a ray and cuts it with a horizontal plane.
 */
#include "DadaZARA/Gestures/RopeCamera.h"

#include "core/maths/Maths.h"

namespace DadaZARA {
namespace {

Vec3 Direction(glm::vec4 axis) {
    return Vec3(axis) / Max(Length(axis), 1e-20f);
}

}  // namespace

RopeCamera::RopeCamera(const glm::mat4& placement, float fieldOfView, engine::Box pixels, float aspect)
    : position(placement[3]),
      right(Direction(placement[0])),
      up(Direction(placement[1])),
      forward(Direction(placement[2])),
      fieldOfView(fieldOfView),
      pixels(pixels) {
    const Vec2 size = glm::max(pixels.Size(), 1e-6f);
    // HalfSpread gives the vertical tangent and the aspect widens it: 90 degrees at 2:1 gives (2,
    // 1).
    spread = Vec2(aspect > 0 ? aspect : size.x / size.y, 1) * HalfSpread(fieldOfView);
}

RopeCamera RopeCamera::LookingDown(Vec3 position, float fieldOfView, Vec2 size) {
    return {glm::mat4({1, 0, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 0}, {position, 1}), fieldOfView, {Vec2(0), size}};
}

float RopeCamera::HalfSpread(float fieldOfView) {
    const double angle = Min(Max(fieldOfView, 1), 179) * engine::Maths::Pi / 360;
    return static_cast<float>(engine::Maths::Sin(angle) / engine::Maths::Cos(angle));
}

std::optional<Vec2> RopeCamera::ToScreen(Vec3 point) const {
    const Vec3 seen = point - position;
    const float depth = Dot(seen, forward);
    if (!(depth > 0)) return std::nullopt;
    return pixels.At(Vec2(Dot(seen, right), Dot(seen, up)) / (spread * depth) * 0.5f + 0.5f);
}

std::optional<Vec3> RopeCamera::OnPlane(Vec2 pixel, float planeY) const {
    const Vec2 aside = ((pixel - pixels.min) / glm::max(pixels.Size(), 1e-6f) * 2.0f - 1.0f) * spread;
    const Vec3 direction = forward + right * aside.x + up * aside.y;
    const float way = (planeY - position.y) / direction.y;
    const Vec3 hit = position + direction * way;
    // A ray along the plane divides by zero, and a plane behind the camera gives a negative way.
    // Both end here, as does NaN, which fails the comparison.
    if (!(way > 0) || !IsFinite(hit)) return std::nullopt;
    return Vec3(hit.x, planeY, hit.z);
}

}  // namespace DadaZARA
