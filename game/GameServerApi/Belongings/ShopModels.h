/*
 * Records for the shop: the goods with their price, limits and the player's standing against them,
 * then a purchase, its result and its refusal. The first three are described for reflection, while
 * the refusal is a plain struct that ShopServerApi fills by hand.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct ShopItemModel {
    int32_t shopId = 0;
    // None when the entry has no item id; use `shopId` to tell entries apart by number.
    std::optional<int32_t> itemId;
    std::string itemCode, rarity, shopName;
    int64_t price = 0;
    std::string currencyType;  // "gold_wealth", "coin" or "item"
    std::string currencyCode;
    // `isHot` and `isActive` are numbers here, unlike the bool `canPurchase`.
    int32_t cooldownSeconds = 0, dailyLimit = 0, monthlyLimit = 0, totalLimit = 0, sortOrder = 0, isHot = 0,
            isActive = 0;
    bool canPurchase = false;
    std::string blockReason;
    int32_t cooldownRemainingSeconds = 0;
    std::string nextAvailableTime;
    int32_t dailyPurchasedCount = 0, monthlyPurchasedCount = 0, totalPurchasedCount = 0;
    // None is not 0: 0 leaves nothing to buy, none says that no remaining count was given.
    std::optional<int32_t> dailyRemainingCount, monthlyRemainingCount, totalRemainingCount;
    std::optional<int32_t> purchaseGroupCount;  // units of one purchase; none means 1
    std::string payType;                        // "item": paid with `exchangeItemCode`
    std::string exchangeItemCode;
    DESCRIBE(ShopItemModel, Record, shopId, itemId, itemCode, rarity, shopName, price, currencyType, currencyCode,
             cooldownSeconds, dailyLimit, monthlyLimit, totalLimit, sortOrder, isHot, isActive, canPurchase,
             blockReason, cooldownRemainingSeconds, nextAvailableTime, dailyPurchasedCount, monthlyPurchasedCount,
             totalPurchasedCount, dailyRemainingCount, monthlyRemainingCount, totalRemainingCount, purchaseGroupCount,
             payType, exchangeItemCode)
};

struct PurchaseRequest {
    std::string itemCode;
    int32_t quantity = 0;
    DESCRIBE(PurchaseRequest, Record, itemCode, quantity)
};

// ShopServerApi reads this key by key in BuildResult instead of through DESCRIBE, so a new field
// must be added there too or it keeps its default.
struct PurchaseResultModel {
    int32_t playerId = 0, shopId = 0, itemId = 0, quantity = 0;
    std::string itemCode, currencyType, payType, exchangeItemCode;
    double costAmount = 0;
    // None if the answer has no balance; do not show that as 0.
    std::optional<double> balanceAfter;  // of what was paid with
    // Optional here, while ShopItemModel has plain numbers for the purchased counts.
    std::optional<int32_t> dailyPurchasedCount, dailyRemainingCount, monthlyPurchasedCount, monthlyRemainingCount,
        totalPurchasedCount, totalRemainingCount;
    std::string nextAvailableTime;
    int32_t cooldownRemainingSeconds = 0;
    DESCRIBE(PurchaseResultModel, Record, playerId, shopId, itemId, quantity, itemCode, currencyType, payType,
             exchangeItemCode, costAmount, balanceAfter, dailyPurchasedCount, dailyRemainingCount,
             monthlyPurchasedCount, monthlyRemainingCount, totalPurchasedCount, totalRemainingCount, nextAvailableTime,
             cooldownRemainingSeconds)
};

// Why the server did not sell.
struct PurchaseBizError {
    // The error message of the failed request, set even when the payload cannot be read.
    std::string msg;
    std::string reason;  // "insufficient_exchange_item" …
    // Both stay 0 if the payload lacks them, so 0 does not prove that nothing was required.
    int32_t required = 0, hold = 0;
    std::string exchangeItemCode;
};

}  // namespace ReZazerove
