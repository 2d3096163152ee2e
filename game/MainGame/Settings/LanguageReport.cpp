/*
 * Tells the server the player's language in the server's own code. KeepServerInLanguage reports a
 * difference from the profile at once and sets up a listener for later choices; both go through
 * ReportLanguageToServer, which starts Report in the background. A failed report is logged and not
 * repeated.
 */
#include "MainGame/Settings/LanguageReport.h"

#include "GameServerApi/Account/ServerLanguageMapper.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

// Takes the code by value: the coroutine outlives its caller's local string.
static Task Report(std::string serverCode) {
    const auto reported = co_await UserDataService::Current().SetPlayerLanguage(serverCode);
    if (!reported) Log::Warning("LanguageSwitchPanel: 语言服务端上报失败: {}", reported.errorMessage);
}

static void ReportLanguageToServer(const std::string& clientLanguageCode) {
    const std::string serverCode(ServerLanguageMapper::MapToServerLanguageCode(clientLanguageCode));
    if (serverCode.empty())
        return Log::Warning("LanguageSwitchPanel: 前端语言 code '{}' 无后端映射，跳过服务端上报。", clientLanguageCode);
    auto* bridge = ServiceContainer::Find<ServerBridgeRoot>();
    // Nothing is queued for later; the next KeepServerInLanguage finds the difference.
    if (!bridge || IsBlank(bridge->session.AccessToken()))
        return Log::Info("LanguageSwitchPanel: 当前未登录，语言切换仅在本地生效，跳过服务端上报。");
    Application::Current().Start(Report(serverCode));
}

namespace {
// The server hears of a choice once it is in force, which may be after its screen has gone, or never.
struct LanguageChoices : Object {
    LanguageChoices() { SignalBus::Subscribe(this, &LanguageChoices::OnLanguageChanged); }
    void OnLanguageChanged(const LocalizationLanguageChangedSignal& signal) {
        if (signal.IsUserSelection) ReportLanguageToServer(signal.CurrentLanguageCode);
    }
};
}  // namespace

void KeepServerInLanguage(const std::string& profileLanguage) {
    // The result is not needed: the constructor of the listener does the subscribing.
    Application::Current().Service<LanguageChoices>();
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    if (!localization) return;
    const std::string& present = localization->CurrentLanguageCode();
    // Compared in server codes, as the profile holds one. A language without a mapping gives an
    // empty code, which differs from a filled profile but is then logged and not sent.
    if (ServerLanguageMapper::MapToServerLanguageCode(present) != profileLanguage) ReportLanguageToServer(present);
}

}  // namespace MainGame
