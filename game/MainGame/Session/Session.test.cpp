/*
 * Tests a session from the login to the logout, against a local server whose answers can be
 * refused, delayed or cut. GameStage works the screen; the checks look at the requests the server
 * has counted, at log lines and at the state of the services. They cover what may fail or come
 * late in the preload, the start of the data domains, the logout with the login after it, and the
 * support mail.
 */
#include "GameStage/GameStage.h"
#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "MainGame/Bag/BagDataCache.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/PreloadSignals.h"
#include "MainGame/Session/SessionBootstrap.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/Pushes/LongConnectionService.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "localserver/State.h"

namespace MainGame {
namespace {

// For logins whose outcome the test itself waits for, such as a failure or an answer held back.
void Submit(GameStage& stage, const std::string& phone) {
    stage.Type("LoginPanel/phone", phone).Tap("agree").Tap("login");
}

bool IsConnected() {
    return ServiceContainer::Find<LongConnectionService>()->IsConnected();
}

TEST(Preload, AsksForEachThingOnce) {
    GameStage stage;
    // Five seconds more, so that a repeated request would be counted as well.
    stage.LogInAs(Returning).Run(5);
    for (const char* path : {"friend/friend_downlines", "friend/chat/topic", "user/profile", "mail/list"})
        EXPECT_EQ(stage.server.Requests(std::string("/game/") + path), 1) << path;
}

TEST(Preload, TellsOfEveryStepAndGoesOnWithoutTheBag) {
    GameStage stage;
    stage.See("LoginPanel");
    std::vector<float> ratios;
    SignalBus::Subscribe<PreloadProgressSignal>({&stage.App(), [&](const PreloadProgressSignal& signal) {
                                                     ratios.push_back(signal.Ratio);
                                                     // StepIndex is 3 as soon as the third step, the bag,
                                                     // is over. Its request has been refused by then, but
                                                     // the warming up in the fourth step meets a server
                                                     // that answers again, which is why the bag counts as
                                                     // loaded below.
                                                     if (signal.StepIndex == 3) stage.server.ForgetTroubles();
                                                 }});
    stage.server.Refuse("/item/get_inventory", "Common.BUSY");
    stage.LogInAs(Returning);
    // Two reports for each of the five steps and one after the loop make eleven.
    EXPECT_EQ(ratios, (std::vector{0.f, 0.2f, 0.2f, 0.4f, 0.4f, 0.6f, 0.6f, 0.8f, 0.8f, 1.f, 1.f}));
    EXPECT_EQ(stage.log.Count(Severity::Warning, "背包拉取失败（不致命）"), 1u);
    EXPECT_TRUE(BagDataCache::Current().IsLoaded());
    EXPECT_TRUE(IsConnected());
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

// They come when he has long been in town, and only then it is known that a tutorial is due.
TEST(Preload, DoesNotWaitForTheStories) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    // Takes the record of one chain from the account, so that its tutorial is due.
    stage.server.Edit(Rich, [](auto&, localserver::Player& account) {
        std::erase_if(account.chains, [](const auto& chain) { return chain.id == "引导点击生命值"; });
    });
    stage.server.Delay("/game/story/progress", 9s, 10);
    stage.LogInAs(Rich);
    const auto isChainRunning = [] { return OnboardingOrchestrator::Instance()->IsRunning(); };
    // The login is through while the progress is still held back: nothing is known yet, so nothing
    // may run.
    EXPECT_FALSE(OnboardingProgressCache::Current().Progress);
    EXPECT_FALSE(isChainRunning());
    stage.ReadStory().Await("the tutorial", isChainRunning, 5);  // after the greeting of the day
}

// He left in the middle of his introduction. Until the server tells so, he may do as he likes in town.
TEST(Preload, AnIntroductionGoesOnWhenItsProgressComesLate) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.server.Delay("/game/story/progress", 40s, 99);
    stage.LogInAs(Beginner).See("townTab");
    const auto isChainRunning = [] { return OnboardingOrchestrator::Instance()->IsRunning(); };
    EXPECT_FALSE(isChainRunning());
    // Nothing is tapped after this; the introduction has to begin by itself once the progress can
    // be had.
    stage.server.ForgetTroubles();
    stage.Await("the introduction", isChainRunning, 60);
}

// The login's own question is answered while the town still waits for an answer to its one, which never comes.
TEST(Preload, AnIntroductionGoesOnWhicheverAnswerTellsOfIt) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    // Six seconds are for the login's question and sixty for those after it, which is as long as
    // Await() below has patience. A start that depended on the town's own question would come too
    // late.
    stage.server.Delay("/game/story/progress", 6s);
    stage.server.Delay("/game/story/progress", 60s, 10);
    Submit(stage, Beginner);
    stage.Await(
        "the introduction",
        [] {
            // Asked from the login screen on, when there may be no orchestrator yet.
            const auto* introduction = OnboardingOrchestrator::Instance();
            return introduction && introduction->IsRunning();
        },
        60);
}

TEST(Preload, WhoeverHasNoCharacterYetWaitsForNoStoryProgress) {
    GameStage stage;
    stage.server.Delay("/game/story/progress", 60s, 10);
    Submit(stage, Newcomer);
    // The limit of eight seconds lies far below the sixty of the delay, so a comic that waited for
    // the progress would fail the test.
    stage.See("RebirthComic", 8);
}

// Nothing that is for beginners, and no wait for what only they need.
TEST(Preload, WhoeverHasFinishedTheMainLineIsNoBeginner) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.server.Edit(Rich, [](auto&, localserver::Player& account) {
        for (localserver::Task& task : account.tasks) task.status = 2;
    });
    stage.server.Delay("/game/story/progress", 60s, 10);
    Submit(stage, Rich);
    stage.See("townTab", 8);
}

TEST(Preload, AFailureLeavesNothingOfThePlayerAndTheNextTryWorks) {
    GameStage stage;
    // The identity config is the second step, so the profile is already stored when the run fails.
    // That is what has to be gone after the return to the login.
    stage.server.Refuse("/game/user/identity_config", "Common.BUSY");
    Submit(stage, Rich);
    stage.Tap("返回登录");
    EXPECT_FALSE(UserDataService::Current().HasData());
    EXPECT_EQ(SessionResetRegistry::FindResidues(), std::vector<std::string>());
    EXPECT_FALSE(IsConnected());

    stage.server.ForgetTroubles();
    stage.LogInAs(Rich);
    EXPECT_TRUE(stage["txt_title"].Text().starts_with("23."));
}

TEST(SessionBootstrap, ABrokenRouteFailsTheStartButNotTheOtherSteps) {
    GameStage stage;
    stage.See("LoginPanel");
    const PushParser<SceneUnlockFact> parser = [](const Json&, const Json&, DomainEventMeta&) {
        return ParseResult<SceneUnlockFact>(Drop{"never sent"});
    };
    // A route that Validate() objects to. It makes a critical step throw, and with it the whole
    // start fails.
    PushRoutingBootstrap::Routes().Register("FOR_NOBODY", parser, {});
    Submit(stage, Returning);
    stage.See("返回登录");
    EXPECT_FALSE(SessionBootstrap::Current().LastInitializeSucceeded());
    // The task list is asked for all the same, which shows that the steps after the broken one
    // still ran.
    EXPECT_TRUE(stage.RunUntil([&] { return stage.server.Requests("/game/task/list") == 1; }));
    // Connecting is the preload step after the domains, so it was never reached.
    EXPECT_FALSE(IsConnected());
}

TEST(Logout, ShowsThatItWaits) {
    GameStage stage;
    // Three seconds leave time to see the sign of waiting.
    stage.LogInAs(Rich).Tap("settings").server.Delay("/game/logout", 3s);
    stage.Tap("logout").See("logout/waiting");
    bool isTaskMissed = false;
    stage.Await("the login", [&] {
        // Gathered on every look until the login is back, since a message that came and went would
        // escape one check at the end.
        isTaskMissed |= stage.Has("任务还没有送到");
        return stage.Has("LoginPanel/phone");
    });
    EXPECT_FALSE(isTaskMissed) << "nothing is late for who leaves";
}

TEST(Logout, HappensOnceAndForgetsThePlayerAlsoWhenTheServerDoesNotAnswer) {
    GameStage stage;
    stage.LogInAs(Rich).Tap("settings").Settle();
    // There must be something to forget, or the checks after the logout would prove nothing.
    EXPECT_FALSE(SessionResetRegistry::FindResidues().empty());
    stage.server.Cut("/game/logout");
    // Two taps in a row: the second must not send another request.
    stage.Tap("logout").TapNow("logout").See("LoginPanel/phone");
    EXPECT_EQ(stage.server.Requests("/game/logout"), 1);
    EXPECT_EQ(stage.log.Count(Severity::Info, "复位完整性断言通过"), 1u);
    EXPECT_FALSE(SessionBootstrap::Current().LastInitializeSucceeded());
    // The next login has to register the routes anew.
    EXPECT_TRUE(PushRoutingBootstrap::Routes().Routes().empty());
    EXPECT_FALSE(IsConnected());

    stage.LogInAs(Rich);  // the same player again
    EXPECT_TRUE(stage["txt_title"].Text().starts_with("23."));
    EXPECT_TRUE(IsConnected());
}

TEST(Logout, OneThatIsStillUnderWayDoesNotEndTheNextLogin) {
    GameStage stage;
    stage.LogInAs(Rich).Tap("settings").Settle();
    stage.server.Delay("/game/logout", 9s);
    // The clock jumps by a year while the logout is still unanswered. After the two refreshes the
    // game offers the way back to the login, so the player leaves before the logout is over.
    stage.Tap("logout").server.MoveClock(24h * 365);
    for (int request = 0; request < 2; ++request)
        stage.App().Start(ServiceContainer::Find<ServerBridgeRoot>()->session.RefreshToken());
    stage.Tap("SelectionsWindow/返回登录").See("LoginPanel/phone");
    // Twelve seconds outlast the nine of the delayed logout, so its end falls into the new session
    // and must not touch it.
    stage.LogInAs(Rich).Run(12);
    EXPECT_EQ(stage.server.Requests("/game/logout"), 1);
    EXPECT_TRUE(stage.Has("txt_title"));
    EXPECT_TRUE(IsConnected());
}

TEST(CustomerService, OpensTheMailAppOverTheSettings) {
    GameStage stage;
    stage.LogInAs(Returning).Tap("settings").Tap("support").See("SelectionsWindow");
    // The separator between the addresses follows the language: "、" here, a comma and a blank
    // after the change to en-US. The mailto line has a bare comma.
    EXPECT_NE(stage["SelectionsWindow/desc"].Text().find("help@example.com、accounts@example.com"), std::string::npos);
    EXPECT_FALSE(stage.Has("btn_option_1"));
    stage.Tap("确定").Gone("SelectionsWindow");
    EXPECT_EQ(stage.log.Count(Severity::Info, "mailto:help@example.com,accounts@example.com"), 1u);
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    stage.Run(0.5);
    stage.Tap("support").See("SelectionsWindow/desc");
    EXPECT_NE(stage["SelectionsWindow/desc"].Text().find("help@example.com, accounts@example.com"), std::string::npos);
}

}  // namespace
}  // namespace MainGame
