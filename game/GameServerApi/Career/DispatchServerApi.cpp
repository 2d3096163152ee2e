/*
 * Turns each dispatch call into one request, with the relation and dispatch ids placed in the
 * address by Path. Of the posts, StartDispatch alone sends a body. The dispatchId for
 * ClaimDispatch comes from the result of StartDispatch or from the list of active dispatches.
 */
#include "GameServerApi/Career/DispatchServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<std::vector<ActiveDispatchModel>> DispatchServerApi::GetActiveDispatches() const {
    return Get(endpoints->friendDispatchActive);
}

ServerTask<StartDispatchResult> DispatchServerApi::StartDispatch(const std::string& relationId,
                                                                 int32_t dispatchDuration,
                                                                 std::optional<int32_t> sceneId) const {
    return Post(Path(endpoints->friendDispatch, {relationId}), StartDispatchRequest{dispatchDuration, sceneId});
}

ServerTask<ClaimDispatchResult> DispatchServerApi::ClaimDispatch(const std::string& relationId,
                                                                 const std::string& dispatchId) const {
    // The relation comes first, then the dispatch. Both are strings, so the compiler would not
    // notice a swap.
    return Post(Path(endpoints->friendDispatchClaim, {relationId, dispatchId}));
}

ServerTask<StarPromotionResult> DispatchServerApi::PromoteStar(const std::string& relationId) const {
    return Post(Path(endpoints->friendPromoteStar, {relationId}));
}

}  // namespace ReZazerove
