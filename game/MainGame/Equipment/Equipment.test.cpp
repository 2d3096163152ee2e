/*
 * Checks the upgrade window against a staged server: with a level that is not known yet, with the
 * largest possible level, and with taps in quick succession. The tests look at the names and the
 * button that the player sees.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Equipment/EquipDataCache.h"
#include "MainGame/Profile/UserDataService.h"

namespace MainGame {

// At level 0 an upgrade would look like the cheapest one.
TEST(Equipment, OffersNothingWhileTheServerHasNotToldTheLevel) {
    PlayerStage stage;
    stage.server.Refuse("/game/equipment/level", "", {.status = 503, .times = 1000});
    stage.Enter(Rich, R"({"equipment":{"3":1}})");
    // With the profile loaded, the level is what the offer still lacks.
    ASSERT_TRUE(stage.Wait(UserProfileRefresher::Refresh()));
    stage.Open(PanelType::EquipUpgradePanel, 3);
    EXPECT_EQ(stage["current/txt_name"].Text(), "--");
    EXPECT_EQ(stage["next/txt_name"].Text(), "--");
    EXPECT_FALSE(stage["btn_ok"].Interactable());

    stage.server.ForgetTroubles();
    // Longer than the longest pause between refetches, so one is sure to have come round.
    stage.Run(Refetches::LongestSeconds + 2);
    EXPECT_EQ(stage["current/txt_name"].Text(), "电子表");
    EXPECT_TRUE(stage["btn_ok"].Interactable());
}

TEST(Equipment, AtTheEndOfItsNumbersHasNoNextLevel) {
    PlayerStage stage;
    stage.Enter(Rich);
    stage.LoadCaches();
    // One level more would overflow, and the top piece has to be shown all the same.
    EquipDataCache::Current().Apply({.slot3 = INT32_MAX});
    stage.Open(PanelType::EquipUpgradePanel, 3);
    EXPECT_EQ(stage["current/txt_name"].Text(), "四点钟");
    EXPECT_FALSE(stage["btn_ok"].Interactable());
}

TEST(Equipment, ADoubleTapPaysForOneLevel) {
    PlayerStage stage;
    // World level 6 leaves room above level 1, so the world level cannot be what stops a second
    // upgrade.
    stage.Enter(Rich, R"({"worldLevel":6,"equipment":{"3":1}})");
    stage.LoadCaches();
    stage.frameSeconds = 0.02;
    stage.Open(PanelType::EquipUpgradePanel, 3).Tap("btn_ok").Run(0.2);
    stage.TapNow("btn_ok").Run(1);
    EXPECT_EQ(stage["current/txt_name"].Text(), "石英表");
    stage.frameSeconds = 0.25;  // the second tap is heard of late
    stage.Tap("btn_ok").See("current/机械表");
    stage.TapNow("btn_ok").Run(1);
    EXPECT_EQ(stage["current/txt_name"].Text(), "机械表");
}

}  // namespace MainGame
