#pragma once
#include "GameServerApi/Belongings/InventoryModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The bag.
class GameInventoryServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<std::vector<InventoryItemModel>> GetInventory() const;
    // After an unknown outcome, say the same event id again: the server acts on it once.
    ServerTask<UseConsumableResultModel> UseConsumable(int32_t itemCode, int32_t useCount = 1,
                                                       std::optional<std::string> clientEventId = {}) const;
    ServerTask<UseConsumableResultModel> UseConsumable(const std::string& itemCode, int32_t useCount,
                                                       std::optional<std::string> clientEventId) const;
};

}  // namespace ReZazerove
