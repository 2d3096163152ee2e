#pragma once
#include "GameServerApi/Belongings/EnergyModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// What matches cost. After an unknown outcome, say the same event id again: the server acts on it once.
class EnergyServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<EnergyViewModel> Status() const;
    ServerTask<EnergyViewModel> Settle(const std::string& clientEventId) const;
    ServerTask<EnergyVideoCompleteResultModel> CompleteVideo(const std::string& clientEventId, bool completed,
                                                             std::optional<std::string> videoId) const;
};

}  // namespace ReZazerove
