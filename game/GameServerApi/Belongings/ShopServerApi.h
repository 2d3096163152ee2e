#pragma once
#include "GameServerApi/Belongings/ShopModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// What is for sale.
class ShopServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<std::vector<ShopItemModel>> GetShopItems() const;
    // The refusal says what is missing. No event id guards a purchase: after an unknown outcome read the bag again
    // before the player may repeat it.
    RefusableTask<PurchaseResultModel, PurchaseBizError> Purchase(const std::string& itemCode,
                                                                  int32_t quantity = 1) const;
};

}  // namespace ReZazerove
