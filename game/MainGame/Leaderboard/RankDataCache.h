#pragma once
#include <vector>

#include "GameServerApi/Career/RankModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

// The leaderboard, in the server's order.
class RankDataCache : public DataCache {
public:
    static RankDataCache& Current();

    const std::vector<RankRowModel>& Rows() const { return rows; }
    std::vector<RankRowModel> GetTop3() const { return {rows.begin(), PodiumEnd()}; }
    std::vector<RankRowModel> GetListRows() const { return {PodiumEnd(), rows.end()}; }

    int32_t GetWorshipCount(int32_t playerId) const;  // 0 for a player without a row

    void ReplaceAll(std::vector<RankRowModel> next) { rows = std::move(next); }  // raises nothing
    bool UpdateWorshipCount(int32_t playerId, int32_t worshipCount);             // false for a player without a row

private:
    void DropData() override { rows.clear(); }
    std::vector<RankRowModel>::const_iterator PodiumEnd() const;

    std::vector<RankRowModel> rows;
};

}  // namespace MainGame
