/*
 * Brings the player to the feedback page in two ways: a panel shows it in a web view of its own,
 * and a button opens it in the in-app browser with the account, id and language in the query. Both
 * resolve the address through WebPage and take a blank one as not configured.
 */
#include "MainGame/Settings/FeedbackPanel.h"

#include "MainGame/Login/InAppWebView.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Requests/ServerApi.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/Control.h"

namespace MainGame {

void FeedbackPanel::OnStart() {
    // A page may still fail after Open has returned true, and that is heard here; a refusal at
    // once is handled in OnEnter.
    webViewArea->failed.Add({this, [this](const std::string&) { ShowPageLoadFailedToast(); }});
}

void FeedbackPanel::ShowPageLoadFailedToast() {
    Toast("反馈页面加载失败，请稍后重试");
}

void FeedbackPanel::OnEnter() {
    const std::string pageUrl = WebPage::Resolve(GetParameter<std::string>());
    // Set both ways, so that a hint from an earlier showing goes when an address is given.
    hintNode->SetActive(IsBlank(pageUrl));
    if (IsBlank(pageUrl))
        return Log::Warning("[FeedbackPanel] 未配置反馈页 URL（提交目标待定），以「暂未开放」占位展示。");
    if (!webViewArea->Open(pageUrl)) return ShowPageLoadFailedToast();
    Log::Info("[FeedbackPanel] 已打开反馈页: {}", WebPage::WithoutQuery(pageUrl));
}

void FeedbackPanel::OnExit() {
    webViewArea->Close();
}

void FeedbackButtonHandler::OnBuilt() {
    if (auto* button = node.Get<Button>())
        button->clicked.Add({this, &FeedbackButtonHandler::OpenFeedback});
    else
        Log::Warning("[FeedbackButtonHandler] {} 上未找到 Button，反馈跳转不可用。", node.Name());
}

void FeedbackButtonHandler::OpenFeedback() {
    const std::string address = WebPage::Resolve(feedbackUrl);
    if (IsBlank(address)) return Log::Warning("[FeedbackButtonHandler] 未配置反馈页地址，跳转取消。");
    // The query needs phone and id, so without a loaded profile nothing is opened.
    const UserData* player = UserDataService::Current().Profile();
    if (!player) return Log::Warning("[FeedbackButtonHandler] 用户数据未就绪，反馈页跳转取消。");
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    const std::string language =
        localization && !IsBlank(localization->CurrentLanguageCode()) ? localization->CurrentLanguageCode() : "zh-CN";
    const std::string query = Query({{"account", player->Phone}, {"id", player->PlayerId}, {"language", language}});
    // Logged without the query, which holds the phone number.
    Log::Info("[FeedbackButtonHandler] 打开反馈页: {}", address);
    if (!InAppWebView::Open(address + query, {}, GetText("反馈")))
        Log::Error("[FeedbackButtonHandler] 内置浏览器打开失败，反馈页跳转取消。");
}

REGISTER(FeedbackPanel, FeedbackButtonHandler)

}  // namespace MainGame
