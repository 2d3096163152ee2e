/*
 * Loads the achievement templates from their table and lays them over what the server reports.
 * Apply fills two indexes, by code and by id, and a sorted list of the active templates; the
 * lookups and overlays only read these, so they depend on the table being loaded. ApplyContent
 * completes a single item, ApplyList rebuilds a whole list, and both pass through Overlay, where
 * table and server are merged field by field. While the table is not loaded, both leave their
 * argument as it was and return false.
 */
#include "MainGame/Achievements/AchievementConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Json.h"

namespace MainGame {
namespace {

constexpr const char* SectionName = "game_achievement_templates";

// Name and reward are kept raw: ResolveName localizes the one and ParseReward reads the other,
// each when asked.
AchievementTemplate ReadAchievement(const TableRow& row) {
    return {.achievementId = row.Int("Achievement_id"),
            .code = row.Trimmed("Achievement_code"),
            .nameRaw = row.Trimmed("Achievement_name"),
            .series = row.Trimmed("Series"),
            .subSeries = row.Trimmed("Sub_series"),
            .tier = row.Int("Tier"),
            .conditionType = row.Trimmed("Condition_type"),
            .conditionValue = row.Int("Condition_value"),
            .rewardType = row.Trimmed("Reward_type"),
            .rewardConfigRaw = row.Trimmed("Reward_config"),
            .sortOrder = row.Int("Sort_order"),
            .active = row.Int("Active") != 0};
}

// The server's last word on a template: by code, else by id.
const AchievementItemModel* Reported(const std::vector<AchievementItemModel>& items, const AchievementTemplate& entry) {
    // Two candidates, since an id match may come before the better code match. For code "A" and id
    // 5, the items {5, "B"} and {9, "A"} give the second. Among equals the last one wins. The
    // result points into items.
    const AchievementItemModel *withCode = nullptr, *withId = nullptr;
    for (const AchievementItemModel& item : items) {
        // Without the test for an empty code, a template lacking one would match any item lacking
        // one; the id test below does the same for ids under 1.
        if (!entry.code.empty() && item.code == entry.code) withCode = &item;
        if (entry.achievementId >= 1 && item.achievementId == entry.achievementId) withId = &item;
    }
    return withCode ? withCode : withId;
}

void AddToItsSeries(AchievementListModel& list, const AchievementItemModel& item) {
    for (AchievementSeriesModel& series : list.series)
        if (series.series == item.series && series.subSeries == item.subSeries)
            return series.achievements.push_back(item);
    // A new group goes to the end, so groups stand in the order of their first item.
    list.series.push_back({item.series, item.subSeries, {item}});
}

}  // namespace

AchievementConfigService::AchievementConfigService()
    : Table({.name = "AchievementConfigService", .configNames = {DataConfig::Achievements}}) {}

bool AchievementConfigService::Apply(const Roots& roots) {
    const pugi::xml_node root = roots.front();
    // The section may be a child of the root or the root itself; a child goes first.
    const bool isSection = !root.child(SectionName) && std::string_view(root.name()) == SectionName;
    for (const TableRow& row : isSection ? RowsOf(root) : Section(root, SectionName, "，成就模板配置为空")) {
        const AchievementTemplate entry = ReadAchievement(row);
        if (entry.achievementId < 1 && entry.code.empty()) {
            Skip(row, "code/id 都缺失的行");
            continue;
        }
        // Inactive rows are indexed as well and are only kept out of ordered. ApplyList relies on
        // this to recognize, and so hide, the server's item for such a row.
        if (entry.achievementId >= 1) Keep(byId, "Achievement_id", entry.achievementId, entry);
        if (!entry.code.empty()) Keep(byCode, "Achievement_code", entry.code, entry);
        if (entry.active) ordered.push_back(entry);
    }
    // By sort order, then tier, then id: (1, 2, 9) comes before (2, 1, 3). Full ties keep the
    // table's order.
    std::ranges::stable_sort(ordered, {}, [](const AchievementTemplate& entry) {
        return std::tuple(entry.sortOrder, entry.tier, entry.achievementId);
    });
    Info(Format("配置加载完成: achievements={0}", ordered.size()));
    return true;
}

const AchievementTemplate* AchievementConfigService::TryResolve(const AchievementItemModel& item) const {
    const AchievementTemplate* entry = TryGetByCode(item.code);
    return entry ? entry : TryGetById(item.achievementId);
}

std::string AchievementConfigService::ResolveName(const AchievementTemplate* entry) {
    // Accepts null, so ResolveClaimName can pass on a failed lookup as it is.
    return entry ? LocalizeDisplay(entry->nameRaw) : "";
}

std::string AchievementConfigService::ResolveClaimName(int32_t achievementId) const {
    return ResolveName(TryGetById(achievementId));
}

std::optional<AchievementRewardConfig> AchievementConfigService::ParseReward(const AchievementTemplate& entry) const {
    std::optional<AchievementRewardConfig> reward;
    std::string error;
    // An empty text is no error: nothing is warned about, and Overlay then leaves the item's
    // reward alone.
    if (!entry.rewardConfigRaw.empty() && !ReadJsonText(entry.rewardConfigRaw, reward, error))
        Warn(Format("Achievement_code={0} 的 Reward_config 解析失败，沿用服务器奖励: {1}", entry.code, error));
    return reward;
}

// ---- The server's items

bool AchievementConfigService::LoadedOrWarned() const {
    if (!IsLoaded()) WarnOnce("成就模板表尚未加载完成，本次内容按服务器文本渲染（预热见 SessionBootstrap）");
    return IsLoaded();
}

void AchievementConfigService::Overlay(AchievementItemModel& item, const AchievementTemplate& entry) const {
    // Id and code are only filled in where missing, so the item keeps the identity the server gave
    // it. The fields after them are overwritten, even by an empty text.
    if (item.achievementId < 1) item.achievementId = entry.achievementId;
    if (item.code.empty()) item.code = entry.code;
    item.name = ResolveName(&entry);
    item.series = entry.series;
    item.subSeries = entry.subSeries;
    item.tier = entry.tier;
    item.conditionType = entry.conditionType;
    item.conditionValue = entry.conditionValue;
    item.rewardType = entry.rewardType;
    if (auto reward = ParseReward(entry)) item.rewardConfig = std::move(*reward);
}

bool AchievementConfigService::ApplyContent(AchievementItemModel& item) const {
    const AchievementTemplate* entry = LoadedOrWarned() ? TryResolve(item) : nullptr;
    if (entry) Overlay(item, *entry);
    return entry != nullptr;
}

bool AchievementConfigService::ApplyList(AchievementListModel& list) const {
    // Must come before the exchange below, which empties the list.
    if (!LoadedOrWarned()) return false;
    std::vector<AchievementItemModel> reported;
    // The items are copied out first, because the list is refilled from nothing while they are
    // still being searched.
    for (const AchievementSeriesModel& series : std::exchange(list.series, {}))
        reported.insert(reported.end(), series.achievements.begin(), series.achievements.end());

    for (const AchievementTemplate& entry : ordered) {
        AchievementItemModel item;
        // Only id, status and progress are taken over; the code comes back from the template
        // through Overlay.
        if (const AchievementItemModel* own = Reported(reported, entry))
            item = {
                .achievementId = own->achievementId, .status = own->status, .currentProgress = own->currentProgress};
        Overlay(item, entry);
        AddToItsSeries(list, item);
    }
    for (const AchievementItemModel& item : reported) {
        // A template found here is either active, and its item was placed above, or inactive, and
        // the item has to stay away. What remains is unknown to the table.
        if (TryResolve(item)) continue;
        WarnOnce(Format("表中无该成就（id={0}, code={1}），按服务器内容展示；请补 Achievements.xml", item.achievementId,
                        item.code));
        AddToItsSeries(list, item);
    }
    return true;
}

}  // namespace MainGame
