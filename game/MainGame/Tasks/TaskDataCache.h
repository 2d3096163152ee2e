#pragma once
#include <optional>
#include <vector>

#include "GameServerApi/Career/TaskModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

struct TaskStatus {
    static constexpr int32_t InProgress = 0, Completed = 1, Claimed = 2;
};

// The player's tasks as they are shown: with the progress that the server has yet to confirm. Only TaskManager writes
// it. Pointers into it hold until its next change.
class TaskDataCache : public DataCache {
public:
    static TaskDataCache& Current();

    const GameTaskListResultModel* Snapshot() const { return snapshot ? &*snapshot : nullptr; }
    const GameTaskItemModel* CurrentMainTask() const { return PickActiveMainTask(Snapshot()); }
    // The first main task in progress, else the first that waits to be claimed.
    static const GameTaskItemModel* PickActiveMainTask(const GameTaskListResultModel* list);
    // A main task that is no longer in the list counts as completed when the line has passed it.
    bool IsMainTaskCompletedBySortOrder(int32_t threshold) const;

    // ---- For the manager; none raises anything ----
    void ReplaceAll(GameTaskListResultModel list);
    GameTaskItemModel* Find(int32_t taskId);
    std::vector<GameTaskItemModel*> AllTasks();  // main, daily, novice, cycle
    void AdvanceMainLine(int32_t claimedTaskId, GameTaskItemModel next);

private:
    void DropData() override { snapshot.reset(); }
    std::optional<GameTaskListResultModel> snapshot;
};

}  // namespace MainGame
