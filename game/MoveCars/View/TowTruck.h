#pragma once
#include <string>
#include <vector>

#include "core/Component.h"

namespace MoveCars {

// Comes along the edge of the lot, is loaded with the cars that go from their places meanwhile, and drives off with
// them. Its node's children are the pictures of what it carries, the first one loaded first.
class TowTruck : public engine::Component {
public:
    static constexpr bool HasRectangle = true;

    // The pictures of the cars; each next one goes `pause` seconds after the last, and is here as much later. `from` is
    // out of sight at the left, and so is its mirror image at the right.
    void Fetch(const std::vector<std::string>& cars, float pause, glm::vec2 from);

    DESCRIBE(TowTruck, Component)
};

}  // namespace MoveCars
