#pragma once
#include "GameServerApi/Belongings/FashionModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// What the player wears. Without a player id it is about the player who is logged in.
class FashionServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<FashionCurrentModel> GetFashionCurrent(std::optional<int32_t> playerId = {}) const;
    ServerTask<FashionChangeResultModel> ChangeFashion(int32_t fashionId) const;
    ServerTask<FashionUseUnlockItemResultModel> UseUnlockItem() const;
};

}  // namespace ReZazerove
