/*
 * Runs the two ways of gaining energy through the shared Commands suite, and then tests what
 * happens when the local server refuses or delays an answer. Each of those tests enters a stage,
 * loads the caches and reads the state through EnergyServiceAccessor. The caches come first
 * because the tests dereference the view without a check.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Energy/EnergyService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/World.h"

namespace MainGame {
namespace {

// The ticket goes out without an effect type, so SendTicket has to put in its default.
const CommandCase Gains[] = {
    {.name = "WatchVideo",
     .path = "/game/energy/video/complete",
     .changes = R"({"energy":{"value":2}})",
     .send = [] { return Succeeded(EnergyService::Current().ClaimVideoReward("tea")); },
     .effect = InAccount({"energy", "videos"}),
     .told = Told{.done = "领取成功", .isEarned = true}},
    {.name = "UseTicket",
     .path = "/item/use_consumable_item",
     .changes = R"({"bag":{"09001":3}})",
     .send = [] { return Succeeded(EnergyService::Current().UseUnlimitedTicket("")); },
     .effect = InAccount({"bag", "09001"}),
     .told = Told{.done = "使用成功"}},
};
INSTANTIATE_TEST_SUITE_P(Energy, Commands, testing::ValuesIn(Gains), NameOfCommand);

// Its reward may still be on its way: the next film would count for nothing.
TEST(Energy, NoVideoIsOfferedUntilItIsKnownWhatTheLastOneHasBrought) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"energy":{"value":2}})");
    stage.LoadCaches();
    const auto isOffered = [] { return EnergyServiceAccessor::TryGetView()->CanClaimVideoReward; };
    ASSERT_TRUE(isOffered());
    // With so many refusals the claim stays undecided for all 30 seconds, which keeps the video
    // slot busy.
    stage.server.Refuse("/game/energy/video/complete", "", {.status = 503, .times = 1000});
    EnergyServiceAccessor::ClaimVideoReward("tea", {});
    stage.Run(30);
    EXPECT_FALSE(isOffered());
    stage.server.ForgetTroubles();
    stage.SeeToast("领取成功").Run(2);
    EXPECT_TRUE(isOffered());
}

TEST(Energy, UnlimitedEndsWithItsTimeAlsoOnACutLine) {
    PlayerStage stage;
    stage.Enter();
    stage.server.Edit(stage.Number(),
                      [](auto& world, auto& player) { player.energy.unlimitedUntil = world.Now() + 600; });
    stage.LoadCaches();
    EXPECT_TRUE(EnergyServiceAccessor::TryGetView()->UnlimitedActive);
    stage.server.Refuse("/game/energy/settle", "", {.status = 503, .times = 1000});
    // 600 seconds are over after 11 minutes. As settling is refused, the change can only come from
    // the profile, which TryGetView lays over the old view.
    stage.Skip(11min);
    stage.Run(1);
    EXPECT_FALSE(EnergyServiceAccessor::TryGetView()->UnlimitedActive);
}

// Each push of another energy overtakes what the server was asked before it.
TEST(Energy, AsksNotForEverWhileItIsSpent) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    const int before = stage.server.Requests("/game/energy/settle");
    stage.server.Delay("/game/energy/settle", 2s, 99);
    std::optional<bool> isSettled;
    EnergyServiceAccessor::Settle({&stage.App(), [&](bool hasWorked) { isSettled = hasWorked; }});
    // An answer takes 2 seconds and a new number comes each second, so two answers are discarded
    // and the third is taken. The eight seconds leave room for these six.
    for (int32_t energy = 101; energy < 109; ++energy) {
        stage.Run(1);
        PublishFact(EnergyChangedFact{.energy = energy});
    }
    EXPECT_EQ(isSettled, true);
    EXPECT_EQ(stage.server.Requests("/game/energy/settle") - before, 3);
}

}  // namespace
}  // namespace MainGame
