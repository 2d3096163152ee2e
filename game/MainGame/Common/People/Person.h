#pragma once
#include "MainGame/MainGame.h"
#include "core/Component.h"
#include "core/maths/Box.h"

namespace MainGame {

// Says that a figure or a picture is somebody: <FigureView figure="people/xiaoman" with="Person"/>. Stories let him
// step back, and no hand lies on his face.
class Person : public Component {
public:
    // Where the face is, of all that he covers. All people are drawn alike.
    static Box FaceIn(const Box& all) { return {all.At({0.25f, 0.5f}), all.At({0.75f, 0.92f})}; }

    DESCRIBE(Person, Component)
};

}  // namespace MainGame
