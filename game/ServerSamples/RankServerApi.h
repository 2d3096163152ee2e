#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ServerConnection/Requests/ServerApi.h"

// The leaderboard of an older server, whose answers keep their rows beside the data. Nothing of the game uses it.
namespace ReZazerove::ServerSamples {

struct RankServerEndpoints {
    std::string GetAllRankData = "/game_app/rank_list";
    std::string SetUserRankData = "/game_app/update_rank";
};

struct SetRankParameter {
    int32_t game_user_id = 0, rank_id = 0;  // the server knows both
    std::string rank_type;
    int32_t rank_num = 0;  // the score
    DESCRIBE(SetRankParameter, Record, game_user_id, rank_id, rank_type, rank_num)
};

struct GetRankQuery {
    std::string rank_type, page_num = "1", page_size = "10";
    std::string country = "", prov = "", city = "";  // empty: everywhere
    std::string ToRequestQuery() const;
};

struct RankResult_item {
    std::string nickName, avatarUrl;
    int32_t rankId = 0, rankNum = 0, rank_no = 0;
    DESCRIBE(RankResult_item, Record, nickName, avatarUrl, rankId, rankNum, rank_no)
    std::string ToString() const;  // every field, for the log; so have the two below
};

struct RankResult_self {
    int32_t rank_id = 0, rank_num = 0;
    std::string avatar_url, nick_name, country, prov, city;
    int32_t rank_no = 0;
    DESCRIBE(RankResult_self, Record, rank_id, rank_num, avatar_url, nick_name, country, prov, city, rank_no)
    std::string ToString() const;
};

struct RankRequestResult {
    RankResult_self data;  // the player's own entry; a score of 0 is none
    std::vector<RankResult_item> rows;
    int32_t pageNum = 0, pageSize = 0, total = 0;
    bool hasNext = false, success = false;
    std::string time;
    DESCRIBE(RankRequestResult, Record, data, rows, pageNum, pageSize, total, hasNext, success, time)
    std::string ToString() const;
};

class RankServerApi : public ServerApi {
public:
    explicit RankServerApi(ServerRequestExecutor& executor, RankServerEndpoints paths = {})
        : ServerApi(executor, nullptr), paths(std::move(paths)) {}

    ServerTask<NoData> UpdateRankToServer(int32_t score, const std::string& zoneid = "tb_llk_default") const;
    // The player's own entry, when there is one, is also raised as the framework's event GetPlayerInfoSuccess.
    ServerTask<RankRequestResult> GetRankFromServer(const std::string& zoneid = "default") const;

private:
    RankServerEndpoints paths;
};

}  // namespace ReZazerove::ServerSamples
