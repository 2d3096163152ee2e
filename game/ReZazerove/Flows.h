#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Answer.h"

namespace engine {
class Component;
}

// Small ways to keep work that waits in order.
namespace ReZazerove {

// Work of which one run at a time makes sense; those who ask meanwhile share it. It runs on the application, and ends
// with this object.
//
//     SingleFlight refresh{[this] { return FetchMails(); }};   // TaskOf<bool> FetchMails()
class SingleFlight {
public:
    // A listener that throws is logged behind `failureLine`.
    explicit SingleFlight(std::function<TaskOf<bool>()> work, std::string failureLine = "回调异常: ")
        : work(std::move(work)), failureLine(std::move(failureLine)) {}
    SingleFlight(const SingleFlight&) = delete;
    ~SingleFlight() { task.Stop(); }

    bool IsRunning() const { return running.has_value(); }
    // Starts a run, or shares the one that is under way, or its follow-up once there is one.
    Answer<bool> Join();
    // A run that begins no earlier than now: at once, or one follow-up however many ask for it.
    Answer<bool> Again();
    // Stops the run and forgets the follow-up. Their answers are abandoned.
    void Cancel();

private:
    void Begin(Answer<bool> answer);
    Task Run(Answer<bool> answer);

    std::function<TaskOf<bool>()> work;
    std::string failureLine;
    std::optional<Answer<bool>> running, followUp;
    TaskHandle task;
};

// A load of which only the latest counts: the next one stops it, so that its result is never shown and what it holds
// is released.
//
//     icon.Start(*this, ShowIcon(itemCode));
class VersionedLoad {
public:
    VersionedLoad() = default;
    VersionedLoad(const VersionedLoad&) = delete;
    ~VersionedLoad() { Cancel(); }

    void Start(Component& host, Task load);  // ends with its host too
    void Start(Task load);                   // goes on while its owner is hidden
    void Cancel() { task.Stop(); }
    bool IsRunning() const { return task.Running(); }

private:
    TaskHandle task;
};

// Tells a flow's steps whether their run is still the present one, where they cannot simply be stopped: callbacks,
// and tasks of others.
//
//     const FlowToken token = flow.Begin();
//     co_await ShowWelcome();
//     if (!token) co_return;
class FlowToken {
public:
    explicit operator bool() const { return !run.expired(); }

private:
    friend class Flow;
    std::weak_ptr<void> run;
};
class Flow {
public:
    FlowToken Begin();  // ends the run before
    void End() { run.reset(); }
    bool IsRunning() const { return run != nullptr; }
    FlowToken Token() const;  // of the present run; an old one when there is none

private:
    std::shared_ptr<void> run;
};

// Runs a step that may throw. That is logged as an error, `failureLine` + label + ", " + what it says, and gives false.
bool SafeRun(std::string_view failureLine, std::string_view label, const std::function<void()>& step);

struct GuardedStep {
    std::string label;
    std::function<void()> run;
    bool isCritical = false;  // the whole is not done without it
};
// All of them in order, whichever fail. False when a critical one has.
bool RunGuardedSteps(std::string_view failureLine, const std::vector<GuardedStep>& steps);

}  // namespace ReZazerove
