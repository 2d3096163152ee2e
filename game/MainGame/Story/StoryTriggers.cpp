/*
 * Decides when a friend's story is due and hands it on. The triggers on the main line check for
 * themselves whether the story was played and whether the task fits, then put it into
 * StoryTriggerQueue; when it ends, it is marked as played and reported, and OnStoryReported
 * follows an accepted report. The two scene triggers only pass their settings to FriendStoryPlayer
 * when they are enabled.
 */
#include "MainGame/Story/StoryTriggers.h"

#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/LocalGuideRecordStore.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "core/Log.h"

namespace MainGame {

// TaskGatedStoryTrigger isn't listed, as it is abstract: a subclass must supply StoryId and
// TargetSortOrder.
REGISTER(LinJiaHuiFriendStoryTrigger, FriendStorySceneTrigger, AffectionGatedStoryTrigger)

// ---- By the main line

bool TaskGatedStoryTrigger::IsStoryCompletedOnServer(std::string_view storyId) {
    return OnboardingProgressCache::Current().IsChainCompleted(storyId);
}

// Asks the server's record first, then this session, then the device's record if the subclass
// wants it. A story that still waits in the queue counts as played, which keeps repeated calls of
// TryTrigger from asking for it again.
bool TaskGatedStoryTrigger::HasBeenPlayed() const {
    const std::string id = StoryId();
    if (IsStoryCompletedOnServer(id)) return Log::Info("[{}] 服务端已记录剧情 '{}' 完成，跳过", Name(), id), true;
    if (FriendStoryPlayer::HasPlayedOrCompleted(id) || StoryTriggerQueue::Current().IsQueued(id))
        return Log::Info("[{}] 本会话已播过，跳过 (storyId='{}')", Name(), id), true;
    if (UseLocalPlayRecord() && LocalGuideRecordStore::HasPlayed(id))
        return Log::Info("[{}] 本地已记录剧情 '{}' 已播，跳过", Name(), id), true;
    return false;
}

// Nothing is remembered when a check fails, so each call starts afresh and the owner has to call
// again once the missing data has come. Progress is checked before the task because without it a
// finished story would look new.
void TaskGatedStoryTrigger::TryTrigger() {
    const std::string id = StoryId();
    if (HasBeenPlayed()) return;
    if (!OnboardingProgressCache::Current().Progress)
        return Log::Info("[{}] 剧情进度未就绪，跳过本次评估: '{}'", Name(), id);
    if (!TaskDataService::Current().TryGetSnapshot())
        return Log::Info("[{}] 任务数据未就绪，跳过本次评估（数据到达后将重新触发）: '{}'", Name(), id);
    if (!IsTriggerConditionMet()) return;
    Log::Info("[{}] 命中任务门控条件（sortOrder={}, InProgress），播放剧情 '{}'", Name(), TargetSortOrder(), id);
    // The listener is bound to FriendStoryPlayer and not to this component, which may be gone when
    // the story ends. Tier and priority stay 0, so in a batch it comes before a story with tier 0
    // and priority 70.
    StoryTriggerQueue::Current().Request({.storyId = id,
                                          .evaluateGate = StoryTriggerQueue::AlwaysTrue,
                                          .onStoryEnded = {&FriendStoryPlayer::Current(), OnStoryEnded()}});
}

bool TaskGatedStoryTrigger::IsTargetTaskInProgress() const {
    return TaskDataService::Current().IsMainTaskInProgress(TargetSortOrder());
}

bool TaskGatedStoryTrigger::IsTriggerConditionMet() const {
    if (IsTargetTaskInProgress()) return true;
    const GameTaskItemModel* task = TaskDataService::Current().TryGetCurrentMainTask();
    Log::Info("[{}] 门控未满足：未命中 sortOrder={} 且 InProgress 的任务，{}，不触发 '{}'", Name(), TargetSortOrder(),
              task ? fmt::format("当前 CurrentMainTask.sortOrder={}, status={}", task->sortOrder, task->status)
                   : "当前无主线任务",
              StoryId());
    return false;
}

// Everything is read from the virtual methods now and captured by value; the returned function
// must not use `this`. It marks the story locally before it reports, so HasBeenPlayed is true
// while the answer is still on its way, and also if the report is refused.
std::function<void()> TaskGatedStoryTrigger::OnStoryEnded() const {
    return [id = StoryId(), name = Name(), isRecorded = UseLocalPlayRecord(), onReported = OnStoryReported()] {
        FriendStoryPlayer::MarkPlayedLocally(id);
        if (isRecorded) LocalGuideRecordStore::MarkPlayed(id);
        StoryProgressCoordinator::Current().ReportStoryCompleted(id).truth.Then(&FriendStoryPlayer::Current(),
                                                                                [onReported](const auto& accepted) {
                                                                                    if (accepted) onReported();
                                                                                });
        Log::Info("[{}] 剧情 '{}' 结束，已上报完成", name, id);
    };
}

// Unlike the base, this accepts any later task and doesn't look at the status: with a minimum of
// 13, a current task at 13 or 20 passes and one at 12 doesn't. Without a current main task it
// fails.
bool LinJiaHuiFriendStoryTrigger::IsTriggerConditionMet() const {
    const GameTaskItemModel* task = TaskDataService::Current().TryGetCurrentMainTask();
    if (task && task->sortOrder >= MinTaskSortOrder) return true;
    Log::Info("[{}] 门控未满足：当前主线任务 sortOrder={} < {}，不触发 '{}'", Name(),
              task ? fmt::format("{}（status={}）", task->sortOrder, task->status) : "<null>", MinTaskSortOrder,
              StoryIdValue);
    return false;
}

std::function<void()> LinJiaHuiFriendStoryTrigger::OnStoryReported() const {
    return [name = Name()] {
        const GetClientWindowContext context{CharacterCode, CharacterIdentity::Friend};
        FriendStoryPlayer::Current().Reveal(context);
        Log::Info("[{}] 上报成功，弹出获得角色弹窗 code={} identity={}", name, CharacterCode,
                  EnumName(context.Identity));
    };
}

// ---- By being in a scene

void FriendStorySceneTrigger::OnEnabled() {
    // An empty sceneName is resolved anew at each enabling and isn't written back.
    FriendStoryPlayer::Current().TryPlaySceneFirstMeets(sceneName.empty() ? Application::Current().scenes.Active()
                                                                          : sceneName);
}

void AffectionGatedStoryTrigger::OnEnabled() {
    // Both names are needed to look up the friend's affection for a story, so with either one
    // missing nothing is asked for.
    if (storyId.empty() || friendCode.empty())
        return Log::Warning("[AffectionGatedStoryTrigger] {} 未配置 storyId/friendCode，跳过", node.Name());
    FriendStoryPlayer::Current().TryPlayAffectionStory(storyId, priority, friendCode, thresholdPct);
}

}  // namespace MainGame
