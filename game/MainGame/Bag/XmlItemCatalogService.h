/*
 * Puts two interfaces, the plain lookup and the one with fallback texts, in front of the static
 * ItemCatalog and holds no state of its own.
 */
#pragma once
#include "MainGame/Bag/ItemCatalog.h"

namespace MainGame {

// The ItemCatalog for the framework's own views.
class XmlItemCatalogService final : public IItemCatalogService, public IItemCatalogFallbackSource {
public:
    std::optional<ItemDef> TryGet(std::string_view itemID) const override;
    std::optional<LocalizedItemView> TryGetLocalized(std::string_view itemID) const override {
        // With empty fallbacks a name or description that the catalog lacks simply comes back as
        // an empty string.
        return TryGetLocalized(itemID, {}, {});
    }
    std::optional<LocalizedItemView> TryGetLocalized(std::string_view itemID, std::string_view nameFallback,
                                                     std::string_view descFallback) const override;
    void EnsureReady(Delegate<void()> onReady) override { ItemCatalog::EnsureReady(std::move(onReady)); }
};

}  // namespace MainGame
