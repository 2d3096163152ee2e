// The two buttons of the settings that concern the account. Each goes on the node of its button.
#include <fmt/ranges.h>

#include <ranges>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Login/QuarnSessionStore.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// Ends the session on the server and on this device, and returns to the login.
class SettingPanelLogout : public Component {
public:
    DESCRIBE(SettingPanelLogout, Component)

protected:
    void OnCreated() override { node.Get<Button>()->clicked.AddOnce({this, &SettingPanelLogout::OnClickLogout}); }

private:
    static constexpr const char* LoginSceneName = "LoadingScene";

    // There is no way back from here: the settings stay in front, locked, until the scene goes.
    void OnClickLogout() {
        if (!First(isLoggingOut)) return;
        node.Get<Button>()->SetInteractable(false);
        node.Find("waiting")->SetActive(true);
        if (auto* settings = Panels::Get(PanelType::SettingPanel)) settings->SetInputBlocked(true);
        PersistentServices::Run(LogoutRoutine(this));
    }

    static Task LogoutRoutine(Ref<SettingPanelLogout> button) {
        Log::Info("[SettingPanelLogout] 开始注销：调用服务端 /game/logout ...");
        if (ServiceContainer::Find<ServerBridgeRoot>()) {
            const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
            co_await hub.user.Logout();  // resets the session, whatever the server says
            // His login had lapsed, too, and he is back by way of that question.
            if (!button) co_return Log::Info("[SettingPanelLogout] 玩家已从别处返回登录页，本次注销到此为止");
        } else {
            Log::Warning("[SettingPanelLogout] 创建 API Hub 失败，跳过服务端登出：ServerBridgeRoot 未注册");
            SessionResetRegistry::ResetAll();
        }
        const int cleared = QuarnLoginCacheCleaner::ClearLoginCache();
        Log::Info("[SettingPanelLogout] 本地登录缓存已清空（命中 {} 处），返回登录页", cleared);

        SceneTransitionManager& scenes = *SceneTransitionManager::Instance();
        if (scenes.IsLoading()) Log::Warning("[SettingPanelLogout] 已有场景切换在途，等它结束再切场");
        co_await Until([&scenes] { return !scenes.IsLoading(); });
        scenes.LoadSceneAsync(LoginSceneName, SceneTransitionAnimations::Fade);
    }

    bool isLoggingOut = false;
};

// Names the addresses of support, and offers to write to them.
class SettingPanelCustomerService : public Component {
public:
    DESCRIBE(SettingPanelCustomerService, Component, recipients)

protected:
    void OnCreated() override {
        node.Get<Button>()->clicked.AddOnce({this, &SettingPanelCustomerService::OnClickCustomerService});
    }

private:
    std::string JoinRecipients(std::string_view separator) const {
        std::vector<std::string_view> addresses;
        for (const auto piece : std::views::split(recipients, ','))
            if (const auto address = Trim({piece.begin(), piece.end()}); !address.empty()) addresses.push_back(address);
        return fmt::format("{}", fmt::join(addresses, separator));
    }

    void OnClickCustomerService() {
        const std::string addresses = JoinRecipients(GetText("、"));
        if (addresses.empty())
            return Log::Warning("[SettingPanelCustomerService] 收件人未配置（recipients 为空），客服弹窗不弹出。");
        SelectionsWindow::Open({.Title = GetText("联系我们"),
                                .Description = Fill(GetText("点击确定将跳转到系统邮箱，我们的邮箱地址是 {{addresses}}"),
                                                    {{"addresses", addresses}}),
                                .Options = {{GetText("确定"), {this, &SettingPanelCustomerService::OpenMailApp}}}});
    }

    void OpenMailApp() {
        const std::string link = "mailto:" + JoinRecipients(",");
        Log::Info("[SettingPanelCustomerService] 打开系统邮箱: {}", link);
        Device::Current().OpenLink(link);
    }

    std::string recipients = "help@example.com, accounts@example.com";  // separated by commas
};

REGISTER(SettingPanelLogout, SettingPanelCustomerService)

}  // namespace MainGame
