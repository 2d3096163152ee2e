#pragma once
#include "GameServerApi/Account/GmModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Commands of the developers' console, for test servers. The server's own code and text come with the outcome.
class GmServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<GmTaskAdvanceData> AdvanceTask(const std::string& command) const;  // "main_0005": up to this task
    ServerTask<GmStageClearData> ClearStage(int32_t sceneId, int32_t level) const;
    ServerTask<GmManagementLevelData> SetManagementLevel(int32_t level) const;
    ServerTask<GmStageUnlockData> UnlockStage(int32_t level) const;
    ServerTask<GmTestMailData> SendTestMail(std::optional<std::string> typeIdentifier, int32_t count) const;
    // Nothing leaves a time as it is; a life of 0 seconds ends at once.
    ServerTask<GmLifeWeaknessData> SetLifeWeakness(std::optional<int32_t> lifeRemainingSeconds,
                                                   std::optional<int32_t> weaknessElapsedSeconds,
                                                   bool resetLoseDownlineMark, bool revive) const;
};

}  // namespace ReZazerove
