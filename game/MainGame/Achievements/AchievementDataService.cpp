/*
 * Fetches the achievement list, lays the design table's content over it, caches it, and sends the
 * player's claims. An unlock push or an invalidation of the achievement domain triggers a refresh,
 * in which FetchAuthority fills the cache and OnApplied publishes the claimable count. A claim is
 * checked against the cache, then sent; when it succeeds with data, the cached item is marked at
 * once and a new fetch follows.
 */
#include "MainGame/Achievements/AchievementDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Achievements/AchievementConfigService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Signals.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

constexpr double TableWaitSeconds = 2;
constexpr std::string_view Category = NewPlatformDebugLog::CatTask;

void TraceFailure(int32_t achievementId, const RequestResult<AchievementClaimResultModel>& claim) {
    const bool hasReason = !claim && !claim.errorMessage.empty();
    NewPlatformDebugLog::Error(Category,
                               fmt::format("成就领奖失败 achievementId={} err={} result={} → "
                                           "玩家只会看到兜底文案「领取成就失败」（请对照同一次请求的 "
                                           "[NewPlatformDebug][HTTP] 行）",
                                           achievementId, hasReason ? claim.errorMessage : "<空（服务端未给出原因）>",
                                           claim.data ? "<有>" : "<null>"));
}

void TraceNotClaimable(const AchievementItemModel& item) {
    NewPlatformDebugLog::Warn(
        Category, fmt::format("成就领奖被本地前置校验拒绝 achievementId={} 本地status={}（要求 {}）→ "
                              "Toast「该成就当前不可领取」（此判定基于本地缓存，可能与服务端不一致，可对照同批 "
                              "GetAchievementList 的响应）",
                              item.achievementId, item.status, AchievementStatus::Claimable));
}

}  // namespace

AchievementDataService& AchievementDataService::Current() {
    return Application::Current().Service<AchievementDataService>();
}

AchievementDataService::AchievementDataService()
    : CachedDataService("AchievementDataService", AchievementDataCache::Current(),
                        {.order = FetchPolicy::Order::QueuedStarterCache}) {
    // The push serves as a trigger and nothing more: its id may be absent and goes to the log,
    // while the list is fetched whole.
    On<AchievementUnlockedFact>([this](auto& fact) {
        Log::Info("{}收到成就解锁推送（achievementId={}），触发权威对账", LogPrefix,
                  fact.achievementId ? std::to_string(*fact.achievementId) : "?");
        RefreshFromServer();
    });
    OnInvalidated(DomainId::Achievement, "成就域", "触发权威对账", [this] { RefreshFromServer(); });
}

TaskOf<bool> AchievementDataService::FetchAuthority() {
    auto list = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.achievement.GetAchievementList(); });
    // Leaving before ReplaceAll is what keeps the old list in use after a failed fetch.
    if (!Received(list, "获取成就列表失败（保留旧缓存）: ")) co_return false;
    // The outcome of the wait is ignored, so a slow table delays the list for a time but does not
    // hold it back. ApplyList has to come before the move below, which empties the fetched list.
    co_await AchievementConfigService::Current().WaitLoaded(TableWaitSeconds);
    AchievementConfigService::Current().ApplyList(*list.data);
    cache.ReplaceAll(std::move(*list.data));
    co_return true;
}

void AchievementDataService::OnApplied() {
    PublishStateChanged();
    Log::Info("{}权威对账完成: seriesCount={}, claimable={}", LogPrefix, cache.List() ? cache.List()->series.size() : 0,
              ClaimableCount());
}

void AchievementDataService::RelocalizeFromTable() {
    AchievementConfigService& table = AchievementConfigService::Current();
    // Without the table the items keep the texts they have.
    if (!table.IsLoaded()) return;
    for (AchievementItemModel* item : cache.AllItems()) table.ApplyContent(*item);
}

Command<AchievementClaimResultModel> AchievementDataService::ClaimAchievement(int32_t achievementId) {
    return claims.Run(SendClaim(achievementId), std::to_string(achievementId));
}

CommandTask<AchievementClaimResultModel> AchievementDataService::SendClaim(int32_t achievementId) {
    if (achievementId < 1) {
        NewPlatformDebugLog::Warn(Category, "成就领奖中止：achievementId 无效");
        co_return NotSent("成就 ID 无效");
    }
    // Refuses an item that the cache knows and does not hold as Claimable. An id that the cache
    // lacks, as before the first fetch, passes, and the server decides.
    if (const auto* item = TryGet(achievementId); item && item->status != AchievementStatus::Claimable) {
        TraceNotClaimable(*item);
        RequestResult<AchievementClaimResultModel> refused;
        refused.Fail(ServerErrorCode::Failure, GetText("该成就当前不可领取"), Fate::Refused);
        co_return refused;
    }
    // Looks the item up anew at each call: a refetch may replace the list, and a pointer kept from
    // before would dangle.
    const auto isClaimed = [=, this] {
        const AchievementItemModel* item = TryGet(achievementId);
        return item && item->status == AchievementStatus::Claimed;
    };
    auto claim = co_await AskUntilKnown(
        "创建 API Hub 失败（领取成就）: ", [=](auto& hub) { return hub.achievement.ClaimAchievement(achievementId); },
        {.twice = Twice::IsRefused,
         .refetch = [this] { return ReconcileBelongingsAnd(*this); },
         .hasHappened = isClaimed});
    if (!claim) {
        TraceFailure(achievementId, claim);
        // The general wording goes into a decided failure that brought no reason. A message
        // already there is kept, and an undecided failure stays without one.
        if (claim.IsDecided() && claim.errorMessage.empty()) claim.errorMessage = GetText("领取成就失败");
        co_return claim;
    }
    // A success may come without data. The result is then put together from the cached item's name
    // and configured rewards, or from an empty item if the id is not cached, so callers find data
    // in a success.
    if (!claim.data) {
        const AchievementItemModel* item = TryGet(achievementId);
        const AchievementItemModel claimed = item ? *item : AchievementItemModel();
        claim.data = {achievementId, claimed.name, AsGranted(claimed.rewardConfig.rewards)};
        co_return claim;
    }

    AchievementClaimResultModel& result = *claim.data;
    co_await AnnounceRewards(result.rewards);
    // An id below 1 in the answer gives way to the requested one. It serves to find the name; the
    // cache is marked by the requested id. If the table has no name, the one in the answer stays.
    const int32_t claimedId = result.achievementId >= 1 ? result.achievementId : achievementId;
    if (auto name = AchievementConfigService::Current().ResolveClaimName(claimedId); !name.empty()) result.name = name;
    Supersede();
    // MarkClaimed raises nothing, hence the two notices after it. They must follow the change, so
    // that listeners read the item as Claimed and the signal carries the lowered count. The fetch
    // then replaces this local mark with the server's list.
    cache.MarkClaimed(achievementId);
    cache.NotifyChanged();
    PublishStateChanged();
    StartFetch();
    co_return claim;
}

void AchievementDataService::PublishStateChanged() const {
    SignalBus::Publish(AchievementStateChangedSignal{ClaimableCount()});
}

}  // namespace MainGame
