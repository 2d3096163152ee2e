#pragma once
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"

namespace Boot {
using namespace ReZazerove;

// The code of the language that the player chose last, or nothing; and a choice made for him before the game starts.
std::string SavedLanguage();
void SaveLanguage(const std::string& code);

// Shows what the first screen says in the language that was chosen in an earlier run. The game's own localisation takes
// over when it is there.
void UseSavedLanguage();

// A text of the start in that language; the Chinese one is the key.
std::string Translated(std::string_view key);

}  // namespace Boot
