#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "ReZazerove/GameModule.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Localization/LocalizationFontProfile.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "assets/Catalog.h"

namespace ReZazerove {

struct LocalizationLanguageInfo {
    std::string languageCode = "zh-CN", displayName = "Chinese", nativeName = "简体中文";
    std::string systemLanguage = "zh-CN";  // of a device that speaks it; empty for a language that we do not know
    LocalizationTextDirection direction = LocalizationTextDirection::LeftToRight;
    bool Matches(std::string_view code) const;  // "zh-cn" too, but nothing blank
};

// The texts of one language. The Chinese source text is the key.
struct LocalizationKeyValueSO {
    struct Entry {
        std::string key, value, sourceFilePath;
        DESCRIBE(Entry, Record, key, value, sourceFilePath)
    };
    std::vector<Entry> entries;
    DESCRIBE(LocalizationKeyValueSO, Record, entries)
};

struct LanguagesSO {
    struct Entry {
        std::string key;   // "zh-CN"
        std::string font;  // as the look names it
        AssetReference<LocalizationFontProfileSO> fontMaterialAssetReference;
        AssetReference<LocalizationKeyValueSO> localizationAssetReference;
        DESCRIBE(Entry, Record, key, font, fontMaterialAssetReference, localizationAssetReference)
    };
    std::vector<Entry> entries;
    DESCRIBE(LanguagesSO, Record, entries)
};

// Data that holds translated texts of its own.
class ILocalizationDataRefresher {
public:
    virtual ~ILocalizationDataRefresher() = default;
    virtual void RefreshLocalizationData() = 0;
};

class ILocalizationModule : public IGameModule {
public:
    virtual bool IsReady() const = 0;  // once the first language is there, or cannot be had
    virtual const std::string& CurrentLanguageCode() const = 0;
    virtual LocalizationTextDirection CurrentDirection() const = 0;
    virtual std::vector<LocalizationLanguageInfo> GetSupportedLanguages() const = 0;
    // True when the language is, or becomes, the chosen one. It is in force when its texts are there; when they cannot
    // be had, the old one stays and the signal is published for it.
    virtual bool SetLanguage(std::string_view languageCode) = 0;
    // The text in the language in force, or the key itself.
    virtual std::string GetText(std::string_view key) = 0;
    // For texts that may be no keys at all: GetText warns of one that it lacks.
    virtual bool HasText(std::string_view) const { return true; }
    virtual const std::string& GetFont() const = 0;
    virtual const LocalizationFontMaterialStyle* GetMaterial(
        std::string_view styleId) const = 0;  // none: plain letters
};

class LocalizationModule final : public ILocalizationModule {
public:
    static constexpr const char* LanguagesAddress = "LanguagesSO";
    static constexpr const char* DefaultLanguageCode = "zh-CN";
    static constexpr const char* PreferenceKey = "LocalizationPreference";
    struct LanguagePreference {
        std::string languageCode;
        DESCRIBE(LanguagePreference, Record, languageCode)
    };

    explicit LocalizationModule(std::shared_ptr<ILocalStorage> storage) : storage(std::move(storage)) {}
    ModuleMetadata Metadata() const override {
        return ModuleMetadata::Of<LocalizationModule>().Provides<ILocalizationModule>();
    }
    void OnInit(IServiceContainer& container) override;
    void OnEnterGame() override;
    void OnExitGame() override { Save(); }
    void OnDestroyModule() override;

    bool IsReady() const override { return initializationCompleted; }
    const std::string& CurrentLanguageCode() const override { return currentLanguageCode; }
    LocalizationTextDirection CurrentDirection() const override { return LocalizationTextDirection::LeftToRight; }
    std::vector<LocalizationLanguageInfo> GetSupportedLanguages() const override;
    bool SetLanguage(std::string_view languageCode) override;
    std::string GetText(std::string_view key) override;
    bool HasText(std::string_view key) const override { return currentTexts.contains(key); }
    const std::string& GetFont() const override { return currentFont; }
    const LocalizationFontMaterialStyle* GetMaterial(std::string_view styleId) const override {
        return currentProfile ? currentProfile->Find(styleId) : nullptr;
    }

private:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    using Texts = std::unordered_map<std::string, std::string, Hash, std::equal_to<>>;

    Task Initialize();
    Task Load(LanguagesSO::Entry entry, bool notify, std::string previousCode);
    void Fail(const std::string& reason);
    void Save();
    void LogReady() const;
    void Publish(const std::string& previousCode, bool isUserSelection);
    void ReportMissing(std::string_view key);
    const LanguagesSO::Entry* FindEntry(std::string_view code) const;

    std::shared_ptr<ILocalStorage> storage;
    std::shared_ptr<LanguagesSO> languages;
    std::string currentLanguageCode = DefaultLanguageCode, currentFont;
    std::string loadedLanguageCode;  // whose texts are in force
    Texts currentTexts;
    std::shared_ptr<LocalizationFontProfile> currentProfile;
    // Every language of this run stays loaded, so that switching back is immediate.
    std::vector<AssetHandle<LocalizationKeyValueSO>> tables;
    std::vector<AssetHandle<LocalizationFontProfileSO>> profiles;
    AssetHandle<LanguagesSO> languagesHandle;
    TaskHandle loading;
    std::unordered_set<std::string> warnedMissingKeys;
    bool initializationStarted = false, initializationCompleted = false;
};

}  // namespace ReZazerove
