#pragma once
#include <functional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "ui/Pieces.h"

namespace Boot {
using namespace ReZazerove;

// What the player sees until the first panel is there: what the game is busy with, or why it does not go on and what he
// can do about it.
class StartScreen : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowProgress(const std::string& text);
    // A button without a word is left out.
    void ShowMessage(const std::string& text, const std::string& button = {}, std::function<void()> action = nullptr);

    void Go();
    DESCRIBE(StartScreen, Component, waiting, txtProgress, message, txtContent, btnGo, Go)

private:
    Task Appear();

    Ref<Node> waiting, message;  // one of them shows
    Ref<Plate> txtProgress;
    Ref<Label> txtContent;
    Ref<Button> btnGo;
    std::function<void()> action;
    TaskHandle appearing;
};

}  // namespace Boot
