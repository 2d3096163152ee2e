/*
 * Loads the languages and their texts, answers text lookups and carries out switches. OnInit reads
 * the saved code and starts Initialize, which loads the list, picks an entry and awaits Load;
 * SetLanguage starts Load directly. currentLanguageCode is the language chosen, which may still be
 * loading, while loadedLanguageCode names the one whose texts are in force, and only the latter is
 * saved. One task handle holds the work under way, so a new choice can stop the older one. Where
 * no table can be had, the module still becomes ready and shows the keys.
 */
#include "ReZazeroveUI/Localization/LocalizationModule.h"

#include <algorithm>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"
#include "device/Device.h"
#include "graphics/Display.h"
#include "text/GlyphAtlas.h"
#include "ui/Interface.h"
#include "ui/Theme.h"

namespace ReZazerove {

REGISTER_DATA(LanguagesSO, LocalizationKeyValueSO)

static constexpr size_t MissingKeyWarnLimit = 20;
static constexpr double LongestLoad = 30;  // seconds; then it counts as failed

struct LanguageName {
    std::string_view code, displayName, nativeName;
};
static constexpr LanguageName KnownLanguages[] = {{"zh-CN", "Chinese (Simplified)", "简体中文"},
                                                  {"zh-HK", "Chinese (Traditional)", "繁體中文"},
                                                  {"en-US", "English", "English"}};

bool LocalizationLanguageInfo::Matches(std::string_view code) const {
    return !IsBlank(code) && EqualsIgnoreCase(languageCode, code);
}

// ---- The first language

void LocalizationModule::OnInit(IServiceContainer&) {
    if (!First(initializationStarted)) return;
    if (storage) {
        // Taken as it stands for now; Initialize checks it against the list. With nothing saved,
        // the code stays zh-CN.
        const auto preference = storage->GetLocalData<LanguagePreference>(PreferenceKey);
        if (preference && !IsBlank(preference->languageCode)) currentLanguageCode = Trim(preference->languageCode);
    }
    loading = Application::Current().Start(Initialize());
}

Task LocalizationModule::Initialize() {
    languagesHandle = Application::Current().Service<Catalog>().Load<LanguagesSO>(LanguagesAddress);
    if (!co_await Until([this] { return languagesHandle.Done(); }, LongestLoad))
        co_return Fail("加载 LanguagesSO 失败：超时");
    languages = languagesHandle.Result();
    if (!languages) co_return Fail("LanguagesSO 加载失败或为空。");
    // The saved language comes first, then zh-CN, then the first entry whose key is not blank.
    const LanguagesSO::Entry* entry = FindEntry(currentLanguageCode);
    if (!entry) entry = FindEntry(DefaultLanguageCode);
    for (const auto& other : languages->entries)
        if (!entry && !IsBlank(other.key)) entry = &other;
    if (!entry) co_return Fail("LanguagesSO 中没有可用语言。");
    currentLanguageCode = entry->key;
    // Without notify, a failed Load returns quietly and leaves initializationCompleted false,
    // which is how the failure is seen below.
    co_await Load(*entry, false, "");
    if (initializationCompleted) co_return;
    // The keys are on screen now, so theirs is the language; the saved one stays saved, and may be chosen again.
    Fail("语言表加载失败：" + std::exchange(currentLanguageCode, DefaultLanguageCode));
}

// Also counts as completed, so that nobody who waits for IsReady is held up. With no texts left,
// GetText hands back the key it is given.
void LocalizationModule::Fail(const std::string& reason) {
    initializationCompleted = true;
    currentTexts.clear();
    Log::Error("[LocalizationModule] 初始化失败：{}。将使用中文 key 作为兜底显示。", reason);
}

// The result points into the list, so it holds only as long as that list does. Load therefore
// takes its entry by value.
const LanguagesSO::Entry* LocalizationModule::FindEntry(std::string_view code) const {
    if (!languages || IsBlank(code)) return nullptr;
    for (const auto& entry : languages->entries)
        if (EqualsIgnoreCase(entry.key, Trim(code))) return &entry;
    return nullptr;
}

// ---- Loading

// A language comes as a whole: its texts first, without which nothing changes, then what its letters look like.
Task LocalizationModule::Load(LanguagesSO::Entry entry, bool notify, std::string previousCode) {
    Catalog& catalog = Application::Current().Service<Catalog>();
    std::shared_ptr<LocalizationKeyValueSO> table;
    if (entry.localizationAssetReference.HasValidKey()) {
        const auto handle = catalog.Load(entry.localizationAssetReference);
        // The outcome of the wait is not looked at: a table that is not there is treated alike, be
        // it late or broken.
        co_await Until([&] { return handle.Done(); }, LongestLoad);
        table = handle.Result();
        if (table)
            tables.push_back(handle);
        else
            Log::Warning("[LocalizationModule] 语言表加载失败：{}", entry.key);
    } else {
        Log::Warning("[LocalizationModule] 语言 {} 未配置 Localization 资源。", entry.key);
    }
    // Up to here nothing of the language in force has been touched, so going back means no more
    // than restoring the code.
    if (!table) {
        if (!notify) co_return;
        if (!initializationCompleted) {  // it was chosen before the first language had come
            Fail("语言表加载失败：" + entry.key);
            previousCode = DefaultLanguageCode;
        }
        // The two can differ: with en-US loaded, zh-CN under way and then zh-HK chosen,
        // previousCode is zh-CN, but en-US is what the player reads.
        currentLanguageCode = loadedLanguageCode.empty() ? previousCode : loadedLanguageCode;
        Publish(currentLanguageCode, false);  // whoever shows the choice shows the old one again
        if (UIManager* manager = UIManager::Instance()) manager->ShowToast(GetText("语言切换失败，请稍后再试"));
        co_return;
    }
    // Kept if the new language brings no styles of its own; missing looks do not stop a switch.
    std::shared_ptr<LocalizationFontProfile> profile = currentProfile;
    if (entry.fontMaterialAssetReference.HasValidKey()) {
        const auto handle = catalog.Load(entry.fontMaterialAssetReference);
        co_await Until([&] { return handle.Done(); }, LongestLoad);
        if (const auto loaded = handle.Result()) {
            profiles.push_back(handle);
            profile = loaded->Resolve();
        } else {
            Log::Warning("[LocalizationModule] 字体 Profile 加载失败：{}", entry.key);
        }
    } else {
        Log::Warning("[LocalizationModule] 语言 {} 未配置字体 Profile。", entry.key);
    }

    // Nothing is awaited from here to the end, so no frame can fall between the new texts and
    // their font, styles and code.
    currentTexts.clear();
    // Of two entries with the same key, the later one wins.
    for (const auto& [key, value, file] : table->entries)
        if (!key.empty()) currentTexts[key] = value;
    currentProfile = profile;
    currentFont = entry.font;
    currentLanguageCode = loadedLanguageCode = entry.key;
    initializationCompleted = true;
    // Each switch that succeeds gets a fresh allowance of warnings.
    warnedMissingKeys.clear();
    Save();
    if (notify && storage) storage->FlushToDisk();  // a player's choice must not wait for an orderly end
    LogReady();

    // All texts on screen are set anew before the next drawing.
    Theme& theme = Application::Current().Service<Theme>();
    // An entry that names no font leaves the theme with the one it had.
    if (!currentFont.empty()) theme.UseFont(currentFont);
    theme.UseTexts([this](std::string_view key) { return GetText(key); });
    if (auto* container = ServiceContainer::DefaultOrNull())
        if (auto* refresher = container->Resolve<ILocalizationDataRefresher>()) refresher->RefreshLocalizationData();
    // Comes last, so that listeners who ask for texts already get the new ones.
    if (notify) Publish(previousCode, true);
}

bool LocalizationModule::SetLanguage(std::string_view languageCode) {
    const LanguagesSO::Entry* entry = FindEntry(languageCode);
    if (!entry) return false;
    // After a failed start the code is zh-CN, but nothing is loaded and nothing is running.
    // Choosing zh-CN must then load it, where a plain comparison of codes would return at once.
    const bool isThereOrComing = loadedLanguageCode == currentLanguageCode || loading.Running();
    if (isThereOrComing && EqualsIgnoreCase(entry->key, currentLanguageCode)) return true;
    const std::string previous = std::exchange(currentLanguageCode, entry->key);
    // Stopped before the next one starts; otherwise a slow older table could arrive last and
    // replace the newer choice.
    loading.Stop();  // an older switch that is still under way
    loading = Application::Current().Start(Load(*entry, true, previous));
    return true;
}

// Styles are numbers, which cannot be broken as materials can.
void LocalizationModule::LogReady() const {
    const auto font = Application::Current().Service<Theme>().FindFont(currentFont);
    // There is no profile until some language has brought one.
    const size_t styles = currentProfile ? currentProfile->materialStyles.size() : 0;
    Log::Info(
        "[Localization] 语言就绪 lang={} table={}(ok=True) font={} atlas={} material=<null> fallback={} styles={} "
        "styleHealth={} device={} maxTex={}",
        currentLanguageCode, currentTexts.size(), font ? currentFont : "<null>",
        font ? fmt::format("{0}x{0}/Alpha8", GlyphAtlas::PageSize) : "<null>", font ? font->Fallbacks().size() : 0,
        styles, styles ? fmt::format("{0}/{0} ok", styles) : "none", Device::Current().Info().language,
        Display::LargestTexture());
}

void LocalizationModule::Publish(const std::string& previousCode, bool isUserSelection) {
    SignalBus::Publish(
        LocalizationLanguageChangedSignal{previousCode, currentLanguageCode, CurrentDirection(), isUserSelection});
}

void LocalizationModule::OnEnterGame() {
    // The first load publishes nothing, so this tells those who enter the game which language is
    // in force. If the load is still running, nothing is sent.
    if (initializationCompleted) Publish(currentLanguageCode, false);
}

void LocalizationModule::OnDestroyModule() {
    // First, so that no load can add another handle to the lists while they are being released.
    loading.Stop();
    languagesHandle.Release();
    for (auto& table : tables) table.Release();
    for (auto& profile : profiles) profile.Release();
}

void LocalizationModule::Save() {
    // As long as no table has loaded there is nothing to save, and the code saved earlier outlives
    // a start that failed.
    if (!storage || loadedLanguageCode.empty()) return;
    auto preference = std::make_shared<LanguagePreference>();
    preference->languageCode = loadedLanguageCode;
    storage->SaveToMemory(PreferenceKey, preference, StorageSpace::LocalData);
}

// ---- Answers

std::string LocalizationModule::GetText(std::string_view key) {
    // An entry with an empty value is treated as missing here, though HasText says true of it.
    const auto found = currentTexts.find(key);
    if (found != currentTexts.end() && !found->second.empty()) return found->second;
    ReportMissing(key);
    return std::string(key);
}

void LocalizationModule::ReportMissing(std::string_view key) {
    // In their own language the keys are the texts.
    if (currentLanguageCode == DefaultLanguageCode || warnedMissingKeys.size() >= MissingKeyWarnLimit) return;
    // Only a key with at least one character from U+4E00 to U+9FFF is reported, so numbers, signs
    // and Latin words pass in silence.
    const Characters characters(key);
    if (std::none_of(characters.begin(), characters.end(),
                     [](char32_t character) { return character >= 0x4E00 && character <= 0x9FFF; }))
        return;
    // The set also counts the warnings. The twentieth new key gets its own line and the closing
    // one, and after that the check at the top returns early.
    if (!warnedMissingKeys.emplace(key).second) return;
    Log::Warning("[Localization] 缺词条（当前 {}，回退中文原文）：{}", currentLanguageCode, key);
    if (warnedMissingKeys.size() == MissingKeyWarnLimit)
        Log::Warning("[Localization] 缺词条告警已达上限 {} 条，后续不再逐条输出", MissingKeyWarnLimit);
}

std::vector<LocalizationLanguageInfo> LocalizationModule::GetSupportedLanguages() const {
    std::vector<LocalizationLanguageInfo> infos;
    // Before the list has loaded the answer is empty. The loop runs over a temporary copy, which
    // lives until it ends.
    for (const auto& entry : languages ? languages->entries : std::vector<LanguagesSO::Entry>()) {
        if (IsBlank(entry.key)) continue;
        // Compared exactly, case included. A code that is not in the table, such as "fr-FR",
        // serves as both of its names, and its systemLanguage stays empty.
        const auto known = std::find_if(std::begin(KnownLanguages), std::end(KnownLanguages),
                                        [&](const LanguageName& name) { return name.code == entry.key; });
        const bool listed = known != std::end(KnownLanguages);
        infos.push_back({entry.key, listed ? std::string(known->displayName) : entry.key,
                         listed ? std::string(known->nativeName) : entry.key,
                         listed ? std::string(known->code) : std::string()});
    }
    return infos;
}

}  // namespace ReZazerove
