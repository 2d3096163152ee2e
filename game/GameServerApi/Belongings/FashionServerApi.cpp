/*
 * Sends the fashion requests and logs them with their answers. The public methods build the call
 * and a readable line about it, and Logged writes that line, waits, and returns the result
 * unchanged. Failed results are not logged here.
 */
#include "GameServerApi/Belongings/FashionServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace ReZazerove {
namespace {

template <class T>
ServerTask<T> Logged(std::string request, ServerTask<T> task) {
    Log::Info("[FashionServerApi] 发起请求: {}", request);
    RequestResult<T> result = co_await std::move(task);
    // A success may still come without data, hence the "null".
    if (result)
        Log::Info("[FashionServerApi] 服务端原始响应: {}", result.data ? WriteJson(*result.data).Print() : "null");
    co_return result;
}

}  // namespace

ServerTask<FashionCurrentModel> FashionServerApi::GetFashionCurrent(std::optional<int32_t> playerId) const {
    // Built once, so the log shows the same query that is sent.
    const std::string query = Query({{"playerId", playerId}});
    return Logged<FashionCurrentModel>("GET " + endpoints->fashionCurrent + (playerId ? query : " (默认当前登录玩家)"),
                                       Get(endpoints->fashionCurrent, query));
}

ServerTask<FashionChangeResultModel> FashionServerApi::ChangeFashion(int32_t fashionId) const {
    ServerTask<FashionChangeResultModel> change =
        Post(endpoints->fashionChange, FashionChangeRequest{fashionId}).Needs(fashionId >= 0, "fashionId 必须 >= 0");
    // Returned without Logged, so that an id that fails the condition is not announced as a
    // request.
    if (fashionId < 0) return change;
    // T is deduced because `change` is already a task; the other methods name it, as they pass a
    // bare call.
    return Logged(Format("POST {0} fashionId={1}", endpoints->fashionChange, fashionId), std::move(change));
}

ServerTask<FashionUseUnlockItemResultModel> FashionServerApi::UseUnlockItem() const {
    return Logged<FashionUseUnlockItemResultModel>("POST " + endpoints->fashionUseUnlockItem,
                                                   Post(endpoints->fashionUseUnlockItem));
}

}  // namespace ReZazerove
