/*
 * Keeps one table of venues, built from the catalog when the service is made, and lays the
 * server's access state over it. Lists come through Load at login and through Refresh later; both
 * hand them to Merge, which updates the entries and then signals what has opened or can now be
 * opened. An unlock goes to the server first and becomes a SceneUnlockFact, whose handler marks
 * the entry, and then a new list is fetched. Both ways end in the same
 * SceneUnlockStateChangedSignal, so a listener need not know which of them brought the news.
 */
#include "MainGame/Map/SceneDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Map/SceneCatalogSO.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {
namespace {

constexpr std::string_view NoHub = "创建 API Hub 失败: ";

ServerTask<std::vector<SceneModel>> GetSceneList(const GameServerApiHub& hub) {
    return hub.scene.GetSceneList();
}

// Of two entries with the same key the later counts.
const SceneDataEntry* FindLast(const std::vector<SceneDataEntry>& entries, std::string SceneDataEntry::* member,
                               std::string_view key) {
    // The search runs from the back, which makes the later entry win. An empty key gives null even
    // if some entry has an empty name or code.
    const auto found = std::ranges::find(entries.rbegin(), entries.rend(), key, member);
    return key.empty() || found == entries.rend() ? nullptr : &*found;
}

}  // namespace

SceneDataService& SceneDataService::Current() {
    return Application::Current().Service<SceneDataService>();
}

SceneDataService::SceneDataService() : DataService("SceneDataService") {
    BuildLocalTable();
    On(&SceneDataService::OnSceneUnlockFact);
    OnInvalidated(DomainId::Scene, "场景域", "触发权威重拉", [this] { RefreshFromServer(); });
    TaskDataCache::Current().CacheUpdated.Add({this, [] { SignalBus::Publish(SceneStoryHintChangedSignal{}); }});
    // It may open a venue, which a list that is on its way does not know.
    SignalBus::Subscribe<TaskClaimedSignal>({this, [this](auto&) { refresh.RefreshFromServer(); }});
}

void SceneDataService::BuildLocalTable() {
    const auto catalog = ConfigRegistry::Get<SceneCatalogSO>(SceneCatalogSO::ResourcesPath);
    if (!catalog) return Log::Warning("{}SceneCatalogSO 未加载或 Entries 为空", LogPrefix);
    for (const auto& row : catalog->entries) {
        // An earlier entry with this id gives way, so ids stay unique in the table: rows 1, 2, 1
        // leave 2, 1, with the data of the last row.
        std::erase_if(entries, [&](const SceneDataEntry& earlier) { return earlier.sceneId == row.sceneId; });
        entries.push_back({row.sceneId, row.sceneCode, row.sceneName, row.nameKey, row.thumbnailReference});
    }
    Log::Info("{}本地建表完成：{} 个场景", LogPrefix, entries.size());
}

// Only the access state goes; the entries and what the catalog gave them stay for the next
// session. With `canUnlock` and `wasShut` both false, the first list of that session finds nothing
// to compare with, and so announces no venue as news.
void SceneDataService::Forget() {
    accessState.ClearSilently();
    for (SceneDataEntry& entry : entries) {
        entry.isUnlocked = entry.canUnlock = entry.accessStateValid = entry.wasShut = false;
        entry.isActive = true;
    }
}

// ---- The table

const SceneDataEntry* SceneDataService::TryGetBySceneName(std::string_view sceneName) const {
    return FindLast(entries, &SceneDataEntry::sceneName, sceneName);
}

const SceneDataEntry* SceneDataService::TryGetBySceneCode(std::string_view sceneCode) const {
    return FindLast(entries, &SceneDataEntry::sceneCode, sceneCode);
}

const SceneDataEntry* SceneDataService::TryGetBySceneId(int32_t sceneId) const {
    return FirstWith(entries, &SceneDataEntry::sceneId, sceneId);
}

int32_t SceneDataService::GetSceneIdByName(std::string_view sceneName) const {
    const SceneDataEntry* entry = TryGetBySceneName(sceneName);
    return entry ? entry->sceneId : 0;
}

bool SceneDataService::IsUnlocked(int32_t sceneId) const {
    const SceneDataEntry* entry = TryGetBySceneId(sceneId);
    return entry && entry->isUnlocked;
}

bool SceneDataService::IsAccessStateValid(int32_t sceneId) const {
    const SceneDataEntry* entry = TryGetBySceneId(sceneId);
    return entry && entry->accessStateValid;
}

// ---- The server's word

Answer<bool> SceneDataService::LoadFromServer() {
    InitializeForSession();
    return Run(Load());
}

TaskOf<bool> SceneDataService::Load() {
    // A failure here leaves the entries as they are, unlike one in Refresh, which takes
    // `canUnlock` back.
    const auto scenes = co_await Ask(NoHub, GetSceneList);
    if (!scenes) Log::Warning("{}获取场景列表失败: {}（本地表保持默认状态）", LogPrefix, scenes.errorMessage);
    // An empty list is passed over, since Merge would take it as naming no venue and clear
    // `accessStateValid` everywhere.
    if (scenes.data && !scenes.data->empty()) Merge(*scenes.data);
    // The first list: until one has come, every venue counts as locked.
    Refetches::Current().Note(*this, scenes || accessState.IsLoaded(), [this] {
        // Asked again, since a list may have come in the meantime.
        if (!accessState.IsLoaded()) LoadFromServer();
    });
    co_return scenes.IsSuccess();
}

Answer<bool> SceneDataService::RefreshFromServer() {
    if (refresh.IsBusy()) Log::Info("{}场景列表刷新在途，本次调用并入当前请求", LogPrefix);
    return refresh.StartFetch();
}

TaskOf<bool> SceneDataService::Refresh() {
    for (int attempt = 1; attempt <= MaxRefreshAttempts; ++attempt) {
        // The pause stands before a retry and not after a failure, so the last failure is reported
        // without a further wait.
        if (attempt > 1) {
            Log::Warning("{}场景列表拉取重试（第 {}/{} 次）", LogPrefix, attempt, MaxRefreshAttempts);
            co_await Seconds(RetryDelaySeconds, Clock::Real);
        }
        const auto scenes = co_await Ask(NoHub, GetSceneList);
        // Merge is given the data unchecked on the next line, so an answer without data must not
        // get past here.
        if (!Received(scenes, "获取场景列表失败: ")) continue;
        Merge(*scenes.data);
        co_return true;
    }
    // `isUnlocked` stays, so open venues remain open. `wasShut` stays too: a venue that could be
    // unlocked before the failure is not announced a second time when the next list says so again.
    for (SceneDataEntry& entry : entries) entry.canUnlock = entry.accessStateValid = false;
    Log::Warning("{}场景列表拉取失败（共 {} 次），未解锁场景暂不可入", LogPrefix, MaxRefreshAttempts);
    co_return false;
}

// Takes over a list from the server. Venues that the catalog lacks are passed over; entries that
// the list lacks keep their old values but lose `accessStateValid`.
void SceneDataService::Merge(const std::vector<SceneModel>& scenes) {
    for (SceneDataEntry& entry : entries) entry.accessStateValid = false;
    std::vector<int32_t> opened, unlockable;  // the first by an unlock whose answer was lost
    for (const SceneModel& scene : scenes) {
        SceneDataEntry* entry = FirstWith(entries, &SceneDataEntry::sceneId, scene.sceneId);
        if (!entry) continue;
        // Compared before the fields below are overwritten. A venue counts as opened only if it
        // was known as unlockable, so those that are already open in the first list of a session
        // raise no signal.
        if (entry->canUnlock && !entry->isUnlocked && scene.isUnlocked) opened.push_back(scene.sceneId);
        const bool isShut = !scene.isUnlocked && !scene.canUnlock;
        // The exchange stores the new state and yields the old one. A venue that is shut in one
        // list and unlockable in the next is announced once; in a third list that says the same,
        // `wasShut` is already false.
        if (std::exchange(entry->wasShut, isShut) && scene.canUnlock && !scene.isUnlocked)
            unlockable.push_back(scene.sceneId);
        entry->isUnlocked = scene.isUnlocked;
        entry->energyCost = scene.energyCost;
        entry->canUnlock = scene.canUnlock;
        entry->isActive = scene.isActive != 0;
        entry->accessStateValid = true;
    }
    Log::Info("{}后端状态回填 {} 个场景", LogPrefix, scenes.size());
    // Signals wait until the whole list is in, so that a listener who asks this service does not
    // see some venues new and others old.
    for (const int32_t sceneId : opened) SignalBus::Publish(SceneUnlockStateChangedSignal{sceneId});
    for (const int32_t sceneId : unlockable) SignalBus::Publish(SceneUnlockableSignal{sceneId});
}

// ---- Unlocking

Command<GameSceneUnlockResultModel> SceneDataService::UnlockScene(int32_t sceneId) {
    // Ids start at 1, so anything lower is answered at once, without a request.
    if (sceneId <= 0) return Command<GameSceneUnlockResultModel>::Ready(NotSent(""));
    const std::string venue = std::to_string(sceneId);
    if (unlocks.IsBusy(venue)) Log::Warning("{}解锁请求在途，忽略重复调用 sceneId={}", LogPrefix, sceneId);
    // The slot's key is the id as text. SceneUnlockTipWindow passes the same form to WaitsFor, so
    // the two must change together.
    return unlocks.Run(SendUnlock(sceneId), venue);
}

CommandTask<GameSceneUnlockResultModel> SceneDataService::SendUnlock(int32_t sceneId) {
    // If the answer is lost, the table settles the matter: `refetch` brings a new list and
    // `hasHappened` looks there whether the venue is open.
    auto unlocked = co_await AskUntilKnown(NoHub, [=](auto& hub) { return hub.scene.UnlockScene(sceneId); },
                                           {.twice = Twice::IsAnswered,
                                            .refetch = [this] { return refresh.Reconcile(); },
                                            .hasHappened = [=, this] { return IsUnlocked(sceneId); }});
    if (!unlocked) {
        Log::Warning("{}场景 sceneId={} 解锁失败: {}", LogPrefix, sceneId, unlocked.errorMessage);
        co_return unlocked;
    }
    // A success may come without data. The line below reads `alreadyUnlocked`, so a result with
    // just the id takes its place.
    if (!unlocked.data) unlocked.data = GameSceneUnlockResultModel{.sceneId = sceneId};
    Log::Info(
        Format("{0}场景 sceneId={1} 解锁成功 alreadyUnlocked={2}", LogPrefix, sceneId, unlocked.data->alreadyUnlocked));
    // The fact goes first: its handler discards a list that is on its way, and the fetch started
    // after it is to survive.
    PublishFact(SceneUnlockFact{.sceneId = sceneId});
    refresh.StartFetch();
    co_return unlocked;
}

// Handles the player's own unlocks and pushed ones alike. The signal goes out even if the entry
// was open already or is not in the table, so listeners must bear hearing of one venue twice, say
// from Merge and then from here.
void SceneDataService::OnSceneUnlockFact(const SceneUnlockFact& fact) {
    SceneDataEntry* entry = FirstWith(entries, &SceneDataEntry::sceneId, fact.sceneId);
    const bool isNews = entry && First(entry->isUnlocked);
    if (isNews) refresh.Supersede();  // a list that is on its way would lock it again
    Log::Info("{}场景解锁 sceneId={}（本地表{}）", LogPrefix, fact.sceneId, isNews ? "已更新" : "未收录/已解锁");
    SignalBus::Publish(SceneUnlockStateChangedSignal{fact.sceneId});
}

}  // namespace MainGame
