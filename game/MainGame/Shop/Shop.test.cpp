/*
 * Tests buying at three levels: the purchase command, the arithmetic of an offer, and the screens,
 * tapped against a server that can lose, delay or refuse answers. Purchases feeds the shared
 * Commands suite, while the screen tests build a stage of their own. Their main rule is that an
 * order costs once whatever becomes of its answer, so they compare the coins on the server before
 * and after.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Shop/ShopItemViewData.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"

using namespace MainGame;

// The first row looks for its effect at the goods, the second at the item paid with, so both sides
// of an exchange are covered. The second needs five of 03304 in the bag beforehand, and also
// checks what the player is told.
const CommandCase Purchases[] = {
    {.name = "PurchaseWithCoins",
     .path = "/shop/purchase",
     .send = [] { return Succeeded(ShopDataService::Current().Purchase("02201", 2)); },
     .effect = InAccount({"bag", "02201"})},
    {.name = "PurchaseWithAnItem",
     .path = "/shop/purchase",
     .changes = R"({"bag":{"03304":5}})",
     .send = [] { return Succeeded(ShopDataService::Current().Purchase("01201")); },
     .effect = InAccount({"bag", "03304"}),
     .told = Told{.done = "购买成功",
                  .unsent = "购买失败",
                  .screen = PanelType::ShopBuyWindow,
                  .taps = {"btn_buy"},
                  .context =
                      [] {
                          // The window is opened with this offer directly, without the shop, so it
                          // must itself say that it can be bought and with what.
                          return ShopItemViewData{.itemCode = "01201",
                                                  .price = 1,
                                                  .canPurchase = true,
                                                  .payType = "item",
                                                  .exchangeItemCode = "03304"};
                      }}},
};
INSTANTIATE_TEST_SUITE_P(Shop, Commands, testing::ValuesIn(Purchases), NameOfCommand);

TEST(ShopOffer, AnOrderEndsAtThePurseTheLimitsAndAHundred) {
    // The lowest bound wins: 250 coins at 100 buy 2, and 120 left with 150 coins still end at 100.
    // A price of 0 must not be divided by. INT64_MAX coins must be cut to 7 before the number
    // becomes an int32_t. The last row shows that being sold out is a separate question: 3 of 3
    // bought, yet the purse allows 2.
    const struct {
        ShopItemViewData offer;
        int64_t held;
        int32_t most;
        bool soldOut = false;
    } cases[] = {
        {{.price = 100}, 250, 2},
        {{.price = 100}, 99, 0},
        {{.price = 0}, 0, 100},
        {{.price = 1, .totalRemainingCount = 120}, 150, 100},
        {{.price = 1, .monthlyRemainingCount = 7}, INT64_MAX, 7},
        {{.price = 1, .dailyRemainingCount = 0}, 150, 0, true},
        {{.price = 1, .monthlyLimit = 3, .monthlyPurchasedCount = 3}, 2, 2, true},
    };
    for (const auto& one : cases) {
        // The distance from the start of the table is the row number, which names the failing
        // case.
        SCOPED_TRACE(&one - cases);
        EXPECT_EQ(one.offer.MaxPurchasable(one.held), one.most);
        EXPECT_EQ(one.offer.IsSoldOut(), one.soldOut);
    }
}

// All that can tell of it is fetched at once.
TEST(ShopDataService, FindsOutOnASlowLineBeforeThePlayerLosesPatience) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    stage.server.Cut("/shop/purchase");
    // Slows the other requests as well: three fetches in a row would take 12 seconds, side by side
    // about 4.
    stage.server.Delay("*", 4s, 100);
    EXPECT_TRUE(stage.Wait(ShopDataService::Current().Purchase("02201")));
}

TEST(ShopScreen, ALostAnswerOrAClosedWindowCostsOnceAndSaysSo) {
    GameStage stage;
    stage.LogInAs(Returning).Open("ShopPanel");
    const int64_t coins = stage.Owned("03302");

    // The order is carried out and its answer lost. The shop must still find out that it
    // succeeded, and the 30 coins must go once.
    stage.server.Cut("/shop/purchase");
    stage.Tap("Content/02101").Tap("btn_buy").SeeToast("购买成功").Gone("ShopBuyWindow");
    EXPECT_EQ(stage.Owned("03302"), coins - 30);

    // The late answer must not close the window of the next offer.
    stage.server.Delay("/shop/purchase", 4s);
    // The first window is closed before its answer comes, so the toast names the goods. The
    // further second gives that answer time to close the wrong window.
    stage.Tap("Content/02101").Tap("btn_buy").Tap("btn_close").Gone("ShopBuyWindow").Tap("Content/02102");
    stage.SeeToast("热拿铁购买成功").Run(1);
    EXPECT_TRUE(stage.Has("ShopBuyWindow"));
    EXPECT_EQ(stage.Owned("03302"), coins - 60);

    // A refusal is no lost answer: nothing was booked, so the button is free again and the coins
    // stay at 60 less.
    stage.server.Refuse("/shop/purchase", "Down", {.status = 503});
    stage.Tap("btn_buy").SeeToast("购买失败");
    EXPECT_TRUE(stage["btn_buy"].Interactable());
    EXPECT_EQ(stage.Owned("03302"), coins - 60);
}

TEST(ShopScreen, NobodyBuysAgainBeforeItIsKnownWhatHeHasBought) {
    GameStage stage;
    stage.server.Change(Returning, R"({"shop":{"unlocked":false}})");  // which would earn coins meanwhile
    stage.LogInAs(Returning).Open("ShopPanel");
    int64_t coins = stage.Owned("03302");
    // First he stays in the window, then he closes it and comes back; neither may lead to a second
    // order. The coins carry over, 30 less in each round.
    for (const bool comesBack : {false, true}) {
        SCOPED_TRACE(comesBack);
        stage.server.Cut("/shop/purchase");
        stage.Tap("Content/02101").Tap("btn_buy");
        coins -= 30;
        // The order must be booked before everything is refused, or the refusal would hit the
        // order itself.
        ASSERT_TRUE(stage.RunUntil([&] { return stage.Owned("03302") == coins; }));
        // From here the client cannot learn what became of the order, and must say that it is
        // still under way.
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
        stage.SeeToast("操作进行中");
        if (comesBack) stage.Tap("btn_close").Gone("ShopBuyWindow").Tap("Content/02101").See("ShopBuyWindow");
        stage.server.ForgetTroubles();
        // He taps on and on until the window goes by itself.
        const auto isGone = [&] {
            // The button may vanish between two looks, so it is tapped only while it is there.
            if (stage.Has("btn_buy")) stage.TapNow("btn_buy");
            return !stage.Has("ShopBuyWindow");
        };
        ASSERT_TRUE(stage.RunUntil(isGone, 40));
        // The extra seconds let a wrongly sent second order reach the server before the coins are
        // counted.
        stage.SeeToast("购买成功").Run(3);
        EXPECT_EQ(stage.Owned("03302"), coins);
    }
}

TEST(ShopScreen, GoesOnToTheItemThatItWasOpenedForOnceAndShowsGuidesTheFirstOfAName) {
    GameStage stage;
    stage.LogInAs(Returning).Open("ShopPanel", "capsule_coin").See("ShopBuyWindow");
    EXPECT_EQ(stage["ShopBuyWindow/txt_num"].Text(), "300");
    // After the purchase the shop is in front again and must not open the same offer anew.
    stage.Tap("btn_buy").SeeToast("购买成功").Gone("ShopBuyWindow").Run(1);
    EXPECT_FALSE(stage.Has("ShopBuyWindow"));
    // The anchor goes by the name shown, and must point to 01101, not to the capsule_coin just
    // bought.
    EXPECT_EQ(ReZazerove::GuideAnchorRegistry::TryGet("ShopPanel.红色胶囊")->Target().Name(), "01101");
}

TEST(ShopBuyWindow, SeesWhatComesIntoThePurseWhileItIsOpen) {
    GameStage stage;
    stage.server.Change(Rich, R"({"bag":{"03302":5}})");
    stage.LogInAs(Rich).Open(
        "ShopBuyWindow",
        ShopItemViewData{.itemCode = "02201", .price = 30, .currencyType = "coin", .canPurchase = true});
    // 5 coins do not pay 30. As canPurchase is true, the purse alone locks the button.
    EXPECT_FALSE(stage["btn_buy"].Interactable());
    stage.server.Change(Rich, R"({"bag":{"03302":1505}})");
    // Fetches the new sum; the open window has to take it up without being shown again.
    UserProfileRefresher::Refresh();
    stage.Await("it can be bought", [&] { return stage["btn_buy"].Interactable(); });
}
