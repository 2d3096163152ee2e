#pragma once
#include "MainGame/MainGame.h"
#include "core/Task.h"

namespace MainGame {

// For what follows a slow answer: a pop-up may have come meanwhile, and is read first. Nothing follows a player who
// logs out.
//
//     if (!co_await RefreshSelf()) co_return;
//     co_await UntilScreenIsClear();
//     Panels::Load(PanelType::TrainSelectWindow);
ConditionWait UntilScreenIsClear();

}  // namespace MainGame
