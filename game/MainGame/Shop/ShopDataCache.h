/*
 * Keeps the shop's offers in memory, one list for the application. A fetch replaces the list
 * whole, and a purchase corrects one offer's count in place. Telling others of either write is
 * left to the caller.
 */
#pragma once
#include <algorithm>
#include <string_view>
#include <vector>

#include "GameServerApi/Belongings/ShopModels.h"
#include "MainGame/Core/DataCache.h"
#include "MainGame/Core/FirstWith.h"
#include "core/Application.h"

namespace MainGame {

// What the shop offers this player, in the server's order.
class ShopDataCache : public DataCache {
public:
    static ShopDataCache& Current() { return Application::Current().Service<ShopDataCache>(); }

    const std::vector<ShopItemModel>& Items() const { return items; }
    // Points into the list, so it must not be kept across ReplaceAll or Clear.
    const ShopItemModel* TryGetByItemCode(std::string_view itemCode) const {
        return FirstWith(items, &ShopItemModel::itemCode, itemCode);
    }

    void ReplaceAll(std::vector<ShopItemModel> entries) { items = std::move(entries); }  // raises nothing
    // How many the player has ever bought.
    int32_t BoughtSoFar(std::string_view itemCode) const {
        const ShopItemModel* offer = TryGetByItemCode(itemCode);
        // An item that is not listed counts as 0, like one never bought.
        return offer ? offer->totalPurchasedCount : 0;
    }
    void SetBoughtSoFar(std::string_view itemCode, int32_t count) {  // raises nothing
        const auto offer = std::ranges::find(items, itemCode, &ShopItemModel::itemCode);
        if (offer != items.end()) offer->totalPurchasedCount = count;
    }
    void Clear() {
        // A cache that is neither loaded nor dirty is left alone.
        if (IsLoaded() || IsDirty()) DataCache::Clear();
    }

private:
    void DropData() override { items.clear(); }

    std::vector<ShopItemModel> items;
};

}  // namespace MainGame
