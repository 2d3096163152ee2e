/*
 * Merges three sources into the progress a task shows: the server's lists, its pushes and the
 * steps the player has just made. Steps and server figures meet in one ledger per task id, whose
 * display value is written back into the cached task. A completion drops the ledger and is
 * remembered apart, so that a lagging list or push can't undo it at once. ApplySnapshotToOverlay
 * has to run after the cache got a new list, because the new tasks hold the server's bare figures.
 */
#include "MainGame/Tasks/TaskProgressOverlay.h"

#include <fmt/format.h>

#include <algorithm>

#include "MainGame/Tasks/TaskTrace.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {
using TaskTrace::StatusName, TaskTrace::Trace;

namespace {

// Called for refused results, so whatever is not StaleVersion goes into the log as StaleProgress.
std::string_view NameOfStale(TaskAuthorityApplyResult result) {
    return result == TaskAuthorityApplyResult::StaleVersion ? "StaleVersion" : "StaleProgress";
}

}  // namespace

// ---- The player's steps

TaskOptimisticHandle TaskProgressOverlay::Begin(std::string_view eventType, int32_t delta) {
    const GameTaskItemModel* current = cache.CurrentMainTask();
    if (delta <= 0 || eventType.empty() || !current) return {};
    if (std::ranges::count(current->triggerEventTypes, eventType) == 0) return {};
    // A task held as completed takes no steps, since a new ledger would bring back a partial
    // progress.
    if (taskForceCompleted.contains(current->taskId)) return {};

    GameTaskItemModel& task = *cache.Find(current->taskId);
    TaskOptimisticProgressLedger& ledger = GetOrCreateLedger(task);
    // The cap is set before Add so that the step is measured against the present target: at 4 of
    // 10, a step of 9 shows 10, and a further one is refused.
    ledger.SetCap(task.targetValue);
    const int32_t token = ++optimisticTokenSeq;
    if (!ledger.Add(token, delta)) return {};
    task.currentProgress = ledger.DisplayProgress();
    Log::Info("[TaskManager] 乐观 Begin event={} taskId={} token={} +{} -> {}", eventType, task.taskId, token, delta,
              task.currentProgress);
    return {task.taskId, token};
}

// Leaves the shown progress as it is: a committed step stays pending until the server's own figure
// covers it.
void TaskProgressOverlay::Commit(TaskOptimisticHandle handle) {
    TaskOptimisticProgressLedger* ledger = TryGetLedger(handle);
    if (!ledger) return;
    ledger->Commit(handle.Token);
    Log::Info("[TaskManager] 乐观 Commit taskId={} token={}，等待权威进度确认", handle.TaskId, handle.Token);
    // Traces when the pending sum lands on 10, 20 and so on, which keeps a stuck task from filling
    // the trace; a jump from 9 to 11 passes without a line.
    if (const int32_t pending = ledger->PendingDelta(); pending >= 1 && pending % 10 == 0)
        Trace(
            "★ 乐观增量长期未被权威确认：taskId={} token={} 累计未确认={}；{}。若权威进度始终为 "
            "0，说明服务端未把该事件计入本任务（不是客户端计数问题）。",
            handle.TaskId, handle.Token, pending, DescribeLedger(handle.TaskId));
}

bool TaskProgressOverlay::Rollback(TaskOptimisticHandle handle) {
    TaskOptimisticProgressLedger* ledger = TryGetLedger(handle);
    // Takes back just what the server has not counted: after a step of 2 on 3 and a push of 4, one
    // is left to undo and 5 becomes 4. An unknown handle gives zero, so past the next line the
    // ledger is known to exist.
    const int32_t takenBack = ledger ? ledger->Rollback(handle.Token) : 0;
    if (takenBack < 1) return false;
    // The list may have been replaced by one without this task. The ledger is corrected all the
    // same, but the result is false, as nothing on show has changed.
    GameTaskItemModel* task = cache.Find(handle.TaskId);
    if (task) task->currentProgress = ledger->DisplayProgress();
    Log::Info("[TaskManager] 乐观 Rollback taskId={} token={} -{} -> {}", handle.TaskId, handle.Token, takenBack,
              task ? std::to_string(task->currentProgress) : "");
    return task != nullptr;
}

TaskOptimisticProgressLedger& TaskProgressOverlay::GetOrCreateLedger(const GameTaskItemModel& task) {
    TaskOptimisticProgressLedger& ledger = optimisticLedgers[task.taskId];
    // Runs for existing ledgers too, when the task's progress may already include pending steps.
    // It relies on Initialize leaving such a ledger alone; otherwise 3 with 2 pending would be
    // taken for a confirmed 5.
    ledger.Initialize(task.currentProgress, std::nullopt);
    return ledger;
}

// Task and token must both match, so a handle from before a completion or a logout finds nothing
// even if the task has a new ledger. The pointer goes into the map and holds until that entry is
// erased.
TaskOptimisticProgressLedger* TaskProgressOverlay::TryGetLedger(TaskOptimisticHandle handle) {
    const auto found = optimisticLedgers.find(handle.TaskId);
    return found != optimisticLedgers.end() && found->second.Contains(handle.Token) ? &found->second : nullptr;
}

// ---- The server's word

bool TaskProgressOverlay::OnTaskProgressPush(const TaskProgressFact& fact) {
    const auto skip = [&](std::string_view why) {
        Log::Info("[TaskManager] TASK_PROGRESS taskId={} {}", fact.taskId, why);
        return false;
    };
    GameTaskItemModel* task = cache.Find(fact.taskId);
    if (!cache.IsLoaded()) return skip("但 snapshot 未加载，跳过");
    if (!task) return skip("未在 snapshot 命中，跳过（可能已过期/未加载）");
    // A progress push may arrive after the completion; letting it in would create a ledger again
    // and show a finished task as partly done.
    if (taskForceCompleted.contains(fact.taskId)) return skip("已完成态，拒绝进度推送");

    const std::string version = fact.progressVersion ? std::to_string(*fact.progressVersion) : "<none>";
    TaskOptimisticProgressLedger& ledger = GetOrCreateLedger(*task);
    // The ledger decides whether the news is older than what it knows: after progress 6 at version
    // 9, a 7 at version 7 is refused, and so is a 5 without a version.
    const TaskAuthorityApplyResult result = ledger.ApplyAuthority(fact.currentProgress, fact.progressVersion);
    if (result != TaskAuthorityApplyResult::Applied)
        return skip(
            fmt::format("progress={} version={} 被守卫丢弃: {}", fact.currentProgress, version, NameOfStale(result)));

    // A refused push doesn't get this far, so its target is dropped with it. The cap must be set
    // before the display is read, or the old target would still limit it.
    task->targetValue = fact.targetValue;
    ledger.SetCap(fact.targetValue);
    task->currentProgress = ledger.DisplayProgress();
    Log::Info("[TaskManager] TASK_PROGRESS taskId={} -> 显示 {}/{}（authority={},pending={},version={}）", fact.taskId,
              task->currentProgress, task->targetValue, ledger.AuthoritativeProgress(), ledger.PendingDelta(), version);
    return true;
}

void TaskProgressOverlay::OnTaskCompleted(int32_t taskId) {
    // Recorded even if the cache lacks the task, so that a later list that has it in progress is
    // held off. Zero restarts the count of denials.
    taskForceCompleted[taskId] = 0;
    optimisticLedgers.erase(taskId);
    if (GameTaskItemModel* task = cache.Find(taskId)) ShowCompleted(*task);
}

bool TaskProgressOverlay::ApplySnapshotToOverlay() {
    int32_t mostDenials = 0;
    for (GameTaskItemModel* task : cache.AllTasks()) {
        const auto forced = taskForceCompleted.find(task->taskId);
        // A list that confirms a completion records it as well, so that an older list coming in
        // afterwards is resisted in the same way.
        if (task->status > TaskStatus::InProgress) {
            taskForceCompleted[task->taskId] = 0;
            ShowCompleted(*task);
        } else if (forced != taskForceCompleted.end() && forced->second < CompletionReconcileMaxAttempts) {
            // The count goes from 0 to 1, 2 and 3, and each time another fetch is asked for. The
            // fourth denying list fails the condition above, and the server's word is taken.
            mostDenials = std::max(mostDenials, ++forced->second);
            ShowCompleted(*task);
        } else {
            taskForceCompleted.erase(task->taskId);
            ShowInProgress(*task);
        }
    }
    if (mostDenials > 0)
        Log::Info("[TaskManager] 本地完成态未获服务端确认（第 {}/{} 次），安排对账重刷", mostDenials,
                  CompletionReconcileMaxAttempts);
    return mostDenials > 0;
}

void TaskProgressOverlay::ShowCompleted(GameTaskItemModel& task) {
    optimisticLedgers.erase(task.taskId);
    // The larger status wins, so a task already claimed does not fall back to completed.
    task.status = std::max(task.status, TaskStatus::Completed);
    if (task.targetValue > 0) task.currentProgress = task.targetValue;
}

void TaskProgressOverlay::ShowInProgress(GameTaskItemModel& task) {
    TaskOptimisticProgressLedger& ledger = GetOrCreateLedger(task);
    ledger.SetCap(task.targetValue);
    // No version is passed for a list, so progress has to decide: a list with 4 after a confirmed
    // 6 is refused.
    const TaskAuthorityApplyResult result = ledger.ApplyAuthority(task.currentProgress, std::nullopt);
    if (result != TaskAuthorityApplyResult::Applied)
        Log::Info("[TaskManager] 任务快照 taskId={} progress={} 被守卫丢弃: {}", task.taskId, task.currentProgress,
                  NameOfStale(result));
    // Needed after a refusal too, since the task still holds the figure from the list.
    task.currentProgress = ledger.DisplayProgress();
    WarnIfDisplayFullButNotCompleted(task);
}

// Drops the remembered completion along with the ledger, so the next list decides about the task
// without resistance.
void TaskProgressOverlay::RemoveOptimisticTask(int32_t taskId) {
    optimisticLedgers.erase(taskId);
    taskForceCompleted.erase(taskId);
}

void TaskProgressOverlay::Clear() {
    optimisticLedgers.clear();
    taskForceCompleted.clear();
}

// ---- For the trace

std::optional<TaskProgressOverlay::ProgressBreakdown> TaskProgressOverlay::TryGetProgressBreakdown(
    int32_t taskId) const {
    const auto found = optimisticLedgers.find(taskId);
    if (found == optimisticLedgers.end()) return std::nullopt;
    const TaskOptimisticProgressLedger& ledger = found->second;
    return ProgressBreakdown{ledger.AuthoritativeProgress(), ledger.PendingDelta(), ledger.DisplayProgress(),
                             ledger.Cap().value_or(-1), ledger.HasAuthority()};
}

std::string TaskProgressOverlay::DescribeLedger(int32_t taskId) const {
    const std::optional<ProgressBreakdown> ledger = TryGetProgressBreakdown(taskId);
    if (!ledger) return "ledger=<无（该任务尚无乐观/权威账本）>";
    return Format("ledger[权威={0},未确认乐观={1},显示={2},上限={3},hasAuthority={4}]", ledger->authority,
                  ledger->pending, ledger->display, ledger->cap, ledger->hasAuthority);
}

std::string TaskProgressOverlay::DescribeTask(const GameTaskItemModel* task) const {
    if (!task) return "<null>";
    const std::string triggers = fmt::format("{}", fmt::join(task->triggerEventTypes, ","));
    return Format(
        "taskId={0} taskCode={1} status={2}({3}) 显示progress={4}/{5} forceCompleted={6} sortOrder={7} trigger={8} {9}",
        task->taskId, task->taskCode, task->status, StatusName(task->status), task->currentProgress, task->targetValue,
        taskForceCompleted.contains(task->taskId), task->sortOrder, OrEmptyMark(triggers),
        DescribeLedger(task->taskId));
}

void TaskProgressOverlay::WarnIfDisplayFullButNotCompleted(const GameTaskItemModel& task) {
    if (task.targetValue < 1 || task.currentProgress < task.targetValue || task.status > TaskStatus::InProgress) return;
    const std::string description = DescribeTask(&task);
    // The description includes the ledger's figures, so an unchanged mismatch is traced once and
    // not again with each list.
    if (!Changes(lastMismatchDebug, description)) return;
    Trace(
        "★ 进度显示已满但服务端状态仍为进行中 → "
        "点击将走「引导」而非「领奖」：{}。含义：显示进度含未被服务端确认的乐观增量，该任务既没收到 TASK_PROGRESS "
        "也没收到 TASK_COMPLETED。"
        "请对照同一时间窗 [NewPlatformDebug][HTTP] 的 GET /game/task/list 原始响应里该 taskId 的 "
        "currentProgress/status，以及 [TaskManager] 乐观 Begin/Commit 行确认客户端是否发出了触发事件。",
        description);
}

}  // namespace MainGame
