#pragma once
#include <string>

namespace ReZazerove {

// Which film to load: one with Chinese words in it is there in both scripts.
std::string FilmInThePlayersScript(const std::string& film);

}  // namespace ReZazerove
