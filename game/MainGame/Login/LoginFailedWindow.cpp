/*
 * Offers two ways on when a number has no account: open the account page, in the app or else in
 * the system browser, or close and type again.
 */
#include "MainGame/Login/LoginFailedWindow.h"

#include "MainGame/Login/InAppWebView.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"

namespace MainGame {

void LoginFailedWindow::SetContext(const LoginFailedWindowContext& context) {
    if (!IsBlank(context.createAccountUrl)) createAccountUrl = context.createAccountUrl;
}

void LoginFailedWindow::OnClickCreateAccount() {
    const std::string address = WebPage::Resolve(createAccountUrl);
    Log::Info("[LoginFailedWindow] 用户选择创建账号，关闭弹窗并打开内置网页: {}", address);
    // Closes before anything is tried, so the window is gone even when the address is blank or the
    // page cannot be shown.
    ClosePage();
    if (IsBlank(address)) return Log::Warning("[LoginFailedWindow] 未配置创建账号地址，无法打开网页。");
    if (InAppWebView::Open(address, {}, GetText("创建账号"))) return;
    Log::Warning("[LoginFailedWindow] 内置浏览器不可用，回退系统浏览器打开创建账号页。");
    Device::Current().OpenLink(address);
}

void LoginFailedWindow::OnClickReinput() {
    Log::Info("[LoginFailedWindow] 用户选择重新输入，关闭弹窗。");
    ClosePage();
}

REGISTER(LoginFailedWindow)

}  // namespace MainGame
