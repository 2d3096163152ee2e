/*
 * Walks a scripted player through the friends screens against the local server, taking pictures
 * and checking what is shown. The first road follows one friend from the roster through chat,
 * gifts and quiz; the second goes through the tabs, views, sorting and messages. Steps build on
 * the screen that the step before left open, so their order matters.
 */
#include "MainGame/View/Friends/Friends.road.h"

#include "MainGame/View/Friends/FriendScreens.h"
#include "localserver/Rules.h"

using namespace FriendSteps;

ROAD("friends") {
    player.LogInAs(Returning).Tap("friendsTab").Picture("roster");
    OpenFriend(player, "雷天成");
    player.Run(1);
    player.Picture("friend");
    CheckMetric(player, "ltc");
    ChatOnce(player, "ltc");
    GiveGifts(player, "ltc", "02101");
    player.Tap("btn_back");
    AnswerQuiz(player);
}

// Both tabs in both views, the chats, and a customer who is free to choose.
ROAD("friends-roster") {
    // The relation is edited before the login, so that the session starts with it. Its metric of
    // 20 is what the sorting below is measured against.
    player.server.Edit(Rich, [](localserver::World&, localserver::Player& rich) {
        for (localserver::Relation& relation : rich.relations)
            if (relation.friendCode == "lcy") relation.status = 1, relation.metric = 20;
    });
    player.LogInAs(Rich).Tap("friendsTab").Picture("cards").Tap("总览切换").Picture("faces").Tap("林纯伊");
    ChooseArea(player, "lcy", 2);
    player.CheckEqual(player["txt_num"].Text(), "1", "friends without an area");
    player.Tap("toggle_client").Picture("customers-faces").Tap("总览切换");
    const auto isAbove = [&](const char* one, const char* other) {
        // A greater y is higher on the screen, hence earlier in the list.
        return player.Middle(one).y > player.Middle(other).y;
    };
    player.Check(isAbove("林纯伊", "魏大同"), "the rarer one comes first");
    player.Tap("btn_switchSort").Run(0.3);
    player.Picture("sort").Tap("好感度排序").Gone("selections");
    // The same two customers have changed places, which shows that the sorting was applied.
    player.Check(isAbove("魏大同", "林纯伊"), "the one who trusts more comes first");
    player.Tap("魏大同").See("btn_upgrade");
    player.Picture("customer");
    CheckMetric(player, "wdt");
    player.Tap("btn_back").Tap("messages").Picture("chats").Tap("MainMessageWindow/高远").See("Selection_1");
    player.Tap("btn_back").Tap("btn_close").Gone("MainMessageWindow");
    player.Open("GetClientWindow", MainGame::GetClientWindowContext{"gdq", MainGame::CharacterIdentity::Customer})
        .Run(1);
    player.Picture("reveal");
}

LOOK("GetClientWindow") {
    player.Open("GetClientWindow", MainGame::GetClientWindowContext{"gdq", MainGame::CharacterIdentity::Customer})
        .Run(1);
}
