#pragma once
#include <optional>

#include "GameServerApi/Career/RankModels.h"

// A leaderboard of invented people, for a screen that is set to show a sample.
namespace MainGame::RankMockData {

std::vector<ReZazerove::RankRowModel> Rows();  // forty, the best first
std::vector<ReZazerove::RankRowModel> GetTop3();
std::vector<ReZazerove::RankRowModel> GetListRows();  // the others

// Dressed as their rank allows, by RankLevelConfig.
std::optional<ReZazerove::RankDetailModel> TryGetDetail(int32_t playerId);
std::optional<int32_t> TryGetRingCount(int32_t playerId);
std::string GetPhone(int32_t playerId);  // only the first three have one

}  // namespace MainGame::RankMockData
