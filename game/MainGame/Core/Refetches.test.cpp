/*
 * Checks that data lost to server trouble comes back without a screen asking for it. Each test
 * puts something out of reach around login, lets the client run into it, lifts the trouble and
 * runs on. Waits for a repeat are measured in Refetches::LongestSeconds, 1.5 times 20 and thus 30
 * seconds, so they follow when the pause is changed.
 */
#include "MainGame/Core/Refetches.h"

#include "GameStage/GameStage.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

TEST(Refetches, BringWhatWasPushedIntoACutChannelThroughAnOutage) {
    GameStage stage;
    stage.LogInAs(Returning).frameSeconds = 0.25;
    const size_t mails = MailService::Current().Mails().size();
    // 1000 is more than the test can use up, so the outage lasts until ForgetTroubles.
    stage.server.Refuse("/game/mail/list", "", {.status = 503, .times = 1000});
    stage.server.Refuse("/game/user/profile", "", {.status = 503, .times = 1000});
    // The channel is cut before the edit, so the mail and the money find no open channel to be
    // pushed through.
    stage.server.Disconnect(Returning);
    stage.server.Edit(Returning, [](localserver::World& world, localserver::Player& player) {
        SendMail(world, player, {"你好", "在吗？"});
        Give(player, localserver::item::Wealth, 5);
    });
    stage.Run(30);
    // Both checks make sure that the client has really missed the changes; otherwise the
    // comparisons after the outage would prove nothing.
    ASSERT_EQ(MailService::Current().Mails().size(), mails);
    ASSERT_NE(UserDataService::Current().TryGetGold(), stage.Owned("03301"));

    stage.server.ForgetTroubles();
    stage.Run(Refetches::LongestSeconds + 1);
    EXPECT_EQ(MailService::Current().Mails().size(), mails + 1);
    EXPECT_EQ(UserDataService::Current().TryGetGold(), stage.Owned("03301"));

    // After a success nothing may be left waiting: the count has to stand still for 60 seconds,
    // twice the longest pause.
    const int asked = stage.server.Requests("/game/mail/list");
    stage.Run(2 * Refetches::LongestSeconds);
    EXPECT_EQ(stage.server.Requests("/game/mail/list"), asked) << "one that has worked is the last";
}

TEST(Refetches, BringWhatWasPushedBeforeTheChannelFirstOpened) {
    GameStage stage;
    stage.See("LoginPanel");
    // A reference into the session, so assigning to it changes the address that the client
    // connects to, and putting the usual one back lets the channel open.
    std::string& address = ServiceContainer::Find<ServerBridgeRoot>()->session.ServerUrlEndPoint().longConnectionUrl;
    const std::string usual = std::exchange(address, "no address");
    stage.LogInAs(Returning).frameSeconds = 0.25;
    // Taken after login and before the mail is sent, so exactly one more is expected in the end.
    const size_t mails = MailService::Current().Mails().size();
    stage.server.Edit(Returning, [](auto& world, auto& player) { SendMail(world, player, {"你好", "在吗？"}); });
    address = usual;
    stage.Await("the channel is open", [&] { return stage.server.Connected(Returning); }).Run(1);
    EXPECT_EQ(MailService::Current().Mails().size(), mails + 1);
}

TEST(Refetches, OpenTheVenuesWhoseListWasLostAtLogin) {
    GameStage stage;
    stage.server.Refuse("/game/scene/list", "", {.status = 503, .times = 1000});
    stage.LogInAs(Rich).frameSeconds = 0.25;
    // Longer than the longest pause, so a repeat has failed as well by now. The list can only
    // arrive later if a failed repeat arranges the next one.
    stage.Run(Refetches::LongestSeconds + 1);
    ASSERT_FALSE(SceneDataService::Current().IsUnlocked(1));

    stage.server.ForgetTroubles();
    stage.Run(Refetches::LongestSeconds + 1);
    EXPECT_TRUE(SceneDataService::Current().IsUnlocked(1));
}

// Some of it no screen asks for again: until it is known what has been played, no story and no tutorial comes.
TEST(Refetches, BringAllThatWasLostAtLogin) {
    const std::string lost[] = {"achievement/list",        "equipment/level",        "fashion/current",
                                "friend/catalog",          "friend/chat/topic",      "friend/dispatch/active",
                                "friend/friend_downlines", "friend/training/active", "mail/list",
                                "signin/status",           "story/progress",         "task/list",
                                "training/current"};
    GameStage stage;
    for (const std::string& path : lost) stage.server.Refuse("/game/" + path, "", {.status = 503, .times = 1000});
    stage.LogInAs(Rich).frameSeconds = 0.25;
    stage.Run(10);
    std::map<std::string, int> asked;
    // Counted while the outage still lasts, so that any higher number afterwards stems from a
    // request made since.
    for (const std::string& path : lost) asked[path] = stage.server.Requests("/game/" + path);
    stage.server.ForgetTroubles();
    stage.Run(2 * Refetches::LongestSeconds);
    for (const auto& [path, times] : asked) EXPECT_GT(stage.server.Requests("/game/" + path), times) << path;
}

}  // namespace
}  // namespace MainGame
