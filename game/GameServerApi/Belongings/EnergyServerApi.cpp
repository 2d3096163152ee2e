/*
 * Asks for the player's energy and reports the events that change it. Both reporting methods put
 * the caller's event id in the body and require it not to be empty, because the id is what lets a
 * repeated report be recognised. Nothing is kept here between calls.
 */
#include "GameServerApi/Belongings/EnergyServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<EnergyViewModel> EnergyServerApi::Status() const {
    return Get(endpoints->energyStatus);
}

ServerTask<EnergyViewModel> EnergyServerApi::Settle(const std::string& clientEventId) const {
    return Post(endpoints->energySettle, EnergySettleRequest{clientEventId})
        .Needs(!clientEventId.empty(), "clientEventId 不能为空");
}

ServerTask<EnergyVideoCompleteResultModel> EnergyServerApi::CompleteVideo(const std::string& clientEventId,
                                                                          bool completed,
                                                                          std::optional<std::string> videoId) const {
    // `completed` is passed on as it is, so an unfinished video is reported too.
    return Post(endpoints->energyVideoComplete, EnergyVideoCompleteRequest{clientEventId, completed, videoId})
        .Needs(!clientEventId.empty(), "clientEventId 不能为空");
}

}  // namespace ReZazerove
