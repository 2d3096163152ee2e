#pragma once
#include "DessertShop/View/DessertShopGamePanel.h"
#include "MiniGames/MiniGames.road.h"
#include "ReZazeroveUI/Localization/Texts.h"

// A player's moves in the dessert shop. After each one he compares stock and coins with the server's.
namespace DessertRoad {
using namespace DessertShop;
using Tour::Player;

inline constexpr const char *Coin = "03302", *Plan = "02302";

// For the server: a shop in full swing, in which dessert "08" can be claimed.
inline constexpr const char* Flourishing =
    R"({"shop":{"unlocked":true,"level":14,"expansion":8,"basicClaimed":[1,2,4,6,8,10,12],
    "expansionClaimed":[1,2,3,4,5,6,7],"stock":{"1":10,"2":7,"3":4,"4":10,"5":0,"6":9}}})";

inline DessertShopManager& Shop() {
    DessertShopManager* shop = DessertShopManager::Instance();
    if (!shop) throw std::runtime_error("he is not in the dessert shop");
    return *shop;
}

inline std::string CookerName(int index) {
    return Format("GamePanel/cooker{0}", index + 1);
}
inline std::string CustomerName(int slot) {
    return Format("GamePanel/customer{0}", slot + 1);
}

inline void CheckBooks(Player& player) {
    player.Await(
        "the purse shows the server's coins",
        [&] { return player["txt_coins"].Text() == std::to_string(player.Owned(Coin)); }, 2);
    const Json shop = player.Account()["shop"];
    for (int index = 0; index < CookerCount; ++index) {
        if (!Shop().floor.IsCookerAvailable(index) || Shop().floor.IsProducing(index)) continue;
        const auto tray = player[CookerName(index)].node.FindDeep("layout")->Children();
        player.CheckEqual(std::ranges::count_if(tray, &Node::Active),
                          shop["stock"][std::to_string(index + 1)].To<int64_t>().value_or(0), "desserts on the tray");
    }
    player.CheckEqual(player["txt_level"].Text(), LevelText(*shop["level"].To<int32_t>()), "the level on the sign");
}

// ---- In and out

inline void Enter(Player& player) {
    if (!player.Has("TownPanel/dessert")) player.Tap("townTab");
    player.Tap("TownPanel/dessert");
    player.AwaitScene(DessertShopManager::SceneName);
}

inline void Leave(Player& player) {
    player.Tap("btn_backToMain");
    player.AwaitScene("MainScene");
}

// From the moment that the scene stands until the first customers are there.
inline void FirstVisit(Player& player) {
    player.ReadStory().See("GuideOverlayPanel/hole");
    for (const char* hint : {"厨具都放在柜台下面。店铺每升几级，就多一样", "客人会站在这里，想要什么都写在头顶上"}) {
        player.See(hint);
        player.Tap("GuideOverlayPanel/hole");
    }
    player.Gone("GuideOverlayPanel").See("customer1/bubble");
    CheckBooks(player);
}

// ---- At the counter

inline void Cook(Player& player, int cooker) {
    player.Tap(CookerName(cooker)).Await("the cooker is done", [&] { return !Shop().floor.IsProducing(cooker); });
    CheckBooks(player);
}

// The place of somebody who can be served.
inline int AwaitCustomer(Player& player) {
    int found = -1;
    player.Await("a customer waits", [&] {
        for (found = 0; found < CustomerSlotCount; ++found)
            if (player[CustomerName(found)].As<CustomerSlot>().IsShowing() && Shop().floor.GetCustomer(found) &&
                !Shop().floor.ShouldLeave(found))
                return true;
        return false;
    });
    return found;
}

// Cooks for him if need be; gives the number of desserts that he has bought.
inline int Serve(Player& player, int slot) {
    const ShopFloor& floor = Shop().floor;
    const CustomerDemand wish = *floor.GetCustomer(slot);
    if (const int cooker = floor.CookerOf(wish.foodType); floor.GetStock(cooker) < wish.Remaining())
        Cook(player, cooker);
    player.Tap(CustomerName(slot) + "/serve").Await("he has had enough", [&] { return floor.ShouldLeave(slot); });
    CheckBooks(player);
    return wish.Remaining();
}

// At least so many desserts.
inline void Sell(Player& player, int desserts) {
    while (desserts > 0) desserts -= Serve(player, AwaitCustomer(player));
}

// ---- Growing. He needs the coins for it, and the plans for an expansion.

inline void TapAndWait(Player& player, const std::string& what) {
    const auto isAtRest = [] { return Shop().CanGrow(); };
    player.Await("the prices are known", isAtRest).Tap(what).Await("the server has answered", isAtRest);
}

inline void Upgrade(Player& player) {
    const int32_t before = Shop().CurrentLevel();
    TapAndWait(player, "btn_upgradeLevel");
    player.CheckEqual(Shop().CurrentLevel(), before + 1, "the shop's level");
    CheckBooks(player);
}

inline void Expand(Player& player) {
    const int32_t before = Shop().CachedStatus().ExpansionLevel();
    TapAndWait(player, "btn_expand");
    player.CheckEqual(Shop().CachedStatus().ExpansionLevel(), before + 1, "the shop's expansion");
    CheckBooks(player);
}

inline void ClaimDessert(Player& player, const std::string& productCode) {
    player.Await("the shop is at rest", [] { return Shop().CanGrow(); });
    player.Tap("btn_openUpgradePanel").Tap("Grid_" + productCode + "/claim");
    player.Tap("BaseUnlockTipPanel/go").Gone("BaseUnlockTipPanel");
    CheckBooks(player);
}

}  // namespace DessertRoad
