/*
 * Keeps waiting work in order by holding the present run and letting go of the one before.
 * SingleFlight shares answers and allows one follow-up, VersionedLoad stops the earlier task, and
 * Flow replaces the object that its tokens watch. The guarded steps turn exceptions into log lines
 * and a bool.
 */
#include "ReZazerove/Flows.h"

#include "core/Application.h"
#include "core/Component.h"
#include "core/Log.h"

namespace ReZazerove {

void WarnOfCaught(std::string_view line) {
    Log::Warning("{}{}", line, CaughtError());
}

Answer<bool> SingleFlight::Join() {
    if (running) return followUp.value_or(*running);
    // A waiting follow-up lends its answer to this run, so those who called Again hear of it.
    Answer<bool> answer = std::exchange(followUp, {}).value_or(Answer<bool>());
    Begin(answer);
    return answer;
}

Answer<bool> SingleFlight::Again() {
    if (!running) return Join();
    if (!followUp) followUp.emplace();
    return *followUp;
}

void SingleFlight::Cancel() {
    task.Stop();
    for (const auto& answer : {std::exchange(running, {}), std::exchange(followUp, {})})
        if (answer) answer->Abandon();
}

void SingleFlight::Begin(Answer<bool> answer) {
    // Set before the start, because Run may finish within it and clear this again.
    running = answer;
    const TaskHandle started = Application::Current().Start(Run(answer));
    if (!answer.IsReady()) task = started;  // otherwise a later run may have taken its place
}

Task SingleFlight::Run(Answer<bool> answer) {
    const bool succeeded = co_await OrEmpty(work());
    if (answer.IsReady()) co_return;  // the work has cancelled itself
    // Cleared before the answer is given, so that a listener calling Join gets a new run and not
    // the finished one.
    running.reset();
    answer.Give(succeeded, failureLine);
    if (followUp) Join();
}

void VersionedLoad::Start(Component& host, Task load) {
    Cancel();
    task = host.Start(std::move(load));
}

void VersionedLoad::Start(Task load) {
    Cancel();
    task = Application::Current().Start(std::move(load));
}

FlowToken Flow::Begin() {
    // Only the lifetime matters: replacing the old object expires its tokens.
    run = std::make_shared<char>();
    return Token();
}

FlowToken Flow::Token() const {
    FlowToken token;
    token.run = run;
    return token;
}

bool SafeRun(std::string_view failureLine, std::string_view label, const std::function<void()>& step) {
    try {
        step();
        return true;
    } catch (...) {
        Log::Error("{}{}, {}", failureLine, label, CaughtError());
        return false;
    }
}

bool RunGuardedSteps(std::string_view failureLine, const std::vector<GuardedStep>& steps) {
    bool isDone = true;
    for (const GuardedStep& step : steps)
        if (!SafeRun(failureLine, step.label, step.run) && step.isCritical) isDone = false;
    return isDone;
}

}  // namespace ReZazerove
