#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Core/Commands.test.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// All but the seventh have been claimed, so that the list offers no other. The shop earns no coins, which would be
// counted too.
void HasChatted(PlayerStage& stage) {
    stage.server.Edit(stage.Number(), [](localserver::World& world, localserver::Player& player) {
        player.counts["evt.friend.chatted"] = 5;
        player.shop.unlocked = false;
        for (const localserver::Row& row : world.tables.Rows("game_achievement_templates"))
            if (row.Integer("Achievement_id") != 7) player.achievements.push_back(row.Text("Achievement_code"));
    });
}

const CommandCase ClaimAchievement{
    .name = "ClaimAchievement",
    .path = "/game/achievement/claim",
    .prepare = HasChatted,
    .send = [] { return Succeeded(AchievementDataService::Current().ClaimAchievement(7)); },
    .effect = InAccount({"bag", "03302"}),
    .told = Told{.refused = "领取失败：道具数量不足", .screen = "AchievementPanel", .taps = {"btn_finished"}}};
INSTANTIATE_TEST_SUITE_P(Achievements, Commands, testing::Values(ClaimAchievement), NameOfCommand);

}  // namespace
}  // namespace MainGame
