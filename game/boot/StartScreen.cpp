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

void StartScreen::ShowMessage(const std::string& text, const std::string& button, std::function<void()> newAction) {
    appearing.Stop();
    waiting->SetActive(false);
    message->SetActive(true);
    txtContent->SetText(text);
    btnGo->SetText(button);
    btnGo->node.SetActive(!button.empty());
    action = std::move(newAction);
}

void StartScreen::Go() {
    if (const auto chosen = action) chosen();  // it may show something else
}

}  // namespace Boot
