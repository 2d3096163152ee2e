#pragma once
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"

namespace ReZazerove {

// The text in the player's language. The Chinese text is the key, and what shows when there is no translation.
std::string GetText(std::string_view key);

// The same for a text that may be no key, as one with a number in it: that stays as it is.
std::string GetTextIfKey(std::string_view text);

// Shows the usual toast, in the player's language if the text is a key; nothing for an empty one.
void Toast(std::string_view text);

}  // namespace ReZazerove
