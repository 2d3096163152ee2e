/*
 * Keeps one browser for the application and lays it out in pixels of the screen. Open reuses the
 * browser that is showing or builds one from its template, and gives it the address, the title and
 * the callback; closing destroys the node and then runs the callback. IsShowing rests on whether
 * the remembered browser is still alive.
 */
#include "MainGame/Login/InAppWebView.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/Template.h"
#include "ui/Canvas.h"

namespace MainGame {

namespace {
struct Shown {
    Ref<InAppWebView> browser;
};
}  // namespace

InAppWebView* InAppWebView::Current() {
    const auto& browser = Application::Current().Service<Shown>().browser;
    // The reference is not cleared when the browser goes, with its scene or by Close, so it has to
    // be asked whether it still lives.
    return browser.Any().Live() ? browser.Get() : nullptr;
}

void InAppWebView::OnBuilt() {
    Application::Current().Service<Shown>().browser = this;
}

void InAppWebView::OnFirstFrame() {
    node.Get<Canvas>()->resized.Add({this, &InAppWebView::ApplyLayout});
}

// The bar is measured in pixels of the screen, and all that is in it by the bar.
void InAppWebView::ApplyLayout() {
    // Sizes are clamped in pixels and divided by the scale to get canvas units. A screen 2000
    // pixels high gets a bar of 160 and a button of 99.2; one of 1000 would get 80 and is raised
    // to 96, with a button of 64.
    const float unit = node.Get<Canvas>()->Scale(), height = glm::clamp(0.08f * node.Size().y * unit, 96.0f, 240.0f);
    const float button = glm::clamp(0.62f * height, 64.0f, 140.0f) / unit;
    const auto setHeight = [](Node& part, float value) {
        RectLayout layout = part.Layout();
        layout.size.y = value;
        part.SetLayout(layout);
    };
    setHeight(*bar, height / unit);
    page->node.Stretch(0, height / unit, 0, 0);
    closeButton->SetSize({button, button});
    closeButton->SetAnchoredPosition({-32 / unit, 0});
    const glm::vec2 stroke(std::max(12 / unit, 0.44f * button), std::max(2 / unit, 0.09f * button));
    for (const char* name : {"icon_bar_a", "icon_bar_b"}) closeButton->Find(name)->SetSize(stroke);
    // The right margin holds the button, its 32 pixels to the edge and another 32 between it and
    // the title.
    titleText->node.Stretch(32 / unit, 0, 64 / unit + button, 0);
    titleText->size = titleText->lineHeight = glm::clamp(0.3f * height, 22.0f, 56.0f) / unit;
    titleText->StyleChanged();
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
        // OnFirstFrame only listens for later changes of size, so a new browser needs its first
        // layout here.
        browser->ApplyLayout();
    }
    if (!browser->page->Open(address)) {
        // A page that cannot open takes its browser with it, or IsShowing would stay true and hold
        // up whoever waits for the end.
        Destroy(browser->node);
        return false;
    }
    browser->onClosed = std::move(onClosed);
    browser->titleText->SetText(IsBlank(title) ? GetText("登录放行") : title);
    Log::Info("[InAppWebView] 已打开内置浏览器: {}", WebPage::WithoutQuery(address));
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
    // Taken out before the node is destroyed, because the member goes with it; the callback then
    // runs when the browser is already closed.
    const auto closed = std::exchange(onClosed, {});
    Destroy(node);
    closed();
}

REGISTER(InAppWebView)

}  // namespace MainGame
