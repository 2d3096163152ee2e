/*
 * Reads the bag and uses up items from it. The two ways of using an item share one endpoint and
 * differ in whether the item code goes out as a number or as a text, each with its own request
 * record.
 */
#include "GameServerApi/Belongings/GameInventoryServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<std::vector<InventoryItemModel>> GameInventoryServerApi::GetInventory() const {
    return Get(endpoints->itemInventory);
}

ServerTask<UseConsumableResultModel> GameInventoryServerApi::UseConsumable(
    int32_t itemCode, int32_t useCount, std::optional<std::string> clientEventId) const {
    return Post(endpoints->itemUseConsumable, UseConsumableRequestInt{itemCode, useCount, clientEventId});
}

ServerTask<UseConsumableResultModel> GameInventoryServerApi::UseConsumable(
    const std::string& itemCode, int32_t useCount, std::optional<std::string> clientEventId) const {
    // Only the text can be empty, so the overload with a number has no such condition.
    return Post(endpoints->itemUseConsumable, UseConsumableRequest{itemCode, useCount, clientEventId})
        .Needs(!itemCode.empty(), "itemCode 不能为空");
}

}  // namespace ReZazerove
