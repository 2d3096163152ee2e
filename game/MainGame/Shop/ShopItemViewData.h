#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"

namespace ReZazerove {
struct ShopItemModel;
}

namespace MainGame {

struct ShopQuantityOverrideSO;

enum class ShopLimitPeriod : int32_t { None, Daily, Monthly };

// One offer as the shop's screens show it. A limit of 0 is none.
struct ShopItemViewData {
    static constexpr std::string_view PayTypeCurrency = "currency", PayTypeItem = "item";

    static constexpr int32_t MaxQuantityPerOrder = 100;

    int32_t shopId = 0;
    std::string itemCode, shopName;
    int64_t price = 0;
    std::string currencyType;
    std::string currencyCode;  // the item whose icon stands beside the price
    int32_t dailyLimit = 0, monthlyLimit = 0, totalLimit = 0;
    int32_t dailyPurchasedCount = 0;
    std::optional<int32_t> dailyRemainingCount;
    int32_t monthlyPurchasedCount = 0;
    std::optional<int32_t> monthlyRemainingCount, totalRemainingCount;
    bool canPurchase = false;
    std::string blockReason;
    int32_t purchaseGroupCount = 1;  // units of one purchase, as shown
    std::string payType{PayTypeCurrency};
    std::string exchangeItemCode;

    bool operator==(const ShopItemViewData&) const = default;
    bool IsSoldOut() const;
    // How many one order can be for when `held` is there to pay with.
    int32_t MaxPurchasable(int64_t held) const;
    bool IsItemExchange() const { return payType == PayTypeItem; }
    const std::string& PaidWithCode() const { return IsItemExchange() ? exchangeItemCode : currencyCode; }
    // The limit that is shown: the day's where there is one, else the month's.
    ShopLimitPeriod LimitPeriod() const;
    int32_t DisplayLimit() const;
    int32_t DisplayPurchasedCount() const;
};

struct ShopViewDataFactory {
    static ShopItemViewData FromModel(const ShopItemModel& entry, const ShopQuantityOverrideSO* overrides = nullptr);
};

}  // namespace MainGame
