#pragma once
#include "MainGame/Tasks/TaskDataCache.h"
#include "core/Task.h"

namespace MainGame {

class TaskManager;

// What entries, guides and stories ask about the main line, and the task domain's place in a session's start and end.
class TaskDataService {
public:
    static constexpr double SnapshotWaitTimeoutSeconds = 10;

    static TaskDataService& Current();

    // With `subscribeOnly`, as for a new player, the list is left to the first screen that shows it.
    void InitializeForSession(bool subscribeOnly);
    void ResetForLogout();
    void EnsureGuidanceConfigRegistered();
    // The manager, registered in the default container, also as the reporter of progress.
    TaskManager& ResolveOrCreate();

    const GameTaskListResultModel* TryGetSnapshot() const { return cache.Snapshot(); }
    const GameTaskItemModel* TryGetCurrentMainTask() const { return cache.CurrentMainTask(); }
    // How far the player has come: the sort order of the current main task, `LineFinished` after the last one, and none
    // while nobody knows. None is below all numbers: "reached > 3" is then false.
    static constexpr int32_t LineFinished = INT32_MAX;
    std::optional<int32_t> MainTaskReached() const;
    bool IsMainTaskInProgress(int32_t sortOrder) const;
    bool IsMainTaskPastSortOrder(int32_t maxSortOrder) const;      // also false once the line is finished
    bool IsMainTaskCompletedBySortOrder(int32_t threshold) const;  // false before the first session
    // Until there is a list; false at the deadline or a logout. It fetches nothing.
    TaskOf<bool> AwaitSnapshot(double timeoutSeconds = SnapshotWaitTimeoutSeconds);
    Event<>& CacheChanged = TaskDataCache::Current().CacheUpdated;

private:
    TaskDataCache& cache = TaskDataCache::Current();
};

}  // namespace MainGame
