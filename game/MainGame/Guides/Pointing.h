#pragma once
#include <optional>
#include <string>

#include "core/Node.h"

namespace engine {
class Element;
class Label;
}  // namespace engine

// How every guide points: with a hand on its target, and a note beside the hand.
namespace MainGame {

using namespace engine;

// Puts a hand on a target and its note beside it, so that they hide as little as they can. To be done anew when the
// target has gone elsewhere; for as long as it only sways, the hand stays at it. Hand and note belong to nodes that
// fill the screen. Where a hand still lies badly, the target's GuideAnchor names a better `face`.
void PointAt(Node& hand, const Node& target, Node* note = nullptr);
void StayAt(Node& hand, const Node& target);
// What a hand should not hide, because it is read or looked at.
std::optional<Box> ToRead(const Node& space, Element& element);

// Makes a note say this, and no larger than that needs. Without a key it is hidden.
void SetHint(Node& hint, Label& words, const std::string& key);

}  // namespace MainGame
