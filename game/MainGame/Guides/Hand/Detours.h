#pragma once
#include <optional>

#include "MainGame/Guides/Hand/GuidanceRunner.h"

namespace MainGame {

// A forced guide is not repeated when its last tap has failed, or the game was left just then. Where a task cannot be
// done without what that guide was to bring, this is the way to it, to be taken in place of the task's own.
std::optional<GuidanceRunner::Request> FindDetour(const GameTaskItemModel& task);

}  // namespace MainGame
