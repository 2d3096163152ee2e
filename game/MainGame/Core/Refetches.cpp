/*
 * Keeps at most one delayed repeat per holder; a success drops both the waiting task and the
 * pauses.
 */
#include "MainGame/Core/Refetches.h"

#include "core/Application.h"

namespace MainGame {

static Task AfterThePause(ConditionWait pause, Delegate<void()> fetchAgain) {
    co_await pause;
    fetchAgain();
}

Refetches& Refetches::Current() {
    return Application::Current().Service<Refetches>();
}

void Refetches::Note(Object& holder, bool succeeded, std::function<void()> fetchAgain) {
    if (auto earlier = waiting.extract(&holder)) earlier.mapped().Stop();
    if (succeeded) {
        pauses.erase(&holder);
        return;
    }
    // An existing entry is kept, so repeated failures go on with the same Pauses instead of
    // starting anew.
    Pauses& own = pauses.try_emplace(&holder, 3, PauseSeconds).first->second;
    waiting[&holder] = Start(AfterThePause(own.Wait(), {&holder, std::move(fetchAgain)}));
}

}  // namespace MainGame
