#pragma once
#include <map>
#include <string>
#include <vector>

#include "MainGame/Tasks/TaskDataCache.h"
#include "ReZazerove/Contracts/TaskProgress.h"

namespace ReZazerove {
struct TaskProgressFact;
}

namespace MainGame {

// What the client knows of tasks beyond the server's last list: steps that the player has made and the server has not
// counted yet, and completions that were pushed. It writes the progress to be shown into the cache's tasks; operations
// that return a truth say whether they did.
class TaskProgressOverlay {
public:
    static constexpr int32_t CompletionReconcileMaxAttempts = 3;

    explicit TaskProgressOverlay(TaskDataCache& cache) : cache(cache) {}

    // ---- The player's steps; only the current main task takes any ----
    TaskOptimisticHandle Begin(std::string_view eventType, int32_t delta);
    void Commit(TaskOptimisticHandle handle);
    bool Rollback(TaskOptimisticHandle handle);

    // ---- The server's word ----
    bool OnTaskProgressPush(const TaskProgressFact& fact);
    void OnTaskCompleted(int32_t taskId);
    // After the cache got a new list. True when that is to be fetched again: it denies a completion. A completion that
    // is still denied after three such fetches is given up.
    bool ApplySnapshotToOverlay();
    void RemoveOptimisticTask(int32_t taskId);  // forgets all about it
    void Clear();

    // ---- For the trace ----
    struct ProgressBreakdown {
        int32_t authority, pending, display, cap;  // no cap: -1
        bool hasAuthority;
    };
    std::optional<ProgressBreakdown> TryGetProgressBreakdown(int32_t taskId) const;
    std::string DescribeLedger(int32_t taskId) const;
    std::string DescribeTask(const GameTaskItemModel* task) const;
    void WarnIfDisplayFullButNotCompleted(const GameTaskItemModel& task);

private:
    TaskOptimisticProgressLedger& GetOrCreateLedger(const GameTaskItemModel& task);
    TaskOptimisticProgressLedger* TryGetLedger(TaskOptimisticHandle handle);
    void ShowCompleted(GameTaskItemModel& task);
    void ShowInProgress(GameTaskItemModel& task);

    TaskDataCache& cache;
    std::map<int32_t, TaskOptimisticProgressLedger> optimisticLedgers;  // by task id
    std::map<int32_t, int32_t> taskForceCompleted;  // by task id: the lists in a row that have denied it
    int32_t optimisticTokenSeq = 0;                 // goes on after a logout, so that an old handle fits nothing
    std::string lastMismatchDebug;
};

}  // namespace MainGame
