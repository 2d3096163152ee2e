#pragma once
#include <concepts>
#include <coroutine>
#include <exception>
#include <functional>
#include <optional>
#include <vector>

#include "core/Clocks.h"
#include "core/Ref.h"

// Work that waits, written as if it did not:
//
//     Task LoginPanel::Poll(std::string phone) {
//         while (!approved) {
//             co_await Seconds(1, Clock::Real);
//             co_await service->AskStatus(phone);   // another task, to its end
//         }
//     }
//     Start(Poll(phone));                           // runs at once, to its first wait
//
// A task is cold until it is started or awaited. Awaiting a cold one owns it: both stop together. Awaiting the
// handle of a started one only watches. Stopping frees the coroutine's locals, innermost first; a task that
// stops itself runs on to its next wait. Parameters go by value, and a coroutine lambda captures nothing.
namespace engine {

class Tasks;
class TaskRun;

// One started task: all coroutines from the outermost to the one that waits. Shared by handles and wait lists.
class TaskRef {
public:
    TaskRef() = default;
    explicit TaskRef(TaskRun* run);
    TaskRef(const TaskRef& other) : TaskRef(other.run) {}
    TaskRef(TaskRef&& other) noexcept : run(std::exchange(other.run, nullptr)) {}
    TaskRef& operator=(TaskRef other) noexcept {
        std::swap(run, other.run);
        return *this;
    }
    ~TaskRef();
    TaskRun* Get() const { return run; }
    bool operator==(const TaskRef&) const = default;

private:
    TaskRun* run = nullptr;
};

// A wait that is under way. It goes stale by itself when the task is stopped or woken.
struct Wait {
    TaskRef task;
    uint32_t number = 0;
    bool Pending() const;
    void Wake() const;  // the task goes on in the next pass of the task phase; harmless when stale
};

namespace detail {
struct PromiseBase {
    TaskRun* run = nullptr;
    std::coroutine_handle<> parent;
    std::exception_ptr error;

    std::suspend_always initial_suspend() noexcept { return {}; }
    struct Final {
        bool await_ready() noexcept { return false; }
        template <class Promise>
        std::coroutine_handle<> await_suspend(std::coroutine_handle<Promise> self) noexcept {
            return Ended(self.promise());
        }
        void await_resume() noexcept {}
    };
    Final final_suspend() noexcept { return {}; }
    void unhandled_exception() noexcept { error = std::current_exception(); }
    static std::coroutine_handle<> Ended(PromiseBase& promise) noexcept;
};
void Enter(PromiseBase& child, PromiseBase& parent, std::coroutine_handle<> parentFrame,
           std::coroutine_handle<> childFrame);
Wait BeginWait(PromiseBase& promise);
bool StopAsked(PromiseBase& promise);
}  // namespace detail

template <class Result>
class TaskOf;

namespace detail {
template <class Result>
struct Promise : PromiseBase {
    std::optional<Result> result;
    TaskOf<Result> get_return_object();
    template <class Value>
    void return_value(Value&& value) {
        result.emplace(std::forward<Value>(value));
    }
    Result Take() {
        if (error) std::rethrow_exception(error);
        return std::move(*result);
    }
};
template <>
struct Promise<void> : PromiseBase {
    TaskOf<void> get_return_object();
    void return_void() noexcept {}
    void Take() {
        if (error) std::rethrow_exception(error);
    }
};
}  // namespace detail

// A cold task. It may be empty: "nothing to wait for", which a start or an await accepts.
template <class Result>
class [[nodiscard]] TaskOf {
public:
    using promise_type = detail::Promise<Result>;
    TaskOf() = default;
    explicit TaskOf(std::coroutine_handle<promise_type> frame) : frame(frame) {}
    TaskOf(TaskOf&& other) noexcept : frame(std::exchange(other.frame, nullptr)) {}
    TaskOf& operator=(TaskOf&& other) noexcept {
        std::swap(frame, other.frame);
        return *this;
    }
    ~TaskOf() {
        if (frame) frame.destroy();
    }

    explicit operator bool() const { return frame != nullptr; }
    std::coroutine_handle<promise_type> Release() { return std::exchange(frame, nullptr); }

    struct Awaiter {
        TaskOf task;
        bool await_ready() { return !task.frame; }
        template <class Parent>
        std::coroutine_handle<> await_suspend(std::coroutine_handle<Parent> parent) {
            detail::Enter(task.frame.promise(), parent.promise(), parent, task.frame);
            return task.frame;
        }
        Result await_resume() {
            if (task.frame)
                return task.frame.promise().Take();
            else
                return Result();
        }
    };
    Awaiter operator co_await() && { return {std::move(*this)}; }

private:
    std::coroutine_handle<promise_type> frame;
};
using Task = TaskOf<void>;

template <class Result>
TaskOf<Result> detail::Promise<Result>::get_return_object() {
    return TaskOf<Result>(std::coroutine_handle<Promise>::from_promise(*this));
}
inline TaskOf<void> detail::Promise<void>::get_return_object() {
    return TaskOf<void>(std::coroutine_handle<Promise>::from_promise(*this));
}

// A started task. Copies name the same one; a default handle names one that has ended.
class TaskHandle {
public:
    TaskHandle() = default;
    explicit TaskHandle(TaskRef task) : task(std::move(task)) {}

    bool Running() const;
    void Stop();  // harmless when it has ended
    bool operator==(const TaskHandle&) const = default;

    // Watches: goes on in the frame in which the task ends, however it ends.
    struct Awaiter;
    Awaiter operator co_await() const;

private:
    void Watch(Wait wait) const;
    TaskRef task;
};

struct TaskHandle::Awaiter {
    TaskHandle handle;
    bool await_ready() { return false; }
    template <class Promise>
    bool await_suspend(std::coroutine_handle<Promise> frame) {
        if (!handle.Running() && !detail::StopAsked(frame.promise())) return false;
        handle.Watch(detail::BeginWait(frame.promise()));
        return true;
    }
    void await_resume() {}
};
inline TaskHandle::Awaiter TaskHandle::operator co_await() const {
    return {*this};
}

// ---- Waits ----

// Waits for whatever tells the task to go on: `begin` receives the wait and keeps it until it calls Wake.
//     co_await Signalled{[&](Wait wait) { request.onDone = [wait] { wait.Wake(); }; }};
template <class Begin>
struct Signalled {
    Begin begin;
    bool await_ready() { return false; }
    template <class Promise>
    void await_suspend(std::coroutine_handle<Promise> frame) {
        begin(detail::BeginWait(frame.promise()));
    }
    void await_resume() {}
};
template <class Begin>
Signalled(Begin) -> Signalled<Begin>;

struct FrameWait {
    enum class Until : uint8_t { NextFrame, EndOfFrame } until;
    void operator()(Wait wait) const;
};
inline Signalled<FrameWait> NextFrame() {
    return {{FrameWait::Until::NextFrame}};
}
inline Signalled<FrameWait> EndOfFrame() {
    return {{FrameWait::Until::EndOfFrame}};
}

struct TimeWait {
    double seconds;
    Clock clock;
    void operator()(Wait wait) const;
};
// At least until the next frame. Screens, connections and logins never wait on scaled time.
inline Signalled<TimeWait> Seconds(double seconds, Clock clock = Clock::Unscaled) {
    return {{seconds, clock}};
}

class ConditionWait {
public:
    ConditionWait(std::function<bool()> condition, double limit, Clock clock)
        : condition(std::move(condition)), limit(limit), clock(clock) {}
    bool await_ready() { return false; }
    template <class Promise>
    bool await_suspend(std::coroutine_handle<Promise> frame) {
        if (!detail::StopAsked(frame.promise()) && (met = condition())) return false;
        Begin(detail::BeginWait(frame.promise()));
        return true;
    }
    bool await_resume() {
        if (error) std::rethrow_exception(error);
        return met;
    }

private:
    friend class Tasks;
    void Begin(Wait wait);
    std::function<bool()> condition;
    std::exception_ptr error;
    double limit;
    Clock clock;
    bool met = false;
};
// Looks once a frame; true when the condition came to hold, false when the deadline passed first.
inline ConditionWait Until(std::function<bool()> condition, double limitSeconds = 0, Clock clock = Clock::Unscaled) {
    return {std::move(condition), limitSeconds, clock};
}

// The tasks of one application.
class Tasks {
public:
    explicit Tasks(const Clocks& clocks) : clocks(clocks) {}
    Tasks(const Tasks&) = delete;
    ~Tasks() { StopAll(); }

    // Runs to the first wait before it returns, so the handle may name a task that has already ended.
    // A result is dropped. An escaping exception is logged and ends this task alone.
    template <class Result>
    TaskHandle Start(TaskOf<Result> task) {
        if (!task) return {};
        auto frame = task.Release();
        return Start(frame, frame.promise());
    }

    void Step();        // the task phase of a frame
    void EndOfFrame();  // wakes those that wait for it
    void StopAll();
    size_t Waiting() const;
    // For how long nothing in here needs a frame for its time's sake. Conditions are not known ahead.
    double SecondsToNext() const;

private:
    friend struct FrameWait;
    friend struct TimeWait;
    friend class ConditionWait;
    friend class TaskRun;
    friend struct Wait;
    struct Timed {
        double due;
        uint64_t order;
        Wait wait;
    };
    struct Polled {
        Wait wait;
        ConditionWait* condition;
        double deadline;
    };  // no condition: the next frame
    TaskHandle Start(std::coroutine_handle<> frame, detail::PromiseBase& promise);
    void RunWoken();

    const Clocks& clocks;
    std::vector<Wait> woken, running, endOfFrame;
    std::vector<Polled> polled, polling;
    std::vector<Timed> timed[3];  // heaps, one a clock
    std::vector<TaskRun*> all;
    uint64_t order = 0;
};

}  // namespace engine
