#pragma once
#include <optional>

#include "GameServerApi/Belongings/EquipModels.h"
#include "MainGame/Core/DataCache.h"
#include "core/Application.h"

namespace MainGame {

// The levels of the player's own six slots of equipment.
class EquipDataCache : public DataCache {
public:
    static EquipDataCache& Current() { return Application::Current().Service<EquipDataCache>(); }

    const std::optional<EquipmentLevelModel>& Levels() const { return levels; }
    // Slots count from 1. 0 for an empty one; none until the server has spoken.
    std::optional<int32_t> GetSlotLevel(int32_t slot) const {
        return levels ? std::optional(levels->GetSlotLevel(slot)) : std::nullopt;
    }

    void Apply(const EquipmentLevelModel& record) { levels = record; }  // raises nothing
    // False while nothing is loaded.
    bool UpdateSlotLevel(int32_t slot, int32_t level) {
        if (!levels) return false;
        levels->SetSlotLevel(slot, level);
        NotifyChanged();
        return true;
    }

private:
    void DropData() override { levels.reset(); }

    std::optional<EquipmentLevelModel> levels;
};

}  // namespace MainGame
