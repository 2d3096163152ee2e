#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Tasks/TaskProgressOverlay.h"

namespace ReZazerove {
struct TaskCompletedFact;
}

namespace MainGame {

struct TaskGuidance;
struct TaskGuidanceConfigSO;

// Why the list has changed, for the log.
enum class TaskChangeKind : int32_t { Full, Claimed, PushRefresh };
DESCRIBE_ENUM(TaskChangeKind, Full, Claimed, PushRefresh)

// Owns the player's tasks: fetches them into TaskDataCache, follows the server's pushes, shows the player's steps ahead
// of the server, and claims rewards. Of a refresh and a claim under way, only the one that started last may change the
// list; what the other would have brought is fetched again.
class TaskManager : public CachedDataService, public ITaskProgressReporter {
public:
    static TaskManager& Current();
    TaskManager();

    const GameTaskItemModel* CurrentMainTask() const { return cache.CurrentMainTask(); }
    bool IsMainTaskCompletedBySortOrder(int32_t threshold) const {
        return cache.IsMainTaskCompletedBySortOrder(threshold);
    }
    // "3.卖出甜品 (2/10)", in the player's language.
    std::string GetTitle(const GameTaskItemModel& task, std::optional<int32_t> progressOverride = {}) const;
    const TaskGuidance* GetGuidance(const GameTaskItemModel& task) const;
    const TaskProgressOverlay& Overlay() const { return overlay; }  // describes tasks for the trace

    // While one runs, one more follows, however often it is asked for.
    Answer<bool> RefreshFromServer(TaskChangeKind kind = TaskChangeKind::Full);
    // A success is followed by TaskClaimedSignal.
    Command<TaskClaimResultModel> Claim(int32_t taskId);
    bool IsClaiming() const { return claims.IsBusy(); }  // also when it takes long, or the answer was lost

    TaskOptimisticHandle BeginOptimisticForEvent(std::string_view eventType, int32_t delta) override;
    void CommitOptimistic(TaskOptimisticHandle handle) override { overlay.Commit(handle); }
    void RollbackOptimistic(TaskOptimisticHandle handle) override;

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots claims{*this};

private:
    static constexpr double LocalConfigWaitSeconds = 3, HubResolveRetryDelaySeconds = 1;
    static constexpr int HubResolveMaxAttempts = 3;

    void Forget() override;
    std::string_view ResetLine() const override { return "登出重置完成（快照/账本/在途已清空，代际递增丢弃旧响应）"; }
    TaskOf<bool> FetchAuthority() override;
    TaskOf<bool> AwaitHub();
    CommandTask<TaskClaimResultModel> SendClaim(int32_t taskId);
    void OnClaimFailed(int32_t taskId, ServerRequestContext& claim);
    void ApplyClaimResult(int32_t taskId, const TaskClaimResultModel& result, int32_t version);
    static Task AnnounceClaim(Answer<RequestResult<TaskClaimResultModel>> truth);
    void OnTaskCompletedPush(const TaskCompletedFact& fact);
    void RaiseChanged(TaskChangeKind kind);
    void Note(TaskChangeKind kind);  // a change, in the log

    TaskDataCache& cache = TaskDataCache::Current();
    TaskProgressOverlay overlay{cache};
    TaskChangeKind refreshKind = TaskChangeKind::Full;  // of the next one
    std::optional<int32_t> paidTask;                    // until a list that was asked for later tells what follows
    int32_t dataVersion = 0;                            // of the latest refresh or claim
};

}  // namespace MainGame
