/*
 * Checks which friend stories come up, when, and in what order, with a staged client and a local
 * server. A test usually edits the account on the server, logs in, triggers something through the
 * story rules or the queue, and compares the titles that Played collects. Requests to the Report
 * path show whether a finished story was reported. Edits meant for the login have to precede
 * LogInAs, since the client takes its progress from there.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/StoryPendingService.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "MainGame/Team/Team.road.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/rules/Rules.h"
#include "ui/widgets/Label.h"

namespace MainGame {
namespace {

using Titles = std::vector<std::string>;
const std::string Report = "/game/story/node/complete";

// Is an Object as well as a test, because the delegates made in the tests take the fixture as
// their owner.
struct FriendStories : testing::Test, Object {
    static FriendStoryPlayer& Rules() { return FriendStoryPlayer::Current(); }
    static IStoryPlaybackController& Controller() { return *ServiceContainer::Find<IStoryPlaybackController>(); }
    static int32_t Relation(std::string_view code) {
        return FriendDataCache::Current().TryGetByFriendCode(code)->relationId;
    }
    // Takes the titles out of the server's record of finished stories, so that they are due again.
    // Called before the login, it needs no refresh of the client.
    void Unplay(const std::string& phone, const Titles& titles) {
        stage.server.Edit(phone, [&](auto&, auto& player) {
            std::erase_if(player.chains, [&](const auto& chain) { return std::ranges::count(titles, chain.id) > 0; });
        });
    }
    // Every story that comes by itself, each ended at once. The pop-ups between them are closed.
    Titles Played() {
        Titles titles;
        std::optional<PanelType> popUp;
        const auto isSomethingUp = [&popUp] {
            // Cleared on each poll, or a pop-up that has been closed would be reported again.
            popUp.reset();
            for (const PanelType panel : {PanelType::GetClientWindow, PanelType::TrainFinishTipWindow})
                if (Panels::IsPresent(panel)) popUp = panel;
            return popUp || Controller().IsPlaying();
        };
        // The limit of 20 ends the loop even if a story keeps coming back.
        while (titles.size() < 20 && stage.RunUntil(isSomethingUp, 1)) {
            if (popUp) {
                Panels::Close(*popUp);
                stage.Run(0.5);
                continue;
            }
            // The title is read before the stop, while the controller still has a current story.
            titles.push_back(Controller().CurrentStoryId());
            stage.Run(0.5);
            ServiceContainer::Find<IStoryModule>()->StopStory(true);
        }
        return titles;
    }
    void LogInWithoutTheFirstFriend() {
        Unplay(Returning, {"初遇vad", "告诉玩家需要提升好感度"});
        stage.server.Edit(Returning, [](auto&, auto& player) {
            std::erase_if(player.relations, [](const auto& it) { return it.friendCode == "zsf"; });
        });
        stage.LogInAs(Returning);
    }
    void Request(const std::string& title, int32_t tier, int32_t priority) {
        StoryTriggerQueue::Current().Request({title, tier, priority, StoryTriggerQueue::AlwaysTrue});
    }
    void ChangeScene() {
        SceneTransitionManager* scenes = SceneTransitionManager::Instance();
        scenes->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
        stage.Await("the next scene", [scenes] { return !scenes->IsLoading(); });
    }
    // Until the door to the town opens, behind which a story has begun.
    Node& ComeHomeFromAWin() {
        Unplay(Returning, {"介绍礼物"});
        stage.LogInAs(Returning);
        Rules().FirstMiniGameClearedThisSession = true;
        const auto opened = [&] { return stage.log.Count(Severity::Info, "准备隐藏加载页"); };
        // The login may have logged the same line already, so the wait is for a count above the
        // one taken here.
        const size_t before = opened();
        SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade,
                                                           {{"targetSubPanel", "ZonePanel"}});
        stage.Await("the door opens", [&] { return opened() > before; });
        return Panels::Get(PanelType::StoryDialogPanel)->node;
    }

    FriendStories() { stage.frameSeconds = 0.05; }
    GameStage stage;
};

// Lower tiers go first, and within a tier lower priorities: tier 0 brings 初遇顾德全, then in tier 1
// the 69 precedes the 99. The repeated request plays once, the finished story is left out, and the
// unknown title is skipped with one warning. 初遇魏大同 has the lowest tier of all but is requested
// three seconds later, after the batch has formed, and so comes last.
TEST_F(FriendStories, ABatchPlaysByTierAndPriorityAndWaitsForASlowReader) {
    stage.LogInAs(Returning);
    Controller().Play("人靠衣装");
    Request("初遇陆肖", 1, 99);
    Request("初遇苏可欣", 1, 69);
    Request("missing", 0, 0);
    Request("初遇顾德全", 0, 100);
    Request("初遇苏可欣", 1, 69);
    Request("初遇vad", 0, 0);  // completed
    stage.Run(3);
    Request("初遇魏大同", -1, 0);
    stage.ReadStory().Await("the queue's first", [] { return Controller().CurrentStoryId() == "初遇顾德全"; });
    // Coarse frames let two minutes pass quickly with the first story unread; the rest of the
    // queue must neither give up nor overtake it.
    stage.frameSeconds = 1;
    stage.Run(120);
    stage.frameSeconds = 0.05;
    EXPECT_EQ(Played(), (Titles{"初遇顾德全", "初遇苏可欣", "初遇陆肖", "初遇魏大同"}));
    EXPECT_EQ(stage.log.Count(Severity::Warning, "Play 被拒且重试失败，跳过 'missing'"), 1u);
}

// The first story plays at the diner and the second at the mall. From the stop of the first until
// the mall is fully there, every frame must show either the diner at full opacity or its curtain.
TEST_F(FriendStories, TheTownDoesNotFlashByBetweenTwo) {
    stage.LogInAs(Returning);
    Request("初遇魏大同", 0, 0);
    Request("初遇苏可欣", 0, 1);
    stage.See("backdrop/diner");
    stage.Run(1);
    ServiceContainer::Find<IStoryModule>()->StopStory(true);
    const auto isThere = [&](const char* place) {
        return stage.Has(place) && Panels::Get(PanelType::StoryDialogPanel)->node.Get<CanvasGroup>()->Alpha() == 1;
    };
    // Frames of 0.02 seconds are short enough to catch a brief gap that the usual 0.05 could step
    // over.
    for (stage.frameSeconds = 0.02; !isThere("backdrop/mall"); stage.Frame())
        ASSERT_TRUE(isThere("backdrop/diner") || stage.Has("curtain/diner")) << stage.Now();
    stage.Gone("curtain/diner", 2);
}

// The report is cut once, so the two requests are the lost one and its repetition. After the
// meeting and the new friend's window, the second reading is the tip that leads to his entry in
// the team panel. Played then finds nothing left, and the next first meeting is due in another
// scene.
TEST_F(FriendStories, TheFirstFriendComesThoughTheReportIsCutAndATipLeadsToHim) {
    LogInWithoutTheFirstFriend();
    stage.server.Cut(Report);
    Rules().TryPlaySceneFirstMeets("咖啡厅");
    stage.ReadStory().Tap("GetClientWindow/btn_close");
    EXPECT_EQ(stage.server.Requests(Report), 2);
    stage.ReadStory().See("MyTeamPanel/高远");
    EXPECT_EQ(Played(), Titles{});
    EXPECT_EQ(Rules().PendingTipFriendCode(), "");
    EXPECT_EQ(Rules().TryGetNextFirstMeetScene().value().info->triggerScene, "便利店");
}

TEST_F(FriendStories, TheFirstFriendComesInTheNextSceneIfHisOwnHasGoneBeforeHisTurnAndATipLeadsToHim) {
    LogInWithoutTheFirstFriend();
    Rules().TryPlaySceneFirstMeets("咖啡厅");
    stage.See("StoryDialogPanel");
    // This panel takes the queue's place ahead of the friend's window, which is therefore still
    // waiting when the scene changes.
    LoadQueued(PanelType::CommonBlockTipsPanel, "first");
    stage.ReadStory().See("CommonBlockTipsPanel");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("GetClientWindow"));
    ChangeScene();
    stage.Tap("GetClientWindow/btn_close");
    stage.ReadStory().See("MyTeamPanel/高远");
}

// The friendship is made on the server while the meeting is still being read. The story is
// reported all the same, but the window for a new friend must not open, as he is in the roster by
// then.
TEST_F(FriendStories, AMeetingWithSomebodyWhoIsAFriendAlreadyBringsHimNoSecondTime) {
    stage.LogInAs(Returning);
    Rules().TryPlaySceneFirstMeets("中央车站");
    stage.See("StoryDialogPanel");
    stage.server.Edit(Returning, [](auto& world, auto& player) { localserver::Befriend(world, player, "lx"); });
    FriendDataService::Current().RefreshFromServer();
    stage.Await("him", [] { return FriendDataCache::Current().TryGetByFriendCode("lx"); });
    stage.ReadStory().Run(2);
    EXPECT_EQ(stage.server.Requests(Report), 1);
    EXPECT_FALSE(stage.Has("GetClientWindow"));
}

// The second call within the visit adds nothing. While the first meeting plays, the lookup already
// names the next friend, gdq. Closing the panel breaks the story off without a report, so the loop
// gets 初遇林纯伊 again before 初遇顾德全, and then the library has nobody left.
TEST_F(FriendStories, AVisitBringsOneMeetingAndOneThatIsBrokenOffComesAgain) {
    stage.LogInAs(Returning);
    Rules().TryPlaySceneFirstMeets("图书馆");
    Rules().TryPlaySceneFirstMeets("图书馆");
    stage.See("StoryDialogPanel");
    EXPECT_EQ(Rules().TryGetNextSceneFirstMeet("图书馆").value().friendCode, "gdq");
    Panels::Close(PanelType::StoryDialogPanel);
    stage.Run(1);
    EXPECT_FALSE(Controller().IsPlaying());
    EXPECT_EQ(stage.server.Requests(Report), 0);
    for (const std::string next : {"初遇林纯伊", "初遇顾德全"}) {
        Rules().TryPlaySceneFirstMeets("图书馆");
        EXPECT_EQ(Played(), Titles{next});
    }
    EXPECT_FALSE(Rules().TryGetNextSceneFirstMeet("图书馆"));
}

// Emptying the progress cache stands for progress that has not arrived. The visit to the library
// is remembered and its meeting plays once the progress is loaded; the visit to the mall is
// forgotten, because the player is back at the login by then.
TEST_F(FriendStories, AVisitBringsItsMeetingThoughTheProgressComesLateButNobodyIsFollowedHome) {
    stage.server.Edit(Returning,
                      [](auto& world, auto& player) { localserver::FinishStory(world, player, "初遇林纯伊"); });
    stage.LogInAs(Returning);
    OnboardingProgressCache& cache = OnboardingProgressCache::Current();
    // A copy, since ResetForLogout empties the cache from which it is taken.
    const auto progress = cache.Progress;
    const auto visit = [&](const char* venue) {
        cache.ResetForLogout();
        Rules().TryPlaySceneFirstMeets(venue);
        stage.Run(1);
    };
    visit("图书馆");
    cache.Load(progress);
    EXPECT_EQ(Played(), Titles{"初遇顾德全"});
    visit("购物中心");
    SceneTransitionManager::Instance()->LoadScene("LoadingScene");
    stage.See("LoginPanel");
    cache.Load(progress);
    EXPECT_EQ(Played(), Titles{});
}

// Of 200, 137 is 68.5 per cent and stays below 70, while 139 is 69.5 and counts as 70. Likewise
// 197 is 98.5 and falls short of 100, but 199 is 99.5 and reaches it. The full 200 brings nothing
// more, because that story has played. As a customer the same friend needs a new value, 100 of
// 100, for the trust story.
TEST_F(FriendStories, AffectionAndTrustCountInRoundedPerCent) {
    Unplay(Returning, {"vad好感度70", "vad好感度70聊天", "vad好感度100推广"});
    stage.server.Edit(Returning, [](auto&, auto& player) { player.relations[1].metric = 0; });
    stage.LogInAs(Returning);
    FriendDataCache& roster = FriendDataCache::Current();
    const std::pair<int32_t, Titles> steps[] = {
        {137, {}}, {139, {"vad好感度70聊天"}}, {197, {}}, {199, {"vad好感度100推广"}}, {200, {}}};
    for (const auto& [affection, due] : steps) {
        roster.UpdateMetric(Relation("zsf"), affection, 200);
        EXPECT_EQ(Played(), due) << affection;
    }
    roster.UpdateStatus(Relation("zsf"), RelationStatus::Customer);
    EXPECT_EQ(Played(), Titles{});
    roster.UpdateMetric(Relation("zsf"), 100, 100);
    EXPECT_EQ(Played(), Titles{"vad信任度100"});

    // For ltc the last argument alone makes the difference: 46 brings nothing and 45 brings the
    // story. For lx, with 0, nothing comes either.
    Rules().TryPlayAffectionStory("雷天成好感度70", 70, "ltc", 46);
    Rules().TryPlayAffectionStory("陆肖好感度70", 70, "lx", 0);
    EXPECT_EQ(Played(), Titles{});
    Rules().TryPlayAffectionStory("雷天成好感度70", 70, "ltc", 45);
    EXPECT_EQ(Played(), Titles{"雷天成好感度70"});
}

// The story is already up when the door opens, with the town behind it, but its text has to stay
// empty while the scene is loading. One frame after that the words begin, and fewer than five
// letters may be visible, so the player misses none of them.
TEST_F(FriendStories, WhatAWinBringsIsToldBeforeTheMapIsSeenButNotBehindTheDoor) {
    Node& story = ComeHomeFromAWin();
    ASSERT_TRUE(story.FindDeep("town"));
    const Label& words = *story.FindDeep("words")->Get<Label>();
    for (; SceneTransitionManager::Instance()->IsLoading(); stage.Frame()) ASSERT_EQ(words.text, "");
    stage.Frame();
    EXPECT_NE(words.text, "");
    EXPECT_LT(words.visible, 5);
    EXPECT_EQ(Played(), Titles{"介绍礼物"});
}

// Stopped before its text has begun, the story must not start writing afterwards; three seconds of
// frames are checked one by one.
TEST_F(FriendStories, OneThatIsStoppedBehindTheDoorSaysNothing) {
    const Label& words = *ComeHomeFromAWin().FindDeep("words")->Get<Label>();
    ServiceContainer::Find<IStoryModule>()->StopStory(true);
    for (double end = stage.Now() + 3; stage.Now() < end; stage.Frame()) ASSERT_EQ(words.text, "");
}

// The cases share one login and run in order, and some need an earlier one: 雷天成's and vad's
// promotions come before what follows them. Cases with an empty list show a trigger that must not
// fire, such as the wrong friend, the wrong training type or a film still to be watched.
TEST_F(FriendStories, EachMilestoneBringsItsStoryOnce) {
    Unplay(Returning, {"介绍礼物", "首次获得SR碎片"});
    // Stories would wait for the guide that follows one of them.
    stage.server.Edit(Returning, [](auto&, auto& player) { player.guideIds.emplace_back("dCompensate"); });
    stage.LogInAs(Returning);
    FriendScreenEvents& screens = FriendScreenEvents::Current();
    const int32_t zsf = Relation("zsf"), ltc = Relation("ltc");
    const auto closeRewards = [] { Rules().TryPlayZsfNoDFirstStory(), Rules().TryPlayZsfDFirstStory(); };
    // Sends the fact and then the closing of the tip, in the order in which they occur in play.
    // Only type 1 without a pending film brings a story.
    const auto train = [&](int32_t type, bool waitsForFilm = false) {
        PublishFact(FriendTrainingCompletedFact{
            .trainingType = type, .trainingId = type, .relationId = zsf, .pendingVideo = waitsForFilm});
        SignalBus::Publish(TrainFinishTipClosedSignal{});
    };
    const std::pair<std::function<void()>, Titles> cases[] = {
        {[&] { screens.OnZoneSet(zsf); }, {"vad成为顾客奖励"}},
        {[&] { screens.OnZoneSet(ltc); }, {"雷天成成为客户选择分区后"}},
        {[&] { screens.OnChallengeSucceeded(zsf, 1), Rules().TryPlayMainSceneStories(); }, {}},
        {[&] { screens.OnChallengeSucceeded(ltc, 2); }, {"雷天成成为下线"}},
        {[&] { screens.OnChallengeSucceeded(zsf, 2); }, {"vad成为下线"}},
        {[&] { Rules().TryPlayMainSceneStories(); }, {"vad成为下线后"}},
        {[&] { Rules().TryPlayZsfDispatchIntro("zsf", 1), Rules().TryPlayZsfDispatchIntro("ltc", 2); }, {}},
        {[&] { Rules().TryPlayZsfDispatchIntro("zsf", 2); }, {"vad介绍派遣"}},
        {[&] { Rules().MarkZsfNoDFirst(ltc), closeRewards(); }, {}},
        {[&] { Rules().MarkZsfNoDFirst(zsf), closeRewards(); }, {"vad首次未获得D"}},
        {[&] { Rules().MarkZsfDFirst(zsf), closeRewards(); }, {"vad首次获得D"}},
        {[&] { train(2); }, {}},
        {[&] { train(1, true); }, {}},
        {[&] { train(1); }, {"vad首次培训完成"}},
        {[&] { Rules().FirstMiniGameClearedThisSession = true, Rules().TryPlayMainSceneStories(); }, {"介绍礼物"}},
        {[&] { Rules().TryPlayFirstSrFragmentStory(); }, {"首次获得SR碎片"}},
    };
    for (size_t place = 0; const auto& [happen, due] : cases) {
        happen();
        EXPECT_EQ(Played(), due) << "case " << place++;
    }
    // Every trigger fires again with no pause between them, and nothing may come a second time.
    for (const auto& [happen, due] : cases) happen();
    EXPECT_EQ(Played(), Titles{});
}

// The guide to the first D follows it, and no list has it.
TEST_F(FriendStories, AnInterruptedStoryOfTheAreasComesAgainWithALateRoster) {
    Unplay(Rich, {"雷天成成为客户选择分区后"});
    // The roster arrives about six seconds late, which the check after the login confirms, so the
    // story has to wait for it.
    stage.server.Delay("/game/friend/friend_downlines", 6s, 9);
    stage.LogInAs(Rich);
    EXPECT_FALSE(FriendDataCache::Current().IsLoaded());
    stage.Run(6);
    // Counts the one title instead of comparing the whole list, since this account may have other
    // stories due.
    EXPECT_EQ(std::ranges::count(Played(), "雷天成成为客户选择分区后"), 1);
}

// The answer to the fight takes two seconds. The panel is closed before that and a queued tip
// stays open, so neither the window nor the story can appear in this scene. After the change of
// scene the story comes first and the announcement of the downline follows its reading.
TEST_F(FriendStories, ALateWinIsToldInTheNextSceneIfItsOwnHasGoneBeforeItsTurn) {
    const char* convert = "/game/friend/{relation}/convert";
    stage.LogInAs(Rich).server.Delay(convert, 2s);
    stage.Open("PromoteBattlePanel", Relation("jmy"));
    TeamSteps::FightBattle(stage);
    stage.See("waiting");
    Panels::Close(PanelType::PromoteBattlePanel);
    LoadQueued(PanelType::CommonBlockTipsPanel, "before");
    stage.See("before");
    stage.Run(3);
    EXPECT_FALSE(stage.Has("GetClientWindow") || Controller().IsPlaying());
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    stage.Await("its story", [] { return Controller().CurrentStoryId() == "姜民宇成为下线"; });
    stage.ReadStory().See("获得下线");
}

// He had left the game before the first one came by itself, and finds it in the list.
TEST_F(FriendStories, WhatFollowsAStoryComesOnceHoweverThatWasRead) {
    Unplay(Rich, {"vad成为下线", "vad成为下线后"});
    stage.LogInAs(Rich);
    // Reads the first story from the review list and then changes the scene, which is when a story
    // that follows it can come up.
    const auto readInList = [&] {
        stage.Open(PanelType::StoryReviewPanel, "vad成为下线").ReadTranscript();
        stage.Tap("StoryReviewPanel/close").Gone("StoryReviewPanel");
        ChangeScene();
    };
    readInList();
    stage.Await("the second", [] { return Controller().CurrentStoryId() == "vad成为下线后"; }).Run(1);
    Panels::Close(PanelType::StoryDialogPanel);  // it is broken off
    stage.Run(1);
    ChangeScene();
    // Unlike a first meeting, this story does not return after being broken off, neither with a
    // new scene nor when its predecessor is read again.
    EXPECT_EQ(Played(), Titles{});
    readInList();
    EXPECT_EQ(Played(), Titles{});
}

// The wait for a count of 1 proves that the red dot was there, so the 0 at the end is due to the
// story having played and not to a dot that never appeared.
TEST_F(FriendStories, OneThatHasPlayedNoLongerCallsThePlayerToHisFriends) {
    Unplay(Returning, {"vad成为下线"});
    stage.LogInAs(Returning);
    const auto calls = [] { return ServiceContainer::Find<IRedDotModule>()->GetCount("Story/zsf"); };
    FriendDataCache::Current().UpdateStatus(Relation("zsf"), RelationStatus::Downline);
    StoryPendingService::Current().RefreshRedDots("zsf");  // as his page does, which the story then covers
    ASSERT_TRUE(stage.RunUntil([&] { return calls() == 1; }));
    FriendScreenEvents::Current().OnChallengeSucceeded(Relation("zsf"), RelationStatus::Downline);
    EXPECT_EQ(Played(), Titles{"vad成为下线"});
    EXPECT_EQ(calls(), 0);
}

// The finished training is put into the account before the login and pushes are switched off after
// it. The signal that the film was watched must then be enough to bring the story.
TEST_F(FriendStories, AFinishedTrainingIsToldOfAlsoWhenItsPushIsLost) {
    Unplay(Rich, {"vad首次培训完成"});
    constexpr int32_t Training = 77;
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        const auto zsf = std::ranges::find(account.relations, "zsf", &localserver::Relation::friendCode);
        account.trainings.push_back({Training, 1, zsf->id, 2, 5, "02202", world.Now(), world.Now(), true});
    });
    stage.LogInAs(Rich).server.LosePushes(true);
    SignalBus::Publish(FriendTrainingVideoWatchedSignal{Training, Relation("zsf")});
    EXPECT_EQ(Played(), Titles{"vad首次培训完成"});
}

// The rewards have to be taken before the story's dialog is expected. Once it is read, the
// dispatch button must again offer a new journey.
TEST_F(FriendStories, AJourneyIsToldOfAfterItsRewards) {
    Unplay(Rich, {"vad首次未获得D", "vad首次获得D"});
    stage.server.Edit(Rich, [](auto&, localserver::Player& account) {
        const auto zsf = std::ranges::find(account.relations, "zsf", &localserver::Relation::friendCode);
        account.dispatches.push_back({.id = "d1", .relationId = zsf->id, .asked = 10800, .told = true});
    });
    stage.LogInAs(Rich).Open("DispatchWindow", PanelRelationParam{Relation("zsf")});
    TeamSteps::TakeRewards(stage, [this] { stage.Tap("btn_go"); });
    stage.See("StoryDialogPanel");
    stage.ReadStory();
    EXPECT_EQ(stage.See("btn_go").Text(), "派遣") << "the next one is offered";
}

// With none of item 02201 in the bag the gate stays shut until the wait times out. The second
// round must log a second warning, which shows that the timed-out story was accepted anew and not
// taken for played. After a restart with one such item the guide comes at last.
TEST_F(FriendStories, AStoryWhoseGateStaysShutIsOfferedAgain) {
    Unplay(Returning, {"培训材料介绍", "引导培训"});
    stage.server.Change(Returning, R"({"bag":{"02201":0}})");
    stage.LogInAs(Returning);
    for (size_t round = 1; round <= 2; ++round) {
        Rules().TryPlayTrainingMaterialIntro();
        stage.frameSeconds = 0.25;
        stage.Run(31);
        EXPECT_EQ(stage.log.Count(Severity::Warning, "等待胜利弹窗超时"), round);
    }
    EXPECT_FALSE(Controller().IsPlaying());
    stage.Kill();
    stage.server.Change(Returning, R"({"bag":{"02201":1}})");
    stage.Restart();
    stage.Arrive();
    EXPECT_EQ(Played(), Titles{"引导培训"});
}

// Nothing comes on the day of the login. A day later two calls bring a single greeting, and no
// report is sent for it.
TEST_F(FriendStories, TheGreetingComesOnceADayAndIsNotReported) {
    stage.LogInAs(Returning);
    Rules().TryPlayDailyChatReminder();
    EXPECT_EQ(Played(), Titles{});
    stage.Skip(24h);
    Rules().TryPlayDailyChatReminder();
    Rules().TryPlayDailyChatReminder();
    EXPECT_EQ(Played(), Titles{FriendStoryPlayer::DailyReminder});
    EXPECT_EQ(stage.server.Requests(Report), 0);
}

TEST_F(FriendStories, WhoWaitsForAStoryGoesOnOnceAndTheNextPlayerStartsAfresh) {
    stage.LogInAs(Returning);
    // Counts the callbacks. Two accepted calls for the same story lead to one callback, and the
    // promotion guide adds the second, hence 2. A call that returns false does not use its
    // callback, so the caller has to go on by itself.
    int wentOn = 0;
    const Delegate<void()> goOn{this, [&] { ++wentOn; }};
    EXPECT_FALSE(Rules().TryPlayLtcNoZoneGuide(Relation("zsf"), goOn));
    ASSERT_TRUE(Rules().TryPlayLtcNoZoneGuide(Relation("ltc"), goOn));
    EXPECT_TRUE(Rules().TryPlayLtcNoZoneGuide(Relation("ltc"), goOn)) << "a double tap waits for the story too";
    EXPECT_FALSE(Rules().TryPlayZsfFirstPromotionGuide("zsf", goOn)) << "another plays";
    EXPECT_EQ(Played(), Titles{"雷天成成为客户未选择分区"});
    EXPECT_FALSE(Rules().TryPlayLtcNoZoneGuide(Relation("ltc"), goOn));
    ASSERT_TRUE(Rules().TryPlayZsfFirstPromotionGuide("zsf", goOn));
    EXPECT_EQ(Played(), Titles{"引导玩家对战智怪"});
    EXPECT_EQ(wentOn, 2);

    stage.Tap("settings").Settle();
    // This story is cut short by the logout while a meeting waits behind it. Neither may reach the
    // next account, and the callback must not run; for the new player both can then be started
    // afresh.
    ASSERT_TRUE(Rules().TryPlayPersonalTrainingIntro(goOn));
    Rules().TryPlaySceneFirstMeets("中央车站");
    stage.Run(1);
    stage["logout"].As<Button>().clicked();  // as when the session expires in the middle of it
    stage.See("LoginPanel/phone");
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    stage.LogInAs(Rich);
    EXPECT_EQ(Played(), Titles{});
    EXPECT_EQ(wentOn, 2);
    EXPECT_TRUE(Rules().TryPlayPersonalTrainingIntro(goOn));
    Rules().TryPlaySceneFirstMeets("中央车站");
    EXPECT_EQ(Played(), (Titles{"个人培训介绍", "初遇陆肖"}));
}

TEST_F(FriendStories, OneThatStillLoadsAtALogoutDoesNotComeUpOverTheLogin) {
    stage.LogInAs(Returning).Tap("settings").Settle();
    // Releasing the panel makes Play load it again, so that the logout falls into the loading.
    Panels::Release(PanelType::StoryDialogPanel);
    ASSERT_TRUE(Controller().Play("初遇陆肖"));
    stage["logout"].As<Button>().clicked();
    stage.See("LoginPanel/phone");
    stage.Run(11);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    EXPECT_EQ(stage.server.Requests(Report), 0);
}

// Claiming the twelfth main task opens the thirteenth, which brings the story and the new friend.
// A further change notice with the same task must not bring them again.
TEST_F(FriendStories, TheKeeperOfTheCafeBecomesAFriendAtTheThirteenthTask) {
    stage.server.Edit(Returning, [](auto& world, auto& player) {
        player.tasks.clear();
        localserver::OpenMainTask(world, player, 12);
        player.tasks.back().status = 1;
    });
    stage.LogInAs(Returning);
    EXPECT_EQ(Played(), Titles{});
    TaskDataService& tasks = TaskDataService::Current();
    tasks.ResolveOrCreate().Claim(tasks.TryGetCurrentMainTask()->taskId);
    stage.ReadStory().Tap("GetClientWindow/btn_close");
    EXPECT_EQ(stage.server.Requests(Report), 1);
    TaskDataCache::Current().NotifyChanged();
    EXPECT_EQ(Played(), Titles{});
}

// He reads of her friendship, and is on his way to the map's houses before the server has answered.
TEST_F(FriendStories, WhoeverLeavesBeforeTheAnswerStillMeetsTheNewFriend) {
    stage.server.Edit(Returning, [](auto& world, auto& player) {
        player.tasks.clear();
        localserver::OpenMainTask(world, player, 13);
    });
    Unplay(Returning, {"rir成为朋友"});
    // The report's answer takes 15 seconds, so the first change of scene happens before the
    // friendship is known to the client. When it arrives, the queued tip is still open, and the
    // new friend's window has to survive one more change of scene. It is then shown once and does
    // not reopen.
    stage.server.Delay(Report, 15s);
    stage.LogInAs(Returning).ReadStory();
    ChangeScene();
    stage.ReadStory();  // the day's greeting
    LoadQueued(PanelType::CommonBlockTipsPanel, "read first");
    stage.See("CommonBlockTipsPanel");
    stage.Run(16);
    ChangeScene();
    stage.See("GetClientWindow/林小满");
    stage.Tap("GetClientWindow/btn_close").Gone("GetClientWindow").Run(1);
    EXPECT_FALSE(Panels::IsPresent(PanelType::GetClientWindow));
}

// The story is requested between the two windows, yet it must wait for both, including the one
// queued after it.
TEST_F(FriendStories, AStoryWaitsUntilTheNewFriendHasBeenGreeted) {
    stage.LogInAs(Returning);
    LoadQueued(PanelType::GetClientWindow, GetClientWindowContext{"lx"});
    Request("初遇魏大同", 0, 0);
    LoadQueued(PanelType::GetClientWindow, GetClientWindowContext{"wdt"});
    stage.Run(2);
    EXPECT_FALSE(Controller().IsPlaying());
    for (const std::string name : {"陆肖", "魏大同"}) {
        stage.See("GetClientWindow/" + name);
        stage.Tap("GetClientWindow/btn_close");
    }
    stage.ReadStory();
}

// The meeting plays first although the affection story was requested before it. Its new friend's
// window must not open behind the second story, but after that one has been read. Both stories are
// reported.
TEST_F(FriendStories, ANewFriendIsNotRevealedBehindTheNextStory) {
    stage.server.Edit(Returning, [](auto&, auto& player) { player.relations.back().metric = 70; });
    stage.LogInAs(Returning);
    stage.Tap("mapTab").Settle();
    Rules().TryPlayAffectionStory("雷天成好感度70", 70, "ltc", 70);
    Rules().TryPlaySceneFirstMeets("购物中心");
    stage.Await("the meeting", [] { return Controller().CurrentStoryId() == "初遇苏可欣"; }).Run(0.5);
    ServiceContainer::Find<IStoryModule>()->StopStory(true);
    stage.Await("the second story", [] { return Controller().CurrentStoryId() == "雷天成好感度70"; }).Run(2);
    EXPECT_FALSE(Panels::IsPresent(PanelType::GetClientWindow));
    stage.ReadStory().Tap("GetClientWindow/btn_close");
    EXPECT_EQ(stage.server.Requests(Report), 2);
}

}  // namespace
}  // namespace MainGame
