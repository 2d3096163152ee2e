#include "MainGame/Login/InAppWebView.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/Template.h"

namespace MainGame {

namespace {
struct Shown {
    Ref<InAppWebView> browser;
};
}  // namespace

InAppWebView* InAppWebView::Current() {
    const auto& browser = Application::Current().Service<Shown>().browser;
    return browser.Any().Live() ? browser.Get() : nullptr;
}

void InAppWebView::OnBuilt() {
    Application::Current().Service<Shown>().browser = this;
}

bool InAppWebView::Open(const std::string& address, Delegate<void()> onClosed, const std::string& title) {
    if (IsBlank(address)) {
        Log::Warning("[InAppWebView] URL 为空，忽略打开请求。");
        return false;
    }
    InAppWebView* browser = Current();
    if (!browser) {
        const TemplateRef screen = Application::Current().Service<Templates>().Screen("MainGame/Login/InAppWebView");
        browser = screen ? screen->Instantiate(Application::Current().world.Scene()).Get<InAppWebView>() : nullptr;
        if (!browser) return false;
    }
    if (!browser->page->Open(address)) {
        Destroy(browser->node);
        return false;
    }
    browser->onClosed = std::move(onClosed);
    browser->titleText->SetText(IsBlank(title) ? GetText("登录放行") : title);
    return true;
}

void InAppWebView::CloseCurrent() {
    if (InAppWebView* browser = Current()) browser->Close();
}

void InAppWebView::OnClickClose() {
    Log::Info("[InAppWebView] 用户点击关闭按钮。");
    Close();
}

void InAppWebView::Close() {
    Log::Info("[InAppWebView] 关闭内置浏览器");
    const auto closed = std::exchange(onClosed, {});
    Destroy(node);
    closed();
}

REGISTER(InAppWebView)

}  // namespace MainGame
