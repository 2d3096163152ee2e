/*
 * Counts down in real seconds while a login waits for approval, on two pages of which the second
 * leads to the web page. The count stands still while the in-app browser is open. Either the end
 * of the count or the signal of a completed login closes the window.
 */
#include "MainGame/Login/AuthLoginWindow.h"

#include <algorithm>

#include "MainGame/Login/InAppWebView.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"

namespace MainGame {

void AuthLoginWindow::OnStart() {
    SignalBus::Subscribe(this, &AuthLoginWindow::OnLoginCompleted);
}

void AuthLoginWindow::OnEnter() {
    // A routine left from an earlier visit would take its seconds from the same counter.
    countdownRoutine.Stop();
    ShowPage(false);
    countdownRoutine = Start(CountDown());
}

void AuthLoginWindow::OnExit() {
    countdownRoutine.Stop();
}

void AuthLoginWindow::ShowPage(bool isSecond) {
    authPage1->SetActive(!isSecond);
    authPage2->SetActive(isSecond);
}

void AuthLoginWindow::RefreshCountdown() {
    const std::string text =
        Format("{0}<color=#7EC1FE><size=90>{1}</size></color>", GetText("请稍后..."), std::max(0, remaining));
    page1Countdown->SetText(text);
    page2Countdown->SetText(text);
}

void AuthLoginWindow::OnLocalizationChanged() {
    BasePanel::OnLocalizationChanged();
    // The text is put together in code, so a change of language has to build it again.
    RefreshCountdown();
}

Task AuthLoginWindow::CountDown() {
    remaining = std::max(1, countdownSeconds);
    // The lower bound of 1 above keeps the clamp's range valid. With 120 seconds and a switch at
    // 55 the second page comes after 65; with 30 the switch is lowered to 30, and the page comes
    // after the first second.
    const int switchAt = std::clamp(switchToSecondPageAtRemaining, 1, remaining);
    RefreshCountdown();
    Log::Info("[AuthLoginWindow] 显示授权登录窗口：倒计时 {}s，剩 {}s 切 auth2；轮询已由 LoginPanel 并行启动。",
              remaining, switchAt);
    while (remaining > 0) {
        co_await Seconds(1, Clock::Real);
        if (InAppWebView::IsShowing()) {
            Log::Info("[AuthLoginWindow] 内置浏览器已打开（网页端授权中），倒计时冻结在剩余 {}s，与轮询同步暂停。",
                      remaining);
            co_await Until([] { return !InAppWebView::IsShowing(); });
            Log::Info("[AuthLoginWindow] 内置浏览器已关闭，倒计时从剩余 {}s 继续。", remaining);
            // The second in which the browser was seen is not taken off; a full new one begins.
            continue;
        }
        --remaining;
        RefreshCountdown();
        if (remaining <= switchAt && !authPage2->Active()) {
            Log::Info("[AuthLoginWindow] 剩余 {}s 仍未拿到 token，切到 auth2 引导网页端批准。", remaining);
            ShowPage(true);
        }
    }
    Log::Info("[AuthLoginWindow] 倒计时结束仍未完成登录，关闭窗口并交由既有登录超时流程收尾。");
    ClosePage();
}

void AuthLoginWindow::OnLoginCompleted(const LoginCompletedSignal& signal) {
    // The subscription dates from OnStart and outlasts a visit, so a login can complete while the
    // window is not shown.
    if (!node.ActiveInTree()) return;
    Log::Info("[AuthLoginWindow] 收到登录完成信号（way={}），授权登录窗口自动关闭。", EnumName(signal.Way));
    // Stopped first, so that the countdown cannot close the page a second time.
    countdownRoutine.Stop();
    ClosePage();
}

void AuthLoginWindow::OnClickGoToAuth() {
    const std::string address = WebPage::Resolve(guideUrl);
    if (IsBlank(address)) return Log::Warning("[AuthLoginWindow] 未配置网页端授权地址，无法跳转。");
    Log::Info("[AuthLoginWindow] 打开网页端授权页: {}", address);
    if (InAppWebView::Open(address)) return;
    Log::Warning("[AuthLoginWindow] 内置浏览器不可用，回退系统浏览器打开授权页。");
    // In the system's browser the count runs on, because only the in-app one is looked at by
    // CountDown.
    Device::Current().OpenLink(address);
}

REGISTER(AuthLoginWindow)

}  // namespace MainGame
