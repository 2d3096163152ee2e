#include "MainGame/Core/Refetches.h"

#include "core/Application.h"

namespace MainGame {

static Task AfterThePause(Delegate<void()> fetchAgain) {
    co_await Seconds(Refetches::PauseSeconds, Clock::Real);
    fetchAgain();
}

Refetches& Refetches::Current() {
    return Application::Current().Service<Refetches>();
}

void Refetches::Note(Object& holder, bool succeeded, std::function<void()> fetchAgain) {
    if (auto earlier = waiting.extract(&holder)) earlier.mapped().Stop();
    if (!succeeded) waiting[&holder] = Start(AfterThePause({&holder, std::move(fetchAgain)}));
}

}  // namespace MainGame
