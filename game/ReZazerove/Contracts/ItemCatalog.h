#pragma once
#include <climits>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/maths/Color.h"
#include "core/reflection/Reflect.h"

// How views ask for an item's texts, picture and rarity without knowing where items come from. Icons are names of
// sprites. The main game's catalogue answers; while there is none, callers show their own texts.
namespace ReZazerove {

// How rare a thing is, as views show it.
struct RarityTier {
    std::string Id;
    std::string DisplayNameKey;  // Chinese, and the key of its translation
    std::string DisplayName = DisplayNameKey;
    int32_t Order = INT_MAX;  // smaller ones come first
    engine::Color Color;

    bool IsNone() const { return Id.empty(); }
    RarityTier WithDisplayName(const std::string& localizedName) const;
};

// One row of the table; its id is unique among all things that have a rarity.
struct RarityTierDef : Record {
    std::string rarityId, displayNameKey;
    int32_t order = 0;
    engine::Color color;  // of frames and texts
    std::string icon;
    RarityTier ToTier() const {
        return {.Id = rarityId, .DisplayNameKey = displayNameKey, .Order = order, .Color = color};
    }
    DESCRIBE(RarityTierDef, Record, rarityId, displayNameKey, order, color, icon)
};
struct RarityTableSO : Record {
    static constexpr std::string_view ResourcesPath = "Inventory/RarityTable";  // see ConfigRegistry
    std::vector<RarityTierDef> tiers;
    const RarityTierDef* GetTier(std::string_view rarityId) const;
    RarityTier Resolve(std::string_view rarityId) const;  // one that IsNone for an unknown id
    DESCRIBE(RarityTableSO, Record, tiers)
};

// A tier chosen on one of an item's axes ("star:3").
struct ItemTierRef {
    std::string AxisKey, TierId;
    bool IsValid() const { return !AxisKey.empty() && !TierId.empty(); }
    std::string ToString() const { return AxisKey + ":" + TierId; }
};
struct ItemTierView {
    std::string AxisKey, TierId;
    std::string DisplayName = TierId;
    int32_t Order = INT_MAX;
    bool IsNone() const { return TierId.empty(); }
};
struct ItemCategoryView {
    std::string CategoryId, ParentId;
    int32_t Order = 0;
    std::vector<std::string> AxisKeys, FieldKeys;
};

struct ItemDef {
    std::string ItemId, CategoryId, Icon;
    RarityTier Rarity;
};
// In the present language.
struct LocalizedItemView {
    std::string ItemId, CategoryId, CategoryDisplayName, Name, Description, Icon;
    RarityTier Rarity;
    bool IsValid() const { return !ItemId.empty(); }
    std::string ToString() const { return "[" + ItemId + "] " + Name; }
};

class IItemCatalogService {
public:
    virtual ~IItemCatalogService() = default;
    virtual std::optional<ItemDef> TryGet(std::string_view itemID) const = 0;
    virtual std::optional<LocalizedItemView> TryGetLocalized(std::string_view itemID) const = 0;
    // `onReady` is called once the catalogue has loaded what it can.
    virtual void EnsureReady(engine::Delegate<void()> onReady) { onReady(); }

    // A catalogue without categories and axes keeps these answers.
    virtual std::optional<LocalizedItemView> TryResolve(std::string_view itemID,
                                                        const std::vector<ItemTierRef>&) const {
        return TryGetLocalized(itemID);
    }
    virtual std::vector<ItemCategoryView> AllCategories() const { return {}; }
    virtual std::optional<ItemCategoryView> TryGetCategory(std::string_view) const { return {}; }
    virtual ItemTierView GetTier(std::string_view, std::string_view, std::string_view) const { return {}; }
};

// A catalogue that puts the caller's texts where its own are empty.
class IItemCatalogFallbackSource {
public:
    virtual ~IItemCatalogFallbackSource() = default;
    virtual std::optional<LocalizedItemView> TryGetLocalized(std::string_view itemID, std::string_view nameFallback,
                                                             std::string_view descFallback) const = 0;
};

namespace ItemDisplay {
std::optional<LocalizedItemView> TryResolve(std::string_view itemCode, std::string_view fallbackName = {},
                                            std::string_view fallbackDesc = {});
// A tooltip's text: name and description on two lines, at worst the code.
std::string ComposeMessage(std::string_view itemCode, std::string_view fallbackName, std::string_view fallbackDesc);
}  // namespace ItemDisplay

// Which ids may name files and folders.
namespace ItemIdChars {
inline constexpr std::string_view AllowedSeparators = "-_.";
bool IsValidId(std::string_view id);  // has more than separators
bool IsValidItemId(std::string_view id);
bool AllSeparators(std::string_view id);
std::string DescribeInvalid(std::string_view id);  // in Chinese; empty for a valid one
// "Gold Coin 2" → "goldcoin2"; "金币" → "c" and a short hash of it.
std::string GenerateFrom(std::string_view displayName,
                         const std::function<std::string(std::string_view)>& shortHash8 = {});
std::string FallbackHash8(std::string_view input);
}  // namespace ItemIdChars

}  // namespace ReZazerove
