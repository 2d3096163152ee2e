#pragma once
#include "MainGame/MainGame.h"
#include "core/Task.h"

// When a tutorial may take the hub from the player, and how it does.
namespace MainGame::HubMoment {

// The mail box, the bag, the shop and a character's screen: one tutorial ends there and the next leads out again.
enum class Leftovers { MayBeOpen, MustBeClosed };

// Until the hub has been left alone for a moment: no chain, story, forced guide, pop-up, window or change of scene.
// The moment lets a reward that is on its way come first.
Task UntilFree(Leftovers leftovers);

// Puts the leftovers away and shows the town, where every forced way begins. The hand of a task is withdrawn.
void ShowTown();

bool IsStoryPlaying();

}  // namespace MainGame::HubMoment
