#pragma once
#include <string_view>
#include <vector>

#include "GameServerApi/Belongings/InventoryModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

// The player's items, in the server's order.
class BagDataCache : public DataCache {
public:
    static BagDataCache& Current();

    // Copy it to keep it: the next change replaces the rows.
    const std::vector<InventoryItemModel>& GetAll() const { return itemCache; }
    int32_t GetQty(std::string_view itemCode) const;

    void ReplaceAll(std::vector<InventoryItemModel> rows);  // raises nothing
    // A local patch; below 1 the item is gone. A new item's row has only its code until the next fetch.
    void SetQty(const std::string& itemCode, int32_t quantity);

private:
    void DropData() override { ReplaceAll({}); }

    std::vector<InventoryItemModel> itemCache;
    std::map<std::string, int32_t, std::less<>> qtyCache;
};

}  // namespace MainGame
