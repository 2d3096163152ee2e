/*
 * Keeps the stage cache in step with the server in two ways: a fetch replaces the whole snapshot,
 * and a paid step writes its result over the one that is there. A step first makes sure of a
 * snapshot and keeps a copy, so that a lost answer can be settled by comparing the cache with that
 * copy. Pushes about the stage write nothing themselves, they only start another fetch.
 */
#include "MainGame/Map/StageDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// Tuples compare from the left, so the level outweighs the tables, and these the people: (3, 0, 0)
// lies beyond (2, 5, 25).
auto Place(const StageProgressModel& progress) {
    return std::tuple(progress.currentLevel, progress.unlockedTables, progress.recruitedPeople);
}

// What the server would have answered, but for the balance.
AdvanceStageResultModel StepBetween(const StageProgressModel& before, const StageProgressModel& after) {
    using Action = StageAdvanceAction;
    // The level is tested first, since counts of tables from two different levels cannot be
    // compared. When neither level nor tables grew, a person is what remains.
    const std::string_view done = after.currentLevel > before.currentLevel       ? Action::AdvanceLevel
                                  : after.unlockedTables > before.unlockedTables ? Action::UnlockTable
                                                                                 : Action::RecruitPerson;
    const std::string_view next = after.canAdvanceLevel    ? Action::AdvanceLevel
                                  : after.canUnlockTable   ? Action::UnlockTable
                                  : after.canRecruitPerson ? Action::RecruitPerson
                                                           : Action::MaxLevel;
    return {.action = std::string(done),
            .currentLevel = after.currentLevel,
            .maxLevel = after.maxLevel,
            .unlockedTables = after.unlockedTables,
            .recruitedPeople = after.recruitedPeople,
            .nextUnlockType = std::string(next),
            .nextUnlockPrice = after.tableUnlockCost};
}

}  // namespace

StageDataService& StageDataService::Current() {
    return Application::Current().Service<StageDataService>();
}

StageDataService::StageDataService() : CachedDataService("StageDataService", StageDataCache::Current(), {}) {
    OnInvalidated(DomainId::Stage, "关卡域", "触发权威对账", [this] { RefreshFromServer(); });
    On(&StageDataService::OnStageLevelCompleted);
}

TaskOf<bool> StageDataService::FetchAuthority() {
    const auto progress =
        co_await Ask("创建 API Hub 失败（保留旧缓存）: ", [](auto& hub) { return hub.stage.GetStageProgress(); });
    // A failed answer leaves before Replace, so the old snapshot stays in use.
    if (!Received(progress, "获取关卡进度失败（保留旧缓存）: ")) co_return false;
    cache.Replace(*progress.data);
    Log::Info("{}关卡进度写入缓存: level={}, tables={}", LogPrefix, progress.data->currentLevel,
              progress.data->availableTables);
    co_return true;
}

void StageDataService::OnStageLevelCompleted(const StageLevelCompletedFact& fact) {
    const auto told = [](std::optional<int32_t> level) { return level ? std::to_string(*level) : "<none>"; };
    Log::Info("{}收到关卡完成事实（completed={}, new={}），触发权威对账", LogPrefix, told(fact.completedLevel),
              told(fact.newLevel));
    RefreshFromServer();
}

// ---- The next step

Command<AdvanceStageResultModel> StageDataService::Advance() {
    // Read before Run, as the slot may be busy with this very call afterwards.
    const bool isDoubleTap = advances.IsBusy();
    const auto advance = advances.Run(SendAdvance());
    // Only the call that found the slot free attaches Tell, so a double tap brings no second
    // message.
    if (isDoubleTap)
        Log::Info("{}推进请求在途，忽略重复点击。", LogPrefix);
    else
        Tell(advance, {.pending = "推进请求无响应"}, {}, Because("推进失败", "推进失败: {{err}}"));
    return advance;
}

CommandTask<AdvanceStageResultModel> StageDataService::SendAdvance() {
    // The copy below dereferences the snapshot, so there must be one before anything is paid.
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    const StageProgressModel before = *cache.Progress();
    const PurseSoFar purse;
    auto advanced =
        co_await AskUntilKnown("推进创建 API Hub 失败: ", [](auto& hub) { return hub.stage.AdvanceStage(); },
                               {.refetch = [this] { return ReconcileBelongingsAnd(*this); },
                                .hasHappened = [=, this] { return Place(*cache.Progress()) > Place(before); }});
    if (!advanced) {
        Log::Warning("{}推进失败: {}", LogPrefix, advanced.errorMessage);
        co_return advanced;
    }
    // Success without data means that the refetched cache gave the proof. The result is read off
    // that cache, so it is not written back.
    if (!advanced.data) {
        advanced.data = StepBetween(before, *cache.Progress());
        co_return advanced;
    }
    Supersede();
    // Raises the cache's change before this command ends; a listener sees the new counts while the
    // step still counts as under way.
    cache.ApplyAdvance(*advanced.data);
    // The result does not tell how many tables a level has.
    if (advanced.data->currentLevel != before.currentLevel) StartFetch();
    AdvanceCompleted(advanced.data->balanceAfter);
    purse.RefreshIfOvertaken();
    co_return advanced;
}

void StageDataService::AdvanceCompleted(std::optional<double> balanceAfter) {
    // An empty optional compares less than any number, so a balance that was not told and a
    // negative one both publish nothing.
    if (balanceAfter >= 0) PublishFact(CoinBalanceChangedFact{.balanceAfter = balanceAfter});
}

}  // namespace MainGame
