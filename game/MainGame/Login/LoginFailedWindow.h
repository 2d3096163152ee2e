#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

struct LoginFailedWindowContext {
    std::string createAccountUrl;  // blank: the window's own
};

// There is no account for the number: make one on the account provider's page, or type another number.
class LoginFailedWindow : public BasePanel, public IPanelContext<LoginFailedWindowContext> {
public:
    UILayerType Layer() const override { return UILayerType::Window; }
    void SetContext(const LoginFailedWindowContext& context) override;
    void OnClickCreateAccount();
    void OnClickReinput();
    DESCRIBE(LoginFailedWindow, BasePanel, createAccountUrl, OnClickCreateAccount, OnClickReinput)

private:
    std::string createAccountUrl;
};

}  // namespace MainGame
