#pragma once
#include <functional>

#include "MoveCars/Rules/Levels.h"
#include "core/reflection/Template.h"

namespace MoveCars {

// Lays a piece of each layer under every bay of the car park: layer by layer, so that the pieces of neighbouring bays
// run together into one surface. `ground` keeps its pieces for the next board.
void LayGround(Node& ground, const std::vector<TemplateRef>& layers, const BoardPreset& preset,
               const std::function<glm::vec2(glm::ivec2 bay)>& middleOf);

}  // namespace MoveCars
