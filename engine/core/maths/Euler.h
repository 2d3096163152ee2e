#pragma once
#include <glm/gtc/quaternion.hpp>

#include "core/Node.h"

namespace engine {

// A rotation by degrees about z, then about x, then about y. (90, 0, 0) looks straight down, with z up on the screen.
inline glm::quat Euler(glm::vec3 degrees) {
    const glm::vec3 angles = glm::radians(degrees);
    return glm::angleAxis(angles.y, glm::vec3(0, 1, 0)) * glm::angleAxis(angles.x, glm::vec3(1, 0, 0)) *
           glm::angleAxis(angles.z, glm::vec3(0, 0, 1));
}

// How a node is turned in the world, also while it or a parent is scaled to nothing.
inline glm::quat WorldRotation(const Node* node) {
    glm::quat turn(1, 0, 0, 0);
    for (; node; node = node->Parent()) turn = node->Rotation() * turn;
    return turn;
}

}  // namespace engine
