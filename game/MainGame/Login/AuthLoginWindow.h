#pragma once
#include <string>

#include "MainGame/Login/LoginPanelService.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Label.h"

namespace MainGame {

struct AuthLoginWindowContext {};

// Shown while a login waits for its approval: first it asks for patience, then it leads to the page where the login can
// be approved. It counts down as long as the login is asked for, and stands still with it while that page is open.
class AuthLoginWindow : public BasePanel {
public:
    void OnClickGoToAuth();
    DESCRIBE(AuthLoginWindow, BasePanel, authPage1, authPage2, page1Countdown, page2Countdown, countdownSeconds,
             switchToSecondPageAtRemaining, guideUrl, OnClickGoToAuth)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnLocalizationChanged() override;

private:
    Task CountDown();
    void ShowPage(bool isSecond);
    void RefreshCountdown();
    void OnLoginCompleted(const LoginCompletedSignal& signal);

    Ref<Node> authPage1, authPage2;
    Ref<Label> page1Countdown, page2Countdown;
    int32_t countdownSeconds = QuarnServerEndpoints::ApprovalSeconds;
    int32_t switchToSecondPageAtRemaining = 55;
    std::string guideUrl;
    TaskHandle countdownRoutine;
    int remaining = 0;
};

}  // namespace MainGame
