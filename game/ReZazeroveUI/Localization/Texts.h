#pragma once
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"

namespace ReZazerove {

// The text in the player's language. The Chinese text is the key, and what shows when there is no translation.
std::string GetText(std::string_view key);

// Shows the usual toast: a key in the player's language, any other text as it is, nothing for an empty one.
void Toast(std::string_view text);

}  // namespace ReZazerove
