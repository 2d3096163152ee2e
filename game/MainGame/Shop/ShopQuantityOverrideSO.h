#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/reflection/Reflect.h"

namespace MainGame {

// How many units one purchase is shown to yield, where that shall differ from what the server says. What is delivered
// does not change. An authored data asset.
struct ShopQuantityOverrideSO {
    static constexpr const char* ResourcesPath = "Config/ShopQuantityOverride";

    struct Entry {
        std::string itemCode;
        int32_t quantity = 1;
        DESCRIBE(Entry, Record, itemCode, quantity)
    };
    std::vector<Entry> entries;

    // Of two entries for one item the later counts. Bad entries are reported at the first call.
    std::optional<int32_t> TryGetQuantity(std::string_view itemCode) const;

    DESCRIBE(ShopQuantityOverrideSO, Record, entries)

private:
    using Index = std::map<std::string, int32_t, std::less<>>;
    Index BuildIndex() const;
    mutable std::optional<Index> index;
};

// Applies such a table, and logs once for each item that it changes.
struct ShopQuantityOverrides {
    static int32_t Resolve(const ShopQuantityOverrideSO* table, const std::string& itemCode, int32_t remoteQuantity);
    static void Reset();  // they are logged anew
};

}  // namespace MainGame
