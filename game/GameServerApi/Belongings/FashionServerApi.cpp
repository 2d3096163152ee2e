#include "GameServerApi/Belongings/FashionServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<FashionCurrentModel> FashionServerApi::GetFashionCurrent(std::optional<int32_t> playerId) const {
    return Get(endpoints->fashionCurrent, Query({{"playerId", playerId}}));
}

ServerTask<FashionChangeResultModel> FashionServerApi::ChangeFashion(int32_t fashionId) const {
    return Post(endpoints->fashionChange, FashionChangeRequest{fashionId}).Needs(fashionId >= 0, "fashionId 必须 >= 0");
}

ServerTask<FashionUseUnlockItemResultModel> FashionServerApi::UseUnlockItem() const {
    return Post(endpoints->fashionUseUnlockItem);
}

}  // namespace ReZazerove
