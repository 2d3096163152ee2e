#pragma once
#include "GameServerApi/Career/DispatchModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Downlines that are sent away for some hours and bring something home.
class DispatchServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<std::vector<ActiveDispatchModel>> GetActiveDispatches() const;
    ServerTask<StartDispatchResult> StartDispatch(const std::string& relationId, int32_t dispatchDuration,
                                                  std::optional<int32_t> sceneId) const;
    ServerTask<ClaimDispatchResult> ClaimDispatch(const std::string& relationId, const std::string& dispatchId) const;
    ServerTask<StarPromotionResult> PromoteStar(const std::string& relationId) const;  // of the downline
};

}  // namespace ReZazerove
