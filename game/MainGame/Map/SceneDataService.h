#pragma once
#include "GameServerApi/Career/SceneModels.h"
#include "MainGame/Core/AuthorityFetch.h"
#include "assets/AssetType.h"

namespace ReZazerove {
struct SceneUnlockFact;
}

namespace MainGame {

// A venue of the town.
struct SceneDataEntry {
    // From the catalog of scenes.
    int32_t sceneId = 0;
    std::string sceneCode;
    std::string sceneName;  // under which it is loaded
    std::string nameKey;
    AssetReference<Sprite> thumbnailReference;
    // From the server.
    int32_t energyCost = 0;
    bool isUnlocked = false, canUnlock = false, isActive = true;
    bool accessStateValid = false;  // the last list has named it; only then does `canUnlock` count
    bool wasShut = false;           // by the last list that came: neither open, nor to be opened
};

// The town's venues, and which of them are open to the player. The entries stay where they are for good. Every unlock
// is a SceneUnlockStateChangedSignal, every chance for one a SceneUnlockableSignal, every change of the tasks a
// SceneStoryHintChangedSignal.
class SceneDataService : public DataService {
public:
    static constexpr double RetryDelaySeconds = 1;
    static constexpr int MaxRefreshAttempts = 2;

    static SceneDataService& Current();
    SceneDataService();

    const std::vector<SceneDataEntry>& Entries() const { return entries; }
    const SceneDataEntry* TryGetBySceneName(std::string_view sceneName) const;
    const SceneDataEntry* TryGetBySceneId(int32_t sceneId) const;
    const SceneDataEntry* TryGetBySceneCode(std::string_view sceneCode) const;
    int32_t GetSceneIdByName(std::string_view sceneName) const;  // 0 for an unknown one
    bool IsUnlocked(int32_t sceneId) const;
    bool IsAccessStateValid(int32_t sceneId) const;
    Event<>& AccessChanged() { return refresh.CacheChanged; }  // a list has come, perhaps long after one has failed

    Answer<bool> LoadFromServer();  // at login: one try
    // Two tries. When both fail, what is unlocked stays so, and nothing else can be until a refresh has worked.
    Answer<bool> RefreshFromServer();
    Command<GameSceneUnlockResultModel> UnlockScene(int32_t sceneId);  // one that was unlocked already is a success

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots unlocks{*this};  // by venue

private:
    void BuildLocalTable();
    void Forget() override;
    std::string_view ResetLine() const override { return "登出重置完成（准入态归零，事实订阅保留）"; }
    TaskOf<bool> Load();
    TaskOf<bool> Refresh();
    void Merge(const std::vector<SceneModel>& scenes);
    CommandTask<GameSceneUnlockResultModel> SendUnlock(int32_t sceneId);
    void OnSceneUnlockFact(const SceneUnlockFact& fact);

    std::vector<SceneDataEntry> entries;
    DataCache accessState;
    AuthorityFetch refresh{*this, accessState, {}, [this] { return Refresh(); }};
};

}  // namespace MainGame
