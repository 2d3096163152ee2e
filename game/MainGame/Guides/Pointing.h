#pragma once
#include <string>

#include "core/Node.h"

namespace engine {
class Label;
}

// How every guide points: with a hand on its target, and a note that hides nothing of what it speaks of.
namespace MainGame {

using namespace engine;

// Puts a hand on a target, from the side on which it hides the least of what can be read and tapped there. The finger
// that is drawn in it reaches just so far into the target that it stays there while it draws back to tap. To be done
// anew when the target has gone elsewhere; for as long as it only sways, the hand stays at it.
void PointAt(Node& hand, const Node& target);
void StayAt(Node& hand, const Node& target);

// Makes a hint say this, and no wider than that needs. Without a key it is hidden.
void SetHint(Node& hint, Label& words, const std::string& key);

// Moves a hint to where it covers the least of the topmost screen's words and buttons, as near to its target as that
// allows, and clear of the target and of the hand on it.
void PlaceHintBeside(Node& hint, const Node& target, Node& hand);

}  // namespace MainGame
