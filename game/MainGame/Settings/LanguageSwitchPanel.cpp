/*
 * Lists the supported languages as toggles and applies the choice on confirmation. OnEnter makes
 * the present language the pending one and builds the list, a toggle switched on replaces the
 * pending code, and OnClickConfirm hands it to the localization module. Leaving without confirming
 * drops the choice.
 */
#include "MainGame/Settings/LanguageSwitchPanel.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {
void LanguageSwitchPanel::OnEnter() {
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    okButton->SetInteractable(localization != nullptr);
    if (!localization) return Log::Warning("LanguageSwitchPanel: ILocalizationModule 未注册，语言列表不会刷新。");
    pendingLanguageCode = localization->CurrentLanguageCode();
    RebuildToggleList(pendingLanguageCode);
}

void LanguageSwitchPanel::RebuildToggleList(const std::string& currentLanguageCode) {
    ClearSpawnedToggles();
    const auto languages = ServiceContainer::Find<ILocalizationModule>()->GetSupportedLanguages();
    if (languages.empty()) return Log::Warning("LanguageSwitchPanel: 多语言系统未提供任何可选语言。");
    Toggle* selected = nullptr;
    for (const LocalizationLanguageInfo& language : languages) {
        Node& item = toggleTemplate->Instantiate(*itemContainer);
        item.SetName("LanguageToggle_" + language.languageCode);
        spawnedToggles.emplace_back(&item);
        auto* toggle = item.Get<Toggle>();
        // Each language is written in its own words, whatever the present one is.
        toggle->SetText(!IsBlank(language.nativeName)    ? language.nativeName
                        : !IsBlank(language.displayName) ? language.displayName
                                                         : language.languageCode);
        // The code is copied, as the list of languages ends with this function. Switching off is
        // ignored, so the order in which the old and the new toggle report does not matter.
        toggle->changed.Add({this, [this, code = language.languageCode](bool isOn) {
                                 if (isOn) pendingLanguageCode = code;
                             }});
        // The first toggle stands in until a match is found. With en, ja, ko and ja present, en is
        // taken, then ja, and ko changes nothing; without a match en stays.
        if (!selected || language.Matches(currentLanguageCode)) selected = toggle;
    }
    // Not null: an empty list has returned above.
    selected->SetOnSilently(true);
}

void LanguageSwitchPanel::ClearSpawnedToggles() {
    // The member is emptied before the first node is destroyed, so it never holds one already
    // gone.
    for (const auto& item : std::exchange(spawnedToggles, {})) Destroy(item.Get());
}

void LanguageSwitchPanel::OnExit() {
    ClearSpawnedToggles();
}

// Codes that differ in case alone, such as zh-cn and zh-CN, are no change. The page closes in any
// case.
void LanguageSwitchPanel::OnClickConfirm() {
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    if (!localization)
        Log::Warning("LanguageSwitchPanel: ILocalizationModule 未注册，无法切换语言。");
    else if (!pendingLanguageCode.empty() &&
             !EqualsIgnoreCase(pendingLanguageCode, localization->CurrentLanguageCode()))
        localization->SetLanguage(pendingLanguageCode);
    ClosePage();
}

REGISTER(LanguageSwitchPanel)

}  // namespace MainGame
