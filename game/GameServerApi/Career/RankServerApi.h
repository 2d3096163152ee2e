#pragma once
#include "GameServerApi/Career/RankModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The leaderboard. An empty rank code is the default board.
class RankServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<RankListModel> GetRankList(const std::string& rankCode) const;
    ServerTask<RankDetailModel> GetRankDetail(int32_t playerId, const std::string& rankCode) const;
    ServerTask<RankWorshipResultModel> Worship(int32_t playerId, std::optional<std::string> listType) const;
};

}  // namespace ReZazerove
