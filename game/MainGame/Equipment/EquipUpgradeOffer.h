#pragma once
#include <algorithm>
#include <optional>

#include "MainGame/Equipment/EquipConfigService.h"

namespace MainGame {

// What a slot's next level asks for. It decides only what the buttons offer; the server decides the upgrade.
struct EquipUpgradeOffer {
    static constexpr int32_t MaxEffectFallbackLevel = 18;

    std::optional<int32_t> level;  // none while that is not known: then nothing is offered
    int32_t maxLevel = -1;         // of the tables; below 0 while that is not known
    int32_t worldLevel = 0;
    EquipUpgradeConsume cost;
    int64_t balance = 0;  // of what it costs

    int32_t Cap() const { return maxLevel < 0 ? worldLevel : std::min(worldLevel, maxLevel); }
    bool IsAtTop() const { return level == INT32_MAX || (maxLevel >= 0 && level >= maxLevel); }
    std::optional<int32_t> NextLevel() const { return !level || IsAtTop() ? level : *level + 1; }
    bool LeadsToTop() const { return NextLevel() >= (maxLevel < 0 ? MaxEffectFallbackLevel : maxLevel); }
    bool CanUpgrade() const { return level && level < Cap() && cost.IsValid() && balance >= cost.Quantity; }
};

}  // namespace MainGame
