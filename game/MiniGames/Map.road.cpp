/*
 * Plays the town's map as a player would and compares what the screens show with the account on
 * the server. The "map" road opens a locked venue, fills the stage with guests and runs out of
 * energy, in that order and in one session. "leaving-rounds" counts matches after a round is left,
 * and the looks open the stage panel at prepared levels.
 */
#include "MiniGames/MiniGames.road.h"
#include "ReZazeroveUI/Localization/Texts.h"

using namespace MiniGames;
using namespace MiniGames::Road;

namespace {
void UnlockTheMall(Player& player) {
    MapRoad::OpenMap(player);
    player.Picture("map").CheckEqual(player["mall/btn Into"].Text(), GetText("购物中心"), "the mall's sign");
    MapRoad::TapHouse(player, "快餐店");
    player.SeeToast("场景未解锁");
    MapRoad::TapHouse(player, "购物中心");
    player.See("SceneUnlockTipWindow");
    player.Run(3);
    player.Picture("opening").Tap("解锁").SeeToast("场景已解锁").Gone("SceneUnlockTipWindow");
    player.Check(player.Account()["venues"]["2"]["unlocked"].To<bool>() == true, "the server has opened the mall");
    player.Check(!player.Has("可解锁"), "nothing more can be unlocked");
    player.Picture("unlocked");
}

void FillTheStage(Player& player) {
    const int64_t coins = player.Owned("03302");
    player.Tap("townTab").Tap("stage").See("StageMapPanel");
    player.Picture("doors").Tap("Btn_1").See("StagePanel");
    player.Tap("tog_auto").SeeToast("该功能暂未开放");
    // The text must read one more than the guests invited, 2 after the first and 6 after the
    // fifth, before the next tap. The fifth guest fills the stage and brings LevelNextPanel.
    for (int guest = 1; guest <= 5; ++guest) {
        player.Tap("宣传").Await("a guest has come",
                                 [&] { return player["txt_level"].Text() == std::to_string(guest + 1); });
        player.Run(0.4);
        if (guest == 3) player.Picture("stage");
    }
    player.See("LevelNextPanel");
    player.Picture("full").Tap("nextLevelButton").Gone("LevelNextPanel").Run(0.5);
    player.CheckEqual(*player.Account()["stage"]["level"].To<int>(), 2, "the stage's level");
    // Each guest costs 50, so 1000 coins before would be 750 now; going to the next level must
    // cost nothing.
    player.CheckEqual(player.Owned("03302"), coins - 5 * 50, "coins after five guests");
    player.Picture("next-level").Tap("StagePanel/back").Tap("StageMapPanel/close").Gone("StageMapPanel");
}

// Begins with 7 energy and must end with 2: the first round takes 5, and what is left is too
// little for a second. The value is read after the refused start, which therefore must not have
// taken anything either.
void RunOutOfEnergy(Player& player, const std::string& venue) {
    Arrange(player, venue, 2, 7);
    GoToVenue(player, venue);
    StartRound(player);
    Pause(player);
    GoHome(player, "PausePanel");
    player.Picture("home");
    GoToVenue(player, venue);
    player.Tap("StartPanel/start").See("StaminaWindow");
    player.Picture("no-energy").Tap("StaminaWindow/close").Gone("StaminaWindow");
    player.CheckEqual(*player.Account()["energy"]["value"].To<int>(), 2, "energy after one round");
    GoHome(player, "StartPanel");
}
}  // namespace

ROAD("map") {
    // Locks venue 2, which UnlockTheMall opens and then checks on the server.
    player.server.Change(Returning, R"({"venues":{"2":{"unlocked":false}}})");
    player.LogInAs(Returning);
    UnlockTheMall(player);
    FillTheStage(player);
    RunOutOfEnergy(player, "中央车站");
}

// What becomes of a match whose round is left by a button of the bar.
ROAD("leaving-rounds") {
    player.LogInAs(Rich);
    for (const std::string venue : {"咖啡厅", "购物中心", "便利店", "快餐店", "图书馆", "中央车站", "健身房"}) {
        // Here both starts must share one match that stays open with an empty result. Elsewhere
        // each round left is a match of its own that has failed: with 3 matches before, the list
        // grows to 4 and then 5, but at this venue it stays at 4.
        const bool staysOpen = venue == "中央车站";
        const size_t before = Matches(player).size();
        const auto expectMatches = [&](size_t count) {
            const Json::List all = Matches(player);
            player.CheckEqual(all.size() - before, staysOpen ? 1 : count, "matches at " + venue);
            player.CheckEqual(*all.back()["result"].AsText(), std::string(staysOpen ? "" : "fail"), "the last one");
        };
        Arrange(player, venue, 2);
        GoToVenue(player, venue);
        player.Tap("start").Gone("StartPanel").Run(2);
        player.Picture("round");
        LeaveRound(player);
        expectMatches(1);
        player.Tap("start").Gone("StartPanel").Run(2);
        GoHome(player, "bar");
        // LeaveRound settles by itself, GoHome does not, so it is done here before the matches are
        // counted.
        player.Settle();
        expectMatches(2);
    }
}

LOOK("StagePanel-second") {
    player.server.Change(player.Number(), R"({"stage":{"level":2,"tables":2,"people":7}})");
    player.Open("StagePanel").Run(0.6);
}

// The fullest of the three looks: five people to a table, against four at level 3.
LOOK("StagePanel-large") {
    player.server.Change(player.Number(), R"({"stage":{"level":5,"tables":4,"people":20}})");
    player.Open("StagePanel").Run(0.6);
}

LOOK("StagePanel-garden") {
    player.server.Change(player.Number(), R"({"stage":{"level":3,"tables":3,"people":12}})");
    player.Open("StagePanel").Run(0.6);
}
