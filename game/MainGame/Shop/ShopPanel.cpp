// The shop's shelves. Opened with an item's code, it goes on to that item's buy window.
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Bag/ItemCategory.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/RefreshOnReturn.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Shop/ShopItemViewData.h"
#include "MainGame/Shop/ShopQuantityOverrideSO.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/formats/Format.h"
#include "ui/Canvas.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// One cell of the shelves. Cells are pooled, so Setup must set whatever an earlier offer may have
// left behind.
class ShopElement : public RarityItemElement {
public:
    static constexpr std::string_view DailyLimitLabelKey = "日限购:", MonthlyLimitLabelKey = "月限购:";

    void Setup(const ShopItemViewData& data) {
        // Kept for the tap, which hands this same offer on to the buy window.
        currentData = data;
        node.SetName(data.itemCode);
        ApplyRarity(BindItem(data.itemCode, data.shopName).Rarity);
        SetNum(Format("x{0}", data.purchaseGroupCount));
        const std::string costIcon = ItemCatalog::GetIcon(data.PaidWithCode());
        costTypeImage->SetSprite(costIcon);
        costTypeImage->node.SetActive(!costIcon.empty());
        costText->SetText(ToDisplayString(data.price));
        ApplyLimitRow(data);
        clickButton->SetInteractable(data.canPurchase && !data.IsSoldOut());

        // Of two offers with one name, guides mean the first.
        const bool isNamed = !data.shopName.empty() && !GuideAnchorRegistry::TryGet("ShopPanel." + data.shopName);
        // With two offers named "Gem", the first is anchored as "ShopPanel.Gem" and the second,
        // with code "g2", as "ShopPanel.g2". The lookup would also find this cell's own old
        // anchor, so anchors must be cleared before Setup runs again.
        const std::string& known = isNamed ? data.shopName : data.itemCode;
        GuideItemAnchorUtility::EnsureAnchor(&node, known.empty() ? "" : "ShopPanel." + known);
    }

    void ClearGuideAnchorForRecycle() { GuideItemAnchorUtility::ClearAnchor(&node); }

    DESCRIBE(ShopElement, RarityItemElement, costTypeImage, costText, limitRoot, limitLabelText, soldText, limitText,
             soldOutRoot)

protected:
    void OnButtonClick() override { Panels::Load(PanelType::ShopBuyWindow, currentData); }

private:
    void ApplyLimitRow(const ShopItemViewData& data) {
        const ShopLimitPeriod period = data.LimitPeriod();
        soldOutRoot->SetActive(data.IsSoldOut());
        // A sold-out offer shows its mark in place of the limit row. Without a period the row is
        // hidden too, so the daily label set below is not seen then.
        limitRoot->SetActive(!data.IsSoldOut() && period != ShopLimitPeriod::None);
        limitLabelText->SetKey(period == ShopLimitPeriod::Monthly ? MonthlyLimitLabelKey : DailyLimitLabelKey);
        soldText->SetText(std::to_string(data.DisplayPurchasedCount()));
        limitText->SetText(std::to_string(data.DisplayLimit()));
    }

    Ref<Image> costTypeImage;
    Ref<Label> costText, limitLabelText, soldText, limitText;
    Ref<Node> limitRoot, soldOutRoot;
    ShopItemViewData currentData;
};

// Lists the offers of the chosen category. Data changes and tab changes both end in ApplyCategory,
// which rebuilds the list and touches the cells only if something differs.
class ShopPanel : public BasePanel {
public:
    DESCRIBE(ShopPanel, BasePanel, categories, shelves, content, face, cellPrefab, quantityOverrides, poolMaxSize)

protected:
    void OnStart() override {
        // Made here and not at construction, because the prefab, the parent node and the pool size
        // are filled in from the panel's description.
        itemPool.emplace([this]() -> ShopElement& { return *cellPrefab->Instantiate(*content).Get<ShopElement>(); },
                         static_cast<size_t>(poolMaxSize));
        categories->changed.Add({this, &ShopPanel::OnCategoryChosen});
        RefreshOnReturn(*this, ShopDataService::Current());
    }

    void OnEnter() override {
        // Read before the data is opened, since Render looks at it.
        pendingFocusItemCode = GetParameter<std::string>();
        shown.Open(*this, &ShopPanel::Render, {ShopDataCache::Current()});
        // What is cached can be shown at once, while a stale list is fetched again behind it.
        ShopDataService::Current().RefreshIfStale();
    }

    // Gives the cells back to the pool and clears their guide anchors, so no guide points into a
    // closed panel.
    void OnExit() override { Show({}); }

private:
    void OnCategoryChosen(Toggle* tab) {
        if (!tab) return;
        // The tab's place is used as the enum's value, so the tabs must stand in the order of
        // ItemCategory.
        currentCategory = static_cast<ItemCategory>(categories->ChosenPlace());
        ApplyCategory();
        // Only a change of tab moves the scroll position; Render leaves it where the player had
        // it.
        shelves->SetVertical(1);
    }

    void Render() {
        ApplyCategory();
        TryOpenFocusedItem();
    }

    void ApplyCategory() {
        std::vector<ShopItemViewData> offers = BuildFilteredList();
        face->Show(ShopDataService::Current(), offers.empty());
        // Offers compare field by field, so a refresh that brings nothing new leaves the cells
        // alone. A fresh opening fills them regardless.
        if (shown.IsAnew() || offers != shownOffers) Show(std::move(offers));
    }

    std::vector<ShopItemViewData> BuildFilteredList() const {
        // Pointers into the cache's list, used up before this method returns.
        std::vector<const ShopItemModel*> items;
        for (const ShopItemModel& item : ShopDataCache::Current().Items())
            if (BelongsTo(currentCategory, item.itemCode)) items.push_back(&item);
        // Stable, so offers with equal sort order keep the server's order: A(2), B(1), C(2) become
        // B, A, C.
        std::ranges::stable_sort(items, {}, &ShopItemModel::sortOrder);

        std::vector<ShopItemViewData> offers;
        for (const ShopItemModel* item : items) offers.push_back(ViewOf(*item));
        return offers;
    }

    // Shared by the shelves and the direct way to the buy window, so both show the same overridden
    // group count.
    ShopItemViewData ViewOf(const ShopItemModel& item) const {
        return ShopViewDataFactory::FromModel(item, quantityOverrides.Get().get());
    }

    // Cells that stay keep their places, so that a purchase does not move the shelves.
    void Show(std::vector<ShopItemViewData> offers) {
        shownOffers = std::move(offers);
        // Clears every cell before any is set up. Otherwise a name still held by a later cell, or
        // by the cell itself, would look taken and push the offer to its item code.
        for (const Ref<ShopElement>& cell : cells) cell->ClearGuideAnchorForRecycle();
        // The surplus goes from the end, and each cell is released before its reference is
        // dropped.
        for (; cells.size() > shownOffers.size(); cells.pop_back()) itemPool->Release(*cells.back());
        while (cells.size() < shownOffers.size()) cells.emplace_back(&itemPool->Get())->node.SetPlace(-1);
        for (size_t i = 0; i < cells.size(); ++i) cells[i]->Setup(shownOffers[i]);
    }

    void TryOpenFocusedItem() {
        const ShopDataCache& shop = ShopDataCache::Current();
        // While the list is not loaded the code is kept, and a later Render tries again.
        if (pendingFocusItemCode.empty() || !shop.IsLoaded()) return;
        // Emptied as it is read, so the buy window opens once and not again with the next Render.
        // A code that is not found is used up as well.
        const std::string code = std::exchange(pendingFocusItemCode, "");
        if (const ShopItemModel* item = shop.TryGetByItemCode(code))
            return Panels::Load(PanelType::ShopBuyWindow, ViewOf(*item));
        Log::Warning("[ShopPanel] 深链聚焦商品未找到: itemCode={}", code);
    }

    Ref<ToggleGroup> categories;
    Ref<ScrollView> shelves;
    Ref<Node> content;
    Ref<ListFace> face;
    TemplateRef cellPrefab;
    ConfigLink<ShopQuantityOverrideSO> quantityOverrides;
    int32_t poolMaxSize = 128;

    std::optional<MyObjectPool<ShopElement>> itemPool;
    // cells[i] shows shownOffers[i]; Show keeps the two equal in length.
    std::vector<Ref<ShopElement>> cells;
    std::vector<ShopItemViewData> shownOffers;
    ShownData shown;
    ItemCategory currentCategory = ItemCategory::All;
    std::string pendingFocusItemCode;
};

REGISTER(ShopElement, ShopPanel)

}  // namespace MainGame
