#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Shop/ShopDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace MainGame {

// The shop's offers, and buying them. Whether the player can afford one is the buy window's to check.
class ShopDataService : public CachedDataService {
public:
    static ShopDataService& Current();
    ShopDataService();

    // An offer that is paid with an item needs the bag.
    static Answer<bool> EnsurePurchaseContextLoaded();

    // A failure has a `refusal` when the server says why it did not sell.
    using PurchaseOutcome = RefusableResult<PurchaseResultModel, PurchaseBizError>;
    CommandOf<PurchaseOutcome> Purchase(const std::string& itemCode, int32_t quantity = 1);
    // Brings the balance, the bag and the list in line with a purchase.
    void PurchaseCompleted(const PurchaseResultModel& result, std::string_view requestedItemCode);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots purchases{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    TaskOf<PurchaseOutcome> SendPurchase(std::string itemCode, int32_t quantity);
    std::string ResolveCurrencyType(const PurchaseResultModel& result, std::string_view requestedItemCode) const;
    void PublishExchanged(const PurchaseResultModel& result) const;
    bool PublishBalance(const PurchaseResultModel& result, const std::string& currencyType) const;

    ShopDataCache& cache = ShopDataCache::Current();
};

}  // namespace MainGame
