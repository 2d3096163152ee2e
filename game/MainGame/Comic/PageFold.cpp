/*
 * Works out where points of a page land when it is rolled round a slanted cylinder, and blends the
 * corners of the pieces the page is cut into. The constructor turns a Curl into an origin, a
 * direction and a fold distance, and every later question comes down to comparing a point's
 * projection with that fold.
 */
#include "MainGame/Comic/PageFold.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <numbers>

namespace MainGame {
namespace {

constexpr float Nx = 0.9889364f, Ny = 0.1483405f;  // (1, 0.15) as a unit vector: the fold leans by 8.5 degrees
constexpr float Pi = std::numbers::pi_v<float>;

}  // namespace

PageFold::PageFold(const Box& page, const Curl& curl)
    : origin(curl.direction > 0 ? page.min.x : page.max.x, page.min.y),
      across(curl.direction > 0 ? Nx : -Nx, Ny),
      span(Nx * page.Size().x + Ny * page.Size().y),
      radius(std::max(0.08f * page.Size().x, 1.0f)),
      fold(span - curl.progress * (span + Pi * radius)),
      strips(std::clamp(curl.segments, 8, 32)) {}

float PageFold::Project(glm::vec2 point) const {
    return glm::dot(point - origin, across);
}

float PageFold::TopOfRoll() const {
    return fold + Pi * radius / 2;
}

PageFold::Bent PageFold::Bend(glm::vec3 point) const {
    const float beyond = Project(point) - fold;
    if (beyond <= 0) return {point, 1};
    const bool onRoll = beyond < Pi * radius;
    const float facing = onRoll ? std::cos(beyond / radius) : -1;
    // Half way round the roll, reach is R and the point stands on edge at depth -R. At π R reach
    // is 0, and beyond that it turns negative, so the flat back runs the other way.
    const float reach = onRoll ? radius * std::sin(beyond / radius) : Pi * radius - beyond;
    return {point + glm::vec3(across * (reach - beyond), -radius * (1 - facing)), facing};
}

Polygon::Polygon(std::initializer_list<DrawVertex> all) {
    for (const DrawVertex& corner : all) Add(corner);
}

DrawVertex Polygon::Interpolate(const DrawVertex& from, const DrawVertex& to, float share) {
    const auto mix = [share](auto a, auto b) { return a + (b - a) * share; };  // equal values stay exactly equal
    const auto channel = [&](uint8_t Color::* part) {
        return static_cast<uint8_t>(mix(from.color.*part, to.color.*part));
    };
    return {mix(from.position, to.position),
            {channel(&Color::red), channel(&Color::green), channel(&Color::blue), channel(&Color::alpha)},
            mix(from.uv, to.uv),
            mix(from.uv2, to.uv2)};
}

}  // namespace MainGame
