#pragma once
#include "GameServerApi/Belongings/EquipModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The six slots of equipment. Without a player id it is about the player who is logged in.
class EquipServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<EquipmentLevelModel> GetEquipmentLevel(std::optional<int32_t> playerId = {}) const;
    // `type` 1 adds a level, 2 all that are possible.
    ServerTask<EquipmentUpgradeResultModel> UpgradeEquipment(int32_t slot, int32_t type) const;
};

}  // namespace ReZazerove
