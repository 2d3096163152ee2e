/*
 * Holds the bag in two forms, the rows in their order and an index from code to quantity for
 * lookups. ReplaceAll rebuilds both silently, while SetQty changes one item in both and then
 * announces it. A change to one form must be made in the other too.
 */
#include "MainGame/Bag/BagDataCache.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

BagDataCache& BagDataCache::Current() {
    return Application::Current().Service<BagDataCache>();
}

int32_t BagDataCache::GetQty(std::string_view itemCode) const {
    const auto found = qtyCache.find(itemCode);
    return found == qtyCache.end() ? 0 : found->second;
}

void BagDataCache::ReplaceAll(std::vector<InventoryItemModel> rows) {
    std::erase_if(rows, [](const InventoryItemModel& row) { return row.itemCode.empty(); });
    itemCache = std::move(rows);
    qtyCache.clear();
    for (InventoryItemModel& row : itemCache) {
        // The row is capped along with the index, so code that casts its quantity to int32_t
        // cannot overflow on a large one.
        row.quantity = std::min<int64_t>(row.quantity, INT32_MAX);  // more than that is plenty
        qtyCache[row.itemCode] = static_cast<int32_t>(row.quantity);
    }
}

void BagDataCache::SetQty(const std::string& itemCode, int32_t quantity) {
    // An unchanged quantity ends here without a notice. Below 1 the call goes on even if GetQty
    // already gives 0, because the server may have sent a row with quantity 0 that still has to be
    // removed.
    if (itemCode.empty() || (quantity >= 1 && quantity == GetQty(itemCode))) return;
    const auto isIt = [&](const InventoryItemModel& row) { return row.itemCode == itemCode; };
    if (quantity < 1) {
        qtyCache.erase(itemCode);
        std::erase_if(itemCache, isIt);
    } else {
        qtyCache[itemCode] = quantity;
        auto row = std::find_if(itemCache.begin(), itemCache.end(), isIt);
        if (row == itemCache.end()) row = itemCache.insert(row, {.itemCode = itemCode});
        row->quantity = quantity;
    }
    MarkDirty();
    NotifyChanged();
}

}  // namespace MainGame
