#pragma once
#include "GameServerApi/Career/StoryProgressModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Where the player is in the stories. The server's word counts: a report comes back as what to do next.
class StoryProgressApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<StoryProgressResultModel> GetProgress(const std::string& chainId) const;  // blank: all chains
    TaskOf<CheckpointResult> ReportCheckpoint(const StoryCheckpointRequest& request) const;
    // Refused with code 4006: report a checkpoint first.
    ServerTask<StoryNodeCompleteResultModel> ReportNodeComplete(const StoryNodeCompleteRequest& request) const;
};

}  // namespace ReZazerove
