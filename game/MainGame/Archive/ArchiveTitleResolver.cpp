/*
 * Finds the title of a topic or video by id, in a map read from a JSON document and failing that
 * in the titles the server sent. EnsureMap parses the document into one table for topics and one
 * for videos. ResolveTitle looks there first, logs a miss once per id, then falls back; both
 * sources go through Resolve, which picks the language. Until a map is loaded the tables are empty
 * and the server's titles are used.
 */
#include "MainGame/Archive/ArchiveTitleResolver.h"

#include "GameServerApi/Account/ServerLanguageMapper.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

static std::string_view CurrentServerLanguageCode() {
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    // With no localization module the code is empty, and Resolve moves on to Chinese.
    return localization ? ServerLanguageMapper::MapToServerLanguageCode(localization->CurrentLanguageCode()) : "";
}

ArchiveTitleResolver& ArchiveTitleResolver::Current() {
    return Application::Current().Service<ArchiveTitleResolver>();
}

void ArchiveTitleResolver::EnsureMap(const std::string& name, const std::string* document) {
    if (!document) {
        if (First(mapMissingReported))
            Log::Error("[ArchiveTitleResolver] 标题映射表（{}）不存在，本次回退服务端 titleI18n 显示", name);
        return;
    }
    if (loadedMapAsset == name) return;
    std::string error;
    // A blank document becomes a null value instead of a parse error, so it is reported below as
    // empty, as is a root that is no object.
    const std::optional<Json> map = IsBlank(*document) ? Json() : ParseJson(*document, error);
    if (!map)
        return Log::Error("[ArchiveTitleResolver] 标题映射表解析失败（{}）：{}；本次回退服务端 titleI18n 显示", name,
                          error);
    if (!map->AsObject())
        return Log::Error("[ArchiveTitleResolver] 标题映射表内容为空（{}），本次回退服务端 titleI18n 显示", name);
    topicTitles = Read((*map)["topics"], "topicId");
    videoTitles = Read((*map)["videos"], "videoId");
    // Set after the checks have passed, so a document that failed is tried again at the next call,
    // while the tables of the last good map stay untouched.
    loadedMapAsset = name;
    // Misses noted against the former map may be logged again against this one.
    missingTitleReported.clear();
    Log::Info("[ArchiveTitleResolver] 标题映射表已加载（{}）：主题 {} 个 / 视频 {} 条", name, topicTitles.size(),
              videoTitles.size());
}

void ArchiveTitleResolver::ResetStatics() {
    topicTitles.clear();
    videoTitles.clear();
    loadedMapAsset.reset();
    mapMissingReported = false;
    missingTitleReported.clear();
}

// Of two entries with one id the later counts.
ArchiveTitleResolver::TitlesById ArchiveTitleResolver::Read(const Json& entries, std::string_view idKey) {
    TitlesById map;
    if (!entries.AsList()) return map;
    for (const Json& entry : *entries.AsList()) {
        const int64_t* id = entry[idKey].AsInteger();
        // The key is an int32_t, so an id such as 3000000000 is skipped before the cast could
        // change it.
        if (!id || *id < 1 || *id > INT32_MAX) continue;
        // Assigning an empty list drops the titles of an earlier entry with this id instead of
        // mixing the two. An entry without usable titles stays empty, which TryGetTitle treats as
        // a miss.
        Titles& titles = map[static_cast<int32_t>(*id)] = {};
        if (const Json::Object* i18n = entry["titleI18n"].AsObject())
            for (const auto& [language, title] : *i18n)
                if (title.AsText()) titles.emplace_back(language, *title.AsText());
    }
    return map;
}

// The player's language, else Chinese, else whichever comes first.
std::string ArchiveTitleResolver::Resolve(const Titles& i18n) {
    // An empty title does not count as found: for a player with "en", an empty "en" beside a "zh"
    // title gives the Chinese one.
    for (const std::string_view wanted : {CurrentServerLanguageCode(), std::string_view("zh")})
        for (const auto& [language, title] : i18n)
            if (language == wanted && !title.empty()) return title;
    for (const auto& [language, title] : i18n)
        if (!title.empty()) return title;
    return "";
}

std::optional<std::string> ArchiveTitleResolver::TryGetTitle(const TitlesById& map, int32_t id) {
    const auto found = map.find(id);
    const std::string title = found == map.end() ? "" : Resolve(found->second);
    return title.empty() ? std::nullopt : std::optional(title);
}

std::string ArchiveTitleResolver::ResolveTopicTitle(int32_t topicId, const ServerTitles& serverI18n) {
    return ResolveTitle(topicTitles, "topicId", topicId, serverI18n);
}

std::string ArchiveTitleResolver::ResolveVideoTitle(int32_t videoId, const ServerTitles& serverI18n) {
    return ResolveTitle(videoTitles, "videoId", videoId, serverI18n);
}

std::string ArchiveTitleResolver::ResolveTitle(const TitlesById& map, std::string_view idKey, int32_t id,
                                               const ServerTitles& serverI18n) {
    if (const auto title = TryGetTitle(map, id)) return *title;
    // The label, such as "topicId=12", keeps a topic and a video with the same number apart in the
    // one set.
    const auto [label, isNew] = missingTitleReported.insert(fmt::format("{}={}", idKey, id));
    if (isNew && IsMapReady())
        Log::Error(
            "[ArchiveTitleResolver] 标题映射表里没有 {}（服务端新上、快照未更新？），本次回退服务端 titleI18n 显示；"
            "请更新映射表 {}",
            *label, *loadedMapAsset);
    else if (isNew)
        Log::Warning("[ArchiveTitleResolver] 标题映射表未就绪，{} 的标题本次回退服务端 titleI18n", *label);
    // The server's titles come from a sorted map, so when neither language is there, the first
    // non-empty title by language code is taken.
    return Resolve({serverI18n.begin(), serverI18n.end()});
}

}  // namespace MainGame
