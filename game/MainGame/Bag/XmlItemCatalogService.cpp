/*
 * Copies single items out of the static ItemCatalog into the value types that the views take. Both
 * lookups pass a miss of the catalog on as nullopt, and the localized one also fills in texts that
 * the item lacks.
 */
#include "MainGame/Bag/XmlItemCatalogService.h"

namespace MainGame {

std::optional<ItemDef> XmlItemCatalogService::TryGet(std::string_view itemID) const {
    const auto view = ItemCatalog::TryGet(itemID);
    if (!view) return std::nullopt;
    return ItemDef{.ItemId = view->Code, .Icon = view->Icon, .Rarity = view->Rarity};
}

std::optional<LocalizedItemView> XmlItemCatalogService::TryGetLocalized(std::string_view itemID,
                                                                        std::string_view nameFallback,
                                                                        std::string_view descFallback) const {
    const auto view = ItemCatalog::TryGet(itemID);
    if (!view) return std::nullopt;
    // Each fallback stands in for its own field only: an item with a name but no description keeps
    // its name and takes descFallback.
    return LocalizedItemView{.ItemId = view->Code,
                             .Name = view->Name.empty() ? std::string(nameFallback) : view->Name,
                             .Description = view->Description.empty() ? std::string(descFallback) : view->Description,
                             .Icon = view->Icon,
                             .Rarity = view->Rarity};
}

}  // namespace MainGame
