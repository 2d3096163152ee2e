/*
 * Holds the task list in memory and answers from it which main task is current and how far the
 * main line has come. ReplaceAll stores a whole list, AdvanceMainLine changes the main tasks in
 * place after a claim, and Find gives a pointer through which a single task can be changed. All of
 * them work on one optional snapshot, which is empty until the first write and again after
 * DropData.
 */
#include "MainGame/Tasks/TaskDataCache.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

TaskDataCache& TaskDataCache::Current() {
    return Application::Current().Service<TaskDataCache>();
}

const GameTaskItemModel* TaskDataCache::PickActiveMainTask(const GameTaskListResultModel* list) {
    if (!list) return nullptr;
    for (const int32_t status : {TaskStatus::InProgress, TaskStatus::Completed}) {
        const auto found = std::ranges::find(list->mainTasks, status, &GameTaskItemModel::status);
        if (found != list->mainTasks.end()) return &*found;
    }
    return nullptr;
}

bool TaskDataCache::IsMainTaskCompletedBySortOrder(int32_t threshold) const {
    if (threshold <= 0) return true;
    if (!snapshot || snapshot->mainTasks.empty()) return false;
    const auto found = std::ranges::find(snapshot->mainTasks, threshold, &GameTaskItemModel::sortOrder);
    // With 4 in progress and 5 behind it, 3 is absent and below 4, so it counts as completed; 6 is
    // absent too but not below 4, so it does not. If nothing in the list is in progress or
    // completed, an absent number counts.
    if (found != snapshot->mainTasks.end()) return found->status > TaskStatus::InProgress;
    const GameTaskItemModel* current = CurrentMainTask();
    return !current || threshold < current->sortOrder;
}

void TaskDataCache::ReplaceAll(GameTaskListResultModel list) {
    snapshot = std::move(list);
    MarkLoaded();
}

GameTaskItemModel* TaskDataCache::Find(int32_t taskId) {
    for (GameTaskItemModel* task : AllTasks())
        if (task->taskId == taskId) return task;
    return nullptr;
}

std::vector<GameTaskItemModel*> TaskDataCache::AllTasks() {
    std::vector<GameTaskItemModel*> all;
    if (!snapshot) return all;
    for (auto* tasks : {&snapshot->mainTasks, &snapshot->dailyTasks, &snapshot->noviceTasks})
        for (GameTaskItemModel& task : *tasks) all.push_back(&task);
    if (snapshot->cycleTask) all.push_back(&*snapshot->cycleTask);
    return all;
}

void TaskDataCache::AdvanceMainLine(int32_t claimedTaskId, GameTaskItemModel next) {
    if (!snapshot) ReplaceAll({});
    auto& tasks = snapshot->mainTasks;
    // Drops the next task too, in case the list holds it already; otherwise it would stand there
    // twice. At the front it is found before others of its status.
    std::erase_if(tasks, [&](const auto& task) { return task.taskId == claimedTaskId || task.taskId == next.taskId; });
    tasks.insert(tasks.begin(), std::move(next));
}

}  // namespace MainGame
