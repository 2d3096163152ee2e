#pragma once
#include <map>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"

namespace DadaZARA::RopeLayoutMigration {

using Mapping = std::map<std::string, std::string>;  // sockets of the one board to those of the other

// A new draft on the other board: each rope's ends move to their mapped sockets and bend its joints along; its material
// stays. It refuses rather than guesses: nothing is shortened, and nothing snaps elsewhere.
std::optional<RopeLayoutV2> TryMigrate(const RopeLayoutV2& source, const IBoard& from, const IBoard& to,
                                       const Mapping& mapping, std::string& error);

}  // namespace DadaZARA::RopeLayoutMigration
