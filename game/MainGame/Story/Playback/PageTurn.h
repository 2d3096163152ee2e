#pragma once
#include <memory>

#include "MainGame/Common/BlockedTaps.h"
#include "core/Task.h"

// The town would flash by between two scenes that follow each other: the first holds its last picture until the story
// that comes next stands behind it.
//
//     auto page = co_await TurnPage();
//     if (stories->Play(next)) Start(UncoverStory(std::move(page)));
namespace MainGame {

// A story that is leaving gives its place; none without one.
TaskOf<std::unique_ptr<BlockedTaps>> TurnPage();
Task UncoverStory(std::unique_ptr<BlockedTaps> page);
Task UncoverStory(Ref<Node> cover);
ConditionWait UntilStoryHasLeft();  // one that has ended still fades

}  // namespace MainGame
