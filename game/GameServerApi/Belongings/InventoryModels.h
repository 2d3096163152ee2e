/*
 * Records for the items in the bag and for using them up. A use is sent as one of two requests
 * that differ only in the type of the item code, and its result tells what is left and what the
 * use did. DESCRIBE must list a field for reflection to know it.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

struct InventoryItemModel {
    int32_t itemId = 0;
    std::string itemCode, itemName;
    int32_t itemType = 0;  // 1 to be used up, 2 a gift
    std::string description, effectType;
    // Kept as Json because its type varies; look at the type before reading it.
    Json effectValue;  // {"seconds":…}, a number or a text
    int64_t quantity = 0;
    std::string iconUrl;
    DESCRIBE(InventoryItemModel, Record, itemId, itemCode, itemName, itemType, description, effectType, effectValue,
             quantity, iconUrl)
};

struct UseConsumableRequest {
    std::string itemCode;
    int32_t useCount = 0;
    Maybe<std::string> clientEventId;
    DESCRIBE(UseConsumableRequest, Record, itemCode, useCount, clientEventId)
};

// Keep its fields in step with UseConsumableRequest, since both go to the same endpoint.
struct UseConsumableRequestInt {
    int32_t itemCode = 0, useCount = 0;
    Maybe<std::string> clientEventId;
    DESCRIBE(UseConsumableRequestInt, Record, itemCode, useCount, clientEventId)
};

struct UseConsumableEffectsModel {
    std::string effect, unlimitedUntil;
    // None means that the answer gave no value, which is not the same as 0.
    std::optional<int32_t> energy, seconds;
    DESCRIBE(UseConsumableEffectsModel, Record, effect, unlimitedUntil, energy, seconds)
};

struct UseConsumableResultModel {
    int32_t playerId = 0, itemId = 0;
    std::string itemCode;
    int32_t usedCount = 0, remainQuantity = 0;
    std::string lifeExpireAt;
    // Optional for the same reason: a use need not touch both life and energy.
    std::optional<int32_t> lifeRemainingSeconds, energy, energyMax;
    UseConsumableEffectsModel effects;
    DESCRIBE(UseConsumableResultModel, Record, playerId, itemId, itemCode, usedCount, remainQuantity, lifeExpireAt,
             lifeRemainingSeconds, energy, energyMax, effects)
};

}  // namespace ReZazerove
