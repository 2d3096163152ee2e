#pragma once
#include <string>

#include "core/Node.h"

namespace engine {
class Label;
}

// How every guide points: with a hand on its target, and a note that hides nothing of what it speaks of.
namespace MainGame {

using namespace engine;

// What lies around a target. A guide that darkens it may also hide it.
enum class Around : uint8_t { Bright, Dark };

// Puts a hand on a target, from the side on which it hides the least of what can be read and tapped there, and its note
// where it touches the hand. The finger that is drawn in the hand reaches just so far into the target that it stays
// there while it draws back to tap. To be done anew when the target has gone elsewhere; for as long as it only sways,
// the hand stays at it. Hand and note belong to nodes that fill the screen.
void PointAt(Node& hand, const Node& target, Node* note = nullptr, Around around = Around::Bright);
void StayAt(Node& hand, const Node& target);

// Makes a note say this, and no larger than that needs. Without a key it is hidden.
void SetHint(Node& hint, Label& words, const std::string& key);

}  // namespace MainGame
