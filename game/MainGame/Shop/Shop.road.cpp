/*
 * Walks a player through shop and bag: he buys out a daily offer, lacks the price of another, buys
 * and uses a capsule, and gets back to its offer from the bag. The steps build on each other, so a
 * new purchase shifts the sums expected after it.
 */
#include "MainGame/Guides/Guides.road.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "tour/Road.h"

static void CheckThePurse(Tour::Player& player) {
    using namespace ReZazerove;
    player.Run(1);  // the sums count up
    // Wealth is shown in full and coins in short form, so each is compared in its own format with
    // what the server holds.
    player.CheckEqual(player["ShopPanel/wealth"].Text(), ToDisplayString(player.Owned("03301")), "wealth as shown");
    player.CheckEqual(player["ShopPanel/coins"].Text(),
                      ToDisplayString(static_cast<double>(player.Owned("03302")), NumberAbbreviation::Short),
                      "coins as shown");
}

ROAD("shop") {
    // Set before the login. Of the 1900 coins five gifts leave 900, and the capsule leaves 600.
    player.server.Change(Returning, R"({"bag":{"03302":1900,"01101":0,"03304":0}})");
    player.LogInAs(Returning).Tap("TownPanel/shop").See("Content/02101");
    player.Picture("shelves").Tap("toggleGift").Gone("Content/01101");

    // All that the day allows.
    const int64_t gifts = player.Owned("02104");
    // From one, two taps make three; the drag then runs to the end of the slider.
    player.Tap("Content/02104").Tap("btn_add").Tap("btn_add").Picture("three").DragBy("Slider", {400, 0});
    player.CheckEqual(player["txt_quantity"].Text(), "5", "the daily limit");
    // The second tap comes without waiting. A double order would show in the gifts and coins
    // counted below.
    player.Tap("btn_buy").TapNow("btn_buy").SeeToast("购买成功").Gone("ShopBuyWindow");
    // The reward window may or may not come, and would cover the shelves.
    if (player.RunUntil([&] { return player.Has("获得奖励"); }, 1)) player.Tap("获得奖励");
    player.See("02104/soldOut");
    player.Picture("sold-out").CheckEqual(player.Owned("02104"), gifts + 5, "gifts in the bag");
    player.CheckEqual(player.Owned("03302"), 900, "coins on the server");
    CheckThePurse(player);

    // No ticket, so the capsule is bought for coins.
    player.Tap("toggleProduct").Tap("Content/01101").See("btn_buy");
    // 900 coins are left, yet they must not unlock an offer that asks for a ticket.
    player.Check(!player["btn_buy"].Interactable(), "nothing is sold without its price");
    player.Picture("cannot-afford").Tap("btn_close").Gone("ShopBuyWindow");
    player.Tap("Content/capsule_coin").Tap("btn_buy").SeeToast("购买成功").Gone("ShopBuyWindow");
    CheckThePurse(player);

    player.Tap("ShopPanel/btn_back").Gone("ShopPanel").Tap("bag").See("item_01101");
    player.Picture("bag").Tap("item_01101").Tap("Capsule/btn_use");
    player.Await("the capsule is taken", [&] { return player.Owned("01101") == 0; }).Run(1);
    player.Picture("used").CheckEqual(player.Owned("03302"), 600, "coins after the capsule");
    MainGame::GuideRoad::Attend(player);  // the first one starts the clock of life

    // The capsule's own window leads back to its offer.
    player.Tap("TownPanel/shop").Tap("Content/capsule_coin").Tap("btn_buy");
    player.Gone("ShopBuyWindow")
        .Tap("ShopPanel/btn_back")
        .Gone("ShopPanel")
        .Tap("bag")
        .Tap("item_01101")
        .Tap("btn_Buy");
    // The first capsule is used up: one of the two is from the shelf, the other from here.
    player.Tap("ShopBuyWindow/btn_buy").Gone("ShopBuyWindow").CheckEqual(player.Owned("01101"), 2, "capsules in store");
    CheckThePurse(player);
}
