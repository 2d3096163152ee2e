#pragma once
#include <functional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "ui/widgets/Pieces.h"

namespace Boot {
using namespace ReZazerove;

// What the player sees until the first panel is there: what the game is busy with, or why it does not go on.
class StartScreen : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowProgress(const std::string& text);
    void ShowMessage(const std::string& text, std::function<void()> update = nullptr);  // with it there is a button

    void Go();
    DESCRIBE(StartScreen, Component, waiting, txtProgress, message, txtContent, btnGo, Go)

protected:
    void OnDisabled() override;

private:
    Task Appear();

    Ref<Node> waiting, message;  // one of them shows
    Ref<Plate> txtProgress;
    Ref<Label> txtContent;
    Ref<Button> btnGo;
    std::function<void()> update;
    TaskHandle appearing;
};

}  // namespace Boot
