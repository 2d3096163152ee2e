/*
 * Checks the use of bag items against a local server. The table describes two uses for the shared
 * Commands suite, the first with the window and button that send it. The single tests cover a
 * quantity beyond int32_t, an answer lost during sleep, and the moment at which the window closes.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemUseWindow.h"
#include "MainGame/Core/Commands.test.h"
#include "localserver/World.h"

namespace MainGame {
namespace {

// The bag knows items by text and the window by number, so "01101" in the bag is 1101 in the
// context.
const CommandCase Uses[] = {
    {.name = "UseItem",
     .path = "/item/use_consumable_item",
     .changes = R"({"bag":{"01101":3},"lifeExpiresAt":1781100000})",
     .send = [] { return Succeeded(BagDataService::Current().UseConsumable("01101")); },
     .effect = InAccount({"bag", "01101"}),
     .told = Told{.done = "使用成功",
                  .refused = "",  // a window says it
                  .screen = PanelType::ItemUseWindow,
                  .taps = {"Capsule/btn_use"},
                  .context = [] { return ItemUseWindowContext{.itemCode = 1101, .totalQuantity = 3}; }}},
    {.name = "UseTicketFromTheBag",
     .path = "/item/use_consumable_item",
     .changes = R"({"bag":{"09001":3}})",
     .send = [] { return Succeeded(BagDataService::Current().UseConsumable("09001")); },
     .effect = InAccount({"bag", "09001"})},
};
INSTANTIATE_TEST_SUITE_P(Bag, Commands, testing::ValuesIn(Uses), NameOfCommand);

TEST(Bag, IsReadAlsoWhenItHoldsMoreOfAnItemThanItCanCount) {
    PlayerStage stage;
    // 3000000000 is above INT32_MAX (2147483647), so the cache caps it. The second item shows that
    // one such row does not spoil the rest of the bag.
    stage.Enter(Returning, R"({"bag":{"02101":3000000000,"02201":2}})");
    ASSERT_TRUE(stage.Wait(BagDataService::Current().EnsureLoaded()));
    EXPECT_EQ(BagDataService::Current().TryGetQty("02101"), INT32_MAX);
    EXPECT_EQ(BagDataService::Current().TryGetQty("02201"), 2);
}

// The server forgets an event id after some hours, and acts once more on one that it does not know.
TEST(Bag, AnItemWhoseAnswerIsLostWhileThePhoneSleepsIsUsedOnce) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"bag":{"09001":3}})");
    BagDataService& bag = BagDataService::Current();
    ASSERT_TRUE(stage.Wait(bag.EnsureLoaded()));
    stage.server.Cut("/item/use_consumable_item");
    const auto use = bag.UseConsumable("09001");
    stage.Suspend(3h);
    // With the stored answers gone, sending the same event id again would use a second ticket and
    // leave 1 of 3. Finding 2 in the account proves a single use, and 2 in the bag proves that the
    // cache has caught up.
    stage.server.Edit(stage.Number(), [](localserver::World& world, auto&) { world.state.answers.clear(); });
    stage.Wait(use.truth);
    EXPECT_EQ(stage.Owned("09001"), 2);
    EXPECT_EQ(bag.TryGetQty("09001"), 2);
}

TEST(ItemUseWindow, ClosesOnceThePlayerHasHisNewHours) {
    GameStage stage;
    stage.server.Change(Rich, R"({"lifeExpiresAt":1781100000})");
    stage.LogInAs(Rich).Open("ItemUseWindow", ItemUseWindowContext{.itemCode = 1101, .totalQuantity = 3});
    // The toast comes while the profile is still held back for 3 s. The window must outlast the
    // toast and go once the profile has arrived.
    stage.server.Delay("/game/user/profile", 3s, 9);
    stage.Tap("Capsule/btn_use").SeeToast("使用成功").Run(2);
    EXPECT_TRUE(stage.Has("ItemUseWindow"));
    stage.Gone("ItemUseWindow", 2);
}

}  // namespace
}  // namespace MainGame
