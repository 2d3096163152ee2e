#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Core/Commands.test.h"

namespace MainGame {
namespace {

INSTANTIATE_TEST_SUITE_P(Achievements, Commands,
                         testing::Values(CommandCase{
                             .name = "ClaimAchievement",
                             .path = "/game/achievement/claim",
                             // Without the dessert shop, whose coins would be counted too.
                             .changes = R"({"counts":{"evt.friend.made":8},"shop":{"unlocked":false}})",
                             .send = [] { return Succeeded(AchievementDataService::Current().ClaimAchievement(3)); },
                             .effect = InAccount({"bag", "03302"}),
                             .isKnown = true}),
                         NameOfCommand);

}  // namespace
}  // namespace MainGame
