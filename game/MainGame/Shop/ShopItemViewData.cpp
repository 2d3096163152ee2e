/*
 * Turns the server's offers into what the shop's screens show, and works out from that copy what
 * is sold out, how many can be bought and which limit to display. FromModel evens out the input
 * once, with negative monthly numbers raised to 0 and an empty pay type read as currency. The
 * other methods only read the result and need no cache or service.
 */
#include "MainGame/Shop/ShopItemViewData.h"

#include <algorithm>

#include "GameServerApi/Belongings/ShopModels.h"
#include "MainGame/Shop/ShopQuantityOverrideSO.h"

namespace MainGame {

bool ShopItemViewData::IsSoldOut() const {
    // A remaining count that is absent says nothing and is skipped. The daily and monthly counts
    // below are compared as well, so a used-up limit is found without it.
    for (const auto& remaining : {dailyRemainingCount, monthlyRemainingCount, totalRemainingCount})
        if (remaining && *remaining < 1) return true;
    return (dailyLimit >= 1 && dailyPurchasedCount >= dailyLimit) ||
           (monthlyLimit >= 1 && monthlyPurchasedCount >= monthlyLimit);
}

// The smallest bound wins: holding 250 at a price of 30 with 5 left today gives min(100, 5, 8) =
// 5. A price of 0 or less sets no bound and avoids the division, and a negative remainder ends as
// 0.
int32_t ShopItemViewData::MaxPurchasable(int64_t held) const {
    int64_t most = MaxQuantityPerOrder;
    for (const auto& remaining : {dailyRemainingCount, monthlyRemainingCount, totalRemainingCount})
        if (remaining) most = std::min<int64_t>(most, *remaining);
    if (price > 0) most = std::min(most, held / price);
    return static_cast<int32_t>(std::max<int64_t>(most, 0));
}

ShopLimitPeriod ShopItemViewData::LimitPeriod() const {
    if (dailyLimit >= 1) return ShopLimitPeriod::Daily;
    return monthlyLimit >= 1 ? ShopLimitPeriod::Monthly : ShopLimitPeriod::None;
}

int32_t ShopItemViewData::DisplayLimit() const {
    // Without a limit this falls to the daily one, which is then below 1.
    return LimitPeriod() == ShopLimitPeriod::Monthly ? monthlyLimit : dailyLimit;
}

int32_t ShopItemViewData::DisplayPurchasedCount() const {
    return LimitPeriod() == ShopLimitPeriod::Monthly ? monthlyPurchasedCount : dailyPurchasedCount;
}

ShopItemViewData ShopViewDataFactory::FromModel(const ShopItemModel& entry, const ShopQuantityOverrideSO* overrides) {
    const int32_t units =
        ShopQuantityOverrides::Resolve(overrides, entry.itemCode, entry.purchaseGroupCount.value_or(1));
    return {.shopId = entry.shopId,
            .itemCode = entry.itemCode,
            .shopName = entry.shopName,
            .price = entry.price,
            .currencyType = entry.currencyType,
            .currencyCode = entry.currencyCode,
            .dailyLimit = entry.dailyLimit,
            .monthlyLimit = std::max(0, entry.monthlyLimit),
            .totalLimit = entry.totalLimit,
            .dailyPurchasedCount = entry.dailyPurchasedCount,
            .dailyRemainingCount = entry.dailyRemainingCount,
            .monthlyPurchasedCount = std::max(0, entry.monthlyPurchasedCount),
            .monthlyRemainingCount = entry.monthlyRemainingCount,
            .totalRemainingCount = entry.totalRemainingCount,
            .canPurchase = entry.canPurchase,
            .blockReason = entry.blockReason,
            .purchaseGroupCount = std::max(1, units),
            .payType = entry.payType.empty() ? std::string(ShopItemViewData::PayTypeCurrency) : entry.payType,
            .exchangeItemCode = entry.exchangeItemCode};
}

}  // namespace MainGame
