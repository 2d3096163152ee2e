/*
 * Plays the friends' part of the game from the outside, by taps, and holds what the screens say
 * against the server's account. The first road follows one relation through chat, quiz, gifts, a
 * won battle, a lost and a won upgrade, a dispatch and its rewards; each step needs the state that
 * the one before has left. The second looks at the roster's tabs, views and sorting with an
 * account that is prepared before the login. The last entry opens the reveal by itself.
 */
#include "MainGame/Friends/Friends.road.h"

#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Team/Team.road.h"

using namespace FriendSteps;
using namespace TeamSteps;

// 雷天成, from a friend to a member of the team who earns the player a star. Lessons and guides are other roads'
// business, and are written into the account.
ROAD("friends") {
    player.server.Change(Returning, R"({"bag":{"02105":4},"guideIds":["dCompensate","equipAndFashion"]})");
    player.LogInAs(Returning).Tap("friendsTab").Picture("roster");
    OpenFriend(player, "雷天成");
    player.Run(1);
    player.Picture("friend");
    CheckMetric(player, "ltc");
    ChatOnce(player, "ltc");
    player.Tap("btn_back");
    AnswerQuiz(player);

    // Gifts alone do not make a friend.
    OpenFriend(player, "雷天成");
    GiveGifts(player, "ltc", "02101");
    // Two refusals in a row: the affection is still too low for the battle, and no further gift is
    // taken until the waiting story has been read. Hence the story comes between the two rounds of
    // gifts.
    player.Tap("btn_attack").SeeToast("不足").Tap("btn_gift").SeeToast("该角色有未体验的剧情，请先前往剧情列表观看");
    ReadNewStory(player);
    GiveGifts(player, "ltc", "02102");

    player.Tap("btn_attack");
    WinBattle(player);
    player.ReadStory();
    // For this character the step follows the guide's hole and touches no toggle, so the 2 is just
    // what the server is expected to hold afterwards.
    ChooseArea(player, "ltc", 2);
    player.ReadStory();

    player.Tap("toggle_client").Picture("customer").Tap("FriendsClientsWindow/雷天成");
    GiveGifts(player, "ltc", "02105");
    player.Tap("btn_upgrade");
    LoseBattle(player, "14/18");
    // The lost battle showed 14/18, and 14 + 4 makes the 18. The account is changed between the
    // two attempts, so that the same button leads to a defeat first and to a victory then.
    EditAccount(player, [](localserver::Player& account) {
        account.iq += 4;
        for (localserver::Relation& relation : account.relations) relation.trainings = 1;
    });
    player.Tap("btn_upgrade");
    WinBattle(player);
    player.CheckEqual(OnServer(player, "ltc", "status"), 2, "the status");
    player.Gone("MyTeamPanel").ReadStory();

    player.Tap("teamTab").Tap("TeamPanel/雷天成").Tap("btn_dispatch");
    SendAway(player);
    player.Tap("DispatchWindow/close").Gone("DispatchWindow").See("MyTeamPanel/tmp_time");
    player.Picture("member").Skip(3h);
    player.See("MyTeamPanel/btn_claim");
    player.Picture("back");
    TakeRewards(player, [&] { player.Tap("MyTeamPanel/btn_claim"); });
    player.See("btn_dispatch");

    // Somebody else has worked in the left area meanwhile.
    EditAccount(player, [](localserver::Player& account) { account.areaD[1] = 5; });
    EditAccount(player, EarnNextStar);
    player.Skip(1min);
    player.Tap("btn_back");
    // The 5 is what was written into the left area above; the other number is read from the server
    // before the collision uses it up.
    CollideD(player, 5, static_cast<int>(OnServer(player, "ltc", "pendingD")));
    TakeNextStar(player);
}

// Both tabs in both views, the chats, and a customer who is free to choose.
ROAD("friends-roster") {
    player.server.Edit(Rich, [](localserver::World&, localserver::Player& rich) {
        for (localserver::Relation& relation : rich.relations)
            if (relation.friendCode == "lcy") relation.status = 1, relation.metric = 20;
    });
    player.LogInAs(Rich).Tap("friendsTab").Picture("cards").Tap("总览切换").Picture("faces").Tap("林纯伊");
    ChooseArea(player, "lcy", 2);
    // He was one of two friends without an area, and leaves that list as soon as he is placed.
    player.CheckEqual(player["txt_num"].Text(), "1", "friends without an area");
    player.Tap("toggle_client").See("林纯伊");
    player.Picture("customers-faces").Tap("总览切换");
    const auto isAbove = [&](const char* one, const char* other) {
        // The greater y is the higher place on the screen.
        return player.Middle(one).y > player.Middle(other).y;
    };
    player.Check(isAbove("林纯伊", "魏大同"), "the rarer one comes first");
    player.Tap("btn_switchSort").Run(0.3);
    player.Picture("sort").Tap("好感度排序").Gone("selections");
    player.Check(isAbove("魏大同", "林纯伊"), "the one who trusts more comes first");
    player.Tap("魏大同").See("btn_upgrade");
    player.Picture("customer");
    CheckMetric(player, "wdt");
    player.Tap("btn_back")
        .Tap("townTab")
        .Tap("message")
        .Picture("chats")
        .Tap("MainMessageWindow/高远")
        .See("Selection_1");
    player.Tap("btn_back").Tap("btn_close").Gone("MainMessageWindow");
    player.Open("GetClientWindow", MainGame::GetClientWindowContext{"gdq", MainGame::CharacterIdentity::Customer})
        .Run(1);
    player.Picture("reveal");
}

LOOK("GetClientWindow") {
    player.Open("GetClientWindow", MainGame::GetClientWindowContext{"gdq", MainGame::CharacterIdentity::Customer})
        .Run(1);
}
