#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/Task.h"

namespace ReZazerove {

// Logs `line` and what the exception that is being handled says.
void WarnOfCaught(std::string_view line);

// The result of work that is already under way somewhere else. The work goes on whatever becomes of those who wait.
//
//     bag.EnsureLoaded();                                   // nobody needs to listen
//     if (!co_await bag.EnsureLoaded()) …                   // in a task
//     bag.EnsureLoaded().Then(this, &BagPanel::OnLoaded);   // void OnLoaded(bool), or a lambda
//
// Copies name the same answer. It is given once.
template <class T>
class Answer {
public:
    using Argument = std::conditional_t<std::is_scalar_v<T>, T, const T&>;
    using Listener = Delegate<void(Argument)>;

    static Answer Ready(T value) {
        Answer answer;
        answer.state->value = std::move(value);
        return answer;
    }

    bool IsReady() const { return state->value.has_value(); }
    const T& Value() const { return state->value.value(); }

    // Called at once when the answer is there already; not after the owner's end.
    void Then(Listener listener) const {
        if (IsReady()) return listener(Value());
        state->listeners.push_back(std::move(listener));
    }
    template <class Owner, class Function>
    void Then(Owner* owner, Function function) const {
        Then(Listener(owner, std::move(function)));
    }

    struct Awaiter {
        Answer answer;
        bool await_ready() { return false; }
        template <class Promise>
        bool await_suspend(std::coroutine_handle<Promise> frame) {
            if (answer.IsReady() && !detail::StopAsked(frame.promise())) return false;
            answer.state->waits.push_back(detail::BeginWait(frame.promise()));
            return true;
        }
        T await_resume() { return answer.Value(); }
    };
    Awaiter operator co_await() const { return {*this}; }

    // ---- For whoever does the work ----

    // A listener that throws is logged behind `failureLine`, and the next one is called.
    void Give(T value, std::string_view failureLine = "回调异常: ") const {
        if (IsReady()) return;
        const std::shared_ptr<State> kept = state;
        kept->value = std::move(value);
        for (const Wait& wait : std::exchange(kept->waits, {})) wait.Wake();
        for (const Listener& listener : std::exchange(kept->listeners, {})) {
            try {
                listener(*kept->value);
            } catch (...) {
                WarnOfCaught(failureLine);
            }
        }
    }
    // Tasks that wait go on with an empty value; listeners are not called.
    void Abandon() const {
        state->listeners.clear();
        Give(T());
    }

private:
    struct State {
        std::optional<T> value;
        std::vector<Listener> listeners;
        std::vector<Wait> waits;
    };
    std::shared_ptr<State> state = std::make_shared<State>();
};

// The task's result, or an empty one when it throws; that is logged.
template <class T>
TaskOf<T> OrEmpty(TaskOf<T> task) {
    try {
        co_return co_await std::move(task);
    } catch (...) {
        ReportListenerError();
    }
    co_return T();
}

}  // namespace ReZazerove
