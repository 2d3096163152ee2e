/*
 * Reads the achievement list and claims a single achievement, each with one request to an address
 * from the endpoint table.
 */
#include "GameServerApi/Career/AchievementServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<AchievementListModel> AchievementServerApi::GetAchievementList() const {
    return Get(endpoints->achievementList);
}

ServerTask<AchievementClaimResultModel> AchievementServerApi::ClaimAchievement(int32_t achievementId) const {
    // The condition asks for an id above 0, so the record's default of 0 does not count as an
    // achievement.
    return Post(endpoints->achievementClaim, ClaimAchievementRequest{achievementId})
        .Needs(achievementId > 0, "achievementId 无效");
}

}  // namespace ReZazerove
