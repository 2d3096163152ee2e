/*
 * Keeps all countdowns of an application in one service, which registers its `Tick` with the
 * application's timer phase when it is first used. Handles carry only an id, and every operation
 * finds the task again through it. Callbacks may schedule, cancel or restart timers in the middle
 * of a tick, so ending a timer only marks it as over, and marked tasks are removed once the loop
 * is done.
 */
#include "ReZazerove/Tools/TimerTaskManager.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Log.h"

namespace ReZazerove {

namespace {

// Silent owners end a timer; one without callbacks just runs out.
template <class... Delegates>
bool AllOwnersGone(const Delegates&... delegates) {
    // False when no callback is set, so such a timer runs out normally; one live owner is enough
    // to keep a timer going.
    return (... || static_cast<bool>(delegates)) && !(... || delegates.Live());
}

// A broken callback is reported; the timer and the others go on.
template <class Call>
void Guarded(const Call& call) {
    try {
        call();
    } catch (...) {
        Log::Error("[TimerTaskManager] 回调异常: {}", CaughtError());
    }
}

}  // namespace

TimerTaskManager::TimerTaskManager() {
    Application::Current().phases.timers.Add({this, &TimerTaskManager::Tick});
}

TimerTaskHandle TimerTaskManager::Schedule(Options options) {
    auto& manager = Application::Current().Service<TimerTaskManager>();
    options.duration = std::max(options.duration, 0.0f);
    options.timeScale = std::max(options.timeScale, 0.0f);
    double duration = options.duration;
    // Ids only rise and tasks are added at the back, which keeps the deque sorted for the binary
    // search in `Find`.
    manager.tasks.push_back({manager.nextTaskId++, std::move(options), duration});
    return {manager.tasks.back().id};
}

TimerTaskManager::TimerTask* TimerTaskManager::Find(TimerTaskHandle handle) {
    auto& tasks = Application::Current().Service<TimerTaskManager>().tasks;
    auto task = std::lower_bound(tasks.begin(), tasks.end(), handle.id,
                                 [](const TimerTask& task, int32_t id) { return task.id < id; });
    // A task that is over stays in the deque until the end of a tick, so its mark has to be
    // checked too.
    return task != tasks.end() && task->id == handle.id && !task->over ? &*task : nullptr;
}

bool TimerTaskManager::Cancel(TimerTaskHandle handle) {
    auto* task = Find(handle);
    if (task) task->over = true;
    return task;
}

bool TimerTaskManager::Pause(TimerTaskHandle handle) {
    auto* task = Find(handle);
    if (task) task->options.paused = true;
    return task;
}

bool TimerTaskManager::Resume(TimerTaskHandle handle) {
    auto* task = Find(handle);
    if (task) task->options.paused = false;
    return task;
}

bool TimerTaskManager::Restart(TimerTaskHandle handle) {
    auto* task = Find(handle);
    if (!task) return false;
    task->remaining = task->options.duration;
    task->options.paused = false;
    Guarded([&] { task->options.onProgress(task->options.duration); });
    return true;
}

bool TimerTaskManager::SetTimeScale(TimerTaskHandle handle, float timeScale) {
    auto* task = Find(handle);
    if (task) task->options.timeScale = std::max(timeScale, 0.0f);
    return task;
}

float TimerTaskManager::GetRemainingTime(TimerTaskHandle handle) {
    auto* task = Find(handle);
    return task ? static_cast<float>(task->remaining) : 0;
}

void TimerTaskManager::Tick() {
    const auto& clocks = Application::Current().clocks;
    double scaled = clocks.Delta(Clock::Scaled), unscaled = clocks.Delta(Clock::Unscaled);
    // The count is taken before the loop, so timers added by callbacks wait for the next frame.
    for (size_t i = 0, count = tasks.size(); i < count; ++i) {
        // This reference outlives additions by callbacks because a deque does not move its
        // elements when it grows at the back; a vector would.
        TimerTask& task = tasks[i];
        if (task.over || task.options.paused) continue;
        Advance(task, task.options.timeMode == TimerTaskTimeMode::Scaled ? scaled : unscaled);
    }
    // Only here, since erasing inside the loop would shift the indices and break the reference
    // that `Advance` holds.
    std::erase_if(tasks, [](const TimerTask& task) { return task.over; });
}

void TimerTaskManager::Advance(TimerTask& task, double seconds) {
    const Options& options = task.options;
    if (AllOwnersGone(options.onCompleted, options.onProgress)) {
        task.over = true;
        return;
    }
    task.remaining = std::max(0.0, task.remaining - seconds * options.timeScale);
    Guarded([&] { options.onProgress(static_cast<float>(task.remaining)); });
    if (task.over || task.remaining > 0) return;  // the callback may have cancelled or restarted it
    // Set before the callback, so a timer that does not loop can no longer be restarted from its
    // own completion. A looping one is still findable there and may be cancelled, which the next
    // check respects.
    task.over = !options.loop;
    Guarded([&] { options.onCompleted(); });
    if (!options.loop || task.over) return;
    // Time beyond the end is dropped: a loop of 0.5 s in a frame of 0.7 s begins again with the
    // full 0.5.
    task.remaining = options.duration;
    Guarded([&] { options.onProgress(options.duration); });
}

}  // namespace ReZazerove
