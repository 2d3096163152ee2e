#pragma once
#include <glm/gtc/quaternion.hpp>

namespace engine {

// A rotation by degrees about z, then about x, then about y. (90, 0, 0) looks straight down, with z up on the screen.
inline glm::quat Euler(glm::vec3 degrees) {
    const glm::vec3 angles = glm::radians(degrees);
    return glm::angleAxis(angles.y, glm::vec3(0, 1, 0)) * glm::angleAxis(angles.x, glm::vec3(1, 0, 0)) *
           glm::angleAxis(angles.z, glm::vec3(0, 0, 1));
}

// The rotation in a placement, whatever its scale.
inline glm::quat RotationOf(const glm::mat4& placement) {
    const glm::mat3 axes(placement);
    return glm::quat_cast(glm::mat3(glm::normalize(axes[0]), glm::normalize(axes[1]), glm::normalize(axes[2])));
}

}  // namespace engine
