#pragma once
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <limits>
#include <span>

// Ropes are computed in single precision with + − × ÷ and the square root, which every processor rounds alike, and
// with the engine's own exponential. Metres and seconds; y is up.
namespace DadaZARA {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;

inline constexpr float LargestFloat = std::numeric_limits<float>::max();
inline constexpr Vec3 Up{0, 1, 0};

// One instruction each: no errno, no branch.
inline float Sqrt(float value) {
    return __builtin_elementwise_sqrt(value);
}
inline float Min(float a, float b) {
    return a < b ? a : b;
}
inline float Max(float a, float b) {
    return a > b ? a : b;
}
inline float Clamp01(float value) {
    return Min(Max(value, 0), 1);
}

inline float Dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline float Squared(Vec3 value) {
    return Dot(value, value);
}
inline float Squared(Vec2 value) {
    return value.x * value.x + value.y * value.y;
}
inline float Length(Vec3 value) {
    return Sqrt(Squared(value));
}
inline Vec3 Lerp(Vec3 from, Vec3 to, float share) {
    return from + (to - from) * share;
}
inline Vec3 Horizontal(Vec3 value) {
    return {value.x, 0, value.z};
}
inline Vec3 Shortened(Vec3 value, float longest) {
    const float squared = Squared(value);
    return squared > longest * longest ? value * (longest / Sqrt(squared)) : value;
}
inline bool IsFinite(Vec3 value) {
    return std::isfinite(Squared(value));
}

// A box along the axes. Boxes that touch overlap.
struct Bounds3 {
    Vec3 Min{LargestFloat}, Max{-LargestFloat};

    static Bounds3 Of(Vec3 a, Vec3 b) { return {glm::min(a, b), glm::max(a, b)}; }
    static Bounds3 Of(std::span<const Vec3> points) {
        Bounds3 bounds;
        for (const Vec3 point : points) bounds = bounds.With({point, point});
        return bounds;
    }
    Bounds3 With(const Bounds3& other) const { return {glm::min(Min, other.Min), glm::max(Max, other.Max)}; }
    Bounds3 Grown(float by) const { return {Min - by, Max + by}; }
    bool Overlaps(const Bounds3& other) const {
        return Min.x <= other.Max.x && other.Min.x <= Max.x && Min.z <= other.Max.z && other.Min.z <= Max.z &&
               Min.y <= other.Max.y && other.Min.y <= Max.y;
    }
    bool Contains(Vec3 point) const { return Overlaps({point, point}); }
};

}  // namespace DadaZARA
