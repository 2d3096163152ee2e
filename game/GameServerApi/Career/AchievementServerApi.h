#pragma once
#include "GameServerApi/Career/AchievementModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Long-term goals in three series, and their rewards.
class AchievementServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<AchievementListModel> GetAchievementList() const;
    ServerTask<AchievementClaimResultModel> ClaimAchievement(int32_t achievementId) const;
};

}  // namespace ReZazerove
