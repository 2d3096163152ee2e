/*
 * Fetches the leaderboard into RankDataCache and sends the requests about its players. A worship
 * needs the list first, because the count in it shows whether a request with a lost answer went
 * through; its result then goes into the cache and, as a coin balance, out as a fact. Details go
 * to the caller without being cached.
 */
#include "MainGame/Leaderboard/RankDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

RankDataService& RankDataService::Current() {
    return Application::Current().Service<RankDataService>();
}

RankDataService::RankDataService()
    : CachedDataService("RankDataService", RankDataCache::Current(), {.failureText = "排行榜获取失败"}) {}

TaskOf<bool> RankDataService::FetchAuthority() {
    auto list = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.rank.GetRankList(""); });
    // A failed fetch leaves the old rows in place.
    if (!Received(list, "获取排行榜失败: ")) co_return false;
    cache.ReplaceAll(std::move(list.data->rows));
    co_return true;
}

Command<RankDetailModel> RankDataService::GetDetail(int32_t playerId, const std::string& rankCode) {
    return Run(FetchDetail(playerId, rankCode));
}

// Takes rankCode by value: the coroutine may outlive the string that GetDetail was given.
CommandTask<RankDetailModel> RankDataService::FetchDetail(int32_t playerId, std::string rankCode) {
    if (playerId <= 0) co_return NotSent("");
    auto detail = co_await AskForData("详情创建 API Hub 失败: ",
                                      [&](auto& hub) { return hub.rank.GetRankDetail(playerId, rankCode); });
    if (!detail) Log::Warning("{}获取榜单玩家详情失败: playerId={}, err={}", LogPrefix, playerId, detail.errorMessage);
    co_return detail;
}

Command<RankWorshipResultModel> RankDataService::Worship(int32_t playerId) {
    return worships.Run(SendWorship(playerId));
}

CommandTask<RankWorshipResultModel> RankDataService::SendWorship(int32_t playerId) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Read after the list is there and before the request goes out. Without the list it would be
    // 0, and any older worship would pass for this one.
    const int32_t before = cache.GetWorshipCount(playerId);
    const PurseSoFar purse;
    auto worship =
        co_await AskUntilKnown("膜拜创建 API Hub 失败: ", [=](auto& hub) { return hub.rank.Worship(playerId, {}); },
                               {.refetch = [this] { return ReconcileBelongingsAnd(*this); },
                                .hasHappened = [=, this] { return cache.GetWorshipCount(playerId) > before; }});
    if (!worship) {
        if (worship.errorMessage.empty()) worship.errorMessage = GetText("膜拜失败");
        Log::Warning("{}膜拜失败: {}", LogPrefix, worship.errorMessage);
        co_return worship;
    }
    // Known to have happened, but without the server's answer: the count comes from the cache, and
    // no coin balance is published.
    if (!worship.data) {
        worship.data = {.worshipCount = cache.GetWorshipCount(playerId)};
        co_return worship;
    }
    Supersede();
    cache.UpdateWorshipCount(playerId, worship.data->worshipCount);
    if (const auto coin = worship.data->coinBalanceAfter) {
        PublishFact(CoinBalanceChangedFact{.balanceAfter = coin});
        purse.RefreshIfOvertaken();
    }
    co_return worship;
}

}  // namespace MainGame
