/*
 * Puts an item's picture, name, count and rarity into whichever parts a design has. BindItem keeps
 * the code and the fallback words, so that RefreshLocalization can look the name up again later
 * without its caller. Picture and count go to their own parts if there are any and otherwise into
 * the ItemCell, whose SetItem takes picture, rarity and text together, so what does not change is
 * handed back to it.
 */
#include "MainGame/Common/ItemElements.h"

#include <algorithm>

#include "MainGame/Common/Tooltips.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

void ItemElementBase::OnBuilt() {
    cell = node.InSubtree<ItemCell>();
    if (!clickButton) clickButton = cell;
    if (clickButton) clickButton->clicked.AddOnce({this, &ItemElementBase::OnButtonClick});
}

LocalizedItemView ItemElementBase::BindItem(const std::string& itemCode, const std::string& fallbackName,
                                            const std::string& fallbackDesc) {
    currentItemCode = itemCode;
    currentFallbackName = fallbackName;
    currentFallbackDesc = fallbackDesc;
    // An item that can't be resolved gives a blank view, which also replaces the picture of the
    // item before it.
    const auto view = ItemDisplay::TryResolve(itemCode, fallbackName, fallbackDesc).value_or(LocalizedItemView());
    SetIcon(view.Icon);
    SetName(fallbackName);  // stays when there is no code
    RefreshLocalization();
    if (auto* tooltip = node.InSubtree<ItemTooltipHandler>())
        tooltip->SetItemCode(itemCode, fallbackName, fallbackDesc);
    return view;
}

void ItemElementBase::RefreshLocalization() {
    if (!nameText || currentItemCode.empty()) return;
    const auto view = ItemDisplay::TryResolve(currentItemCode, currentFallbackName, currentFallbackDesc);
    if (view && !view->Name.empty()) return SetName(view->Name);
    // The last resort is the code itself, so an item with a code is not left nameless.
    SetName(currentFallbackName.empty() ? currentItemCode : currentFallbackName);
}

void ItemElementBase::SetIcon(const std::string& sprite) {
    if (itemIcon) {
        itemIcon->SetSprite(sprite);
        itemIcon->SetEnabled(!sprite.empty());
    } else if (cell) {
        cell->SetItem(sprite, cell->rarity, cell->text);
    }
}

void ItemElementBase::SetName(std::string_view name) {
    if (nameText) nameText->SetText(name);
}

void ItemElementBase::SetNum(const std::string& text) {
    if (numText)
        numText->SetText(text);
    else if (cell)
        cell->SetItem(cell->icon, cell->rarity, text);
}

void ItemElementBase::Reset() {
    SetName("");
    SetNum("");
    // Without a code RefreshLocalization returns at once; otherwise the next OnEnabled would bring
    // the old name back.
    currentItemCode = currentFallbackName = currentFallbackDesc = "";
}

// ---- With a rarity

// The look has frames for four rarities; the rest is plain.
static std::string FrameOf(const RarityTier& tier) {
    // Whole ids are compared, so "SSR" gives "ssr" and does not stop at "r" or "sr".
    for (const char* frame : {"r", "sr", "ssr", "ur"})
        if (EqualsIgnoreCase(tier.Id, frame)) return frame;
    return "none";
}

void RarityItemElement::ApplyRarity(const RarityTier& tier) {
    if (cell) cell->SetItem(cell->icon, FrameOf(tier), cell->text);
    // Must come before the first SetSprite below: later the images show some item's rarity, no
    // longer the design's own sprites.
    if (!defaults)
        defaults = {.rarityId = "",
                    .foreground = foregroundImage ? foregroundImage->sprite : "",
                    .background = backgroundImage ? backgroundImage->sprite : ""};
    const auto found = std::ranges::find(raritySprites, tier.Id, &ItemRaritySpriteSet::rarityId);
    const ItemRaritySpriteSet& set = tier.IsNone() || found == raritySprites.end() ? *defaults : *found;
    // Each picture falls back by itself: a set with only a foreground keeps the default
    // background.
    if (foregroundImage) foregroundImage->SetSprite(set.foreground.empty() ? defaults->foreground : set.foreground);
    if (backgroundImage) backgroundImage->SetSprite(set.background.empty() ? defaults->background : set.background);
}

void RarityItemElement::Show(const std::string& itemCode, int64_t quantity, const std::string& fallbackName) {
    ApplyRarity(BindItem(itemCode, fallbackName).Rarity);
    SetNum("×" + std::to_string(quantity));
}

REGISTER(ItemElementBase, RarityItemElement)

}  // namespace MainGame
