/*
 * Loads the player's equipment levels from the server into EquipDataCache and sends upgrades. An
 * upgrade first makes sure the levels are loaded, then asks the server, and writes the level that
 * comes back into the cache. Screens read the cache, and learn from the returned command how the
 * request ended.
 */
#include "MainGame/Equipment/EquipDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Telling.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

EquipDataService& EquipDataService::Current() {
    return Application::Current().Service<EquipDataService>();
}

EquipDataService::EquipDataService() : CachedDataService("EquipDataService", EquipDataCache::Current(), {}) {}

TaskOf<bool> EquipDataService::FetchAuthority() {
    const auto levels = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.equip.GetEquipmentLevel(); });
    if (!Received(levels, "获取装备等级失败: ")) co_return false;
    const EquipmentLevelModel& record = *levels.data;
    Log::Info(
        "{}服务端返回装备信息: playerId={}, slot1={}, slot2={}, slot3={}, slot4={}, slot5={}, slot6={}, "
        "totalLevel={}, equippedSlots={}",
        LogPrefix, record.playerId, record.slot1, record.slot2, record.slot3, record.slot4, record.slot5, record.slot6,
        record.totalLevel, record.equippedSlots);
    cache.Apply(record);
    co_return true;
}

Command<EquipmentUpgradeResultModel> EquipDataService::Upgrade(int32_t slot, int32_t type) {
    // Running it in these slots is what IsUpgrading and the waiting buttons look at.
    const auto upgrade = upgrades.Run(SendUpgrade(slot, type));
    Tell(upgrade, {.done = "升级成功"});
    return upgrade;
}

CommandTask<EquipmentUpgradeResultModel> EquipDataService::SendUpgrade(int32_t slot, int32_t type) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Read after loading, because hasHappened measures against it: if the level was 3 and a
    // refetch shows 4, the upgrade did take place.
    const std::optional<int32_t> before = cache.GetSlotLevel(slot);
    auto upgraded = co_await AskUntilKnown(
        "升级创建 API Hub 失败: ", [=](auto& hub) { return hub.equip.UpgradeEquipment(slot, type); },
        {.refetch = [this] { return ReconcileBelongingsAnd(*this); },
         .hasHappened = [=, this] { return cache.GetSlotLevel(slot) > before; }});
    if (!upgraded) {
        if (upgraded.errorMessage.empty()) upgraded.errorMessage = GetText("装备升级失败");
        Log::Warning("{}装备升级失败: {}", LogPrefix, upgraded.errorMessage);
        co_return upgraded;
    }
    if (!upgraded.data) {
        // A success may come without data. It is filled in from the cache, so callers can read the
        // data of any success.
        upgraded.data = {.slot = slot, .slotLevel = cache.GetSlotLevel(slot).value_or(0), .type = type};
        co_return upgraded;
    }
    const EquipmentUpgradeResultModel& result = *upgraded.data;
    Log::Info("{}服务端返回装备升级信息: playerId={}, slot={}, slotLevel={}, type={}", LogPrefix, result.playerId,
              result.slot, result.slotLevel, result.type);
    Supersede();
    // The server's level is taken rather than the old one plus one, since ToHighestLevel may climb
    // several at once.
    cache.UpdateSlotLevel(result.slot, result.slotLevel);
    Run(ReconcileBelongings());  // the result does not tell what it has cost
    co_return upgraded;
}

}  // namespace MainGame
