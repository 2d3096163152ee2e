#pragma once
#include <optional>

#include "GameServerApi/Career/AchievementModels.h"
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

struct AchievementTemplate {
    int32_t achievementId = 0;
    std::string code, nameRaw, series, subSeries;
    int32_t tier = 0;
    std::string conditionType;
    int32_t conditionValue = 0;
    std::string rewardType;
    std::string rewardConfigRaw;  // JSON
    int32_t sortOrder = 0;
    bool active = false;
};

// How achievements are shown: the table decides order, groups, names and rewards, the server only progress and status.
class AchievementConfigService final : public Table<AchievementConfigService> {
public:
    AchievementConfigService();

    const std::vector<AchievementTemplate>& All() const { return ordered; }  // the active ones, in their order
    size_t Count() const { return ordered.size(); }
    const AchievementTemplate* TryGetByCode(std::string_view code) const { return FindRow(byCode, code); }
    const AchievementTemplate* TryGetById(int32_t achievementId) const { return FindRow(byId, achievementId); }
    const AchievementTemplate* TryResolve(const AchievementItemModel& item) const;  // by its code, else by its id

    static std::string ResolveName(const AchievementTemplate* entry);
    std::string ResolveClaimName(int32_t achievementId) const;  // empty when the table has none
    std::optional<AchievementRewardConfig> ParseReward(const AchievementTemplate& entry) const;

    // False when the server's own words stay.
    bool ApplyContent(AchievementItemModel& item) const;
    // Lays the list out anew. What the server leaves out appears without progress, an inactive row hides the server's
    // item, and what the table does not know follows the others of its series.
    bool ApplyList(AchievementListModel& list) const;

private:
    bool Apply(const Roots& roots) override;
    void Overlay(AchievementItemModel& item, const AchievementTemplate& entry) const;
    bool LoadedOrWarned() const;

    RowsBy<std::string, AchievementTemplate> byCode;
    RowsBy<int32_t, AchievementTemplate> byId;
    std::vector<AchievementTemplate> ordered;
};

}  // namespace MainGame
