#include "boot/StartScreen.h"

#include "core/Application.h"
#include "core/Now.h"

namespace Boot {

void StartScreen::ShowProgress(const std::string& text) {
    message->SetActive(false);
    txtProgress->SetText(text);
    if (!appearing.Running()) appearing = Start(Appear());
}

static constexpr double ShortWait = 0.4;  // seconds, which need no words

// The next scene of the start has a screen of its own, on which the sign goes on.
struct LastSign : Object {
    double seenAt = -ShortWait;  // real time
};

void StartScreen::OnDisabled() {
    if (waiting && waiting->Active()) Application::Current().Service<LastSign>().seenAt = Now(Clock::Real);
}

Task StartScreen::Appear() {
    const bool isInSight = Now(Clock::Real) - Application::Current().Service<LastSign>().seenAt < ShortWait;
    if (!isInSight) co_await Seconds(ShortWait);
    waiting->SetActive(true);
}

void StartScreen::ShowMessage(const std::string& text, std::function<void()> whenTapped) {
    appearing.Stop();
    waiting->SetActive(false);
    message->SetActive(true);
    txtContent->SetText(text);
    update = std::move(whenTapped);
    btnGo->node.SetActive(update != nullptr);
}

void StartScreen::Go() {
    update();
}

REGISTER(StartScreen)

}  // namespace Boot
