/*
 * Keeps the task cache in step with the server and carries out claims. Lists arrive through
 * FetchAuthority, pushes and optimistic progress go through the overlay, and a claim runs from
 * Claim through SendClaim to ApplyClaimResult. Fetches and claims share dataVersion: each takes a
 * new number before asking, and an answer whose number is no longer the latest is not written to
 * the cache. paidTask remembers the last task paid, so that an old list cannot lead to a second
 * claim for it.
 */
#include "MainGame/Tasks/TaskManager.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskTemplateConfigService.h"
#include "MainGame/Tasks/TaskTrace.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "crypto/Crypto.h"

namespace MainGame {
using TaskTrace::Trace;

namespace {

constexpr std::string_view NoHubLine = "Hub 构造失败: ";

// Decides whether a claim must announce a changed bag. Currency codes are left to
// IsCurrencyReward, so one reward never counts as both.
bool IsBagReward(const RewardItem& reward) {
    return reward.quantity >= 1 && !UserProfileRefresher::IsCurrencyCode(reward.itemCode) &&
           RewardDelivery::IsDirect(reward.delivery);
}

bool IsCurrencyReward(const RewardItem& reward) {
    return UserProfileRefresher::IsCurrencyCode(reward.itemCode) && RewardDelivery::IsDirect(reward.delivery);
}

}  // namespace

TaskManager& TaskManager::Current() {
    return Application::Current().Service<TaskManager>();
}

TaskManager::TaskManager() : CachedDataService("TaskManager", TaskDataCache::Current(), {}) {
    On(&TaskManager::OnTaskCompletedPush);
    // A progress push is announced only if the overlay says that it changed something; an
    // invalidated domain, below, fetches the whole list instead.
    On<TaskProgressFact>([this](auto& fact) {
        if (overlay.OnTaskProgressPush(fact)) RaiseChanged(TaskChangeKind::PushRefresh);
    });
    OnInvalidated(DomainId::Task, "任务域", "触发权威重拉", [this] { RefreshFromServer(TaskChangeKind::PushRefresh); });
}

void TaskManager::Forget() {
    paidTask.reset();
    overlay.Clear();
    dataVersion = 0;
    if (cache.IsLoaded()) cache.Clear();
}

void TaskManager::RaiseChanged(TaskChangeKind kind) {
    Note(kind);
    cache.NotifyChanged();
}

// Logs the change and, with the debug log on, lets the overlay check the current task. It tells no
// listener; that is what RaiseChanged adds.
void TaskManager::Note(TaskChangeKind kind) {
    const GameTaskListResultModel* list = cache.Snapshot();
    Log::Info("{}任务缓存更新: Kind={}, mainCount={}", LogPrefix, EnumName(kind), list ? list->mainTasks.size() : 0);
    if (const GameTaskItemModel* current = CurrentMainTask(); current && NewPlatformDebugLog::Enabled())
        overlay.WarnIfDisplayFullButNotCompleted(*current);
}

// ---- What the player reads

std::string TaskManager::GetTitle(const GameTaskItemModel& task, std::optional<int32_t> progressOverride) const {
    // The server's name is the fallback. The template's name replaces it, and the guidance
    // catalogue's text replaces both, but an empty text leaves the name found so far. An entry
    // with a nameKey is used only if the catalogue has a packageName.
    std::string name = task.taskName;
    const auto prefer = [&](std::string better) {
        if (!better.empty()) name = std::move(better);
    };
    prefer(TaskTemplateConfigService::ResolveName(TaskTemplateConfigService::Current().TryResolve(task)));
    const auto* catalog = ServiceContainer::Find<TaskGuidanceConfigSO>();
    if (const auto* entry = catalog ? catalog->FindByTemplateId(task.templateId) : nullptr) {
        if (entry->nameKey.empty())
            prefer(GetText(entry->nameTemplate));
        else if (!catalog->packageName.empty())
            prefer(GetText(entry->nameKey));
    }
    // Progress and target are filled in after the choice, so that placeholders work whichever
    // source won. The number comes last: sort order 3 puts "3." before the name if the pattern is
    // untranslated, and 0 adds nothing.
    name = TaskDisplayResolver::Substitute(name, progressOverride.value_or(task.currentProgress), task.targetValue);
    return task.sortOrder >= 1 ? Format(GetText("{0}.{1}"), task.sortOrder, name) : name;
}

const TaskGuidance* TaskManager::GetGuidance(const GameTaskItemModel& task) const {
    const auto* catalog = ServiceContainer::Find<TaskGuidanceConfigSO>();
    const auto* entry = catalog ? catalog->FindByTemplateId(task.templateId) : nullptr;
    return entry ? &entry->guidance : nullptr;
}

// ---- The list

Answer<bool> TaskManager::RefreshFromServer(TaskChangeKind kind) {
    if (IsBusy()) Log::Info("{}已有刷新在途，标记 pending", LogPrefix);
    // Must be set before the call, because FetchAuthority copies it when it starts.
    refreshKind = kind;
    const Answer<bool> refreshed = CachedDataService::RefreshFromServer();
    refreshed.Then(this, [this](bool) {
        if (!IsSessionOpen()) Log::Info("{}刷新响应属旧会话（已登出重置），丢弃", LogPrefix);
    });
    return refreshed;
}

TaskOf<bool> TaskManager::AwaitHub() {
    for (int attempt = 1; attempt <= HubResolveMaxAttempts; ++attempt) {
        // Each failed try is followed by a pause, the last one too, so giving up takes
        // HubResolveMaxAttempts pauses. They run on the real clock.
        if (TryHub(NoHubLine)) co_return true;
        co_await Seconds(HubResolveRetryDelaySeconds, Clock::Real);
    }
    Log::Warning("{}Hub 不可用（重试 {} 次后放弃），无法刷新", LogPrefix, HubResolveMaxAttempts);
    co_return false;
}

TaskOf<bool> TaskManager::FetchAuthority() {
    // Copied at once, since another RefreshFromServer may overwrite refreshKind during the waits
    // below.
    const TaskChangeKind kind = refreshKind;
    if (!co_await AwaitHub()) co_return false;
    const int32_t version = ++dataVersion;
    const std::optional<int32_t> paidBefore = paidTask;  // what is paid from now on, this list may still offer
    co_await TaskTemplateConfigService::Current().WaitLoaded(LocalConfigWaitSeconds);
    auto list = co_await Ask(NoHubLine, [](auto& hub) { return hub.task.GetTaskList(); });
    if (!list) Log::Warning("{}GetTaskList 失败: {}", LogPrefix, list.errorMessage);

    // If this fetch took 5 and a claim took 6 while it waited, the list may predate the claim and
    // would bring the claimed task back. It is dropped, and the cache stays as it is.
    if (version != dataVersion) {
        Log::Info("{}刷新响应过期（v{} != 当前 v{}），丢弃", LogPrefix, version, dataVersion);
        Trace(
            "GetTaskList 响应过期丢弃（v{} != 当前 v{}）→ 本次权威列表未落库；若此时正好完成了任务，本地可能停在旧的 "
            "status=0（进行中），按钮会走「引导」而不是「领奖」",
            version, dataVersion);
        co_return false;
    }
    if (!list || !list.data) {
        Log::Warning("{}GetTaskList 失败返回空，保留现有快照", LogPrefix);
        Trace(
            "GetTaskList 失败或 data 为空 → 保留旧快照（任务状态可能因此长期停在旧值，表现为「已完成却点不动领奖」）");
        co_return false;
    }
    cache.ReplaceAll(std::move(*list.data));
    // An unchanged paidTask was paid before this list was asked for, so the list can be relied on
    // and the mark goes. One set during the fetch stays, as this list may still show that task as
    // claimable.
    if (paidTask == paidBefore) paidTask.reset();
    if (overlay.ApplySnapshotToOverlay()) RefreshFromServer(TaskChangeKind::Full);
    Note(kind);
    co_return true;
}

void TaskManager::OnTaskCompletedPush(const TaskCompletedFact& fact) {
    Log::Info("{}TASK_COMPLETED taskId={} -> 刷新", LogPrefix, fact.taskId);
    // The overlay and the cache's listeners come before the signal, so whoever hears the signal
    // finds the completion already worked in. The server's list follows later and has the last
    // word.
    overlay.OnTaskCompleted(fact.taskId);
    RaiseChanged(TaskChangeKind::PushRefresh);
    SignalBus::Publish(TaskCompletedUiSignal{fact.taskId});
    RefreshFromServer(TaskChangeKind::PushRefresh);
}

TaskOptimisticHandle TaskManager::BeginOptimisticForEvent(std::string_view eventType, int32_t delta) {
    const TaskOptimisticHandle handle = overlay.Begin(eventType, delta);
    // An invalid handle means that the event touched no task, so there is nothing to announce. The
    // caller keeps a valid one for RollbackOptimistic.
    if (handle.IsValid()) RaiseChanged(TaskChangeKind::PushRefresh);
    return handle;
}

void TaskManager::RollbackOptimistic(TaskOptimisticHandle handle) {
    if (overlay.Rollback(handle)) RaiseChanged(TaskChangeKind::PushRefresh);
}

// ---- Claims

Command<TaskClaimResultModel> TaskManager::Claim(int32_t taskId) {
    // This only traces; the refusal itself comes from Run, which is called in either case.
    if (claims.IsBusy()) Trace("Claim 被单飞锁拒绝 taskId={} → 回错「操作进行中」", taskId);
    const auto claim = claims.Run(SendClaim(taskId));
    claim.truth.Then(this, [this](const auto&) {
        if (!IsSessionOpen()) Log::Info("{}claim 响应属旧会话（已登出重置），丢弃", LogPrefix);
    });
    Start(AnnounceClaim(claim.truth));
    return claim;
}

CommandTask<TaskClaimResultModel> TaskManager::SendClaim(int32_t taskId) {
    if (!TryHub(NoHubLine)) {
        Trace("Claim 中止 taskId={}：Hub 不可用 → 回错「网络未就绪」", taskId);
        co_return NotSent("网络未就绪");
    }
    // The list shown may still offer a task that is paid. Nothing is sent then; the state is
    // reconciled and the caller is told that the reward has been claimed.
    if (paidTask == taskId) {
        co_await Reconcile();
        co_return NotSent("奖励已领取");
    }
    const GameTaskItemModel* found = cache.Find(taskId);
    // A copy, because pointers into the cache end with its next change, which may come during the
    // request. An unknown task is still sent, with its id alone.
    const GameTaskItemModel task = found ? *found : GameTaskItemModel{.taskId = taskId};
    // Looks the task up anew at each call, so it sees what a refetch brought. A task that has left
    // the list counts as claimed.
    const auto isClaimed = [this, taskId] {
        const GameTaskItemModel* now = cache.Find(taskId);
        return !now || now->status == TaskStatus::Claimed;
    };
    const int32_t version = ++dataVersion;
    // Made once, outside the lambda, so that a repeated request carries the same id and not a new
    // one.
    const std::string id = fmt::format("claim-{}-{}", taskId, crypto::NewId());
    auto claim =
        co_await AskUntilKnown(NoHubLine, [&](auto& hub) { return hub.task.ClaimTask(taskId, id, task.templateId); },
                               {.twice = Twice::IsAnswered,
                                .refetch = [this] { return ReconcileBelongingsAnd(*this); },
                                .hasHappened = isClaimed});
    // Success without data is believed only if the list confirms the claim; otherwise it becomes a
    // refusal and takes the failure path.
    if (claim && !claim.data && !isClaimed()) claim.Fail(ServerErrorCode::Failure, "", Fate::Refused);
    if (!claim) {
        OnClaimFailed(taskId, claim);
        co_return claim;
    }
    if (!claim.data) {
        // The list confirms the claim but the answer has no details, so they come from the copy
        // made before sending. AnnounceClaim reads the data of every successful claim and relies
        // on this.
        claim.data = {taskId, task.templateId, task.taskCode, task.taskName, task.rewardConfig.rewards};
        co_return claim;
    }

    // Set before ApplyClaimResult, so that a fetch started there already sees it as paid earlier
    // and can clear it with its list.
    paidTask = taskId;
    ApplyClaimResult(taskId, *claim.data, version);
    if (std::ranges::any_of(claim.data->rewards, IsBagReward)) PublishFact(InventoryChangedFact());
    if (std::ranges::any_of(claim.data->rewards, IsCurrencyReward)) UserProfileRefresher::Refresh();
    co_return claim;
}

void TaskManager::OnClaimFailed(int32_t taskId, ServerRequestContext& claim) {
    // Undecided means that the claim may or may not have gone through. The caller gets a message,
    // but the list is not fetched here, unlike after a refusal.
    if (!claim.IsDecided()) {
        Trace("Claim 无响应 taskId={} → 回错「领取请求无响应」（success/error 回调都没触发）", taskId);
        if (claim.errorMessage.empty()) claim.errorMessage = GetText("领取请求无响应");
        return;
    }
    const bool hasReason = !claim.errorMessage.empty();
    NewPlatformDebugLog::Error(
        NewPlatformDebugLog::CatTask,
        fmt::format(
            "Claim 失败 taskId={}：responded=true 但 result=null，errorMsg={} → 玩家只会看到兜底文案「领取失败」{}",
            taskId, hasReason ? claim.errorMessage : "<空（服务端未给出原因）>",
            hasReason ? ""
                      : "。典型成因：HTTP code=200 + 信封 success=false + data=null（业务被拒但客户端只按 code "
                        "分流）。请对照同一次请求的 [NewPlatformDebug][HTTP] 行确认 success/msg。"));
    if (!hasReason) claim.errorMessage = GetText("领取失败");
    RefreshFromServer(TaskChangeKind::Full);  // a refusal suggests that the list is old
}

void TaskManager::ApplyClaimResult(int32_t taskId, const TaskClaimResultModel& result, int32_t version) {
    overlay.RemoveOptimisticTask(taskId);
    // The claim took its number before sending. If it has 6 and a fetch has since taken 7,
    // nextTask is not adopted and a new list decides.
    if (version != dataVersion) {
        Trace(
            "claim 结果过期 taskId={}（响应v{} != 当前v{}）→ 丢弃且**不采纳 nextTask**；但调用方仍会收到 onRewards "
            "回调，玩家将看到「领奖成功但任务不推进」，再点一次多半得到服务端的「已领取」拒绝",
            taskId, version, dataVersion);
        Log::Info("{}claim 结果过期（v{} != v{}），丢弃", LogPrefix, version, dataVersion);
        RefreshFromServer(TaskChangeKind::Claimed);  // the later list may have been made before the claim
    } else if (result.nextTask && result.nextTask->taskCategory == "main") {
        cache.AdvanceMainLine(taskId, *result.nextTask);
        // Whatever the overlay held for the next task goes first; only then is it told of a task
        // that arrives already completed.
        overlay.RemoveOptimisticTask(result.nextTask->taskId);
        if (result.nextTask->status > TaskStatus::InProgress) overlay.OnTaskCompleted(result.nextTask->taskId);
        Log::Info("{}claim 成功 taskId={}，采纳 nextTask templateId={}", LogPrefix, taskId,
                  result.nextTask->templateId);
        RaiseChanged(TaskChangeKind::Claimed);
    } else {
        // A daily task, for example, has no main successor to adopt, so the server's list must
        // show what the claim changed.
        Log::Info("{}claim 成功 taskId={}，无 main nextTask，重拉列表", LogPrefix, taskId);
        RefreshFromServer(TaskChangeKind::Claimed);
    }
}

// As a task of its own, so that the caller's listener hears of the rewards first.
Task TaskManager::AnnounceClaim(Answer<RequestResult<TaskClaimResultModel>> truth) {
    const auto claim = co_await truth;
    // A failed claim publishes nothing. The local claim owns the data that result refers to, so it
    // must live until the signal is out.
    if (!claim) co_return;
    const TaskClaimResultModel& result = *claim.data;
    SignalBus::Publish(TaskClaimedSignal{result.taskId, result.taskCode, result.taskName, result.rewards});
}

}  // namespace MainGame
