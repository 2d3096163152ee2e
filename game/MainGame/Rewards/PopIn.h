#pragma once
#include "MainGame/MainGame.h"

namespace MainGame {

// Lets a node spring up from nothing within the look's `time`, `place` steps behind the first of its kind.
void PopIn(Node& node, const char* time, int place = 0);

}  // namespace MainGame
