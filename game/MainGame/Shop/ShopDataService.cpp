/*
 * Fetches the shop's offers into the cache and carries out purchases. A purchase first makes sure
 * the list is loaded, notes how many were bought before, sends the request, and then brings count,
 * balance and bag up to date before it announces the sale. The earlier count is what tells a
 * purchase that went through from one that did not when the answer is lost. Balances come from the
 * server's result where it has them; otherwise the profile is refreshed.
 */
#include "MainGame/Shop/ShopDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Shop/ShopItemViewData.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {
namespace {

bool HasBalance(const PurchaseResultModel& result) {
    // An absent optional compares as less than 0, so a missing balance fails here just as a
    // negative one does. The callers dereference it only after this check.
    return result.balanceAfter >= 0;
}

// Of a balance that is not negative; one too large for the type stays just below its end.
template <class Whole>
Whole Truncated(double balance) {
    constexpr Whole most = std::numeric_limits<Whole>::max();
    // Casting a double beyond the type's range is undefined, hence the comparison first. For
    // int32_t, 3000000000 gives 2147483647 and 12.9 gives 12. The largest int64_t rounds up to
    // 2^63 as a double, so `>=` also catches that value.
    return balance >= static_cast<double>(most) ? most : static_cast<Whole>(balance);
}

}  // namespace

ShopDataService& ShopDataService::Current() {
    return Application::Current().Service<ShopDataService>();
}

ShopDataService::ShopDataService()
    : CachedDataService("ShopDataService", ShopDataCache::Current(),
                        {.staleSeconds = 120, .failureBackoffSeconds = 30, .failureText = "获取商品列表失败"}) {
    OnInvalidated(DomainId::Shop, "商店域", "触发权威对账", [this] { NotifyMutation(); });
}

Answer<bool> ShopDataService::EnsurePurchaseContextLoaded() {
    return BagDataService::Current().EnsureLoaded();
}

TaskOf<bool> ShopDataService::FetchAuthority() {
    auto offers = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.shop.GetShopItems(); });
    // A failed fetch leaves the cached list as it was.
    if (!Received(offers, "获取商品列表失败: ")) co_return false;
    Log::Info(Format("{0}商品列表对账完成: {1} 项（hadCache={2}）", LogPrefix, offers.data->size(), cache.IsLoaded()));
    cache.ReplaceAll(std::move(*offers.data));
    co_return true;
}

// ---- Buying

CommandOf<ShopDataService::PurchaseOutcome> ShopDataService::Purchase(const std::string& itemCode, int32_t quantity) {
    return purchases.Run(SendPurchase(itemCode, quantity));
}

// Takes the code by value: the coroutine goes on after the caller's string may be gone.
TaskOf<ShopDataService::PurchaseOutcome> ShopDataService::SendPurchase(std::string itemCode, int32_t quantity) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Read before sending. If it was 3 and the refetched list says 4, `hasHappened` takes the
    // purchase as done.
    const int32_t before = cache.BoughtSoFar(itemCode);
    const PurseSoFar purse;
    auto bought = co_await AskUntilKnown(
        "创建 API Hub 失败（购买）: ", [=](auto& hub) { return hub.shop.Purchase(itemCode, quantity); },
        {.refetch = [this] { return ReconcileBelongingsAnd(*this); },
         .hasHappened = [=, this] { return cache.BoughtSoFar(itemCode) > before; }});
    if (!bought) co_return bought;

    if (bought.data) {
        Supersede();
        cache.SetBoughtSoFar(itemCode, bought.data->totalPurchasedCount.value_or(before + 1));
        PurchaseCompleted(*bought.data, itemCode);
        purse.RefreshIfOvertaken();
    } else {
        // A success without data still gets a result, because the fact below and the buy window
        // both read `data`. An offer no longer listed gives shop id 0.
        const ShopItemModel* offer = cache.TryGetByItemCode(itemCode);
        bought.data =
            PurchaseResultModel{.shopId = offer ? offer->shopId : 0, .quantity = quantity, .itemCode = itemCode};
    }
    // Comes after the cache and the balances are updated, since listeners such as the buy window
    // act on it at once.
    PublishFact(ShopPurchaseCompletedFact{.itemCode = itemCode, .quantity = quantity, .shopId = bought.data->shopId});
    co_return bought;
}

void ShopDataService::PurchaseCompleted(const PurchaseResultModel& result, std::string_view requestedItemCode) {
    bool isProfileRight = false;  // an exchange may have been paid with a currency's item
    if (result.payType == ShopItemViewData::PayTypeItem)
        PublishExchanged(result);
    else
        isProfileRight = PublishBalance(result, ResolveCurrencyType(result, requestedItemCode));
    // Names no item, unlike the fact in PublishExchanged, which carries the exact remainder of
    // what was paid with.
    PublishFact(InventoryChangedFact{});
    NotifyMutation();
    if (!isProfileRight) UserProfileRefresher::Refresh();
}

std::string ShopDataService::ResolveCurrencyType(const PurchaseResultModel& result,
                                                 std::string_view requestedItemCode) const {
    // The result's own currency goes first, then that of the offer it names, then that of the
    // offer asked for. With none of them the answer is empty, and PublishBalance only logs a
    // warning.
    if (!result.currencyType.empty()) return result.currencyType;
    const ShopItemModel* offer = cache.TryGetByItemCode(result.itemCode);
    if (!offer) offer = cache.TryGetByItemCode(requestedItemCode);
    return offer ? offer->currencyType : "";
}

void ShopDataService::PublishExchanged(const PurchaseResultModel& result) const {
    if (result.exchangeItemCode.empty())
        return Log::Warning("{}payType=item 但 exchangeItemCode 缺失，跳过道具剩余数发布（由对账补齐）", LogPrefix);
    if (!HasBalance(result))
        return Log::Warning("{}道具兑换响应缺 balanceAfter（exchangeItemCode={}），跳过权威数量发布（由对账补齐）",
                            LogPrefix, result.exchangeItemCode);
    PublishFact(InventoryChangedFact{.itemCode = result.exchangeItemCode,
                                     .quantity = Truncated<int32_t>(*result.balanceAfter)});
}

bool ShopDataService::PublishBalance(const PurchaseResultModel& result, const std::string& currencyType) const {
    // Returning false makes PurchaseCompleted refresh the profile, so a missing balance is still
    // made good.
    if (!HasBalance(result)) {
        if (currencyType == ShopItemViewData::PayTypeItem)
            Log::Warning("{}payType 缺失但 currencyType='item'（支付方式契约不一致），跳过余额收敛", LogPrefix);
        else
            Log::Warning("{}购买响应缺 balanceAfter（payType='{}', currencyType='{}'），跳过余额收敛", LogPrefix,
                         result.payType, currencyType);
        return false;
    }
    if (currencyType == "gold_wealth")
        PublishFact(GoldBalanceChangedFact{.balanceAfter = Truncated<int64_t>(*result.balanceAfter)});
    else if (currencyType == "coin")
        PublishFact(CoinBalanceChangedFact{.balanceAfter = result.balanceAfter});
    else
        Log::Warning(
            "{}未识别的支付货币 currencyType='{}'（payType='{}', itemCode='{}'），余额未收敛（balanceAfter={}）",
            LogPrefix, currencyType, result.payType, result.itemCode, *result.balanceAfter);
    return UserProfileRefresher::IsCurrencyCode(currencyType);
}

}  // namespace MainGame
