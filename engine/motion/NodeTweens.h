#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "core/Node.h"
#include "motion/Tween.h"

// The usual movements of nodes, all relative to the parent. Widgets have shortcuts of their own beside them.
namespace engine {

Tween MoveTo(Node& node, glm::vec3 position, float seconds);
Tween MoveToWorld(Node& node, glm::vec3 position, float seconds);
Tween ScaleTo(Node& node, glm::vec3 scale, float seconds);
inline Tween ScaleTo(Node& node, float scale, float seconds) {
    return ScaleTo(node, glm::vec3(scale), seconds);
}
// To an angle about z, in degrees counter-clockwise, the short way round.
Tween TurnTo(Node& node, float angle, float seconds);

// Of a rectangle, from its place between the anchors.
Tween SlideTo(Node& node, glm::vec2 position, float seconds);
Tween SlideToX(Node& node, float x, float seconds);
Tween SlideToY(Node& node, float y, float seconds);

// Swings out by `strength` and back, less each time, and ends where it began.
struct Punch {
    int swings = 10;
    float elasticity = 1;  // how much of a swing also goes to the other side, 0 to 1
};
Tween PunchScale(Node& node, glm::vec3 strength, float seconds, Punch punch = {});

// Trembles within `strength` and ends where it began.
struct Shake {
    int swings = 10;
    float randomness = 90;  // degrees: 0 goes to and fro on one line, 180 anywhere
    bool fades = true;
    bool harmonic = false;  // never twice to the same side
};
Tween ShakeScale(Node& node, glm::vec3 strength, float seconds, Shake shake = {});
Tween ShakePlace(Node& node, glm::vec2 strength, float seconds, Shake shake = {});  // of a rectangle

}  // namespace engine
