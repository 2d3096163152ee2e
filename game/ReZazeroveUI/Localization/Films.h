#pragma once
#include <string>

#include "core/Task.h"

namespace ReZazerove {

// Which film to load: one with words in it may be in the catalog in the player's language, too.
engine::TaskOf<std::string> FilmInThePlayersLanguage(std::string film);

}  // namespace ReZazerove
