/*
 * Connects the settings module with the devices it governs and with the panel where the player
 * changes it. A toggle passes its new state to the module, whose observers in FollowSettings then
 * adjust audio and vibration. The other way round, the panel copies the module's state into its
 * toggles when it opens or is reset. The language row works on the localization module in the same
 * manner. Modules are looked up at each use, so most steps tolerate a missing one.
 */
#include "ReZazeroveUI/Settings/SettingPanel.h"

#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

void FollowSettings(ISettingModule& settings) {
    settings.Observe({&Application::Current(), [](const GameConfig& config) {
                          // The audio manager is looked up at each change, so vibration still
                          // follows the settings when there is none.
                          if (AudioManager* audio = AudioManager::Instance()) {
                              // The settings store "on" and the audio manager takes "mute", hence
                              // the negation. One sound switch and one volume govern both effects
                              // and interface sounds.
                              audio->SetMusicMute(!config.isMusicOn);
                              audio->SetSFXMute(!config.isSoundOn);
                              audio->SetUIMute(!config.isSoundOn);
                              audio->SetMusicVolume(config.musicVolume);
                              audio->SetSFXVolume(config.soundVolume);
                              audio->SetUIVolume(config.soundVolume);
                          }
                          VibrationManager::EnableVibration() = config.isVibrationOn;
                      }});
}

// The index must be from 0 to 3, as it is not checked. The loops in OnStart and ShowSettings
// repeat the count, so a new option means changing them too. The toggle is null where the layout
// has none.
std::pair<Toggle*, ConfigType> SettingPanel::Options(size_t index) const {
    const std::pair<Toggle*, ConfigType> options[] = {{musicOption.Get(), ConfigType::Music},
                                                      {soundOption.Get(), ConfigType::Sound},
                                                      {vibrationOption.Get(), ConfigType::Vibration},
                                                      {showIconOption.Get(), ConfigType::ShowIcon}};
    return options[index];
}

void SettingPanel::OnStart() {
    for (size_t i = 0; i < 4; ++i) {
        auto [toggle, type] = Options(i);
        if (!toggle) continue;
        // Each handler holds its own copy of the type, because it runs long after the loop has
        // ended.
        toggle->changed.Add({this, [type = type](bool on) {
                                 if (auto* settings = ServiceContainer::Find<ISettingModule>())
                                     settings->SwitchConfig(type, on);
                             }});
    }
}

void SettingPanel::OnEnter() {
    if (!ServiceContainer::Find<ISettingModule>())
        return Log::Error("[SettingPanel] 未解析到 ISettingModule，设置项不可用。请确认 GameBootstrap 已注册。");
    ShowSettings();
    ShowLanguage();
    PlatformBridge::Instance().Adapter().ShowBannerAd();
}

void SettingPanel::OnExit() {
    auto* settings = ServiceContainer::Find<ISettingModule>();
    if (!settings) return Log::Error("[SettingPanel] 未解析到 ISettingModule，设置项无法保存。");
    settings->Save();
    PlatformBridge::Instance().Adapter().HideBannerAd();
    PlatformBridge::Instance().Adapter().ShowInterstitialAd();
}

void SettingPanel::ShowSettings() {
    auto* settings = ServiceContainer::Find<ISettingModule>();
    // The toggles are set silently so that showing a value does not run the handlers from OnStart
    // and write it back.
    for (size_t i = 0; settings && i < 4; ++i)
        if (auto [toggle, type] = Options(i); toggle) toggle->SetOnSilently(settings->CurrentConfig().IsOn(type));
}

void SettingPanel::Click_ResetSettings() {
    if (auto* settings = ServiceContainer::Find<ISettingModule>()) settings->ResetToDefault();
    // The toggles do not observe the module, so they must be refreshed after a reset.
    ShowSettings();
}

void SettingPanel::Click_OpenFeedback() {
    LoadPanelByPanelName(Key(PanelType::FeedbackPanel));
}

// ---- Language

static size_t PlaceOf(const std::vector<LocalizationLanguageInfo>& languages, std::string_view code) {
    for (size_t i = 0; i < languages.size(); ++i)
        if (languages[i].Matches(code)) return i;
    // An unknown code counts as the first language, which is then shown and stepped from.
    return 0;
}

void SettingPanel::ShowLanguage() {
    if (!enableLanguageSetting || !languageLabel) return;
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    if (!localization) Log::Warning("SettingPanel: ILocalizationModule 未注册，语言设置入口不会刷新。");
    auto languages = localization ? localization->GetSupportedLanguages() : std::vector<LocalizationLanguageInfo>();
    // A missing module also yields an empty list and leaves here, so localization is not null
    // below.
    if (languages.empty()) return languageLabel->SetText("");
    const auto& present = languages[PlaceOf(languages, localization->CurrentLanguageCode())];
    languageLabel->SetText(IsBlank(present.nativeName) ? present.languageCode : present.nativeName);
}

void SettingPanel::StepLanguage(int step) {
    auto* localization = enableLanguageSetting ? ServiceContainer::Find<ILocalizationModule>() : nullptr;
    auto languages = localization ? localization->GetSupportedLanguages() : std::vector<LocalizationLanguageInfo>();
    if (languages.empty()) return;
    auto count = static_cast<int>(languages.size());
    // Adding count keeps the sum from going negative, since % in C++ keeps the sign. With three
    // languages, one step back from 0 gives (0 - 1 + 3) % 3 = 2, and one forward from 2 gives (2 +
    // 1 + 3) % 3 = 0.
    int next = (static_cast<int>(PlaceOf(languages, localization->CurrentLanguageCode())) + step + count) % count;
    localization->SetLanguage(languages[static_cast<size_t>(next)].languageCode);
    ShowLanguage();
}

// The new language may come into force only now.
void SettingPanel::OnLocalizationChanged() {
    BasePanel::OnLocalizationChanged();
    ShowLanguage();
}

REGISTER(SettingPanel)

}  // namespace ReZazerove
