#include "boot/StartScreen.h"

namespace Boot {

void StartScreen::ShowProgress(const std::string& text) {
    message->SetActive(false);
    txtProgress->SetText(text);
    if (!appearing.Running()) appearing = Start(Appear());
}

// Short waits need no words.
Task StartScreen::Appear() {
    co_await Seconds(0.4);
    waiting->SetActive(true);
}

void StartScreen::ShowMessage(const std::string& text, Choice choice, std::function<void()> whenChosen) {
    appearing.Stop();
    waiting->SetActive(false);
    message->SetActive(true);
    txtContent->SetText(text);
    btnRetry->node.SetActive(choice == Choice::Retry);
    btnGo->node.SetActive(choice == Choice::Update);
    chosen = std::move(whenChosen);
}

void StartScreen::Go() {
    if (const auto action = chosen) action();  // it may show something else
}

REGISTER(StartScreen)

}  // namespace Boot
