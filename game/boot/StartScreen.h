#pragma once
#include <functional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "ui/widgets/Control.h"

namespace Boot {
using namespace ReZazerove;

// What the player sees until the first panel is there: that the game is on its way, or why it does not go on.
class StartScreen : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowMessage(const std::string& text, std::function<void()> update = nullptr);  // with it there is a button

    void Go();
    DESCRIBE(StartScreen, Component, waiting, message, txtContent, btnGo, Go)

private:
    Ref<Node> waiting, message;  // one of them shows
    Ref<Label> txtContent;
    Ref<Button> btnGo;
    std::function<void()> update;
};

}  // namespace Boot
