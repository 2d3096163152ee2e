/*
 * Shows one of two legal documents and loads the text of both for the present language. OnStart
 * ties each label to its asset address, OnEnter picks the visible section, and Refresh starts a
 * load whose result Apply puts on the label. A change of language runs the same loads again. Only
 * the button of the user agreement reports consent to whoever opened the panel.
 */
#include "MainGame/Login/UserAgreementPanel.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "assets/Catalog.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"

namespace MainGame {
namespace {

struct LanguageFolder {
    std::string_view code, folder;
};
// The folder ends the asset's address, as in "texts/PrivacyPolicy_English". The first entry is the
// fallback and must stay in front.
constexpr LanguageFolder LanguageFolders[] = {
    {"zh-CN", "ChineseSimplified"}, {"zh-HK", "ChineseTranditional"}, {"en-US", "English"}};

std::string FolderOfPresentLanguage() {
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    // Until localization is ready the code is taken as zh-CN, which finds its entry without a
    // warning.
    const std::string code(localization && localization->IsReady() ? Trim(localization->CurrentLanguageCode())
                                                                   : "zh-CN");
    // The whole code must match, apart from case: "EN-us" finds English, while "en-GB" falls
    // through to the first entry.
    for (const auto& language : LanguageFolders)
        if (EqualsIgnoreCase(language.code, code)) return std::string(language.folder);
    Log::Warning("[UserAgreementPanel] 语言 {} 没有登记协议文本，改用 zh-CN。", code);
    return std::string(LanguageFolders[0].folder);
}

}  // namespace

void UserAgreementPanel::OnStart() {
    // The label's own text is saved before a load replaces it, since it is what a failed load
    // shows.
    agreement = {agreementContentText, "texts/UserAgreementPanel_", agreementContentText->text, {}};
    privacy = {privacyContentText, "texts/PrivacyPolicy_", privacyContentText->text, {}};
}

void UserAgreementPanel::OnEnter() {
    context = GetParameter<UserAgreementPanelContext>();
    userAgreementAgreed = context.alreadyAccepted;
    userAgreementSection->SetActive(!context.focusPrivacy);
    privacyAgreementSection->SetActive(context.focusPrivacy);
    Refresh(agreement);
    Refresh(privacy);
}

void UserAgreementPanel::OnLocalizationChanged() {
    BasePanel::OnLocalizationChanged();
    // A panel that isn't running needs no reload here, because OnEnter loads both texts anyway.
    if (!Running()) return;
    Refresh(agreement);
    Refresh(privacy);
}

// The last load wins: its handle takes the place of an earlier one, which then stays silent.
void UserAgreementPanel::Refresh(Document& document) {
    const std::string address = document.addressPrefix + FolderOfPresentLanguage();
    document.loading.Release();
    document.loading = Application::Current().Service<Catalog>().Load<std::string>(address);
    // The callback holds a reference to the document, a member of this panel, so documents must
    // stay where they are while a load runs.
    document.loading.WhenDone({this, [this, &document, address](const Operation& load) {
                                   const auto text = document.loading.Result();
                                   if (!text)
                                       Log::Warning("[UserAgreementPanel] 协议文本加载失败: {} {}", address,
                                                    load.Error());
                                   Apply(document, text ? *text : document.originalText);
                               }});
}

void UserAgreementPanel::Apply(Document& document, const std::string& text) {
    document.label->SetText(text);
    if (auto* view = document.label->node.InAncestors<ScrollView>()) {
        // The new text can change the height of the content, so the layout is brought up to date
        // before the scroll position is set.
        Application::Current().Service<Interface>().LayoutNow(view->node);
        view->SetVertical(1);
    }
}

void UserAgreementPanel::OnUserAgreementClicked() {
    if (userAgreementAgreed)
        Log::Info("[UserAgreementPanel] 《用户协议》此前已同意，本次仅关闭面板。");
    else
        context.onAllAgreed();
    // Set after the callback, so a further click before the page is gone doesn't report consent
    // twice.
    userAgreementAgreed = true;
    ClosePage();
}

void UserAgreementPanel::OnPrivacyAgreementClicked() {
    // Nothing is stored or reported for the policy alone; consent is given through the user
    // agreement.
    Log::Info("[UserAgreementPanel] 已同意《隐私政策》。");
    ClosePage();
}

void UserAgreementPanel::OnCloseClicked() {
    Log::Info("[UserAgreementPanel] 未同意协议，关闭面板。");
    ClosePage();
}

REGISTER(UserAgreementPanel)

}  // namespace MainGame
