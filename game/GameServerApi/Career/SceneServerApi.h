#pragma once
#include "GameServerApi/Career/SceneModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The town's venues and their matches.
class SceneServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<std::vector<SceneModel>> GetSceneList() const;
    ServerTask<std::vector<SceneFriendModel>> GetSceneFriends(int32_t sceneId) const;
    ServerTask<SceneAccessModel> GetSceneAccess(int32_t sceneId) const;
    ServerTask<GameSceneStageProgressModel> GetSceneProgress(int32_t sceneId) const;
    ServerTask<GameSceneUnlockResultModel> UnlockScene(int32_t sceneId) const;
    // Costs energy. After an unknown outcome, say the same event id again: it is spent once.
    ServerTask<GameSceneEnterResultModel> EnterScene(int32_t sceneId, const std::string& clientEventId) const;
    // `result` is "win" or "fail". A match is settled once, however often it is said.
    ServerTask<GameMatchSettleResultModel> SettleMinigame(const std::string& matchId, const std::string& result) const;
};

}  // namespace ReZazerove
