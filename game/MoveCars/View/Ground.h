#pragma once
#include <functional>

#include "MoveCars/Rules/Levels.h"
#include "core/reflection/Template.h"

namespace MoveCars {

struct GroundPieces {
    const std::vector<TemplateRef>& everywhere;  // a piece of each for every cell, the first lowest
    const TemplateRef& onIslands;                // may be none
};

// Paves the bays of the car park, and the islands between them: nobody parks there, but cars drive across. It goes
// layer by layer, so that neighbouring pieces run together into one surface. `ground` keeps its pieces for the next
// board.
void LayGround(Node& ground, const GroundPieces& pieces, const BoardPreset& preset,
               const std::function<glm::vec2(glm::ivec2 cell)>& middleOf);

}  // namespace MoveCars
