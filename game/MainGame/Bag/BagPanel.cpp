/*
 * Shows the items of one category as cells and opens the use window for the one that is tapped.
 * Render runs when the bag's data or the category changes: Arrange filters and sorts the cached
 * rows, and the cells are filled again if the outcome differs from shownItems. A tap travels from
 * PackageElement through OnClicked to OnCellClicked, which hands the item's data to the window as
 * its context.
 */
#include "MainGame/Bag/BagPanel.h"

#include <algorithm>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Bag/ItemLists.h"
#include "MainGame/Bag/ItemUseWindow.h"
#include "MainGame/Common/Cells.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

void PackageElement::Setup(const BagItemViewData& data) {
    currentData = data;
    node.SetName("item_" + data.itemId);
    ApplyRarity(BindItem(data.itemId, data.displayName).Rarity);
    SetNum(std::to_string(data.count));
    GuideItemAnchorUtility::EnsureAnchor(&node, data.itemId.empty() ? "" : "BagPanel." + data.itemId);
}

void PackageElement::OnButtonClick() {
    RarityItemElement::OnButtonClick();
    // Hands over a copy, because a handler may cause a render that calls Setup on this cell and
    // overwrites currentData while the handler still reads its argument.
    OnClicked(BagItemViewData(currentData));
}

// ---- What shows where

std::vector<BagItemViewData> BagPanel::Arrange(const std::vector<InventoryItemModel>& rows, ItemCategory category) {
    std::vector<BagItemViewData> items;
    for (const InventoryItemModel& row : rows) {
        const bool belongs = BelongsTo(category, row.itemCode);
        // The cast below does not cut off a large quantity, since the cache has capped it at
        // INT32_MAX.
        if (belongs && !BagHiddenItems::IsHidden(row.itemCode))
            items.push_back({row.itemCode, row.itemName, static_cast<int32_t>(row.quantity), row.itemType});
    }
    // Items with a rarity come first, as false sorts before true, then the higher Order, then the
    // code as text. Orders 3, none and 5 end up as 5, 3, none. Order is widened before the minus
    // sign so that negating the lowest int cannot overflow.
    std::ranges::sort(items, {}, [](const BagItemViewData& item) {
        const RarityTier rarity = ItemCatalog::GetRarity(item.itemId);
        return std::tuple(rarity.IsNone(), -int64_t{rarity.Order}, std::string_view(item.itemId));
    });
    return items;
}

// ---- The screen

void BagPanel::OnStart() {
    categories->changed.Add({this, &BagPanel::OnCategoryChosen});
}

void BagPanel::OnEnter() {
    shown.Open(*this, &BagPanel::Render, {BagDataCache::Current()});
    BagDataService::Current().RefreshIfStale();
}

void BagPanel::OnCategoryChosen(Toggle* tab) {
    // The place of the chosen tab is cast straight to the category, so the tabs must stand in the
    // order of ItemCategory. A null tab changes nothing.
    if (tab) SwitchCategory(static_cast<ItemCategory>(categories->ChosenPlace()));
}

void BagPanel::SwitchCategory(ItemCategory category) {
    // Choosing the current category again ends here, so the list keeps its scroll position.
    if (!Changes(currentCategory, category)) return;
    Render();
    scroll->SetVertical(1);
}

void BagPanel::Render() {
    const BagDataCache& bag = BagDataCache::Current();
    std::vector<BagItemViewData> items = Arrange(bag.GetAll(), currentCategory);
    // Comes before the early return, because the state of the service can change while the items
    // stay the same.
    face->Show(BagDataService::Current(), items.empty());
    // Equal items leave the cells alone, except when the panel has been opened anew; then they are
    // filled in any case.
    if (!shown.IsAnew() && shownItems == items) return;
    shownItems = std::move(items);
    ShowCells<PackageElement>(*cells, cellTemplate, shownItems, [this](PackageElement& cell, const auto& item) {
        cell.Setup(item);
        cell.OnClicked.AddOnce({this, &BagPanel::OnCellClicked});
    });
}

void BagPanel::OnCellClicked(const BagItemViewData& item) {
    const std::optional<int32_t> code = ParseInt(item.itemId);
    // The window takes its code as a number, so "01101" goes on as 1101 and the log pads it back
    // to five digits. A code that is no number cannot be opened and ends in a toast.
    if (!code) {
        Log::Warning("[BagPanel] 无法解析 itemCode: {}", item.itemId);
        return Toast("物品数据异常");
    }
    // An item that cannot be resolved gets an empty view, so the window still opens, with the name
    // and count from the bag.
    const auto view = ItemDisplay::TryResolve(item.itemId, item.displayName).value_or(LocalizedItemView());
    Log::Info("[BagPanel] 打开 ItemUseWindow: itemCode={0} ({0:05}), itemType={1}, name={2}, quantity={3}", *code,
              item.itemType, item.displayName, item.count);
    Panels::Load(PanelType::ItemUseWindow,
                 ItemUseWindowContext{*code, item.itemType, item.displayName, view.Icon, item.count, view.Description});
}

REGISTER(PackageElement, BagPanel)

}  // namespace MainGame
