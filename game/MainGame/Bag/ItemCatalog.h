#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Contracts/ItemCatalog.h"
#include "core/Event.h"
#include "graphics/Sprite.h"

namespace MainGame {
using namespace ReZazerove;

// What a screen shows of an item.
struct ItemView {
    std::string Code, Name, Description;
    std::string Icon;  // a sprite's name; empty when there is no such picture
    RarityTier Rarity;
};

// Everything about an item by its code: the table, its picture and its rarity together. Unknown items give the caller's
// own words.
class ItemCatalog {
public:
    static bool IsReady();
    // Loads what is missing. `onReady` is called when that has ended, well or not.
    static void EnsureReady(Delegate<void()> onReady);

    static std::optional<ItemView> TryGet(std::string_view code);
    static std::string GetIcon(std::string_view code);
    // Of all items. They are fetched by this, and stay there for as long as somebody holds them: for who is soon to
    // show one, and cannot say which.
    static std::vector<SpriteRef> FetchIcons();
    static RarityTier GetRarity(std::string_view code);
    static std::string GetName(std::string_view code, std::string_view fallback);
    static std::string GetDescription(std::string_view code, std::string_view fallback);
    // Name and description on two lines; at worst the code.
    static std::string ComposeMessage(std::string_view code, std::string_view fallbackName,
                                      std::string_view fallbackDesc);
    static RarityTier ResolveRarity(std::string_view rarityId);

private:
    static ItemCatalog& Instance();

    bool warnedNotReady = false;
};

}  // namespace MainGame
