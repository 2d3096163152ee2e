/*
 * Reads and stores the chosen language code, and shows the start's Chinese texts in that language.
 * UseSavedLanguage looks the code up in the languages asset and hands the Theme a lookup built
 * from that language's table, and a font if one is named. Translated only asks the Theme, so it
 * has to be called after UseSavedLanguage to give anything from that table.
 */
#include "boot/StartLanguage.h"

#include <map>

#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Assets.h"
#include "storage/Preferences.h"
#include "ui/Theme.h"

namespace Boot {

std::string SavedLanguage() {
    const auto& files = Installation::Current().files;
    // Without an installation's files the answer is the same as when no choice was stored.
    if (!files) return {};
    Preferences preferences(*files);
    LocalStorage storage(std::make_unique<PreferenceStorage>(preferences));
    const auto saved = storage.GetLocalData<LocalizationModule::LanguagePreference>(LocalizationModule::PreferenceKey);
    return saved ? saved->languageCode : "";
}

void SaveLanguage(const std::string& code) {
    Preferences preferences(*Installation::Current().files);
    LocalStorage storage(std::make_unique<PreferenceStorage>(preferences));
    storage.SaveData(LocalizationModule::PreferenceKey, std::make_shared<LocalizationModule::LanguagePreference>(code),
                     StorageSpace::LocalData);
}

void UseSavedLanguage() {
    const std::string code = SavedLanguage();
    if (code.empty() || code == LocalizationModule::DefaultLanguageCode) return;  // the keys are Chinese themselves
    auto& assets = Application::Current().Service<Assets>();
    const auto languages = assets.Load<LanguagesSO>(LocalizationModule::LanguagesAddress);
    // When the languages asset does not load, the loop runs over an empty list and the keys stay
    // as they are.
    for (const auto& language : languages ? languages->entries : std::vector<LanguagesSO::Entry>()) {
        if (language.key != code || !assets.Has(language.localizationAssetReference.key)) continue;
        const auto table = assets.Load<LocalizationKeyValueSO>(language.localizationAssetReference.key);
        if (!table) return;
        std::map<std::string, std::string, std::less<>> texts;
        // A key that comes twice keeps its last value.
        for (const auto& [key, value, file] : table->entries) texts[key] = value;
        Theme& theme = Application::Current().Service<Theme>();
        if (!language.font.empty()) theme.UseFont(language.font);
        // The map moves into the closure, since it has to outlive this function. A key with no
        // text, or with an empty one, is shown itself.
        theme.UseTexts([texts = std::move(texts)](std::string_view key) {
            const auto text = texts.find(key);
            return text == texts.end() || text->second.empty() ? std::string(key) : text->second;
        });
    }
}

std::string Translated(std::string_view key) {
    return Application::Current().Service<Theme>().TextOf(key);
}

}  // namespace Boot
