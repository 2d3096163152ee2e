/*
 * Reads equipment levels and asks for upgrades, with both arguments of an upgrade checked on the
 * call.
 */
#include "GameServerApi/Belongings/EquipServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<EquipmentLevelModel> EquipServerApi::GetEquipmentLevel(std::optional<int32_t> playerId) const {
    return Get(endpoints->equipmentLevel, Query({{"playerId", playerId}}));
}

ServerTask<EquipmentUpgradeResultModel> EquipServerApi::UpgradeEquipment(int32_t slot, int32_t type) const {
    // The same range as IsSlot in EquipmentLevelModel; change them together.
    return Post(endpoints->equipmentUpgrade, EquipmentUpgradeRequest{slot, type})
        .Needs(slot >= 1 && slot <= 6, "slot 必须为 1~6")
        .Needs(type == 1 || type == 2, "type 必须为 1(升1级) / 2(升满级)");
}

}  // namespace ReZazerove
