/*
 * Holds the records of the leaderboard: a list of rows, the details of one player, and the request
 * and result of a worship. The playerId of a row is the key for both the details and the worship.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/Belongings/EquipModels.h"
#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct RankRowModel {
    int32_t rankNo = 0;  // from 1
    int32_t playerId = 0;
    std::string identityCode, displayName, nickname, realLevel;
    int32_t worshipCount = 0;
    DESCRIBE(RankRowModel, Record, rankNo, playerId, identityCode, displayName, nickname, realLevel, worshipCount)
};

struct RankListModel {
    std::string rankCode;
    int32_t total = 0;
    std::vector<RankRowModel> rows;
    DESCRIBE(RankListModel, Record, rankCode, total, rows)
};

struct RankFashionModel {
    int32_t playerId = 0, fashionId = 0;
    std::string fashionName, wornAt;
    DESCRIBE(RankFashionModel, Record, playerId, fashionId, fashionName, wornAt)
};

// Extends a row, and DESCRIBE therefore names RankRowModel as the base where the other records
// name Record. The row's fields are inherited and not listed again. The optional members may be
// empty, so test each before use.
struct RankDetailModel : RankRowModel {
    std::optional<RankFashionModel> fashion;
    std::optional<EquipmentLevelModel> equipment;
    std::string aura, pet;
    std::optional<int32_t> level;
    std::optional<float> iq, eq, aq, influence;
    DESCRIBE(RankDetailModel, RankRowModel, fashion, equipment, aura, pet, level, iq, eq, aq, influence)
};

struct RankWorshipRequest {
    int32_t playerId = 0;
    Maybe<std::string> listType;
    DESCRIBE(RankWorshipRequest, Record, playerId, listType)
};

struct RankWorshipResultModel {
    int32_t worshipCount = 0;       // of the worshipped one
    int32_t dailyWorshipCount = 0;  // by this player today
    std::string rewardItemCode;
    int32_t rewardQuantity = 0;
    std::string rewardKind;
    // Optional, so a missing balance is not mistaken for 0 coins.
    std::optional<double> coinBalanceAfter;
    DESCRIBE(RankWorshipResultModel, Record, worshipCount, dailyWorshipCount, rewardItemCode, rewardQuantity,
             rewardKind, coinBalanceAfter)
};

}  // namespace ReZazerove
