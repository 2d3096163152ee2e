/*
 * Lists the bag's gifts for one relation, works out how many of the chosen one may be given, and
 * sends them. Entering starts a load that refreshes the bag, fills the list and chooses the first
 * gift. Each choice binds a limit reckoned from the cached relation, then asks the server, whose
 * answer may lower it. Both limits and the plus, minus and slider inputs end in the quantity
 * setter, which redraws the controls. The chosen code, the limit and the pending flag are shared
 * by these steps, so a load resets them before its first wait.
 */
#include "MainGame/Friends/GiftPanel.h"

#include <algorithm>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FavorabilityChangeWindow.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/formats/Format.h"

namespace MainGame {
namespace {

constexpr std::string_view GainField = "affection";  // of every gift, whoever gets it

bool IsGift(const InventoryItemModel& row) {
    return row.itemType == 2 && row.effectType == "103" && row.quantity > 0;
}

void ShowGift(RarityItemElement& cell, const InventoryItemModel& gift) {
    cell.Show(gift.itemCode, gift.quantity, gift.itemName);
    cell.SetNum(Format("x{0}", gift.quantity));
}

// The window is told the change reported in the result, not the chosen quantity times the gain of
// one gift.
void ShowGain(const FriendViewData& receiver, const SendGiftResult& gift) {
    LoadQueued(PanelType::FavorabilityChangeWindow,
               FavorabilityChangeParam{receiver.displayName, gift.metricField, gift.appliedDelta});
}

void LogLimit(const InventoryItemModel& gift, const FriendViewData& relation, int32_t perItemDelta,
              const GiftLimit& limit) {
    const bool isFriend = relation.status == RelationStatus::Friend;
    Log::Info(Format(
        "[GiftPanel][上限] itemCode={0} owned={1} friendId={2} status={3} metricField={4} metricValue={5} "
        "perItemDelta={6} | isFriend={7} isLjh={8} cap={9} capCount={10} | finalMax=min({1}, {10})={11}",
        gift.itemCode, gift.quantity, relation.friendId, relation.status, GainField, relation.CurrentMetricValue(),
        perItemDelta, isFriend, isFriend && relation.IsLinJiaHui(), limit.cap, limit.capCount, limit.finalMax));
}

void LogPreview(const FriendGiftPreviewModel& terms) {
    Log::Info(
        "[GiftPanel][preview] 成功: metricField={} metricValue={} perItemDelta={} maxSendableCount={} ownedQuantity={} "
        "sendableCount={}",
        terms.metricField, terms.metricValue, terms.perItemDelta, terms.maxSendableCount, terms.ownedQuantity,
        terms.sendableCount);
}

}  // namespace

// ---- The limit

std::optional<int32_t> GiftLimit::TryParsePerItemDelta(const Json& effectValue) {
    // The upper bound guards the cast: a larger 64-bit value would not fit the int32_t result.
    const int64_t* gain = effectValue[GainField].AsInteger();
    return gain && *gain > 0 && *gain <= INT32_MAX ? std::optional(static_cast<int32_t>(*gain)) : std::nullopt;
}

// perItemDelta is a divisor here and must be above 0; ApplyLocalLimit turns 0 away beforehand.
GiftLimit GiftLimit::Of(const FriendViewData& relation, int32_t perItemDelta, int32_t owned) {
    const int32_t metric = relation.CurrentMetricValue();
    const bool isCapped = relation.status == RelationStatus::Friend && !relation.IsLinJiaHui() && metric < FriendCap;
    const int32_t cap = isCapped ? FriendCap : FriendConstants::DEFAULT_METRIC_MAX;
    // Division rounded up, so the last gift may overshoot: at 62 of 70 with 5 each, (70 - 62 - 1)
    // / 5 + 1 = 2 gifts, which end at 72. At or past the cap the count is 0.
    const int64_t capCount = metric >= cap ? 0 : (int64_t{cap} - metric - 1) / perItemDelta + 1;
    // Owning less than 1 counts as 1, yet a capCount of 0 still gives 0. The cast holds because
    // the result cannot exceed an int32_t.
    return {cap, capCount, static_cast<int32_t>(std::min<int64_t>(std::max(owned, 1), capCount))};
}

// ---- The gifts

void GiftPanel::OnStart() {
    // The cast drops the fraction, 2.9 becoming 2, and SetQuantity puts the slider back on the
    // whole number.
    quantitySlider->changed.Add({this, [this](float value) { SetQuantity(static_cast<int32_t>(value)); }});
    plusButton->clicked.Add({this, [this] { SetQuantity(selectedQuantity + 1); }});
    minusButton->clicked.Add({this, [this] { SetQuantity(selectedQuantity - 1); }});
}

// Also run by OnGiven for a panel that has moved on to somebody else, so the parameter is read
// afresh and running tasks are stopped before a new load.
void GiftPanel::OnEnter() {
    relationId = GetParameter<PanelRelationParam>().RelationId;
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    friendNameText->SetText(relation ? Fill(GetText("赠送给 {0}"), relation->displayName)
                                     : GetText("选择相送他的礼物"));
    WaitsFor(*sendButton, FriendDataService::Current().gifts);
    StopTasks();
    Start(LoadGifts());
}

// Loading stops first, or it could still add cells to a list already emptied.
void GiftPanel::OnExit() {
    StopTasks();
    ReleaseActiveItems();
}

Task GiftPanel::LoadGifts() {
    ReleaseActiveItems();
    selectedItemCode.clear();
    previewPending = false;
    target->node.SetActive(false);
    // With no gift chosen, ShowState locks plus, minus and slider, but a quantity of 1 leaves the
    // send button on, so a tap can be answered with the request to choose a gift.
    BindQuantityRange(1);

    BagDataService& bag = BagDataService::Current();
    face->Show(bag, !BagDataCache::Current().IsLoaded());
    bag.RefreshIfStale();
    // What is known of the bag may be about to change, so it is not offered yet.
    refreshing->SetActive(BagDataCache::Current().IsLoaded());
    if (!co_await bag.AwaitAuthoritative(true)) {
        Log::Warning("[GiftPanel] 背包缓存未就绪（无法加载礼物列表）");
        Toast("获取背包失败");
        // If the cache already holds a bag, this ends at once and the older contents are listed.
        // Otherwise the list waits until the bag is loaded or the task is stopped.
        co_await Until([] { return BagDataCache::Current().IsLoaded(); });
    }
    refreshing->SetActive(false);
    std::vector<InventoryItemModel> gifts = bag.GetSnapshot();
    std::erase_if(gifts, std::not_fn(IsGift));
    face->Show(bag, gifts.empty());
    if (gifts.empty()) co_return Toast("背包暂无礼物道具");

    for (const InventoryItemModel& gift : gifts) {
        auto& cell = *itemPrefab->Instantiate(*itemContent).Get<RarityItemElement>();
        cell.node.SetName("gift_" + gift.itemCode);
        ShowGift(cell, gift);
        // The gift is captured by value, since the list it comes from is local to this task.
        cell.OnItemClicked.Add({this, [this, gift] { OnListItemClicked(gift); }});
        GuideItemAnchorUtility::EnsureAnchor(&cell.node, "GiftPanel." + gift.itemCode);
    }
    OnListItemClicked(gifts.front());
}

void GiftPanel::ReleaseActiveItems() {
    DestroyChildren(*itemContent);
}

void GiftPanel::OnListItemClicked(const InventoryItemModel& gift) {
    selectedItemCode = gift.itemCode;
    ShowGift(*target, gift);
    target->node.SetActive(true);

    // A stopped preview can no longer clear its flag, hence the reset by hand; left set, it would
    // keep the send button locked.
    preview.Stop();
    previewPending = false;
    ApplyLocalLimit(gift);
    // At 0 there is nothing left to lower, so the server is not asked.
    if (finalMax > 0) preview = Start(FetchPreviewLimit());
}

void GiftPanel::ApplyLocalLimit(const InventoryItemModel& gift) {
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    const int32_t perItemDelta = GiftLimit::TryParsePerItemDelta(gift.effectValue).value_or(0);
    // Bad data and a reached cap both bind 0; this flag lets OnSendClicked tell them apart in its
    // toast.
    dataInvalid = !relation || perItemDelta == 0;
    if (!relation)
        Log::Error("[GiftPanel][上限] 数据异常：FriendDataCache 未命中 relationId={}，禁止赠送 itemCode={}", relationId,
                   gift.itemCode);
    else if (dataInvalid)
        Log::Error("[GiftPanel][上限] 数据异常：itemCode={} effectValue 未包含 {} 正整数键，禁止赠送", gift.itemCode,
                   GainField);
    if (dataInvalid) return BindQuantityRange(0);

    const GiftLimit limit = GiftLimit::Of(*relation, perItemDelta, gift.quantity);
    LogLimit(gift, *relation, perItemDelta, limit);
    BindQuantityRange(limit.finalMax);
}

// The server's word can only lower the limit.
Task GiftPanel::FetchPreviewLimit() {
    previewPending = true;
    ShowState();
    Log::Info("[GiftPanel][preview] 发送: GET /game/friend/gift/preview?relationId={}&itemCode={}", relationId,
              selectedItemCode);
    const auto answer = co_await FriendDataService::Current().GetGiftPreview(relationId, selectedItemCode);
    previewPending = false;
    if (!answer || !answer.data) {
        Log::Warning("[GiftPanel][preview] 失败（维持本地上限 finalMax={}）: {}", finalMax, answer.errorMessage);
        co_return ShowState();
    }
    const FriendGiftPreviewModel& terms = *answer.data;
    LogPreview(terms);
    // A negative count becomes 0, because the clamp in SetQuantity needs an upper bound of at
    // least 0.
    const int32_t sendable = std::max(0, terms.sendableCount);
    // With 5 reckoned locally, an answer of 8 leaves 5, while 3 binds the range anew and puts the
    // quantity back to 1.
    if (sendable >= finalMax) co_return ShowState();
    Log::Info("[GiftPanel][preview] 后端更严: finalMax 收紧为 {}（sendableCount={}，本地原值={}）", sendable,
              terms.sendableCount, finalMax);
    BindQuantityRange(sendable);
}

// ---- How many

void GiftPanel::BindQuantityRange(int32_t most) {
    finalMax = most;
    // The slider keeps a range of 0 to 1 even for a limit of 0, so its ends differ; SetQuantity
    // still clamps the quantity to 0.
    quantitySlider->SetRange(0, static_cast<float>(std::max(most, 1)));
    SetQuantity(1);
}

void GiftPanel::SetQuantity(int32_t quantity) {
    selectedQuantity = std::clamp(quantity, 0, finalMax);
    // Set silently, or the slider's changed event would call back into this method.
    quantitySlider->SetValueSilently(static_cast<float>(selectedQuantity));
    ShowState();
}

void GiftPanel::ShowState() {
    const bool adjustable = !selectedItemCode.empty() && finalMax > 0 && !previewPending;
    plusButton->SetInteractable(adjustable);
    minusButton->SetInteractable(adjustable);
    quantitySlider->interactable = adjustable;
    quantityText->SetText(Format("{0}/{1}", selectedQuantity, finalMax));
    checking->SetActive(previewPending && !FriendDataService::Current().gifts.IsBusy());
    sendButton->SetInteractable(selectedQuantity > 0 && !previewPending);
}

// ---- Giving

void GiftPanel::OnSendClicked() {
    if (selectedItemCode.empty()) return Toast("请先选择礼物");
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    if (dataInvalid || !relation) return Toast("数据异常，禁止赠送");
    if (finalMax < 1)
        return Toast(Fill(GetText("{{metricLabel}}已达上限无法赠送"), {{"metricLabel", GetText("好感度")}}));
    if (selectedQuantity < 1) return;
    const auto gift = FriendDataService::Current().SendGift(relationId, selectedItemCode, selectedQuantity);
    // The receiver is captured by value, as relationId may name somebody else when the answer
    // comes.
    gift.truth.Then(this, [this, receiver = relationId](const RequestResult<SendGiftResult>& sent) {
        if (sent) return OnGiven(receiver);
        Log::Warning("[GiftPanel] 送礼失败: {}", sent.errorMessage);
        ShowState();
    });
    sendButton->SetInteractable(false);  // also while the sheet leaves
    // This callback owns a copy of the relation and touches no member, so it depends neither on
    // the cache entry nor on the panel.
    Tell(gift, {.refused = "送礼失败"},
         [receiver = *relation](const RequestResult<SendGiftResult>& sent) { ShowGain(receiver, *sent.data); });
}

void GiftPanel::OnGiven(int32_t receiver) {
    if (!Panels::IsPresent(PanelKey())) return;
    relationId == receiver ? ClosePage() : OnEnter();  // somebody else's turn already, from a bag that has changed
}

REGISTER(GiftPanel)

}  // namespace MainGame
