#pragma once
#include <string>

namespace ReZazerove {

// Which film to load: one with words in it is there in each language.
std::string FilmInThePlayersLanguage(const std::string& film);

}  // namespace ReZazerove
