/*
 * Tests the worship request as a case of the shared command suite, and once while the list cannot
 * be fetched again.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Leaderboard/RankDataService.h"

namespace MainGame {
namespace {

// Reads the first row, so the list must be loaded and not empty.
Sent WorshipTheFirst() {
    return Succeeded(RankDataService::Current().Worship(RankDataCache::Current().Rows()[0].playerId));
}

INSTANTIATE_TEST_SUITE_P(
    Leaderboard, Commands,
    testing::Values(CommandCase{
        .name = "Worship",
        .path = "/game/rank/worship",
        .send = WorshipTheFirst,
        .effect = InAccount({"worships"}),
        .told = Told{.done = "膜拜成功，获得金币 ×10", .found = "", .screen = PanelType::RankPanel, .taps = {"star"}}}),
    NameOfCommand);

// Who has the list is not told of each try to fetch it anew.
TEST(Leaderboard, ALostWorshipInAnOutageIsNoRowOfToasts) {
    PlayerStage stage;
    stage.Enter();
    ASSERT_TRUE(stage.Wait(RankDataService::Current().EnsureLoaded()));
    stage.server.Cut("/game/rank/worship");
    // The cut leaves the worship's outcome open, which makes the service fetch the list again;
    // each of those tries meets a 503.
    stage.server.Refuse("/game/rank/list", "", {.status = 503, .times = 1000});
    WorshipTheFirst();
    // Long enough for several tries, even at the longest pause.
    stage.Run(6 * Refetches::LongestSeconds);
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "排行榜获取失败"), 0);
}

}  // namespace
}  // namespace MainGame
