/*
 * Plays through the dessert shop as a player would, taking pictures and comparing the screen with
 * the server's account. The long road goes from the first visit through selling, upgrading and
 * expanding to lost answers and offline income, each part building on the state that the one
 * before it left. The two shorter ones start from a prepared rich account and try late-game play
 * and the debug commands. The LOOK entries only open a view.
 */
#include "DessertShop/Dessert.road.h"

#include "MainGame/Common/NodeSearch.h"
#include "tour/Road.h"

using namespace DessertRoad;

namespace {

void EnterFlourishingShop(Player& player) {
    // The account is changed before the login, so that the player enters with the prepared shop.
    player.server.Change(Rich, Flourishing);
    Enter(player.LogInAs(Rich));
}

}  // namespace

ROAD("dessert") {
    // The first visit: the main task leads in, and the shop's own guide to the first sale.
    player.LogInAs(Apprentice).Tap("mainTask/action").See(GetText("guidance_hint_enter_scene"));
    Enter(player);
    player.Picture("shutter").See("StoryDialogPanel");
    player.Run(1.5);
    player.Picture("story").ReadStory().See("GuideOverlayPanel/hole");
    player.Picture("guide").Tap("hole").See("客人会站在这里，想要什么都写在头顶上");
    player.Check(!*player.Account()["shop"]["unlocked"].To<bool>(), "the shop is locked until he knows his counter");
    player.Picture("counter").Tap("hole").See("GuidanceTipPanel/hint");
    player.Run(0.5);
    player.Picture("open").Tap(CookerName(0)).Gone("GuidanceTipPanel/hint").Run(1.8);
    player.Picture("cooking").Tap("customer2/serve").SeeToast("暂时没有可卖的甜品").See("GuidanceTipPanel/hint");
    // CheckBooks passes over a cooker that is still producing, so the books can be compared in the
    // middle of cooking.
    CheckBooks(player);
    player.Run(2.5);
    player.Picture("first-customer").Tap("customer1/serve").Run(0.25);
    player.Picture("serving").Gone("GuidanceTipPanel/hint");
    Sell(player, 2);
    player.Run(5.5);
    Serve(player, AwaitCustomer(player));
    player.Run(0.8);
    player.Picture("delighted");

    // The task is done, and the next one lies outside.
    player.Tap("mainTask/action").Tap("获得奖励").Gone("ItemObtainedWindow").See(GetText("guidance_hint_back_to_main"));
    player.Picture("way-back");

    // A second dessert.
    Upgrade(player);
    player.Run(0.3);
    player.Picture("level-up")
        .Tap("btn_openUpgradePanel")
        .Picture("menu")
        .Tap("Grid_02/claim")
        .See("BaseUnlockTipPanel");
    player.CheckEqual(player["BaseUnlockTipPanel/price"].Text(), "+6" + GetText("/份"), "the price of a latte");
    player.Picture("new-dessert");
    // Toast and dessert picture must not share any area on the screen.
    player.Check(MainGame::ScreenBox(player["领取成功"].node)
                     .Intersection(MainGame::ScreenBox(player["BaseUnlockTipPanel/dessert"].node))
                     .Empty(),
                 "the toast leaves it free");
    player.Tap("go").Gone("BaseUnlockTipPanel");
    // Cookers are counted from 0 here, so this taps "GamePanel/cooker2".
    Cook(player, 1);
    // Six is a lower bound, as customers are served in full: wishes of 4 and 3 bring the rest to 2
    // and then -1, with 7 sold.
    Sell(player, 6);

    // An expansion: first without the means.
    player.Tap("btn_expand").SeeToast(GetText("金币不足"));
    // Grants 1400 coins and 3 plans; the check after Expand wants no plan left over.
    player.server.Change(Apprentice, R"({"bag":{"03302":1400,"02302":3}})");
    Expand(player);
    player.CheckEqual(player.Owned(Plan), 0, "plans that are left");
    player.Run(2.5);
    player.Picture("expanded").Tap("btn_openUpgradePanel").Tap("toggle_extension").Picture("expansions");
    player.Tap("ExtensionGrid_1/claim")
        .SeeToast("领取成功")
        .Tap("UpgradeDessertshopPanel/close")
        .Gone("UpgradeDessertshopPanel");
    player.CheckEqual(player["txt_bonus"].Text(), "19%", "the bonus of two desserts, an expansion and his own skill");

    // Answers that are lost on their way.
    const int waiting = AwaitCustomer(player);
    player.server.Cut("/shop/management/sell");
    Serve(player, waiting);
    Serve(player, AwaitCustomer(player));
    player.server.Cut("/shop/management/upgrade-level");
    Upgrade(player);
    player.Check(!player.Has("SelectionsWindow"), "what the server has done is no failure");
    player.Tap("btn_notes").Picture("notes").Tap("closeButton").Gone("DessertNotesPanel");

    // The shop earns while he is away.
    Leave(player);
    // Read after leaving and before closing, so that the difference covers the time away.
    const int64_t before = player.Owned(Coin);
    player.Close();
    player.Skip(2h);
    player.Restart();
    player.Arrive().See("离线收益");
    player.Picture("offline-income").Tap("关闭").Gone("SelectionsWindow");
    // Two hours are 7200 seconds, and 7200 * 6 / 100 makes 432 coins. More is accepted.
    player.Check(player.Owned(Coin) >= before + 7200 * 6 / 100, "two hours of a shop of level 3 are paid");
    Enter(player);
    CheckBooks(player);
    player.Check(!player.Has("StoryDialogPanel"), "the story is told once");
    Sell(player, 1);
}

// Starts with the fifth cooker, whose tray is the one that the prepared stock leaves at 0, and
// later claims dessert "08".
ROAD("dessert-flourishing", .screen = {1080, 2400}) {
    EnterFlourishingShop(player);
    player.Tap(CookerName(4)).Run(2);
    player.Picture("shop").Run(18.5);
    player.Picture("impatient");
    ClaimDessert(player, "08");
    Sell(player, 8);
    player.Tap("btn_openUpgradePanel").Picture("menu");
}

ROAD("dessert-commands", .debug = true) {
    EnterFlourishingShop(player);
    const ShopFloor& floor = Shop().floor;
    const int32_t level = Shop().CurrentLevel();
    player.Tap("gmHandle").Tap("shopLevel").Await("the next level", [&] { return Shop().CurrentLevel() > level; });
    // The coins are read only once the shop is at rest, so that the level command cannot still
    // change them and spoil the comparison with 100 more.
    player.Await("the shop is at rest", [] { return Shop().CanGrow(); });
    const int64_t coins = Shop().TotalCoins();
    player.Tap("shopCoins").Tap("shopStock");
    player.CheckEqual(Shop().TotalCoins(), coins + 100, "the coins that are shown");
    // Index 4 is the fifth cooker, which began with an empty tray.
    player.CheckEqual(floor.GetStock(4), floor.GetMaxStock(4), "the last tray");
    player.Tap("shopCustomers").Tap("shopOpen").Picture("console");
    player.Check(!floor.GameAvailable() && floor.CountActiveCustomers() == 0, "the shop is closed and empty");
}

LOOK("DessertShop") {
    Enter(player);
}

LOOK("DessertMainPanel") {
    Enter(player);
    player.Open(DessertShopPanels::MainPanel);
}
