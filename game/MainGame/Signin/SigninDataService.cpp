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
                        {.order = FetchPolicy::Order::QueuedStarterCache}),
      signinSlot(*this, {.reconcile = [this] { return ReconcileBelongingsAnd(*this); }, .isRepeatable = true}) {}

TaskOf<bool> SigninDataService::FetchAuthority() {
    auto status = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.signin.GetSigninStatus(); });
    if (!Received(status, "获取签到状态失败（保留旧缓存）: ")) co_return false;
    Log::Info("{}权威对账完成: monthSigninCount={}, canSigninToday={}", LogPrefix, status.data->monthSigninCount,
              TrueOrFalse(status.data->canSigninToday));
    cache.ReplaceStatus(std::move(*status.data));
    co_return true;
}

Command<GameSigninClaimResultModel> SigninDataService::Signin() {
    return signinSlot.Run(SendSignin());
}

CommandTask<GameSigninClaimResultModel> SigninDataService::SendSignin() {
    auto claim = co_await Ask("创建 API Hub 失败（签到）: ", [](auto& hub) { return hub.signin.Signin(); });
    if (!Delivered(claim, "签到失败")) co_return claim;
    co_await AnnounceRewards(claim.data->rewards);
    Supersede();
    cache.MarkSignedToday();
    cache.NotifyChanged();
    PublishStateChanged();
    StartFetch();
    co_return claim;
}

void SigninDataService::PublishStateChanged() const {
    SignalBus::Publish(SigninStateChangedSignal{CanSigninToday()});
}

}  // namespace MainGame
