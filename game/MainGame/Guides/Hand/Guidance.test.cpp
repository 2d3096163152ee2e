/*
 * Drives the runner through a staged game in which time passes only as the tests let it, and
 * compares where the hand points and how runs end. The fixture subscribes to both end signals and
 * gathers them in one list, so a test can check the order of endings as well as their number.
 * Other tests cover the handles of owners, the main tasks' guidances, vetoes on steps, the task
 * executor and the place of the hint on the screen.
 */
#include "MainGame/Guides/Hand/Guidance.h"
#include "GameStage/GameStage.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Guides/Hand/GuideSteps.h"
#include "MainGame/Guides/SingleClickGuide.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

struct Guidance : testing::Test, Object {
    GameStage stage;
    // One entry for each end signal, in order: the name of the reason for a stop, the resolved
    // target node for an arrival.
    std::vector<std::string> endings;
    Guidance() {
        stage.LogInAs(Returning);
        SignalBus::Subscribe<GuidanceStoppedSignal>(
            {this, [this](const GuidanceStoppedSignal& signal) { endings.push_back(EnumName(signal.Reason)); }});
        SignalBus::Subscribe<GuidanceArrivedSignal>(
            {this, [this](const GuidanceArrivedSignal& signal) { endings.push_back(signal.ResolvedTargetNode); }});
    }
    static GuidanceRunner& Runner() { return GuidanceRunner::Current(); }
    static GuidanceRunner::Request To(GuidanceTaskSO task) {
        return {std::make_shared<GuidanceTaskSO>(std::move(task))};
    }
    std::string PointedAt() {
        // The hand may come a little after the start, so some time passes first. Sums of times in
        // the tests must count these 0.3 seconds.
        stage.Run(0.3);
        const GuidanceTipPanel* tip = GuidanceTipPanel::Instance();
        return tip && tip->IsShowing() ? tip->CurrentAnchorId() : "";
    }
};

TEST_F(Guidance, EndsOnceWhateverThePlayerDoes) {
    const auto toMap = To({.targetNode = "main.map_button"});
    Runner().Start(toMap);
    EXPECT_EQ(PointedAt(), "main.map_button");
    // This anchor is neither the target nor the one pointed at, so the tap ends the run as
    // OffChainClick.
    stage.Tap("townTab");

    Runner().Start(toMap);
    // Replaces the run to the map. No anchor is called "nowhere", so this one waits from its
    // start: at 4.5 seconds it still runs, at 5.5 it has passed the limit of 5 and ends as
    // PathError.
    Runner().Start(To({.targetNode = "nowhere"}));
    stage.Run(4.5);
    EXPECT_TRUE(Runner().IsRunning());
    stage.Run(1);

    Runner().Start(toMap);
    // The hand has pointed at the same anchor since the start, which is the last activity. 29
    // seconds and the 0.3 of PointedAt stay below the limit of 30; one more second makes 30.3 and
    // ends the run as Timeout.
    stage.Skip(29s);
    EXPECT_EQ(PointedAt(), "main.map_button");
    stage.Run(1);
    EXPECT_EQ(PointedAt(), "");

    // The event's "tab" fills the gap, so "main.{{tab}}_button" becomes "main.team_button". The
    // tap on it is an arrival, and the signal carries the filled name.
    auto byEvent = To({.targetNode = "main.{{tab}}_button"});
    byEvent.eventData = Json::Of({{"tab", "team"}});
    Runner().Start(byEvent);
    stage.Tap("teamTab");
    EXPECT_EQ(PointedAt(), "");
    EXPECT_THAT(endings, testing::ElementsAre("OffChainClick", "Replaced", "PathError", "Timeout", "main.team_button"));
}

TEST_F(Guidance, OnlyItsOwnerLeadsOnAndTheOneTapGuideGivesWay) {
    int cancelled = 0;
    const Delegate<void()> count{this, [&] { ++cancelled; }};
    SingleClickGuide::Current().Show("main.bag_button", "", {}, count);
    // The player is on this page already and no node is asked for, so the run arrives inside
    // Start. Its start has cancelled the one-tap guide, and there is nothing left for TryStop to
    // end.
    const GuidanceRunHandle first = Runner().Start(To({.targetPage = "TownPanel"}));
    EXPECT_EQ(cancelled, 1);
    EXPECT_FALSE(Runner().TryStop(first, GuidanceStopReason::OwnerRequested)) << "it has arrived at once";

    // The first handle no longer runs but arrived last, which still lets it begin another leg.
    // That start uses the right up: below, the same handle can neither hide the tip nor redirect.
    const auto second = Runner().TryRedirect(first, To({.targetPage = "TeamPanel"}));
    ASSERT_TRUE(second);
    // A one-tap guide is refused while a guidance runs, and its callback is told so: this brings
    // the count to two.
    EXPECT_FALSE(SingleClickGuide::Current().Show("main.bag_button", "", {}, count));
    EXPECT_FALSE(Runner().TryHideTip(first));
    // The refusal comes before anything is touched, so the hand stays with the second run.
    EXPECT_FALSE(Runner().TryRedirect(first, To({})));
    EXPECT_EQ(PointedAt(), "main.team_button");
    EXPECT_TRUE(Runner().TryStop(*second, GuidanceStopReason::OwnerRequested));
    EXPECT_EQ(cancelled, 2);
}

// Whoever comes out of a shop or a venue stands there, and the doors are in the town.
TEST_F(Guidance, LeadsFromTheMapThroughTheTown) {
    for (const auto& [guidance, door] : {std::pair{"TaskGuide/chat", "main.message_button"},
                                         {"TaskGuide/star", "main.promote_button"},
                                         {"TaskGuide/capsule", "main.bag_button"}}) {
        stage.Tap("mapTab").See("ZonePanel");
        Runner().Start({ConfigRegistry::Get<GuidanceTaskSO>(guidance)});
        // None of the doors is on the map's page, so the solver falls back to the town's tab. Once
        // the town is open, the door itself is registered and the hand moves on to it.
        EXPECT_EQ(PointedAt(), "main.town_button") << guidance;
        stage.Tap("townTab");
        EXPECT_EQ(PointedAt(), door);
        Runner().Stop();
    }
}

TEST_F(Guidance, EveryMainTaskLeadsSomewhere) {
    stage.server.LosePushes(true);  // of venues that open, which would turn the hub to the map
    for (int order = 1; order <= 24; ++order) {
        stage.server.Edit(Returning, [&](localserver::World& world, localserver::Player& account) {
            account.tasks.clear();
            localserver::OpenMainTask(world, account, order);
            for (localserver::Task& task : account.tasks) task.progress = 0, task.status = TaskStatus::InProgress;
        });
        TaskManager::Current().RefreshFromServer();
        // The refresh goes through the server, so the cache may show the former task for a while.
        stage.Await("the task", [&] { return TaskDataCache::Current().CurrentMainTask()->sortOrder == order; });
        // Ends the run of the task before, so that a running guidance below can only come from
        // this tap.
        Runner().Stop();
        stage["mainTask/action"].As<Button>().clicked();  // a story that the task brings may lie above it
        stage.Run(0.2);
        EXPECT_TRUE(Runner().IsRunning()) << "task " << order;
        // Compares both ways: the fourth task must start this guidance, and no other task may.
        EXPECT_EQ(Runner().CurrentTaskGuidanceId() == "gift_operate", order == 4);
    }
}

TEST_F(Guidance, AStepIsSkippedForAsLongAsSomeoneVetoesIt) {
    auto controller = std::make_unique<Object>();
    // The veto is joined with |=, so it adds to what others have decided and never takes their
    // veto back. The subscription belongs to the controller and ends with it, as the last check
    // shows.
    GuideStepSkipBridge::Current().Register(
        {controller.get(), [](const std::string&, const std::string& step, bool& skip) { skip |= step == "mail"; }});
    const auto& skips = ServiceContainer::Find<IGuideModule>()->StepSkipEvaluator;
    EXPECT_TRUE(skips("flow", "mail"));
    EXPECT_FALSE(skips("flow", "bag"));
    controller.reset();
    EXPECT_FALSE(skips("flow", "mail"));
}

TEST_F(Guidance, ATaskOfItsOwnOpensItsPageOrSaysWhyNot) {
    using enum TaskGuidanceKind;
    // A panel name of one blank counts as no name, and without other data no kind has anywhere to
    // go.
    for (const TaskGuidanceKind kind : {Page, Scene, Story, Chain})
        EXPECT_FALSE(TaskGuidanceExecutor::Execute({.kind = kind, .panel = " "}));
    EXPECT_TRUE(TaskGuidanceExecutor::Execute({.kind = Page, .panel = "MainMessageWindow"}));
    stage.See("MainMessageWindow");
    const TaskGuidance toMap{.kind = Scene, .sceneName = "MainScene", .sceneParams = {{"targetSubPanel", "ZonePanel"}}};
    EXPECT_TRUE(TaskGuidanceExecutor::Execute(toMap));
    // The same request directly after the first is refused, yet the panel that the first asked for
    // still opens.
    EXPECT_FALSE(TaskGuidanceExecutor::Execute(toMap));
    stage.See("ZonePanel");
}

TEST(GuidanceHint, FindsWhomItPointsAtAgainInAListThatIsSortedAnew) {
    GameStage stage;
    stage.server.Edit(Rich, [](localserver::World&, localserver::Player& player) {
        for (localserver::Relation& relation : player.relations)
            if (relation.friendCode == "lcy") relation.status = 1, relation.zone = 2, relation.metric = 20;
    });
    stage.LogInAs(Rich).Tap("friendsTab").Tap("toggle_client");
    const FriendViewData* her = FriendDataCache::Current().TryGetByFriendCode("lcy");
    // The anchor's id is made from her data and not from her row, so it still names her after the
    // sorting has moved the row.
    GuidanceRunner::Current().Start(
        {std::make_shared<GuidanceTaskSO>(GuidanceTaskSO{.targetNode = FriendBaseItem::ResolveAnchorId(*her)})});
    const auto isPointing = [] { return GuidanceTipPanel::Instance() && GuidanceTipPanel::Instance()->IsPointing(); };
    stage.Await("the hand", isPointing);
    stage.Tap("btn_switchSort").Tap("好感度排序").Run(0.5);
    stage.Await("the hand is with her again", isPointing, 3);
}

// A hint goes as far as it must to hide nothing that is told, and no farther: lawn and jackets are free.
TEST(GuidanceHint, HidesNoFactsAndStaysAtItsHandWhereThereIsRoom) {
    GameStage stage;
    stage.server.Edit(Rich, [](localserver::World&, localserver::Player& account) {
        for (localserver::Relation& relation : account.relations)
            if (relation.friendCode == "lcy") relation.status = 1, relation.zone = 1, relation.metric = 40;
    });
    const auto pointAt = [&](const char* anchor) {
        GuidanceRunner::Current().Start({std::make_shared<GuidanceTaskSO>(GuidanceTaskSO{.targetNode = anchor})});
        stage.See("点一下这里");
        stage.Run(0.5);
        return ScreenBox(stage["hint"].node);
    };
    const auto away = [&](const Box& hint) {
        // The distance from the fingertip to the nearest point of the hint, and zero inside it.
        // With the tip at (10, 10) and a hint from (40, 0) to (100, 50), x gives max(30, -90) = 30
        // and y gives max(-10, -40), raised to 0: the distance is 30.
        const glm::vec2 tip = ScreenBox(stage["fingertip"].node).Centre();
        return glm::length(glm::max(glm::max(hint.min - tip, tip - hint.max), 0.0f));
    };
    stage.LogInAs(Rich);
    EXPECT_LT(away(pointAt("main.promote_button")), 200) << "whose hint is it?";

    GuidanceRunner::Current().Stop();
    stage.Tap("friendsTab").Tap("toggle_client").Tap("FriendsClientsWindow/林纯伊").See("btn_gift");
    const Box hint = pointAt("myTeam.gift");
    EXPECT_LT(away(hint), 300) << "it stands between the facts, not above them";
    // An empty intersection means that the hint covers no part of that fact.
    for (const char* told : {"img_affectionProgress", "facts/plate", "IQNum", "EQNum", "AQNum"})
        EXPECT_TRUE(hint.Intersection(ScreenBox(stage[told].node)).Empty()) << told;
}

}  // namespace
}  // namespace MainGame
