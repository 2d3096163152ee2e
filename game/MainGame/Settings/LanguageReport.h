#pragma once
#include <string>

#include "MainGame/MainGame.h"

namespace MainGame {

// Tells the server in which language it shall write to the player: now, if his profile says another one than he reads,
// and whenever he chooses one.
void KeepServerInLanguage(const std::string& profileLanguage);

}  // namespace MainGame
