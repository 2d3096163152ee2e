#pragma once
#include <functional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "ui/widgets/Pieces.h"

namespace Boot {
using namespace ReZazerove;

// What the player sees until the first panel is there: what the game is busy with, or why it does not go on and what he
// can do about it.
class StartScreen : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowProgress(const std::string& text);
    enum class Choice : uint8_t { None, Retry, Update };
    void ShowMessage(const std::string& text, Choice choice = Choice::None, std::function<void()> chosen = nullptr);

    void Go();
    DESCRIBE(StartScreen, Component, waiting, txtProgress, message, txtContent, btnRetry, btnGo, Go)

protected:
    void OnDisabled() override;

private:
    Task Appear();

    Ref<Node> waiting, message;  // one of them shows
    Ref<Plate> txtProgress;
    Ref<Label> txtContent;
    Ref<Button> btnRetry, btnGo;
    std::function<void()> chosen;
    TaskHandle appearing;
};

}  // namespace Boot
