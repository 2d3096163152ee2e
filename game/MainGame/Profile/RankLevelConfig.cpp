/*
 * Translates between rank codes, world levels, names and title keys. Apply reads the rows through
 * Add, sorts the entries by level and then fills the two lookup maps; the getters build on that
 * order and those maps, so before it they find no code or level and MaxLevel gives its fallback.
 * Codes are normalized both when stored and when looked up by TryGetLevel, so the two sides match.
 */
#include "MainGame/Profile/RankLevelConfig.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "MainGame/Profile/AvatarFrameConfigSO.h"

namespace MainGame {

static constexpr const char* TitleKeyPrefix = "rank.level";

RankLevelConfig::RankLevelConfig()
    : Table({.name = "RankLevelConfig", .configNames = {DataConfig::RankLevels}, .required = 0, .prefersFile = true}) {}

// ---- Codes and levels

std::vector<std::string> RankLevelConfig::AllRankCodes() const {
    std::vector<std::string> codes;
    for (const Entry& entry : entries) codes.push_back(entry.Code);
    return codes;
}

// The entries are sorted, so the last one has the highest level. An empty table or a highest level
// below 1 gives the fallback.
int32_t RankLevelConfig::MaxLevel() const {
    return entries.empty() || entries.back().WorldLevel < 1 ? FallbackMaxLevel : entries.back().WorldLevel;
}

std::optional<int32_t> RankLevelConfig::TryGetLevel(std::string_view rankCode) const {
    const int32_t* level = FindRow(levelByCode, AvatarFrameConfigSO::Normalize(rankCode));
    return level ? std::optional(*level) : std::nullopt;
}

std::string RankLevelConfig::GetRankCode(int32_t worldLevel) const {
    const std::string* code = FindRow(codeByLevel, worldLevel);
    return code ? *code : "";
}

// UnknownLevel is refused even if the list holds it. The binary search needs the ascending order
// that ParseLevels returns.
bool RankLevelConfig::ContainsLevel(std::string_view levelList, int32_t worldLevel) {
    return worldLevel != UnknownLevel && std::ranges::binary_search(ParseLevels(levelList), worldLevel);
}

// The set sorts and drops repeats, so "3,1,3" becomes 1, 3. Parts that do not parse as a number
// are left out.
std::vector<int32_t> RankLevelConfig::ParseLevels(std::string_view levelList) {
    std::set<int32_t> levels;
    for (const std::string_view part : PartsOfCell(levelList, ','))
        if (const auto level = ParseInt(part)) levels.insert(*level);
    return {levels.begin(), levels.end()};
}

// ---- Titles

std::string RankLevelConfig::GetRawLevelName(int32_t worldLevel, int32_t gender) const {
    // Gender 1 takes the male name, any other value the female one; a level without an entry gives
    // an empty string.
    const auto entry = std::ranges::find(entries, worldLevel, &Entry::WorldLevel);
    if (entry == entries.end()) return {};
    return gender == 1 ? entry->NameMale : entry->NameFemale;
}

std::string RankLevelConfig::GetLevelName(int32_t worldLevel, int32_t gender) const {
    return LocalizeDisplay(GetRawLevelName(worldLevel, gender));
}

// Falls back to the code as it was passed in, both when the code is unknown and when its level has
// an empty name.
std::string RankLevelConfig::GetLevelNameOrRaw(std::string_view rankCode, int32_t gender) const {
    const auto level = TryGetLevel(rankCode);
    const std::string name = level ? GetLevelName(*level, gender) : "";
    return name.empty() ? std::string(rankCode) : name;
}

// The male name serves as the key whatever the gender; where it is empty the key is built from the
// level, such as rank.level7 for 7.
std::string RankLevelConfig::GetTitleKey(int32_t worldLevel) const {
    const std::string name = GetRawLevelName(worldLevel, 1);
    return name.empty() ? TitleKeyPrefix + std::to_string(worldLevel) : name;
}

std::optional<std::string> RankLevelConfig::TryGetTitleKey(std::string_view rankCode) const {
    const auto level = TryGetLevel(rankCode);
    return level ? std::optional(GetTitleKey(*level)) : std::nullopt;
}

std::string RankLevelConfig::GetTitleText(std::string_view rankCode, ILocalizationModule* localization) const {
    const auto key = TryGetTitleKey(rankCode);
    return key && localization ? localization->GetText(*key) : "";
}

// ---- The table

bool RankLevelConfig::Apply(const Roots& roots) {
    const pugi::xml_node section = roots.front().child("RankLevels");
    for (const TableRow& row : RowsOf(section)) Add(row);
    if (entries.empty()) {
        Error(Format(section ? "{0} 未解析到任何等级条目，等级换算不可用" : "{0} 缺少 RankLevels 节点，等级换算不可用",
                     DataConfig::RankLevels));
        return false;
    }
    // Stable, so that of two rows with the same level the later one in the table is also written
    // last below and stays in codeByLevel.
    std::ranges::stable_sort(entries, {}, &Entry::WorldLevel);
    for (const Entry& entry : entries) {
        levelByCode[entry.Code] = entry.WorldLevel;
        codeByLevel[entry.WorldLevel] = entry.Code;
    }
    Info(Format("等级代码表就绪: {0} 档（{1}={2} … {3}={4}）", entries.size(), entries.front().Code,
                entries.front().WorldLevel, entries.back().Code, entries.back().WorldLevel));
    return true;
}

// A row without a code or a numeric level is dropped with a warning. A repeated level brings a
// warning too, but the row is still added.
void RankLevelConfig::Add(const TableRow& row) {
    const std::string code = AvatarFrameConfigSO::Normalize(row.Text("Code")), key = row.Trimmed("LocKey");
    const auto level = row.Number("WorldLevel");
    if (code.empty()) return Warn("存在 Code 为空的条目，已忽略");
    if (!level) return Warn(Format("rank '{0}' 的 WorldLevel 缺失/非数字，已忽略", code));
    if (std::ranges::count(entries, *level, &Entry::WorldLevel) > 0)
        Warn(Format("WorldLevel {0} 重复配置（'{1}'），后者覆盖前者", *level, code));
    const auto [male, female] = row.NamesByGender();
    if (male.empty()) Warn(Format("rank '{0}' 缺少 Name_Male/Name_Female，等级名称将显示为空", code));
    entries.push_back(
        {code, male, female, *level, row.Int("DTotal"), key.empty() ? TitleKeyPrefix + std::to_string(*level) : key});
}

}  // namespace MainGame
