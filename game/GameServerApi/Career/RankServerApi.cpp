/*
 * Fetches a board or one player's details and posts a worship, asking for a playerId above 0
 * wherever one is sent.
 */
#include "GameServerApi/Career/RankServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<RankListModel> RankServerApi::GetRankList(const std::string& rankCode) const {
    // UnlessBlank treats a blank code as none given, which is how the default board is asked for.
    return Get(endpoints->rankList, Query({{"rankCode", UnlessBlank(rankCode)}}));
}

ServerTask<RankDetailModel> RankServerApi::GetRankDetail(int32_t playerId, const std::string& rankCode) const {
    return Get(endpoints->rankDetail, Query({{"playerId", playerId}, {"rankCode", UnlessBlank(rankCode)}}))
        .Needs(playerId > 0, "playerId 不能为空");
}

ServerTask<RankWorshipResultModel> RankServerApi::Worship(int32_t playerId, std::optional<std::string> listType) const {
    return Post(endpoints->rankWorship, RankWorshipRequest{playerId, listType})
        .Needs(playerId > 0, "playerId 不能为空");
}

}  // namespace ReZazerove
