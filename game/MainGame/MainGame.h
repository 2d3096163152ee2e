#pragma once
#include "ReZazerove/Engine.h"

// The game itself, on the framework and the engine below it.
namespace MainGame {
using namespace ReZazerove;
}  // namespace MainGame
