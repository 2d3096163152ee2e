#pragma once
#include <glm/vec2.hpp>
#include <optional>

#include "ReZazerove/Engine.h"

namespace engine {
class Node;
}

// What a finger can do on the screen as it is now: for guides, which point at nothing else, and for the scripted
// player. Points are pixels of the screen. `guide` is a panel that is looked through.
namespace ReZazerove {

bool IsVisible(Node& node);
// A node of the 3D world is where the main camera sees it.
glm::vec2 MiddleOf(Node& node);
// Whether this point of the node is in sight, however far its parents are scrolled.
bool IsInSight(Node& node, glm::vec2 point);

// Where a finger meets it, in its middle if that can be. Nowhere while it is covered, locked, disabled or out of sight.
std::optional<glm::vec2> TouchPoint(Node& node, const Node* guide = nullptr);
// Whether a finger on its middle would meet it.
bool IsWithinReach(Node& node, const Node* guide = nullptr);
// Whether its middle is in sight and no other panel lies over it.
bool IsUncovered(Node& node, const Node* guide = nullptr);

}  // namespace ReZazerove
