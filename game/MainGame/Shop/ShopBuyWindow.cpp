// Buys one offer, which it is opened with as a ShopItemViewData. The purchase goes on when the window is closed, and
// the player hears of it wherever they are by then.
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Shop/ShopItemViewData.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

int64_t GetBalance(const std::string& currencyType) {
    const UserDataService& user = UserDataService::Current();
    if (currencyType == "gold_wealth") return user.TryGetGold().value_or(0);
    if (currencyType == "coin") return static_cast<int64_t>(user.TryGetCoin().value_or(0));
    if (!currencyType.empty()) Log::Warning("[ShopBuyWindow] 未识别的支付项 '{}'，按持有 0 处理", currencyType);
    return 0;
}

// How many the player has ever bought; none while the list may be behind the server.
std::optional<int32_t> BoughtSoFar(const std::string& itemCode) {
    const ShopDataCache& shop = ShopDataCache::Current();
    const ShopItemModel* offer = shop.IsDirty() ? nullptr : shop.TryGetByItemCode(itemCode);
    return offer ? std::optional(offer->totalPurchasedCount) : std::nullopt;
}

void TellOfSuccess(const std::string& itemCode, int32_t quantity) {
    if (!itemCode.empty())
        RareItemObtainPresenter::PresentRareOnly({{.ItemCode = itemCode, .Quantity = std::max(quantity, 1)}});
    PlaySound("gold");
    Toast("购买成功");
}

void TellOfRefusal(const PurchaseBizError& refusal) {
    Log::Warning("[ShopBuyWindow] 购买业务失败: reason={}, msg={}", refusal.reason, refusal.msg);
    if (refusal.reason == "insufficient_exchange_item" && refusal.required > 0)
        return Toast(Fill(GetText("兑换道具不足（持有{{hold}}/需要{{required}}）"),
                          {{"hold", refusal.hold}, {"required", refusal.required}}));
    Toast(refusal.msg.empty() ? "购买失败" : refusal.msg);
}

// Gives whether it was sold. After a lost answer the list has been fetched anew, and its count tells: to call a paid
// purchase a failure would invite a second one.
Answer<bool> BuyAndTell(const std::string& itemCode, int32_t quantity) {
    const Answer<bool> sold;
    const auto tell = [=, before = BoughtSoFar(itemCode)](const ShopDataService::PurchaseOutcome& outcome) {
        const bool wasCounted = outcome.IsUnknownOutcome() && before && BoughtSoFar(itemCode) > before;
        if (outcome) {
            TellOfSuccess(outcome.data->itemCode, outcome.data->quantity);
        } else if (wasCounted) {
            TellOfSuccess(itemCode, quantity);
        } else if (outcome.refusal) {
            TellOfRefusal(*outcome.refusal);
        } else if (!outcome.errorMessage.empty()) {  // without a text, it is that of an account which has left
            Log::Warning("[ShopBuyWindow] 购买失败: {}", outcome.errorMessage);
            Toast(outcome.IsUnknownOutcome() ? "购买结果未确认，请先查看背包" : "购买失败");
        }
        sold.Give(outcome || wasCounted);
    };
    ShopDataService& shop = ShopDataService::Current();
    shop.Purchase(itemCode, quantity).Then(&shop, tell);
    return sold;
}

}  // namespace

class ShopBuyWindow : public BasePanel, public ILocalizationRefreshable {
public:
    void RefreshLocalization() override {
        const auto item = ItemDisplay::TryResolve(currentData.itemCode, currentData.shopName);
        connectText->SetText(item ? item->Description : "");
        UpdateCostAndButton();
    }

    DESCRIBE(ShopBuyWindow, BasePanel, item, connectText, costTypeImage, costText, holdText, quantitySlider,
             quantityText, quantityLabelText, addButton, reduceButton, buyButton, OnBuyClicked)

protected:
    void OnStart() override {
        addButton->clicked.Add({this, [this] { SetQuantity(quantity + 1); }});
        reduceButton->clicked.Add({this, [this] { SetQuantity(quantity - 1); }});
        quantitySlider->changed.Add(
            {this, [this](float value) { SetQuantity(static_cast<int32_t>(Maths::RoundHalfEven(value))); }});
        ShopDataCache::Current().PurchaseContextChanged.Add({this, &ShopBuyWindow::UpdateCostAndButton});
        BagDataCache::Current().CacheUpdated.Add({this, &ShopBuyWindow::UpdateCostAndButton});
    }

    void OnEnter() override { Setup(GetParameter<ShopItemViewData>()); }

    void OnExit() override {
        StopTasks();
        purchasing = false;
    }

private:
    void Setup(ShopItemViewData data) {
        currentData = std::move(data);
        item->Show(currentData.itemCode, currentData.purchaseGroupCount, currentData.shopName);
        const std::string costIcon = ItemCatalog::GetIcon(currentData.PaidWithCode());
        costTypeImage->SetSprite(costIcon);
        costTypeImage->node.SetActive(!costIcon.empty());
        quantityLabelText->SetKey(currentData.purchaseGroupCount > 1 ? "组：" : "数量：");
        quantity = 1;
        RefreshLocalization();
        if (currentData.IsItemExchange()) ShopDataService::EnsurePurchaseContextLoaded();
    }

    int64_t CurrentHold() const {
        if (!currentData.IsItemExchange()) return GetBalance(currentData.currencyType);
        return BagDataService::Current().TryGetQty(currentData.exchangeItemCode).value_or(0);
    }

    void SetQuantity(int32_t value) {
        if (!purchasing) quantity = value;
        UpdateCostAndButton();
    }

    void UpdateCostAndButton() {
        if (!Running()) return;
        const int64_t hold = CurrentHold();
        const int32_t most = currentData.MaxPurchasable(hold), upperBound = std::max(most, 1);
        quantity = std::clamp(quantity, 0, upperBound);
        const int64_t total = currentData.price * quantity;

        quantityText->SetText(std::to_string(quantity));
        quantitySlider->SetRange(0, static_cast<float>(upperBound));
        quantitySlider->SetValueSilently(static_cast<float>(quantity));
        costText->SetText(ToDisplayString(total));
        holdText->SetText(hold < total && !purchasing ? Fill(GetText("还差 {0}"), ToDisplayString(total - hold))
                                                      : Fill(GetText("持有 {0}"), ToDisplayString(hold)));
        buyButton->SetInteractable(!purchasing && quantity > 0 && currentData.canPurchase && most > 0);
    }

    // The purse may have changed in the frame of the tap.
    void OnBuyClicked() {
        if (purchasing) return;
        if (quantity < 1) return ClosePage();
        const int64_t hold = CurrentHold();
        if (hold < currentData.price * quantity)
            return Toast(currentData.IsItemExchange() ? "兑换道具不足" : "金币不足");
        if (!currentData.canPurchase || currentData.MaxPurchasable(hold) < 1) return Toast("暂不可购买");
        Start(Purchase());
    }

    Task Purchase() {
        purchasing = true;
        UpdateCostAndButton();
        const Answer<bool> sold = BuyAndTell(currentData.itemCode, quantity);
        if (co_await sold) co_return ClosePage();
        purchasing = false;
        UpdateCostAndButton();
    }

    Ref<RarityItemElement> item;
    Ref<Label> connectText, costText, holdText, quantityText, quantityLabelText;
    Ref<Image> costTypeImage;
    Ref<Slider> quantitySlider;
    Ref<Button> addButton, reduceButton, buyButton;

    ShopItemViewData currentData;
    int32_t quantity = 1;
    bool purchasing = false;
};

REGISTER(ShopBuyWindow)

}  // namespace MainGame
