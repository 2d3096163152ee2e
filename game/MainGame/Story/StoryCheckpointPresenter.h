#pragma once
#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace MainGame {

// What the player is asked when the server has not taken the report of a line. Both questions come at once: the
// dialogue has his attention, and waits for his answer.
void AskToReportAgain(Delegate<void()> reportAgain);
void AskToBeginAgainOrLeave(const Delegate<void()>& stopReporting);

}  // namespace MainGame
