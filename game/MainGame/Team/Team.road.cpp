/*
 * Scripted walks through the battle, team and dispatch screens on a local server, with pictures
 * taken on the way. Each road logs a player in, then taps its way on, mostly through the shared
 * TeamSteps, which compare the screen with the server. Where a road needs special numbers, it
 * edits the account before login.
 */
#include "MainGame/Team/Team.road.h"

#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Friends/FriendDataCache.h"

using namespace TeamSteps;

// Dereferences the lookup unchecked, so the friend must already be in the cache: log in first.
static int32_t IdOf(const char* code) {
    return MainGame::FriendDataCache::Current().TryGetByFriendCode(code)->relationId;
}

// Every stage of a battle, and a skill in each.
ROAD("battle") {
    // The object expression is evaluated before the arguments, so LogInAs has finished when IdOf
    // runs.
    player.LogInAs(Rich).Open("PromoteBattlePanel", IdOf("jmy")).Run(0.5);
    player.Picture("before");
    for (int round = 1; round <= 4; ++round) {
        TapUntilCharging(player);
        // Press and Lift replace FightRound's Hold to allow a picture in mid-charge; 1.1 + 0.5
        // gives the same 1.6.
        player.Press("btn_battle").Run(1.1);
        player.Picture(fmt::format("charge-{}", round)).Run(0.5);
        player.Lift().Run(0.62);
        player.Picture(fmt::format("skill-{}", round));
    }
    player.See("btn_success");
    player.Run(1.2);
    player.Picture("won").Tap("btn_success").Gone("PromoteBattlePanel");
}

ROAD("team") {
    player.server.Edit(Rich, [](localserver::World&, localserver::Player& rich) { rich.areaD = {{1, 5}, {2, 3}}; });
    player.LogInAs(Rich);
    // Three pairs go, leaving 2 and 0.
    CollideD(player, 5, 3);
    player.Open("DispatchWindow", MainGame::PanelRelationParam{IdOf("zsf")});
    SendAway(player);
    player.Tap("DispatchWindow/close").Gone("DispatchWindow").See("tmp_time");
    player.Picture("one-away").Tap("switch_detail").Tap("Left Title").Picture("faces");
    player.Tap("btn_switchDownLine_Real").See("MyTeam_Real/txt_name");
    player.Picture("real").Tap("btn_notes").Picture("notes").Tap("知道了").Gone("TeamNotesWindow");
    player.Open("DispatchWindow", MainGame::PanelRelationParam{IdOf("zsf")}).Skip(3h);
    EditAccount(player, EarnNextStar);
    TakeRewards(player, [&] { player.Tap("btn_go"); });
    player.Tap("DispatchWindow/close").Gone("DispatchWindow");
    TakeNextStar(player);
}

ROAD("team-empty") {
    player.LogInAs(Returning).Tap("teamTab").Picture("empty").Tap("btn_claim").SeeToast("没有足够的D进行对碰");
    player.Tap("townTab").Tap("promote").Picture("first-star").Tap("PromoteWindow/close");
}

LOOK("PromoteBattlePanel") {
    player.Open("PromoteBattlePanel", IdOf("zsf")).Run(0.5);
}

LOOK("DispatchWindow") {
    player.Open("DispatchWindow", MainGame::PanelRelationParam{IdOf("zsf")}).Run(0.5);
}
