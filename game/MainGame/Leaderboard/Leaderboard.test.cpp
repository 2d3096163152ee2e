#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Leaderboard/RankDataService.h"

namespace MainGame {
namespace {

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
    stage.server.Refuse("/game/rank/list", "", {.status = 503, .times = 1000});
    WorshipTheFirst();
    stage.Run(6 * Refetches::LongestSeconds);
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "排行榜获取失败"), 0);
}

TEST(Leaderboard, ItsAdviceWaitsForSomebodyToTap) {
    GameStage stage;
    stage.server.Delay("/game/rank/list", 4s);
    stage.LogInAs(Returning).Open("RankPanel").Run(1);
    EXPECT_FALSE(stage.Has("点星星膜拜"));
    stage.See("点星星膜拜");
}

// Somewhere among a hundred and fifty.
TEST(Leaderboard, ThePlayerFindsHisOwnRow) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"03301":500000}})");
    stage.LogInAs(Returning).Open("RankPanel").See("RankPanel/card");
    std::string standsOut;
    const auto colorOf = [](const Seen& row) { return row.As<Button>().Background()->color; };
    const auto rows = stage.All("RankPanel/card");
    for (const auto& row : rows)
        if (colorOf(row) != colorOf(rows.back())) standsOut += row.node.FindDeep("txt_name")->Get<Label>()->text + " ";
    EXPECT_EQ(standsOut, *stage.Account()["nickname"].AsText() + " ");
}

}  // namespace
}  // namespace MainGame
