#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/ItemCatalog.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "core/Component.h"
#include "core/Event.h"

namespace engine {
class Button;
class Image;
class ItemCell;
class Label;
}  // namespace engine

namespace MainGame {

// An item in a list: picture, name, count and a tap. An ItemCell on its node or below it is picture, count and button
// in one; other designs name their parts. An ItemTooltipHandler below it hears of the item too.
//
//     <ItemCell width="160" height="168" with="RarityItemElement ItemTooltipHandler"/>
//     cell.Show("03301", 500);
class ItemElementBase : public Component, public IMyPoolObject, public ILocalizationRefreshable {
public:
    static constexpr bool HasRectangle = true;

    // Picture and name. Returns what is known of the item: nothing when the table does not have it.
    LocalizedItemView BindItem(const std::string& itemCode, const std::string& fallbackName = {},
                               const std::string& fallbackDesc = {});
    const std::string& ItemCode() const { return currentItemCode; }

    void SetIcon(const std::string& sprite);  // empty for none
    void SetName(std::string_view name);
    void SetNum(const std::string& text);

    void Reset() override;
    void RefreshLocalization() override;

    Event<> OnItemClicked;

    DESCRIBE(ItemElementBase, Component, itemIcon, nameText, numText, clickButton)

protected:
    // Those who override these call them too.
    void OnBuilt() override;
    void OnEnabled() override { RefreshLocalization(); }
    virtual void OnButtonClick() { OnItemClicked(); }

    Ref<ItemCell> cell;
    Ref<Image> itemIcon;
    Ref<Label> nameText, numText;
    Ref<Button> clickButton;

private:
    std::string currentItemCode, currentFallbackName, currentFallbackDesc;
};

struct ItemRaritySpriteSet {
    std::string rarityId, foreground, background;
    DESCRIBE(ItemRaritySpriteSet, Record, rarityId, foreground, background)
};

// With a frame in the colours of its rarity. An ItemCell has its own; `raritySprites` is for other designs.
class RarityItemElement : public ItemElementBase {
public:
    void ApplyRarity(const RarityTier& tier);
    // The usual way, all in one: the item in its frame, with "×3".
    void Show(const std::string& itemCode, int64_t quantity, const std::string& fallbackName = {});

    DESCRIBE(RarityItemElement, ItemElementBase, raritySprites, foregroundImage, backgroundImage)

private:
    std::vector<ItemRaritySpriteSet> raritySprites;
    Ref<Image> foregroundImage, backgroundImage;
    std::optional<ItemRaritySpriteSet> defaults;  // what the images showed at first
};

}  // namespace MainGame
