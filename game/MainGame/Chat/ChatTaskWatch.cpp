/*
 * Pulls the chat topics at intervals, but only while two flags hold: the main scene is active, and
 * a main task in progress is driven by chats. A change of either flag goes through
 * RefreshTaskWatch, which starts or stops the single polling routine. Begin and End bracket a
 * session.
 */
#include "MainGame/Chat/ChatTaskWatch.h"

#include <algorithm>

#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {

// Without a snapshot of the tasks this is false, so the gate stays shut until the cache reports a
// change.
static bool HasInProgressMainTaskDrivenBy(std::string_view eventType) {
    const GameTaskListResultModel* tasks = TaskDataService::Current().TryGetSnapshot();
    return tasks && std::ranges::any_of(tasks->mainTasks, [&](const GameTaskItemModel& task) {
               return task.status == TaskStatus::InProgress &&
                      std::ranges::count(task.triggerEventTypes, eventType) > 0;
           });
}

void ChatTaskWatch::Begin() {
    TaskDataService::Current().CacheChanged.AddOnce({this, &ChatTaskWatch::EvaluateChatTaskGate});
    // The tasks may have been cached before the subscription, and then no event would tell of
    // them.
    EvaluateChatTaskGate();
}

void ChatTaskWatch::End() {
    TaskDataService::Current().CacheChanged.Remove({this, &ChatTaskWatch::EvaluateChatTaskGate});
    // With both flags cleared, the next session's first true counts as a change again and can
    // start the routine.
    chatTaskGated = mainSceneActive = false;
    taskWatchRoutine.Stop();
}

void ChatTaskWatch::EvaluateChatTaskGate() {
    const bool gated = HasInProgressMainTaskDrivenBy(ChatTaskEventType);
    if (!Changes(chatTaskGated, gated)) return;
    Log::Info("[DailyChatService] 聊天任务门控{}", gated ? "命中，开启补偿拉取" : "失守，停止补偿拉取");
    RefreshTaskWatch();
}

void ChatTaskWatch::NotifyMainSceneActive(bool active) {
    if (!Changes(mainSceneActive, active)) return;
    Log::Info("[DailyChatService] MainScene 在场={}", TrueOrFalse(active));
    RefreshTaskWatch();
}

void ChatTaskWatch::RefreshTaskWatch() {
    // A loop that already runs is left alone, so that its wait does not begin anew.
    if (!chatTaskGated || !mainSceneActive)
        taskWatchRoutine.Stop();
    else if (!taskWatchRoutine.Running())
        taskWatchRoutine = Application::Current().Start(TaskWatchLoop());
}

Task ChatTaskWatch::TaskWatchLoop() {
    for (;;) {
        // The wait comes first, so the first pull is 30 seconds after the start. The next wait
        // begins when the pull has ended, so pulls of this loop do not overlap.
        co_await Seconds(TaskWatchPollSeconds, Clock::Real);
        co_await pullChatTopics();
    }
}

}  // namespace MainGame
