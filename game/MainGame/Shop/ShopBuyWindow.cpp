// Buys one offer, which it is opened with as a ShopItemViewData. The purchase goes on when the window is closed, and
// the player hears of it wherever they are by then.
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Shop/ShopItemViewData.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

// None while it is not known.
std::optional<int64_t> GetBalance(const std::string& currencyType) {
    const UserDataService& user = UserDataService::Current();
    if (currencyType == "gold_wealth") return user.TryGetGold();
    if (currencyType == "coin") return user.TryGetCoin();
    // A currency with neither name counts as 0 held, so for an offer with a price MaxPurchasable
    // comes to 0 and the buy button stays off. An empty type ends the same way but leaves no line
    // in the log.
    if (!currencyType.empty()) Log::Warning("[ShopBuyWindow] 未识别的支付项 '{}'，按持有 0 处理", currencyType);
    return 0;
}

// Needs `bought.data` to be set. SendPurchase sees to that by filling in a result of its own when
// a success comes without one. A result without an item code gets the sound alone, and a quantity
// below 1 is presented as 1.
void ShowBought(const ShopDataService::PurchaseOutcome& bought) {
    PlaySound("gold");
    if (bought.data->itemCode.empty()) return;
    RareItemObtainPresenter::PresentRareOnly(
        {{.ItemCode = bought.data->itemCode, .Quantity = std::max(bought.data->quantity, 1)}});
}

// The player gets the server's own words only for a refusal; another failure goes to the log in
// detail and is shown as a plain failure. With hold 3 and required 5, the exchange text is filled
// with both numbers. A `required` of 0 would make that text meaningless, so such a refusal falls
// through to its message.
std::string ExplainFailure(const ShopDataService::PurchaseOutcome& outcome) {
    if (!outcome.refusal) {
        Log::Warning("[ShopBuyWindow] 购买失败: {}", outcome.errorMessage);
        return "购买失败";
    }
    const PurchaseBizError& refusal = *outcome.refusal;
    Log::Warning("[ShopBuyWindow] 购买业务失败: reason={}, msg={}", refusal.reason, refusal.msg);
    if (refusal.reason == "insufficient_exchange_item" && refusal.required > 0)
        return Fill(GetText("兑换道具不足（持有{{hold}}/需要{{required}}）"),
                    {{"hold", refusal.hold}, {"required", refusal.required}});
    return refusal.msg.empty() ? "购买失败" : refusal.msg;
}

}  // namespace

class ShopBuyWindow : public BasePanel {
public:
    DESCRIBE(ShopBuyWindow, BasePanel, item, connectText, costTypeImage, costText, quantitySlider, quantityText,
             quantityLabelText, addButton, reduceButton, buyButton, OnBuyClicked)

    // Whoever looks at another offer by then would take the mere word for that one.
    static void TellOfPurchase(const ShopItemViewData& offer) {
        // Static, and given the offer, because the window may be closed or show something else
        // when the result arrives. The item's name is added only if the window is present with a
        // different item code and the name can be resolved.
        const auto* window = Panels::Get<ShopBuyWindow>(PanelType::ShopBuyWindow);
        const bool isAmidAnother =
            window && Panels::IsPresent(PanelType::ShopBuyWindow) && window->currentData.itemCode != offer.itemCode;
        const auto item = ItemDisplay::TryResolve(offer.itemCode, offer.shopName);
        ToastInTurn(isAmidAnother && item ? Fill(GetText("{{item}}购买成功"), {{"item", item->Name}}) : "购买成功");
    }

protected:
    void OnStart() override {
        addButton->clicked.Add({this, [this] { SetQuantity(quantity + 1); }});
        reduceButton->clicked.Add({this, [this] { SetQuantity(quantity - 1); }});
        // The slider gives fractions, and half a step goes to the even neighbour: 2.5 becomes 2,
        // 3.5 becomes 4. Buttons and slider share SetQuantity, so the limits are applied in one
        // place.
        quantitySlider->changed.Add(
            {this, [this](float value) { SetQuantity(static_cast<int32_t>(Maths::RoundHalfEven(value))); }});
    }

    void OnEnter() override {
        // Paired with the Unsubscribe in OnExit, so a closed window does not react to purchases.
        SignalBus::Subscribe(this, &ShopBuyWindow::OnBought);
        WaitsFor(*buyButton, ShopDataService::Current().purchases);
        Setup(GetParameter<ShopItemViewData>());
    }

    void OnExit() override {
        SignalBus::Unsubscribe(this, &ShopBuyWindow::OnBought);
        // The same window object is entered again later, and after a successful purchase this is
        // what frees the button for the next offer.
        purchasing = false;
    }

private:
    void Setup(ShopItemViewData data) {
        currentData = std::move(data);
        item->ApplyRarity(item->BindItem(currentData.itemCode, currentData.shopName).Rarity);
        const std::string costIcon = ItemCatalog::GetIcon(currentData.PaidWithCode());
        costTypeImage->SetSprite(costIcon);
        costTypeImage->node.SetActive(!costIcon.empty());
        quantityLabelText->SetKey(currentData.purchaseGroupCount > 1 ? "组：" : "数量：");
        // Quantity and offer are in place before the data is opened, because Render works out
        // cost, range and button from them.
        quantity = 1;
        shown.Open(*this, &ShopBuyWindow::Render, {UserDataService::Current(), BagDataCache::Current()});
        // Until the bag is known CurrentHold has no value, which UpdateCostAndButton treats as
        // nothing affordable, so the button stays off for an exchange offer.
        if (currentData.IsItemExchange()) ShopDataService::EnsurePurchaseContextLoaded();
    }

    void Render() {
        const auto description = ItemDisplay::TryResolve(currentData.itemCode, currentData.shopName);
        connectText->SetText(description ? description->Description : "");
        UpdateCostAndButton();
    }

    // What the player can pay with: the purse for a currency, the bag's count of the exchange item
    // otherwise. No value means not known yet, which is different from holding 0.
    std::optional<int64_t> CurrentHold() const {
        if (!currentData.IsItemExchange()) return GetBalance(currentData.currencyType);
        return BagDataService::Current().TryGetQty(currentData.exchangeItemCode);
    }

    void SetQuantity(int32_t value) {
        // During a purchase the number stays as it is, but the update still runs and so puts a
        // dragged slider back to it. Values out of range, such as -1 from the reduce button at 0,
        // are clamped there.
        if (!purchasing) quantity = value;
        UpdateCostAndButton();
    }

    void UpdateCostAndButton() {
        const std::optional<int64_t> hold = CurrentHold();
        // Holding 250 at a price of 30 gives `most` 8, so a quantity of 10 drops to 8. Holding 20
        // gives `most` 0, yet the upper bound stays 1: the slider keeps a range and the price of
        // one can still be read, while `most > 0` below keeps the button off.
        const int32_t most = hold ? currentData.MaxPurchasable(*hold) : 0, upperBound = std::max(most, 1);
        quantity = std::clamp(quantity, 0, upperBound);

        quantityText->SetText(std::to_string(quantity));
        quantitySlider->SetRange(0, static_cast<float>(upperBound));
        // Set silently, since a change event would lead back through SetQuantity into this method.
        quantitySlider->SetValueSilently(static_cast<float>(quantity));
        costText->SetText(ToDisplayString(currentData.price * quantity));
        buyButton->SetInteractable(!purchasing && quantity > 0 && currentData.canPurchase && most > 0);
    }

    // The purse may have changed in the frame of the tap.
    void OnBuyClicked() {
        if (purchasing) return;
        if (quantity < 1) return ClosePage();
        // A balance that is not known counts as 0 here, so a priced offer is turned down rather
        // than sent.
        const int64_t hold = CurrentHold().value_or(0);
        // Compares the whole order and not one piece: holding 50 at a price of 30 with quantity 2
        // needs 60 and ends here.
        if (hold < currentData.price * quantity)
            return Toast(currentData.IsItemExchange() ? "兑换道具不足" : "金币不足");
        if (!currentData.canPurchase || currentData.MaxPurchasable(hold) < 1) return Toast("暂不可购买");
        Purchase();
    }

    void Purchase() {
        // Raised before the request goes out, so that a second tap returns at the top of
        // OnBuyClicked.
        purchasing = true;
        UpdateCostAndButton();
        const auto purchase = ShopDataService::Current().Purchase(currentData.itemCode, quantity);
        // Captures a copy of the offer and not the window, because it may run after the window has
        // closed or moved on to another offer.
        const auto show = [offer = currentData](const ShopDataService::PurchaseOutcome& bought) {
            TellOfPurchase(offer);
            ShowBought(bought);
        };
        Tell(purchase, {}, show, ExplainFailure);
        // Bound to the window, unlike the telling above. Only a failure frees the button here; on
        // success `purchasing` stays set until OnBought closes the page and OnExit clears it.
        purchase.truth.Then(this, [this](const ShopDataService::PurchaseOutcome& known) {
            if (known) return;
            purchasing = false;
            UpdateCostAndButton();
        });
    }

    // However late that is known, also when the window was opened anew meanwhile: a tap that comes as the button is
    // free again was not meant to buy a second time.
    void OnBought(const ShopPurchaseCompletedFact& fact) {
        if (fact.itemCode != currentData.itemCode) return;
        // Set even if this opening of the window sent nothing, so the button's guard holds until
        // OnExit.
        purchasing = true;
        ClosePage();
    }

    Ref<RarityItemElement> item;
    Ref<Label> connectText, costText, quantityText, quantityLabelText;
    Ref<Image> costTypeImage;
    Ref<Slider> quantitySlider;
    Ref<Button> addButton, reduceButton, buyButton;

    // Copied when the window opens and not reread, so price and limits stay as they were then;
    // what the player holds is read live.
    ShopItemViewData currentData;
    ShownData shown;
    // Counts purchases and not units: a group of 10 bought twice is 2. Kept from 0 to the upper
    // bound by UpdateCostAndButton.
    int32_t quantity = 1;
    bool purchasing = false;
};

REGISTER(ShopBuyWindow)

}  // namespace MainGame
