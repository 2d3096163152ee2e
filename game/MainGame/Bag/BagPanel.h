#pragma once
#include <optional>
#include <vector>

#include "GameServerApi/Belongings/InventoryModels.h"
#include "MainGame/Bag/ItemCategory.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class ScrollView;
class ToggleGroup;
}  // namespace engine

namespace MainGame {

// What a cell shows of an item. Picture and rarity are the catalog's.
struct BagItemViewData {
    std::string itemId, displayName;  // the code, and the server's name for it
    int32_t count = 0, itemType = 0;
    bool operator==(const BagItemViewData&) const = default;
};

// An item in the bag or under a mail. Guides find it as "BagPanel.<code>" while it shows.
class PackageElement : public RarityItemElement {
public:
    void Setup(const BagItemViewData& data);
    Event<const BagItemViewData&> OnClicked;
    DESCRIBE(PackageElement, RarityItemElement)

protected:
    void OnButtonClick() override;

private:
    BagItemViewData currentData;
};

// What the player owns, the rarest first, under four tabs.
class BagPanel : public BasePanel {
public:
    // Without the hidden ones, and in the order in which they show.
    static std::vector<BagItemViewData> Arrange(const std::vector<InventoryItemModel>& rows, ItemCategory category);

    void SwitchCategory(ItemCategory category);

    DESCRIBE(BagPanel, BasePanel, categories, scroll, cells, cellTemplate, face)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    void OnCategoryChosen(Toggle* tab);
    void Render();
    void OnCellClicked(const BagItemViewData& item);

    Ref<ToggleGroup> categories;
    Ref<ScrollView> scroll;
    TemplateRef cellTemplate;
    Ref<Node> cells;
    Ref<ListFace> face;

    ItemCategory currentCategory = ItemCategory::All;
    std::vector<BagItemViewData> shownItems;
    ShownData shown;
};

}  // namespace MainGame
