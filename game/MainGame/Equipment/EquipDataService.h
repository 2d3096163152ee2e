#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Equipment/EquipDataCache.h"

namespace MainGame {

// The player's own equipment: fetched once in a session, and changed only by upgrades.
class EquipDataService : public CachedDataService {
public:
    static constexpr int32_t ByOneLevel = 1, ToHighestLevel = 2;

    static EquipDataService& Current();
    EquipDataService();

    // `type` is one of the two above. Price and cap are the screen's to check. Tells the player what becomes of it.
    Command<EquipmentUpgradeResultModel> Upgrade(int32_t slot, int32_t type = ByOneLevel);
    bool IsUpgrading() const { return upgrades.IsBusy(); }

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots upgrades{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    CommandTask<EquipmentUpgradeResultModel> SendUpgrade(int32_t slot, int32_t type);

    EquipDataCache& cache = EquipDataCache::Current();
};

}  // namespace MainGame
