/*
 * Shows a web page in a system view laid over the rectangle of an interface element. Open checks
 * the address against the game's server and the configured hosts, makes the view with its
 * callbacks on first use, then places it, loads the address and makes it visible. Place runs again
 * on each late update, so the view follows its node. Failed loads and HTTP refusals both go
 * through Report to the failed event.
 */
#include "MainGame/Login/WebPage.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"
#include "device/Device.h"
#include "net/Url.h"
#include "ui/Interface.h"

namespace MainGame {

REGISTER_DATA(WebPagesConfig)
namespace {

constexpr const char* MobileUserAgentAndroid =
    "Mozilla/5.0 (Linux; Android 13; Pixel 7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Mobile "
    "Safari/537.36";

// Pages that were not made for phones get a phone's width.
constexpr const char* MobileViewportFixJs =
    "(function(){var d=document;if(!d||!d.head){return;}if(d.querySelector('meta[name=\"viewport\"]')){return;}"
    "var m=d.createElement('meta');m.setAttribute('name','viewport');m.setAttribute('content','width=device-width, "
    "initial-scale=1.0');d.head.appendChild(m);})();";

std::string GameServer() {
    auto* bridge = ServiceContainer::Find<ServerBridgeRoot>();
    return bridge ? bridge->session.BaseUrl() : "";
}

}  // namespace

WebPage::WebPage() = default;
WebPage::~WebPage() = default;

bool WebPage::MayShow(const std::string& address) {
    const auto page = Url::Parse(address), home = Url::Parse(GameServer());
    if (!page) return false;
    // Plain http passes for the game's own server only on a loopback address. The port counts too:
    // another port on the same host is not the game's server and has to be in the configured list.
    if (home && page->HostAndPort() == home->HostAndPort()) return page->scheme == "https" || page->IsLoopback();
    const auto config = ConfigRegistry::Get<WebPagesConfig>(WebPagesConfig::ResourcesPath);
    const auto isIt = [&](const std::string& host) { return EqualsIgnoreCase(host, page->HostAndPort()); };
    return config && page->scheme == "https" && std::any_of(config->hosts.begin(), config->hosts.end(), isIt);
}

std::string WebPage::Resolve(const std::string& address) {
    if (!address.starts_with('/')) return address;
    std::string base = GameServer();
    while (base.ends_with('/')) base.pop_back();
    return base.empty() ? "" : base + address;
}

std::string WebPage::WithoutQuery(const std::string& address) {
    return address.substr(0, address.find('?'));
}

bool WebPage::Open(const std::string& address) {
    if (!MayShow(address)) {
        Log::Warning("[{}] 这个地址不在允许的站点之内: {}", logName, WithoutQuery(address));
        return false;
    }
    if (!view) {
        view = Device::Current().NewWebView();
        if (!view) {
            Log::Info("[{}] 此设备（{}）不能在游戏内显示网页: {}", logName, Device::Current().Info().platform,
                      WithoutQuery(address));
            return false;
        }
        // Open checks only the address it is given; with the same rule the view can judge where
        // the page leads next.
        view->mayGoTo = MayShow;
        view->loaded.Add({this, [this](const std::string& loaded) {
                              Log::Info("[{}] {}加载完成: {}", logName, logNoun, WithoutQuery(loaded));
                              if (view) view->Run(MobileViewportFixJs);
                          }});
        view->message.Add(
            {this, [this](const std::string& text) { Log::Info("[{}] 收到页面 JS 消息: {}", logName, text); }});
        view->failed.Add({this, [this](const std::string& problem) { Report("加载失败", problem); }});
        view->refused.Add({this, [this](const std::string& problem) { Report(" HTTP 错误", problem); }});
        view->SetUserAgent(MobileUserAgentAndroid);
        // These settings are applied only when the view is made. A change of readOnly while a page
        // is open has no effect until Close and a new Open.
        view->SetZoom(!readOnly);
        view->SetReadOnly(readOnly);
    }
    Place();
    view->Load(address);
    view->SetVisible(true);
    return true;
}

void WebPage::Report(std::string_view trouble, const std::string& problem) {
    Log::Warning("[{}] {}{}: {}", logName, logNoun, trouble, problem);
    failed(problem);
}

void WebPage::SetVisible(bool visible) {
    if (view) view->SetVisible(visible);
}

void WebPage::Close() {
    view.reset();
    // A new view has no area yet. With the old rectangle still remembered, Place would find
    // nothing changed and never call SetArea.
    placed = {};
}

// Whole pixels, inside of the screen.
void WebPage::Place() {
    if (!view) return;
    glm::vec2 low = ui.ToScreen(node, node.Area().min), high = ui.ToScreen(node, node.Area().max);
    low = glm::clamp(low, glm::vec2(0), ui.Screen());
    high = glm::clamp(high, glm::vec2(0), ui.Screen());
    // A left edge at -20.4 becomes 0 and a right edge at 300.6 becomes 301. An element wholly off
    // the screen shrinks to an area without width or height.
    const Rect area{{std::nearbyint(low.x), std::nearbyint(low.y)}, {std::nearbyint(high.x), std::nearbyint(high.y)}};
    if (area == placed) return;
    placed = area;
    view->SetArea(area);
}

REGISTER(WebPage)

}  // namespace MainGame
