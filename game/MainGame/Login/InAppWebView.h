#pragma once
#include <string>

#include "MainGame/Login/WebPage.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// The game's one browser: a page over the whole screen, below a bar with a title and a close button. It goes with its
// scene.
class InAppWebView : public Component {
public:
    // False when this device shows no pages inside the game; open the link in the system's browser then. While a page
    // is open it is replaced, and so is its `onClosed`, which then never runs. Without a title it is "登录放行".
    static bool Open(const std::string& address, Delegate<void()> onClosed = {}, const std::string& title = {});
    static void CloseCurrent();
    static bool IsShowing() { return Current() != nullptr; }

    void Close();
    void OnClickClose();
    DESCRIBE(InAppWebView, Component, page, bar, titleText, closeButton, OnClickClose)

protected:
    void OnBuilt() override;
    void OnFirstFrame() override;

private:
    static InAppWebView* Current();
    void ApplyLayout();
    Ref<WebPage> page;
    Ref<Node> bar, closeButton;
    Ref<Label> titleText;
    Delegate<void()> onClosed;
};

}  // namespace MainGame
