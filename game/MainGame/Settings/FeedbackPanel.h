#pragma once
#include <string>

#include "MainGame/Login/WebPage.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The feedback page inside the screen, at the address that it is shown with. Without one it shows its hint.
class FeedbackPanel : public BasePanel {
public:
    DESCRIBE(FeedbackPanel, BasePanel, webViewArea, hintNode)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    void ShowPageLoadFailedToast();
    Ref<WebPage> webViewArea;
    Ref<Node> hintNode;
};

// On a button: opens the feedback page in the game's browser, and tells it who writes.
class FeedbackButtonHandler : public Component {
public:
    void OpenFeedback();
    DESCRIBE(FeedbackButtonHandler, Component, feedbackUrl, OpenFeedback)

protected:
    void OnBuilt() override;

private:
    std::string feedbackUrl = "/feedback/";
};

}  // namespace MainGame
