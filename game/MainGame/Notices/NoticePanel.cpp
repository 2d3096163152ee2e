/*
 * Picks the web address of a server notice and shows that page inside the panel, handing the
 * address to the device's own browser when the panel cannot open it.
 */
#include "MainGame/Notices/NoticePanel.h"

#include "GameServerApi/Account/ServerLanguageMapper.h"
#include "GameServerApi/GameServerEndpoints.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ServerConnection/Requests/ServerApi.h"
#include "core/Log.h"
#include "device/Device.h"

namespace MainGame {

std::string NoticePanel::BuildNoticePageUrl(int32_t noticeId) {
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    // Without a localization service the mapper gets an empty code; if it answers with an empty
    // code too, the page is asked for in "zh".
    const std::string_view language =
        ServerLanguageMapper::MapToServerLanguageCode(localization ? localization->CurrentLanguageCode() : "");
    const std::string url =
        WebPage::Resolve(Path(GameServerEndpoints().noticePage, {noticeId, language.empty() ? "zh" : language}));
    if (url.empty())
        Log::Warning("[NoticePanel] 无 HTTP 基础前缀，公告页 URL 置为本地回退");
    else
        Log::Info("[NoticePanel] 公告页 URL: {}", url);
    return url;
}

void NoticePanel::OnEnter() {
    std::string url = GetParameter<std::string>();
    if (url.empty()) url = BuildNoticePageUrl(testNoticeId);
    if (!WebPage::MayShow(url)) return Log::Warning("[NoticePanel] 这个地址不能打开");
    // A page that opens here stays until OnExit closes it. Otherwise the link leaves the game and
    // the panel, having nothing to show, closes itself.
    if (contentRect->Open(url)) return;
    Device::Current().OpenLink(url);
    ClosePage();
}

void NoticePanel::OnExit() {
    contentRect->Close();
}

REGISTER(NoticePanel)

}  // namespace MainGame
