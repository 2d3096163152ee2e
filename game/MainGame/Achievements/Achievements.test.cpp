#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Core/Commands.test.h"

namespace MainGame {
namespace {

INSTANTIATE_TEST_SUITE_P(Achievements, Commands,
                         testing::Values(CommandCase{
                             .name = "ClaimAchievement",
                             .path = "/game/achievement/claim",
                             .changes = R"({"counts":{"evt.friend.made":8}})",
                             .send = [] { return Succeeded(AchievementDataService::Current().ClaimAchievement(3)); },
                             .effect = InAccount({"bag", "03302"}),
                             .isKnown = true}),
                         NameOfCommand);

}  // namespace
}  // namespace MainGame
