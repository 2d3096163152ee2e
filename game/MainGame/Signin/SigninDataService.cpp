/*
 * Fetches the sign-in status into SigninDataCache and carries out the claim. A successful claim
 * with data is first written into the cache locally and announced to listeners, and then checked
 * by a new fetch. A failed fetch leaves the cached status untouched.
 */
#include "MainGame/Signin/SigninDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Signals.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Log.h"

namespace MainGame {

SigninDataService& SigninDataService::Current() {
    return Application::Current().Service<SigninDataService>();
}

SigninDataService::SigninDataService()
    : CachedDataService("SigninDataService", SigninDataCache::Current(),
                        {.order = FetchPolicy::Order::QueuedStarterCache}) {
    OnInvalidated(DomainId::Signin, "签到域", "触发权威对账", [this] { RefreshFromServer(); });
}

// Returns a copy with the day's own rewards first and those of the milestones after them; it is
// empty as long as there is no status.
std::vector<RewardItem> SigninDataService::RewardsOfToday() const {
    if (!cache.Status()) return {};
    const SigninTodayReward& today = cache.Status()->todayReward;
    std::vector<RewardItem> rewards = today.rewards;
    for (const SigninTodayMilestoneReward& milestone : today.milestoneRewards)
        rewards.insert(rewards.end(), milestone.rewards.begin(), milestone.rewards.end());
    return rewards;
}

TaskOf<bool> SigninDataService::FetchAuthority() {
    auto status = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.signin.GetSigninStatus(); });
    if (!Received(status, "获取签到状态失败（保留旧缓存）: ")) co_return false;
    Log::Info("{}权威对账完成: monthSigninCount={}, canSigninToday={}", LogPrefix, status.data->monthSigninCount,
              TrueOrFalse(status.data->canSigninToday));
    // The status is moved out here, so the log line above has to read it first.
    cache.ReplaceStatus(std::move(*status.data));
    co_return true;
}

Command<GameSigninClaimResultModel> SigninDataService::Signin() {
    return signins.Run(SendSignin());
}

CommandTask<GameSigninClaimResultModel> SigninDataService::SendSignin() {
    // Copied before anything is sent, because the refetch below can replace the status from which
    // the promise is read.
    const std::vector<RewardItem> promised = RewardsOfToday();
    auto claim = co_await AskUntilKnown("创建 API Hub 失败（签到）: ", [](auto& hub) { return hub.signin.Signin(); },
                                        {.twice = Twice::IsRefused,
                                         .refetch = [this] { return ReconcileBelongingsAnd(*this); },
                                         .hasHappened = [this] { return cache.Status()->todaySigned; }});
    if (!claim) co_return claim;
    // A claim may succeed without data, in which case the rewards promised beforehand stand in for
    // the answer. There is no count to mark the day with, so the local update below is skipped.
    if (!claim.data) {
        claim.data = {.rewards = AsGranted(promised)};
        co_return claim;
    }
    co_await AnnounceRewards(claim.data->rewards);
    // Comes before the marking, so that a fetch begun before the claim does not put its older
    // status over the new count. The fetch at the end then brings the server's own view.
    Supersede();
    cache.MarkSignedToday(claim.data->monthSigninCount);
    cache.NotifyChanged();
    PublishStateChanged();
    StartFetch();
    co_return claim;
}

void SigninDataService::PublishStateChanged() const {
    SignalBus::Publish(SigninStateChangedSignal{CanSigninToday()});
}

}  // namespace MainGame
