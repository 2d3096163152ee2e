/*
 * Runs coroutine tasks inside the frame loop. Starting a task resumes it at once, up to its first
 * wait. Waits are numbered entries that sit in the lists of Tasks or with whoever will signal
 * them, and Step and EndOfFrame resume the tasks whose entries are still pending. A run that
 * finishes or is stopped destroys its coroutines and wakes its watchers. The wait number and the
 * flags of the run decide whether an old entry still counts.
 */
#include "core/Task.h"

#include <algorithm>
#include <limits>

#include "core/Event.h"

namespace engine {

// A run is the stack of coroutines that one start set going. Only the innermost is ever suspended at a wait, so a
// run waits for one thing at a time: `wait` numbers these waits, and an entry in a wait list that carries an older
// number is stale. Nothing is ever taken out of a list early.
class TaskRun {
public:
    Tasks* tasks;
    std::coroutine_handle<> root, current;
    detail::PromiseBase* rootPromise;
    std::vector<Wait> watchers;
    size_t place = 0;  // in Tasks::all
    uint32_t references = 0, wait = 0;
    bool executing = false, stopAsked = false, ended = false;

    void Resume() {
        Execute([this] { current.resume(); });
    }
    // Whatever belongs to the task may stop it, and is freed only when it has returned.
    template <class Call>
    void Execute(const Call& call) {
        // While this is set, Stop leaves a request, because a coroutine cannot be destroyed while
        // it is executing.
        executing = true;
        call();
        executing = false;
        if (stopAsked || root.done()) End();
    }

    void Stop() {
        if (ended) return;
        if (executing)
            stopAsked = true;
        else
            End();
    }

    void End() {
        if (ended) return;
        // Destroying the frames or clearing the watchers can drop the last outside reference, so
        // this one holds the run until End is through.
        const TaskRef keep(this);
        ended = true;
        ++wait;
        // The error lives in the root's promise and has to be read before destroy. A child's error
        // goes to its parent instead, and a root stopped at a wait is not done.
        if (root.done() && rootPromise->error) {
            try {
                std::rethrow_exception(rootPromise->error);
            } catch (...) {
                ReportListenerError();
            }
        }
        if (tasks) {
            // The last run fills the gap, so nothing is searched: when A ends in A, B, C, C gets
            // place 0 and the list becomes C, B.
            tasks->all.back()->place = place;
            tasks->all[place] = tasks->all.back();
            tasks->all.pop_back();
        }
        executing = true;  // destructors of locals may call Stop again
        root.destroy();
        for (const Wait& watcher : watchers) watcher.Wake();
        watchers.clear();
    }
};

TaskRef::TaskRef(TaskRun* run) : run(run) {
    if (run) ++run->references;
}
TaskRef::~TaskRef() {
    if (run && --run->references == 0) delete run;
}

bool Wait::Pending() const {
    return task.Get() && !task.Get()->ended && task.Get()->wait == number;
}
// The same wait may be queued twice; the first resume changes the number or ends the run, and the
// second entry is skipped.
void Wait::Wake() const {
    if (Pending() && task.Get()->tasks) task.Get()->tasks->woken.push_back(*this);
}

bool TaskHandle::Running() const {
    return task.Get() && !task.Get()->ended && !task.Get()->stopAsked;
}
void TaskHandle::Stop() {
    // The handle may be a local of the very task and die with it, so a temporary reference holds
    // the run until Stop returns.
    if (task.Get()) TaskRef(task).Get()->Stop();
}
void TaskHandle::Watch(Wait wait) const {
    if (task.Get() && !task.Get()->ended)
        task.Get()->watchers.push_back(std::move(wait));
    else
        wait.Wake();
}

// A finished child hands control to its parent within the same resume. A root has no parent, so
// control falls back to Execute, which finds it done.
std::coroutine_handle<> detail::PromiseBase::Ended(PromiseBase& promise) noexcept {
    if (!promise.parent) return std::noop_coroutine();
    promise.run->current = promise.parent;
    return promise.parent;
}
void detail::Enter(PromiseBase& child, PromiseBase& parent, std::coroutine_handle<> parentFrame,
                   std::coroutine_handle<> childFrame) {
    child.run = parent.run;
    child.parent = parentFrame;
    child.run->current = childFrame;
}
Wait detail::BeginWait(PromiseBase& promise) {
    return {TaskRef(promise.run), ++promise.run->wait};
}
bool detail::StopAsked(PromiseBase& promise) {
    return promise.run->stopAsked;
}

void FrameWait::operator()(Wait wait) const {
    Tasks& tasks = *wait.task.Get()->tasks;
    if (until == Until::EndOfFrame)
        tasks.endOfFrame.push_back(std::move(wait));
    else
        tasks.polled.push_back({std::move(wait), nullptr, 0});
}

// The standard heap keeps its greatest element in front; ordering by "later" puts the earliest
// there, and equal times go by order of arrival.
static bool Later(double due, uint64_t order, double otherDue, uint64_t otherOrder) {
    return due != otherDue ? due > otherDue : order > otherOrder;
}
constexpr auto LaterTimed = [](const auto& a, const auto& b) { return Later(a.due, a.order, b.due, b.order); };

void TimeWait::operator()(Wait wait) const {
    Tasks& tasks = *wait.task.Get()->tasks;
    auto& heap = tasks.timed[static_cast<int>(clock)];
    heap.push_back({tasks.clocks.Now(clock) + std::max(seconds, 0.0), tasks.order++, std::move(wait)});
    std::push_heap(heap.begin(), heap.end(), LaterTimed);
}

void ConditionWait::Begin(Wait wait) {
    Tasks& tasks = *wait.task.Get()->tasks;
    // The list points to the awaiter inside the coroutine's frame, which lasts while the wait is
    // pending. A limit of 2 at time 10 gives the deadline 12; 0 means none.
    tasks.polled.push_back({std::move(wait), this, limit > 0 ? tasks.clocks.Now(clock) + limit : 0});
}

void Tasks::StopAll() {
    while (!all.empty()) {
        TaskRun* run = all.back();
        run->Stop();
        if (!run->ended) {
            run->tasks = nullptr;
            all.pop_back();
        }  // the application ends inside this very task
    }
}

TaskHandle Tasks::Start(std::coroutine_handle<> frame, detail::PromiseBase& promise) {
    auto* run = new TaskRun{this, frame, frame, &promise, {}};
    // The task can end inside Resume; this reference keeps the run there for the handle.
    const TaskRef keep(run);
    promise.run = run;
    run->place = all.size();
    all.push_back(run);
    run->Resume();
    return TaskHandle(keep);
}

void Tasks::RunWoken() {
    while (!woken.empty()) {
        running.clear();
        running.swap(woken);
        for (const Wait& wait : running)
            if (wait.Pending()) wait.task.Get()->Resume();
    }
    running.clear();
}

void Tasks::Step() {
    RunWoken();
    // What starts to wait during this pass is looked at from the next frame on.
    polling.swap(polled);
    for (size_t i = 0; i < polling.size(); ++i) {
        const Polled& entry = polling[i];
        if (!entry.wait.Pending()) continue;
        if (ConditionWait* condition = entry.condition) {
            bool met = false;
            entry.wait.task.Get()->Execute([&] {
                try {
                    met = condition->condition();
                } catch (...) {
                    condition->error = std::current_exception();
                    met = true;
                }
            });
            // The condition may have stopped the task, and then the frame and the condition in it
            // are gone, so look again before touching either.
            if (!entry.wait.Pending()) continue;
            if (!met && (entry.deadline == 0 || clocks.Now(condition->clock) < entry.deadline)) {
                polled.push_back(entry);
                continue;
            }
            condition->met = met;
        }
        entry.wait.task.Get()->Resume();
    }
    polling.clear();
    for (int clock = 0; clock < 3; ++clock) {
        auto& heap = timed[clock];
        const double now = clocks.Now(static_cast<Clock>(clock));
        // Entries pushed while this heap drains get this number or a higher one and stop the loop,
        // so a task that keeps waiting zero seconds on this clock cannot hold the frame. They hide
        // no older entry, as they are due now at the earliest.
        const uint64_t newest = order;
        while (!heap.empty() && heap.front().due <= now && heap.front().order < newest) {
            std::pop_heap(heap.begin(), heap.end(), LaterTimed);
            const Wait wait = std::move(heap.back().wait);
            heap.pop_back();
            if (wait.Pending()) wait.task.Get()->Resume();
        }
    }
    // Watchers of tasks that ended above go on in this same frame.
    RunWoken();
}

void Tasks::EndOfFrame() {
    running.clear();
    running.swap(endOfFrame);
    for (const Wait& wait : running)
        if (wait.Pending()) wait.task.Get()->Resume();
    running.clear();
}

double Tasks::SecondsToNext() const {
    const auto wantsFrame = [](const Polled& entry) { return !entry.condition && entry.wait.Pending(); };
    if (!woken.empty() || std::ranges::any_of(polled, wantsFrame)) return 0;
    double seconds = std::numeric_limits<double>::infinity();
    for (int clock = 0; clock < 3; ++clock) {
        const auto kind = static_cast<Clock>(clock);
        // At scale 2, 4 scaled seconds are 2 seconds away. At scale 0 the scaled heap never comes
        // due and is left out.
        const double pace = kind == Clock::Scaled ? clocks.TimeScale() : 1;
        if (!timed[clock].empty() && pace > 0)
            seconds = std::min(seconds, std::max(0.0, timed[clock].front().due - clocks.Now(kind)) / pace);
    }
    return seconds;
}

size_t Tasks::Waiting() const {
    return all.size();
}

}  // namespace engine
