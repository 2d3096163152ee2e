#pragma once

// The framework and the game on it call the engine's types by their bare names.
namespace engine {}
namespace ReZazerove {
using namespace engine;
}
