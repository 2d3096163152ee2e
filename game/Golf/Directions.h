#pragma once
#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>
#include <optional>

#include "core/Node.h"

namespace Golf {

inline constexpr glm::vec3 Up{0, 1, 0}, Forward{0, 0, 1};

inline glm::vec3 Level(glm::vec3 way) {
    return {way.x, 0, way.z};
}

// Its direction over the ground; none when it has hardly any.
inline std::optional<glm::vec3> Heading(glm::vec3 way) {
    way = Level(way);
    return glm::dot(way, way) > 0.001f ? std::optional(glm::normalize(way)) : std::nullopt;
}

// Degrees clockwise from Forward, as seen from above.
inline float YawOf(glm::vec3 way) {
    return glm::degrees(std::atan2(way.x, way.z));
}
inline glm::vec3 FromYaw(float degrees) {
    return {std::sin(glm::radians(degrees)), 0, std::cos(glm::radians(degrees))};
}

inline glm::vec3 ForwardOf(const engine::Node& node) {
    return node.ToWorld()[2];
}

}  // namespace Golf
