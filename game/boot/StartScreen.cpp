/*
 * Swaps the waiting node for a message, with a button only when there is a function for Go to
 * call.
 */
#include "boot/StartScreen.h"

namespace Boot {

void StartScreen::ShowMessage(const std::string& text, std::function<void()> whenTapped) {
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
