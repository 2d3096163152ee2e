/*
 * Reads venues and their state, and runs a match through its two steps. EnterScene opens the match
 * and returns its matchId, and SettleMinigame closes it with that id. Calls about one venue put
 * the scene id in the address through Path.
 */
#include "GameServerApi/Career/SceneServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

ServerTask<std::vector<SceneModel>> SceneServerApi::GetSceneList() const {
    return Get(endpoints->sceneList);
}

ServerTask<std::vector<SceneFriendModel>> SceneServerApi::GetSceneFriends(int32_t sceneId) const {
    return Get(Path(endpoints->sceneFriends, {sceneId}));
}

ServerTask<SceneAccessModel> SceneServerApi::GetSceneAccess(int32_t sceneId) const {
    return Get(Path(endpoints->sceneAccess, {sceneId}));
}

ServerTask<GameSceneStageProgressModel> SceneServerApi::GetSceneProgress(int32_t sceneId) const {
    return Get(Path(endpoints->sceneProgress, {sceneId}));
}

ServerTask<GameSceneUnlockResultModel> SceneServerApi::UnlockScene(int32_t sceneId) const {
    return Post(Path(endpoints->sceneUnlock, {sceneId}), UnlockSceneRequest());
}

ServerTask<GameSceneEnterResultModel> SceneServerApi::EnterScene(int32_t sceneId,
                                                                 const std::string& clientEventId) const {
    // The event id goes into the query while the body stays an empty record. A retry has to pass
    // the same id again, so the caller must keep it until the outcome is known; a fresh id would
    // make it a new entry.
    return Post(Path(endpoints->sceneEnter, {sceneId}), EnterSceneRequest(), Query({{"clientEventId", clientEventId}}))
        .Needs(!clientEventId.empty(), "clientEventId 不能为空");
}

ServerTask<GameMatchSettleResultModel> SceneServerApi::SettleMinigame(const std::string& matchId,
                                                                      const std::string& result) const {
    // No scene id is sent: the matchId alone tells which match is meant. `result` is passed on as
    // given, so the caller is responsible for its spelling.
    return Post(endpoints->sceneSettle, SettleMinigameRequest{matchId, result})
        .Needs(!IsBlank(matchId), "matchId 不能为空");
}

}  // namespace ReZazerove
