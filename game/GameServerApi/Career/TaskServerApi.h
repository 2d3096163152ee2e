#pragma once
#include "GameServerApi/Career/TaskModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Tasks and their rewards, in the words of the design table.
class TaskServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<GameTaskListResultModel> GetTaskList() const;
    // After an unknown outcome, say the same event id again: the server pays once. `templateIdFallback` is the task's
    // template in the last list, for answers that name none; 0 when unknown. A success without data paid nothing.
    ServerTask<TaskClaimResultModel> ClaimTask(int32_t taskId, std::optional<std::string> clientEventId,
                                               int32_t templateIdFallback) const;
};

}  // namespace ReZazerove
