/*
 * Describes the two answers of the sign-in: GameSigninStatusModel for how things stand and
 * GameSigninClaimResultModel for what signing in has brought. The status holds the other records,
 * with the milestones and daily slots as lists and today's reward as one nested record.
 */
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "GameServerApi/Belongings/RewardModels.h"
#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct SigninMilestone {
    int32_t milestoneId = 0;
    int32_t requiredDays = 0;  // of this month
    RewardConfig rewardConfig;
    // Two flags, so a milestone that is unlocked but not yet claimed can be told from one that is
    // still out of reach.
    bool isClaimed = false, isUnlocked = false;
    DESCRIBE(SigninMilestone, Record, milestoneId, requiredDays, rewardConfig, isClaimed, isUnlocked)
};

struct SigninDailySlot {
    int32_t dayIndex = 0;
    RewardConfig rewardConfig;
    bool isClaimed = false;
    DESCRIBE(SigninDailySlot, Record, dayIndex, rewardConfig, isClaimed)
};

// Carries its rewards as a plain list, where SigninMilestone has a RewardConfig and the two flags.
struct SigninTodayMilestoneReward {
    int32_t milestoneId = 0, requiredDays = 0;
    std::vector<RewardItem> rewards;
    DESCRIBE(SigninTodayMilestoneReward, Record, milestoneId, requiredDays, rewards)
};

struct SigninTodayReward {
    std::vector<RewardItem> rewards;
    std::vector<SigninTodayMilestoneReward> milestoneRewards;
    DESCRIBE(SigninTodayReward, Record, rewards, milestoneRewards)
};

struct GameSigninStatusModel {
    std::string lastSigninDate;
    int32_t monthSigninCount = 0, continuousSigninDays = 0, totalSigninDays = 0;
    // Both start as false, so do not take one for the opposite of the other.
    bool todaySigned = false, canSigninToday = false;
    std::vector<SigninMilestone> milestones;
    std::vector<SigninDailySlot> dailyRewards;
    SigninTodayReward todayReward;
    DESCRIBE(GameSigninStatusModel, Record, lastSigninDate, monthSigninCount, continuousSigninDays, totalSigninDays,
             todaySigned, canSigninToday, milestones, dailyRewards, todayReward)
};

using SigninClaimReward = GrantedReward;

struct GameSigninClaimResultModel {
    std::string signinDate;
    // These three have the same names and types as in the status.
    int32_t monthSigninCount = 0, continuousSigninDays = 0, totalSigninDays = 0;
    std::vector<SigninClaimReward> rewards;
    DESCRIBE(GameSigninClaimResultModel, Record, signinDate, monthSigninCount, continuousSigninDays, totalSigninDays,
             rewards)
};

}  // namespace ReZazerove
