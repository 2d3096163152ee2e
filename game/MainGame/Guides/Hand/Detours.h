#pragma once
#include <optional>
#include <string>

#include "MainGame/Guides/Hand/GuidanceRunner.h"

namespace MainGame {

// What has to be done before a task can be: the way there is to be taken in place of the task's own. It leads to
// a customer who is wanted in the team and has no area yet, and to what a forced guide was to bring, which is not
// repeated when its last tap has failed or the game was left just then.
std::optional<GuidanceRunner::Request> FindDetour(const GameTaskItemModel& task);

// The scene of the map in which a task is done; empty for most. A new friend is met where the next first meeting waits.
std::string SceneOf(const GameTaskItemModel& task);

}  // namespace MainGame
