#pragma once
#include "ReZazerove/Engine.h"

// The game itself, on the framework and the engine below it.
namespace engine {
class Application;
}
namespace MainGame {
using namespace ReZazerove;

// Makes the game's components known to screens and scenes.
void AddGameComponents(engine::Application& application);

}  // namespace MainGame
