/*
 * Shows the current main task and lets its one button lead to the task, claim its reward or ask
 * for the tasks again. Render takes the state from TaskManager and passes it to ApplyTask or
 * ShowNone, which also set currentTask; a tap and the idle reminder go by that copy. OnClickAction
 * chooses between DoJump, DoClaim and a new request by status. OnEnabled and OnDisabled must stay
 * a pair, since subscriptions, reminder and the breathing motion begin in one and end in the
 * other.
 */
#include "MainGame/Tasks/MainTaskWidget.h"

#include <fmt/ranges.h>

#include "MainGame/Core/Telling.h"
#include "MainGame/Guides/Hand/Detours.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Guides/Hand/GuideSteps.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "MainGame/Tasks/TaskTrace.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"

namespace MainGame {
using TaskTrace::StatusName, TaskTrace::Trace;

namespace {

std::string Listed(const std::vector<std::string>& words, std::string_view separator = ",") {
    return words.empty() ? "<空>" : fmt::format("{}", fmt::join(words, separator));
}

// What comes by mail is shown when the mail is opened.
void PresentRewards(const RequestResult<TaskClaimResultModel>& claim) {
    // The data is read without a check, so this may be called only for a claim that carries a
    // result.
    const std::vector<RewardItem>& rewards = claim.data->rewards;
    std::vector<std::string> names;
    RareItemObtainPresenter::Entries entries;
    for (const RewardItem& item : rewards) {
        names.push_back(fmt::format("{}x{}", item.itemCode, item.quantity));
        if (RewardDelivery::IsDirect(item.delivery))
            entries.push_back({.ItemCode = item.itemCode, .Quantity = item.quantity});
    }
    // The toast is for a claim with no rewards at all. If everything comes by mail, there is
    // neither toast nor presentation, but the log still lists the items.
    if (rewards.empty()) ToastInTurn("奖励已领取");
    if (!entries.empty()) RareItemObtainPresenter::Present(entries);
    Log::Info("[MainTaskWidget] 领奖成功 rewards={}", Listed(names, ", "));
}

std::string WordRefusal(const RequestResult<TaskClaimResultModel>& claim) {
    Trace("OnClaimError isBusy=false 给玩家的文案={}", claim.errorMessage);
    return claim.errorMessage;
}

// Only the first event type counts. Null means that the task has no event, that no mapping is
// registered or that the mapping has no entry, and DoJump then has nowhere to lead.
std::shared_ptr<const GuidanceTaskSO> GuidanceByEvent(const GameTaskItemModel& task) {
    if (task.triggerEventTypes.empty()) return nullptr;
    const std::string& event = task.triggerEventTypes.front();
    const auto* mapping = ServiceContainer::Find<EventGuidanceMappingSO>();
    auto target = mapping ? mapping->FindByEventType(event) : nullptr;
    Log::Info("[MainTaskWidget] DoJump event={} → guidanceTask={}", event,
              target ? target->taskGuidanceId : "<未配置/映射为空>");
    return target;
}

// Both parameters are taken by value because this may be suspended while the table loads, and by
// then the caller's task may be gone. The task must have an event type, which holds because
// GuidanceByEvent returns null without one.
Task LeadTo(std::shared_ptr<const GuidanceTaskSO> target, GameTaskItemModel task) {
    constexpr std::string_view FriendMadeEventType = "evt.friend.made";
    // A detour goes before the mapped guidance, which then isn't started.
    if (const auto detour = FindDetour(task)) co_return void(GuidanceRunner::Current().Start(*detour));
    const std::string& event = task.triggerEventTypes.front();
    GuidanceRunner::Request request{.task = target, .taskItem = &task};
    request.eventData = Json::Of({{"eventType", event}, {"taskId", task.taskId}});
    for (const auto& [name, value] : {std::pair{"taskCode", task.taskCode},
                                      {"triggerFriendCode", task.triggerFriendCode},
                                      {"triggerSceneCode", task.triggerSceneCode}})
        if (!value.empty()) request.eventData.Set(name, value);
    // Only making a friend needs the table of stories, so other events don't wait for it. If it
    // fails to load, the guidance still starts, without a scene set here.
    if (event == FriendMadeEventType && co_await StoryTriggerConfigService::Current().WaitLoaded())
        request.runtimeTargetScene = SceneOf(task);
    Log::Info("[GuideTrace] DoJump -> GuidanceRunner.Start guidanceTask='{}' event={}", target->taskGuidanceId, event);
    GuidanceRunner::Current().Start(request);
}

}  // namespace

void MainTaskWidget::OnCreated() {
    actionButton->clicked.Add({this, &MainTaskWidget::OnClickAction});
    // Kept before ShowClaiming first swaps the sprites for the grey one, since they are what it
    // puts back.
    usualSprite = actionButton->sprite;
    usualPressedSprite = actionButton->pressedSprite;
}

void MainTaskWidget::OnEnabled() {
    SignalBus::Subscribe(this, &MainTaskWidget::OnTaskCompleted);
    SignalBus::Subscribe(this, &MainTaskWidget::OnLanguageChanged);
    shown.Open(
        *this, &MainTaskWidget::Render,
        {TaskDataCache::Current(), TaskManager::Current().arrivalChanged, TaskManager::Current().claims.changed});
    TaskManager::Current().RefreshFromServer();
    reminder.thresholdSeconds = idleThresholdSeconds;
    reminder.displaySeconds = idleDisplayDurationSeconds;
    reminder.Rest();
    // A prefab that was loaded once is kept over later enablings, while a failed load is tried
    // again at the next one.
    if (idleReminderReference.HasValidKey() && !reminderLoad.Succeeded()) Start(LoadReminder());
    breathing = ScaleTo(node, breatheScale, breatheDuration)
                    .SetEase(Ease::InOutSine)
                    .SetLoops(-1, Tween::Loop::BackAndForth)
                    .SetCalm();
}

void MainTaskWidget::OnDisabled() {
    SignalBus::Unsubscribe(this, &MainTaskWidget::OnTaskCompleted);
    SignalBus::Unsubscribe(this, &MainTaskWidget::OnLanguageChanged);
    reminder.Rest();
    reminder.isUrgent = false;
    // Killing the motion leaves the node at whatever size it had just then, so the scale is put
    // back to 1 for the next enabling.
    breathing.Kill();
    node.SetScale(1);
}

// ---- What it shows

void MainTaskWidget::Render() {
    const GameTaskItemModel* task = TaskManager::Current().CurrentMainTask();
    const Arrival tasks = TaskManager::Current().Where();
    ShowClaiming(TaskManager::Current().IsClaiming());
    // There are four cases. A task shows details and button; late tasks show the button alone, as
    // a retry; tasks on their way show the waiting sign; and when they have arrived but none is
    // current, only the text for an empty list remains.
    const bool isLate = !task && tasks == Arrival::Late;
    details->SetActive(task != nullptr);
    actionButton->node.SetActive(task || isLate);
    waiting->SetActive(!task && tasks == Arrival::OnItsWay);
    task ? ApplyTask(*task) : ShowNone(tasks);
}

// As grey as any button that waits, but it still answers a tap.
void MainTaskWidget::ShowClaiming(bool isClaiming) {
    const std::string grey = actionButton->disabledSprite;
    claiming->SetActive(isClaiming);
    actionButton->SetSprites(isClaiming ? grey : usualSprite, isClaiming ? grey : usualPressedSprite, grey);
}

void MainTaskWidget::ShowNone(Arrival tasks) {
    const bool isLate = tasks == Arrival::Late;
    // Without a currentTask, a tap goes to AskFor and OnUpdate keeps the reminder at rest.
    currentTask.reset();
    titleText->SetText(isLate ? GetText("任务还没有送到") : tasks == Arrival::There ? GetText(labelEmpty) : "");
    progressText->SetText("");
    progressBar->SetValue(0);
    actionButton->SetText(GetText("重试"));
    actionButton->SetInteractable(isLate);
}

void MainTaskWidget::ApplyTask(const GameTaskItemModel& task) {
    constexpr float CountingSeconds = 0.6f;
    // Must be worked out before currentTask is overwritten below, or each task would pass for the
    // same one.
    const bool isSameTask = currentTask && currentTask->taskId == task.taskId;
    const bool isDone = task.status == TaskStatus::Completed, hasTarget = task.targetValue >= 1;
    // A target below 1 gives 0 instead of a division by zero. 3 of 5 gives 0.6; 7 of 5 gives 1.4,
    // which the bar cuts to 1 while the text still says 7/5.
    const float share = hasTarget ? static_cast<float>(task.currentProgress) / static_cast<float>(task.targetValue) : 0;
    currentTask = task;
    if (!isSameTask) reminder.isUrgent = false;

    titleText->SetText(TaskManager::Current().GetTitle(task));
    progressText->SetText(hasTarget ? fmt::format("{}/{}", task.currentProgress, task.targetValue) : "-");
    // Progress within one task is counted up; a different task sets the bar at once, so it doesn't
    // seem to run on from the last one.
    progressBar->SetValue(std::clamp(share, 0.0f, 1.0f), isSameTask ? CountingSeconds : 0);
    actionButton->SetText(GetText(isDone ? "领取" : "前往"));
    // The status decides and not the numbers: a task at 5/5 that is still in progress keeps the
    // button that leads to it.
    actionButton->SetInteractable(isDone || task.status == TaskStatus::InProgress);

    Trace("MainTaskWidget 渲染 taskId={} taskCode={} 显示状态={}({}) 进度={}/{} → 按钮可交互={}", task.taskId,
          task.taskCode, task.status, StatusName(task.status), task.currentProgress, task.targetValue,
          actionButton->interactable);
    Trace("MainTaskWidget 渲染账本分解 taskId={} taskCode={} {}", task.taskId, task.taskCode,
          TaskManager::Current().Overlay().DescribeLedger(task.taskId));
    if (share >= 1 && task.status == TaskStatus::InProgress) Trace("MainTaskWidget 进度已满但未完成，按钮仍为引导");
}

void MainTaskWidget::OnTaskCompleted(const TaskCompletedUiSignal& signal) {
    if (!currentTask || currentTask->taskId != signal.TaskId) return;
    // Shows the task as done without waiting for new data, on a copy because ApplyTask assigns to
    // currentTask. The next Render shows again what TaskManager has.
    GameTaskItemModel done = *currentTask;
    done.currentProgress = done.targetValue;
    done.status = TaskStatus::Completed;
    ApplyTask(done);
    // Lets the reminder point at the claim button early. ApplyTask takes this back as soon as
    // another task is shown.
    reminder.isUrgent = true;
}

void MainTaskWidget::OnLanguageChanged(const LocalizationLanguageChangedSignal&) {
    // The earlier refresh is stopped while it still counts its frames, so only the last change of
    // language gets as far as the server.
    languageRefresh.Stop();
    languageRefresh = Start(RefreshForLanguage());
}

// A player who pages through the languages causes one request.
Task MainTaskWidget::RefreshForLanguage() {
    for (int frame = 0; frame < LanguageRefreshFrameDelay; ++frame) co_await NextFrame();
    co_await TaskManager::Current().RefreshFromServer();
    // Called outright, so that titles and button take the new language even if the refresh changes
    // nothing in the tasks.
    Render();
}

// ---- The button

void MainTaskWidget::OnClickAction() {
    const int32_t status = currentTask ? currentTask->status : -1;
    const bool isBusy = TaskManager::Current().claims.IsAwaited();  // later, a tap has the server asked again
    Log::Info(
        "[GuideTrace] MainTaskWidget 点击 received isBusy={} currentStatus={}({}) task={} triggerEvents={} scene={}",
        isBusy, status, StatusName(status),
        currentTask ? fmt::format("{}#{}", currentTask->taskCode, currentTask->taskId) : "<null>",
        currentTask ? Listed(currentTask->triggerEventTypes) : "<空>", Application::Current().scenes.Active());
    // This check comes before all others, so a second tap can't send another claim or start
    // guidance while the first answer is awaited.
    if (isBusy) return Toast("操作进行中");
    if (!currentTask) return TaskManager::Current().AskFor();
    // A copy goes along, because a Render in the meantime may replace or reset currentTask while
    // DoJump still reads its argument.
    if (status == TaskStatus::InProgress) return DoJump(GameTaskItemModel(*currentTask));
    if (status == TaskStatus::Completed) DoClaim(*currentTask);
}

void MainTaskWidget::DoJump(const GameTaskItemModel& task) {
    Log::Info("[MainTaskWidget] DoJump taskCode={} templateId={} triggerEventTypes={}", task.taskCode, task.templateId,
              Listed(task.triggerEventTypes));
    const TaskGuidance* own = TaskManager::Current().GetGuidance(task);
    Log::Info("[GuideTrace] DoJump 普通引导 kind={}", own ? EnumName(own->kind) : "<null>");
    // The task's own guidance goes first, and its event is looked at only when it has none or one
    // of kind None. If neither leads anywhere, the tap leaves just a warning in the log.
    if (own && own->kind != TaskGuidanceKind::None) return void(TaskGuidanceExecutor::Execute(*own));
    if (auto target = GuidanceByEvent(task)) return void(Start(LeadTo(std::move(target), task)));
    Log::Warning("[GuideTrace] DoJump 无可用引导，静默结束 task={} triggerEvents={}", task.taskCode,
                 Listed(task.triggerEventTypes));
}

void MainTaskWidget::DoClaim(const GameTaskItemModel& task) {
    Trace("DoClaim 发起 taskId={} taskCode={} → isBusy=true（等待 TaskManager 回调复位）", task.taskId, task.taskCode);
    std::vector<std::string> promised;
    // Picks by the same rule as PresentRewards, so what is loaded ahead is what can be shown after
    // the claim; items that come by mail are left out.
    for (const RewardItem& item : task.rewardConfig.rewards)
        if (!item.itemCode.empty() && RewardDelivery::IsDirect(item.delivery)) promised.push_back(item.itemCode);
    RareItemObtainPresenter::PreloadIfAnyNeedsShow(promised);
    // Both functions passed here are free ones that don't touch the widget, so it doesn't matter
    // to them if it is disabled before the answer comes.
    Tell(TaskManager::Current().Claim(task.taskId), {.pending = "领取请求无响应"}, PresentRewards, WordRefusal);
}

// ---- The reminder

Task MainTaskWidget::LoadReminder() {
    reminderLoad.Release();
    reminderLoad = Application::Current().Service<Catalog>().Load(idleReminderReference);
    co_await reminderLoad.Wait();
    if (reminderLoad.Succeeded())
        Log::Info("[MainTaskWidget] 闲置提示预制体加载完成");
    else
        Log::Warning("[MainTaskWidget] 闲置提示预制体加载失败");
}

void MainTaskWidget::OnUpdate() {
    // While a claim runs or no task is shown there is nothing to tap for, so the reminder rests.
    if (!currentTask || TaskManager::Current().IsClaiming()) return reminder.Rest();
    if (!reminder.IsDue() || !reminderLoad.Succeeded()) return;
    // The hand is made when it is first needed, under this widget's node, and used again after
    // that.
    if (!reminderHand) {
        reminderHand = &reminderLoad.Result()->Instantiate(node);
        Log::Info("[MainTaskWidget] 闲置提示实例化");
    }
    reminder.Point(*reminderHand, actionButton->node);
}

REGISTER(MainTaskWidget)

}  // namespace MainGame
