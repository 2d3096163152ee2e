#pragma once
#include <functional>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Attention/Attention.h"

// When a tutorial may take the hub from the player, and how it does.
namespace MainGame::HubMoment {

// The mail box, the bag, the shop and a character's screen: one tutorial ends there and the next leads out again.
enum class Leftovers { MayBeOpen, MustBeClosed };

// The player's attention, once he has left the hub alone for a moment: no finger is down, the hub shows, no window is
// in the way, no batch of stories is told and no command in doubt. The moment lets a reward that is on its way come
// first. `when` is what else is needed. Pictures that the town or `page` still lacks are awaited for a little while.
TaskOf<Attention::Turn> Take(std::string who, Leftovers leftovers, std::function<bool()> when = {},
                             PanelType page = PanelType::none);

// Puts the leftovers away, and what he has opened meanwhile, and shows the town, where every forced way begins. The
// hand of a task is withdrawn.
void ShowTown();

bool HasTownItsPictures();  // and the meadow behind it

bool IsStoryPlaying();

}  // namespace MainGame::HubMoment
