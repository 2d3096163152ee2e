#pragma once
#include <string>

#include "MainGame/MainGame.h"

namespace MainGame {

// Tells the server in which language it shall write to the player, if he is logged in.
void ReportLanguageToServer(const std::string& clientLanguageCode);
// The same after a login, when the profile says another one than he reads now.
void ReportLanguageUnless(const std::string& profileLanguage);

}  // namespace MainGame
