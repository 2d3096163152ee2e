/*
 * Records for reading the worn fashion, changing it and using an unlock item. DESCRIBE repeats the
 * member names for reflection, so a renamed or added field must be changed there as well.
 */
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct FashionCurrentModel {
    int32_t playerId = 0, fashionId = 0;
    std::string fashionName, wornAt;
    DESCRIBE(FashionCurrentModel, Record, playerId, fashionId, fashionName, wornAt)
};

struct FashionChangeRequest {
    // ChangeFashion accepts 0 and up, so the default is itself a valid id and does not mean that
    // none was set.
    int32_t fashionId = 0;
    DESCRIBE(FashionChangeRequest, Record, fashionId)
};

struct FashionChangeResultModel {
    int32_t playerId = 0, fashionId = 0;
    std::string wornAt;
    DESCRIBE(FashionChangeResultModel, Record, playerId, fashionId, wornAt)
};

struct FashionUseUnlockItemResultModel {
    int32_t playerId = 0;
    std::string itemCode;
    int32_t useCount = 0, remainQuantity = 0, worldLevel = 0;
    std::vector<int32_t> fashionIds;  // unlocked by this use
    int32_t fashionCount = 0;
    DESCRIBE(FashionUseUnlockItemResultModel, Record, playerId, itemCode, useCount, remainQuantity, worldLevel,
             fashionIds, fashionCount)
};

}  // namespace ReZazerove
