/*
 * Keeps the list of active dispatches in step with the server and sends the two commands that
 * change it, start and claim. A fetched list goes into the cache, after which OnApplied tells the
 * listeners and sets one timer for the next return. Each command runs in a slot, asks the server,
 * and uses a fresh list to settle whether it has happened when the answer is lost. A success is
 * then spread as signals and facts, from which this service and others refresh themselves.
 */
#include "MainGame/Team/DispatchDataService.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Countdown.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/formats/Format.h"

namespace MainGame {

// An id below 1 names no particular member, and DispatchWindow takes it as news for everyone.
static void PublishStateChanged(int32_t relationId) {
    SignalBus::Publish(DispatchStateChangedSignal{relationId});
}

DispatchDataService& DispatchDataService::Current() {
    return Application::Current().Service<DispatchDataService>();
}

DispatchDataService::DispatchDataService()
    : CachedDataService("DispatchDataService", DispatchDataCache::Current(),
                        {.order = FetchPolicy::Order::QueuedStarterCache}) {
    On<FriendDispatchFinishedFact>([this](auto&) { RefreshFromServer(); });
    On<FriendDowngradedFact>([this](auto&) { RefreshFromServer(); });  // who leaves the team comes home
    OnInvalidated(DomainId::Dispatch, "派遣域", "触发权威对账", [this] { RefreshFromServer(); });
}

// ---- Who is away

const ActiveDispatchModel* DispatchDataService::TryGetActiveDispatch(int32_t relationId) const {
    return relationId >= 1 && cache.IsLoaded() ? cache.TryGetActive(relationId) : nullptr;
}

const std::vector<ActiveDispatchModel>* DispatchDataService::TryGetActiveDispatches() const {
    return cache.IsLoaded() ? &cache.ActiveDispatches() : nullptr;
}

int32_t DispatchDataService::GetRemainingSeconds(const ActiveDispatchModel* dispatch) {
    return dispatch ? SecondsUntil(dispatch->localDeadlineUtc, dispatch->remainSeconds) : 0;
}

TaskOf<bool> DispatchDataService::FetchAuthority() {
    auto active = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.dispatch.GetActiveDispatches(); });
    // Leaving before ReplaceAll keeps the old list in place when the fetch fails.
    if (!Received(active, "获取活跃派遣失败（保留旧缓存）: ")) co_return false;
    cache.ReplaceAll(std::move(*active.data));
    co_return true;
}

void DispatchDataService::OnApplied() {
    PublishStateChanged(0);
    // The old wait was reckoned from the list that has just been replaced, so it is stopped before
    // a new one starts. There is one wait at a time, for the earliest return.
    awaitingReturn.Stop();
    awaitingReturn = Start(AskForWhoIsDue());
}

// The push that tells of a return may get lost, and the server's clock be behind.
Task DispatchDataService::AskForWhoIsDue() {
    constexpr double PushSeconds = 5, Never = std::numeric_limits<double>::infinity();
    // Finds the shortest time left among those not yet back. With 40 and 600 seconds left it waits
    // 45 seconds, then refreshes; the list that this brings starts the next wait through
    // OnApplied.
    double left = Never;
    for (const ActiveDispatchModel& each : cache.ActiveDispatches())
        if (each.status != ReadyToClaim) left = std::min<double>(left, GetRemainingSeconds(&each));
    // With nobody still away, left has stayed infinite, and there is nothing to wait for.
    if (left == Never) co_return;
    co_await Seconds(left + PushSeconds, Clock::Real);
    RefreshFromServer();
}

// ---- Out and home

Command<StartDispatchResult> DispatchDataService::StartDispatch(const std::string& relationId, int32_t dispatchDuration,
                                                                std::optional<int32_t> sceneId) {
    // The slot's key must be the one that the buttons give to WaitsFor: the relation id for
    // starts, the dispatch id for claims.
    return starts.Run(SendStart(relationId, dispatchDuration, sceneId), relationId);
}

// Takes the id by value, because the lambdas below refer to it across each co_await, when the
// caller's string may be gone.
CommandTask<StartDispatchResult> DispatchDataService::SendStart(std::string relationId, int32_t dispatchDuration,
                                                                std::optional<int32_t> sceneId) {
    const auto request = [&](auto& hub) { return hub.dispatch.StartDispatch(relationId, dispatchDuration, sceneId); };
    // Looks the member up anew at each call, since a reconcile in between replaces the list and
    // would leave an earlier pointer dangling.
    const auto mine = [&] { return cache.TryGetActive(relationId); };
    auto started = co_await AskUntilKnown("创建 API Hub 失败（开始派遣）: ", request,
                                          {.twice = Twice::IsRefused,
                                           .refetch = [this] { return Reconcile(); },
                                           .hasHappened = [&] { return mine() != nullptr; }});
    if (!started) {
        RefreshFromServer();  // the member may be away already
        co_return started;
    }
    // A start can be known to have succeeded only from the refreshed list, and then has no data.
    // The request itself fills the gap, with the finish time from the cache, or an empty one if
    // the member is not found there.
    if (!started.data)
        started.data = {.relationId = relationId,
                        .dispatchDuration = dispatchDuration,
                        .expectedFinishTime = mine() ? mine()->expectedFinishTime : ""};

    const int32_t id = ParseInt(started.data->relationId).value_or(0);
    starts.KeepBusy(Reconcile(), relationId);  // the button shows the wait until it gives way to the journey
    SignalBus::Publish(DispatchStartedSignal{id, started.data->dispatchDuration, started.data->expectedFinishTime});
    PublishStateChanged(id);
    co_return started;
}

Command<ClaimDispatchResult> DispatchDataService::ClaimDispatch(const std::string& relationId,
                                                                const std::string& dispatchId) {
    return claims.Run(SendClaim(relationId, dispatchId), dispatchId);
}

CommandTask<ClaimDispatchResult> DispatchDataService::SendClaim(std::string relationId, std::string dispatchId) {
    const int32_t id = ParseInt(relationId).value_or(0);
    // The reverse of the test for a start: a claimed dispatch is gone from the list. It goes by
    // the dispatch id, as the same member could be away on another dispatch.
    const auto hasDelivered = [&] {
        return !FirstWith(cache.ActiveDispatches(), &ActiveDispatchModel::dispatchId, dispatchId);
    };
    auto claimed = co_await AskUntilKnown(
        "创建 API Hub 失败（领取派遣）: ",
        [&](auto& hub) { return hub.dispatch.ClaimDispatch(relationId, dispatchId); },
        {.twice = Twice::IsRefused, .refetch = [this] { return ReconcileClaim(); }, .hasHappened = hasDelivered});
    if (!claimed) {
        RefreshFromServer();  // it may have been claimed or called off already
        co_return claimed;
    }

    // A success without data goes on with a default result, so that the inventory and finished
    // facts still go out.
    const ClaimDispatchResult result = claimed.data.value_or(ClaimDispatchResult());
    PublishFact(InventoryChangedFact{});
    // Only a balance above zero is passed on; zero is not announced as the player's new balance.
    if (result.playerGoldWealth > 0) PublishFact(GoldBalanceChangedFact{.balanceAfter = result.playerGoldWealth});
    // This service hears it too, and fetches the list.
    PublishFact(
        FriendDispatchFinishedFact{.relationId = id >= 1 ? std::optional(id) : std::nullopt, .dispatchId = dispatchId});
    if (result.pairEliminatedCount > 0)
        PublishFact(FriendDCollisionFact{.pairs = result.pairEliminatedCount, .source = "dispatch_claim"});
    PublishStateChanged(id);
    UserProfileRefresher::Refresh();  // coins may be among the goods, and the D may have raised the player's rank
    StarPromotionService::Current().NotifyPromotionChanged();
    co_return claimed;
}

// Refetches what a claim may have changed, to settle a lost answer. The roster's reconcile is set
// going before the belongings and this list are awaited, so that they need not run one after the
// other. The roster is awaited even if the rest has failed, and the result is true only if both
// succeeded.
TaskOf<bool> DispatchDataService::ReconcileClaim() {
    StarPromotionService::Current().NotifyPromotionChanged();
    const Answer<bool> roster = Run(FriendDataService::Current().Reconcile());
    const bool isWhole = co_await ReconcileBelongingsAnd(*this);
    co_return co_await roster&& isWhole;
}

}  // namespace MainGame
