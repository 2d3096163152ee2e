#pragma once
#include <cstdint>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Levels of the six slots; 0 where nothing is worn.
struct EquipmentLevelModel {
    int32_t playerId = 0, slot1 = 0, slot2 = 0, slot3 = 0, slot4 = 0, slot5 = 0, slot6 = 0, totalLevel = 0,
            equippedSlots = 0;

    // Slots count from 1; any other number is 0 and changes nothing.
    int32_t GetSlotLevel(int32_t slot) const;
    void SetSlotLevel(int32_t slot, int32_t level);
    DESCRIBE(EquipmentLevelModel, Record, playerId, slot1, slot2, slot3, slot4, slot5, slot6, totalLevel, equippedSlots)
};

struct EquipmentUpgradeRequest {
    int32_t slot = 0, type = 0;
    DESCRIBE(EquipmentUpgradeRequest, Record, slot, type)
};

struct EquipmentUpgradeResultModel {
    int32_t playerId = 0, slot = 0;
    int32_t slotLevel = 0;  // afterwards
    int32_t type = 0;
    DESCRIBE(EquipmentUpgradeResultModel, Record, playerId, slot, slotLevel, type)
};

}  // namespace ReZazerove
