#pragma once
#include <string>
#include <vector>

#include "MainGame/MainGame.h"

// Forgets a player, so that nothing of one account reaches the next. Every DataService is reset without being named
// here; whatever else outlives a scene and knows of the player needs a line in the source file.
namespace MainGame::SessionResetRegistry {

// Never throws: a step that does is logged, and the next one runs. Ends with the check below, and logs what it finds.
void ResetAll();
// What is still there of the last player.
std::vector<std::string> FindResidues();

}  // namespace MainGame::SessionResetRegistry
