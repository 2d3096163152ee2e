/*
 * Writes the badges of achievements, sign-in and training into the red-dot tree. Initialize turns
 * following on, a first value comes from a fetch or the cache, and events of the data services
 * bring the later ones. They pass through SetRedDot, which drops them while following is off, so
 * subscriptions may outlast Dispose.
 */
#include "MainGame/Reminders/RedDotServices.h"

#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "MainGame/Signin/SigninDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

void RedDotService::SetRedDot(int count, std::string_view reason) const {
    if (!isFollowing) return;
    auto* redDot = ServiceContainer::Find<IRedDotModule>();
    // The count is not kept for later; the badge waits for the next change.
    if (!redDot) return Log::Warning("[{}] IRedDotModule 未注册，{}红点本次未写入", badge.service, badge.subject);
    redDot->SetCount(badge.node, count);
    Log::Info("[{}] 红点更新（{}）: {}", badge.service, reason, count);
}

// Following ends first, so that a late event cannot light the badge again. The zero is written
// directly, because SetRedDot would now refuse it.
void RedDotService::Dispose() {
    isFollowing = false;
    refreshing.Stop();
    if (auto* redDot = ServiceContainer::Find<IRedDotModule>()) redDot->SetCount(badge.node, 0);
}

void FetchedRedDotService::Initialize() {
    // Must be set before the fetch starts, or its result would be dropped.
    isFollowing = true;
    source.changed.AddOnce({this, &FetchedRedDotService::OnStateChanged});
    if (!refreshing.Running()) refreshing = Application::Current().Start(RefreshFromServer());
}

// If the fetch fails, the badge keeps its count instead of going out on a guess.
Task FetchedRedDotService::RefreshFromServer() {
    if (co_await source.fetch.AwaitAuthoritative(false)) co_return SetRedDot(source.count(), source.fetchedReason);
    Log::Warning("[{}] {}", badge.service, source.unavailableLine);
}

// ---- The three

AchievementRedDotService& AchievementRedDotService::Current() {
    return Application::Current().Service<AchievementRedDotService>();
}

// The count function captures nothing, since Source holds a plain function pointer. It asks the
// data service anew at every change.
AchievementRedDotService::AchievementRedDotService()
    : FetchedRedDotService({"AchievementRedDotService", RedDotNodeKeys::Achievement, "成就"},
                           {.fetch = AchievementDataService::Current(),
                            .changed = AchievementDataService::Current().StateChanged,
                            .count = [] { return AchievementDataService::Current().ClaimableCount(); },
                            .fetchedReason = "列表对账",
                            .unavailableLine = "成就数据不可用，红点本次不更新"}) {}

SigninRedDotService& SigninRedDotService::Current() {
    return Application::Current().Service<SigninRedDotService>();
}

SigninRedDotService::SigninRedDotService()
    : FetchedRedDotService({"SigninRedDotService", RedDotNodeKeys::Signin, "签到"},
                           {.fetch = SigninDataService::Current(),
                            .changed = SigninDataService::Current().StateChanged,
                            .count = [] { return SigninDataService::Current().CanSigninToday() ? 1 : 0; },
                            .fetchedReason = "status 查询",
                            .unavailableLine = "签到状态不可用，红点本次不更新"}) {}

TrainRedDotService& TrainRedDotService::Current() {
    return Application::Current().Service<TrainRedDotService>();
}

// Subscribed once here, and without effect until Initialize turns following on.
TrainRedDotService::TrainRedDotService() : RedDotService({"TrainRedDotService", RedDotNodeKeys::Train, "培训"}) {
    TrainingDataCache& cache = TrainingDataCache::Current();
    cache.SelfStateChanged.Add({this, [this] { ApplyFromCache("状态变化"); }});
    cache.SelfSettled.Add({this, [this](const MarkVideoWatchedResult&) { SetRedDot(0, "看视频结算"); }});
}

// Shows what the cache knows at once; a later change of state corrects it.
void TrainRedDotService::Initialize() {
    isFollowing = true;
    ApplyFromCache("Initialize");
    TrainingDataService::Current().EnsureSelfLoaded();
}

// A pending video lights the badge whatever the phase. Phases other than VideoPending and Idle
// leave it as it is.
void TrainRedDotService::ApplyFromCache(std::string_view reason) const {
    const TrainingDataCache& cache = TrainingDataCache::Current();
    if (cache.SelfPendingVideo() || cache.SelfPhase() == SelfTrainingPhase::VideoPending)
        SetRedDot(1, reason);
    else if (cache.SelfPhase() == SelfTrainingPhase::Idle)
        SetRedDot(0, reason);
}

}  // namespace MainGame
