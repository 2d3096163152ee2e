/*
 * Holds the plain records for the achievement list and for claiming a reward. The list nests in
 * levels: AchievementListModel holds groups by series and sub-series, each group holds its
 * achievements, and an achievement carries its reward config beside the player's progress. A claim
 * sends just an achievementId and comes back with the rewards that were granted. DESCRIBE names
 * the fields for reflection, so a new member has to be added there as well as declared.
 */
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "GameServerApi/Belongings/RewardModels.h"
#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Plain numbers instead of an enum: `status` can hold a value that matches none of them, so a
// switch needs a branch for that.
struct AchievementStatus {
    static constexpr int32_t InProgress = 0, Claimable = 1, Claimed = 2;
};
struct AchievementSeriesCodes {
    static constexpr std::string_view Network = "network", Minigame = "minigame", Promotion = "promotion";
};

struct AchievementRewardOption {
    std::string type;
    int32_t quantity = 0;
    DESCRIBE(AchievementRewardOption, Record, type, quantity)
};

// The two lists have different shapes: `rewards` holds full RewardItem entries, `options` just a
// type and a quantity. Either may be empty.
struct AchievementRewardConfig {
    std::vector<RewardItem> rewards;
    std::vector<AchievementRewardOption> options;
    DESCRIBE(AchievementRewardConfig, Record, rewards, options)
};

struct AchievementItemModel {
    int32_t achievementId = 0;
    std::string code;  // key of the design table
    std::string name, series, subSeries;
    int32_t tier = 0;  // within the sub-series
    std::string conditionType;
    int32_t conditionValue = 0;  // the target of `currentProgress`
    std::string rewardType;
    AchievementRewardConfig rewardConfig;
    int32_t status = 0;  // an AchievementStatus
    int32_t currentProgress = 0;
    DESCRIBE(AchievementItemModel, Record, achievementId, code, name, series, subSeries, tier, conditionType,
             conditionValue, rewardType, rewardConfig, status, currentProgress)
};

struct AchievementSeriesModel {
    std::string series, subSeries;
    std::vector<AchievementItemModel> achievements;
    DESCRIBE(AchievementSeriesModel, Record, series, subSeries, achievements)
};

struct AchievementListModel {
    std::vector<AchievementSeriesModel> series;
    DESCRIBE(AchievementListModel, Record, series)
};

struct ClaimAchievementRequest {
    int32_t achievementId = 0;
    DESCRIBE(ClaimAchievementRequest, Record, achievementId)
};

using AchievementClaimReward = GrantedReward;

struct AchievementClaimResultModel {
    int32_t achievementId = 0;
    std::string name;
    std::vector<AchievementClaimReward> rewards;
    DESCRIBE(AchievementClaimResultModel, Record, achievementId, name, rewards)
};

}  // namespace ReZazerove
