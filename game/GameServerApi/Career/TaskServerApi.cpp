/*
 * Asks the server for the task list and claims task rewards, then puts the game's own texts over
 * those in the answer. Both calls hand Then a function that edits the data in place, and the hooks
 * are looked up when that function runs, not when the call is made.
 */
#include "GameServerApi/Career/TaskServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "GameServerApi/ServerApiHooks.h"

namespace ReZazerove {
namespace {

void ApplyContent(GameTaskItemModel& task) {
    if (const auto& apply = ServerApiHooks::Current().applyTaskContent) apply(task);
}

void ApplyLocalContent(GameTaskListResultModel& list) {
    for (auto* tasks : {&list.mainTasks, &list.dailyTasks, &list.noviceTasks})
        for (GameTaskItemModel& task : *tasks) ApplyContent(task);
    if (list.cycleTask) ApplyContent(*list.cycleTask);
}

void ApplyLocalClaimContent(TaskClaimResultModel& claim, int32_t templateIdFallback) {
    // With templateId 0 in the answer and 5 as fallback, the hook is asked for 5; below 1 it is
    // not asked.
    int32_t templateId = claim.templateId >= 1 ? claim.templateId : templateIdFallback;
    if (const auto& nameOf = ServerApiHooks::Current().taskName; nameOf && templateId >= 1) {
        // An empty name leaves the server's own standing.
        if (std::string name = nameOf(templateId); !name.empty()) claim.taskName = std::move(name);
    }
    if (claim.nextTask) ApplyContent(*claim.nextTask);
}

}  // namespace

ServerTask<GameTaskListResultModel> TaskServerApi::GetTaskList() const {
    return Then<GameTaskListResultModel>(Get(endpoints->taskList), [](auto& result) {
        if (result.data) ApplyLocalContent(*result.data);
    });
}

ServerTask<TaskClaimResultModel> TaskServerApi::ClaimTask(int32_t taskId, std::optional<std::string> clientEventId,
                                                          int32_t templateIdFallback) const {
    return Then<TaskClaimResultModel>(Post(endpoints->taskClaim, ClaimTaskRequest{taskId, clientEventId}),
                                      [=](auto& result) {
                                          // Runs after ClaimTask has returned, hence the fallback
                                          // is held by copy.
                                          if (result.data) ApplyLocalClaimContent(*result.data, templateIdFallback);
                                      });
}

}  // namespace ReZazerove
