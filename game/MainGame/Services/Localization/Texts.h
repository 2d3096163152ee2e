#pragma once
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"

namespace MainGame {

// The text in the player's language. The Chinese text is the key, and what shows when there is no translation.
std::string GetText(std::string_view key);

}  // namespace MainGame
