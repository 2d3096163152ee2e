#pragma once
#include <string>

namespace MainGame {

// A reminder inside the game, as a pop-up. False when it is not the moment for it.
bool ShowOnlineTip(const std::string& message);

}  // namespace MainGame
