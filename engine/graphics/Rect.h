#pragma once
#include "core/maths/Box.h"

namespace engine {

using Rect = Box;  // on the screen and in textures

// Distances from the four sides: nine-slice borders, paddings, a phone's safe area.
struct Insets {
    float left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Insets&) const = default;
};

}  // namespace engine
