/*
 * Tests the pier at the moments when loading, building, touching and leaving overlap. The tests
 * log in, enter through the scene manager and as a rule wait with AwaitLevel before they touch
 * anything. Some first make the server stop, cut or delay its files; this must come before the
 * scene is entered or the load begun that it is meant to disturb. Buttons are tapped where the
 * player's own path matters, and direct calls bring about the states that are hard to reach by
 * hand.
 */
#include <gmock/gmock.h>

#include "DadaZARA.View/RopeRemoteAssets.h"
#include "GameStage/Senses.h"
#include "RopeSeries/RopeSeries.road.h"
#include "ui/Interface.h"

namespace RopeSeries::Road {
namespace {

using namespace DadaZARA;
using namespace ReZazerove;
using testing::ElementsAre;
using testing::StartsWith;

void Enter(GameStage& stage) {
    SceneTransitionManager::Instance()->LoadSceneAsync(Pier, SceneTransitionAnimations::Fade);
    stage.AwaitScene(Pier);
}

TEST(RopeSeries, OnlyTheLastLoadCountsAndACancelledOneNeverAppears) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    RopePublishedLevels& levels = Levels(stage);
    const RopeRuntimeSession& session = *Host(stage).Session();
    // Returns only when the session is busy, so that what follows meets a build under way and not
    // a mere download.
    const auto beginToBuild = [&](int number) {
        levels.LoadPublished(number);
        stage.Await("it is being built", [&] { return session.IsBusy(); });
    };
    beginToBuild(50);
    levels.CancelPublished();
    stage.Run(1);
    EXPECT_EQ(levels.PublishedStatus(), "已取消加载");
    // The cancelled 50 has left the board of level 1 standing, not an empty place.
    EXPECT_EQ(*session.CurrentLayout(), BookLevel(1).Layout);

    // 60 is being built when 70 and then 100 replace it, and 0 is turned down without disturbing
    // 100. Just one more generation at the end means that neither 60 nor 70 was put in place on
    // the way.
    beginToBuild(60);
    levels.LoadPublished(70);
    levels.LoadPublished(100);
    EXPECT_FALSE(levels.LoadPublished(0));
    const int generation = session.Generation();
    AwaitLevel(stage, 100);
    EXPECT_EQ(session.Generation(), generation + 1);
    EXPECT_EQ(levels.PublishedStatus(), "编号 100 已接管 · 网络");
    EXPECT_EQ(levels.PublishedPreviousNumber(), 99);
    EXPECT_FALSE(stage.Has("下一关"));

    levels.LoadAheadPublished();
    stage.See("该关卡尚未下载");
    EXPECT_EQ(levels.CurrentPublishedNumber(), 100);
    // Retry goes for the number that was asked for last, 101, and not for the 100 that still
    // stands.
    levels.RetryPublished();
    EXPECT_THAT(levels.PublishedStatus(), StartsWith("正在加载编号 101"));
}

TEST(RopeSeries, WhoHoldsARopeWhileTheNextLevelComesIsToldToLetGo) {
    GameStage stage({.language = "en-US"});
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    RopeWorld& world = *Host(stage).World();
    // The finger stays down while a direct call asks for the next level. That is refused with a
    // hint, and the same wish succeeds by button once the finger is up.
    stage.Press(Pixel(world, world.Handles[0].Pin));
    Levels(stage).LoadNextPublished();
    stage.See("Let go of the rope first");
    stage.Lift().Tap("Next level");
    AwaitLevel(stage, 2);
}

TEST(RopeSeries, AnEditedOrRetunedLevelDoesNotCountAndUndoBringsItsNumberBack) {
    GameStage stage({.debug = true});
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    RopePublishedLevels& levels = Levels(stage);
    RopeRuntimeSession& session = *Host(stage).Session();
    // Nothing is retracted yet, so marking the level by hand must fail.
    EXPECT_FALSE(levels.MarkPublishedCompleted());
    EXPECT_EQ(levels.PublishedError(), "尚未全部收绳完成，不能标记完成");

    std::string error;
    ASSERT_TRUE(session.editing.RequestDeleteRope("r0", error)) << error;
    // An edited board has lost its number and counts as 0 until undo brings the 1 back.
    AwaitLevel(stage, 0);
    EXPECT_THAT(levels.PublishedStatus(), StartsWith("私有测试状态"));
    ASSERT_TRUE(session.RequestUndo(error)) << error;
    EXPECT_EQ(levels.PublishedStatus(), "编号 1 已恢复（正式 baseline）");

    // Changed settings alone make the state private, though the layout is still that of level 1.
    // It can be untangled to the end, but the list of completed numbers stays empty.
    Host(stage).Settings().MoveExtensionCells = 5;
    stage.See("私有测试状态：当前参数已偏离正式 profile，不计入正式完成进度");
    Untangle(stage, 1);
    stage.Run(0.1);
    EXPECT_THAT(levels.PublishedError(), StartsWith("当前是私有调参状态"));
    EXPECT_THAT(levels.PublishedCompletedNumbers(), ElementsAre());
}

TEST(RopeSeries, WithoutItsDownloadsThereIsAPracticeBoardAndStartTriesAgain) {
    GameStage stage;
    stage.LogInAs(Returning);
    // Stopped before the pier is entered, so that no level content can arrive and the default
    // tangle takes the empty place.
    stage.server.Stop();
    Enter(stage);
    stage.Await("the default tangle stands", [&] { return Host(stage).World(); }, 120);
    EXPECT_FALSE(RopeRemoteAssets::Current().HasLevelContent());
    ASSERT_NE(Levels(stage).PublishedError(), "");
    stage.See("错误：" + Levels(stage).PublishedError());

    stage.server.Start();
    stage.Tap("开始");
    AwaitLevel(stage, 1);
    EXPECT_EQ(Levels(stage).PublishedError(), "");
}

TEST(RopeSeries, ALevelWhoseCatalogWasCutOffComesWithTheNextTry) {
    GameStage stage;
    stage.LogInAs(Returning);
    stage.server.Cut("/files/{bundle}", 100);
    Enter(stage);
    stage.Await("the default tangle stands", [&] { return Host(stage).World(); }, 120);
    // The trouble ends before the tap, so the new try must fetch again what came broken and not
    // hold on to the cut piece.
    stage.server.ForgetTroubles();
    stage.Tap("开始");
    AwaitLevel(stage, 1);
}

TEST(RopeSeries, ANextLevelThatIsHereAlreadyOffersNothingToCancel) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    // Time for level 2 to be fetched ahead.
    stage.Run(3);
    stage.Tap("下一关");
    // One frame at a time, so that a cancel button shown for a single frame would be caught.
    while (Levels(stage).CurrentPublishedNumber() == 1) {
        EXPECT_TRUE(stage.Has("重试") && !stage.Has("取消")) << Levels(stage).PublishedStatus();
        stage.Run(stage.frameSeconds);
    }
}

TEST(RopeSeries, ADoubleTapOnTheNextLevelLoadsIt) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    stage.Run(3);
    // The second tap goes to a fixed point and not to a named button, because what stands there
    // may have changed since the first.
    const auto tapAgain = [&] {
        stage.Press(glm::vec2(222, 372)).Lift();
        stage.Run(2);
    };
    AwaitLevel(stage.Tap("下一关"), 2);  // it was here already
    tapAgain();
    // The second tap has not led on to 3.
    EXPECT_EQ(Levels(stage).CurrentPublishedNumber(), 2);

    // Now the bundles come a second late, so the second tap falls into the loading of 61. It must
    // neither stop that load nor go past it.
    stage.server.Delay("/files/{bundle}", 1s);
    Levels(stage).LoadPublished(60);
    AwaitLevel(stage, 60);
    stage.Tap("下一关");
    tapAgain();
    AwaitLevel(stage, 61);
}

TEST(RopeSeries, ADownloadThatOutlastsTheLoadingPageLeavesTheWayHome) {
    GameStage stage;
    // Coarser frames for the long wait: 33 seconds take about 330 of them.
    stage.frameSeconds = 0.1;
    stage.LogInAs(Returning);
    stage.server.Delay("/files/{bundle}", 120s, 10);
    SceneTransitionManager::Instance()->LoadSceneAsync(Pier, SceneTransitionAnimations::Fade);
    // Shorter than the delay of 120 seconds, so the content is still on its way when the pier
    // shows.
    stage.Run(33);
    ASSERT_FALSE(Host(stage).IsContentWorkflowReady());
    stage.See("GamePanel/waiting");
    MiniGames::Road::GoHome(stage, "GamePanel");
}

TEST(RopeSeries, WhatLiesBelowAWindowIsOutOfReach) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    RopeWorld& world = *Host(stage).World();
    stage.Open("SettingPanel").Press(Pixel(world, world.Handles[0].Pin));
    EXPECT_FALSE(world.gestures.IsPointerDragging());
    stage.Lift();

    // The point that the double tap test uses for the button. Here the open window takes the tap,
    // so nothing loads.
    constexpr glm::vec2 NextLevel(222, 372);
    stage.Press(NextLevel).Lift().Run(0.1);
    EXPECT_FALSE(Host(stage).Session()->IsBusy() || Levels(stage).IsPublishedLoading());
    EXPECT_EQ(Levels(stage).CurrentPublishedNumber(), 1);
}

TEST(RopeSeries, AResizeARetryOrTheWayHomeAtAnyMomentLeavesOneWorldThatCanBePlayed) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    AwaitLevel(stage, 1);
    const RopeSolutionStep move = BookLevel(1).Solution.Steps.front();
    // Counts the worlds in the scene. There are two while a new one is built beside the old, and
    // one must be left in the end.
    const auto worlds = [&] {
        int count = 0;
        stage.App().world.Scene().EachInSubtree<RopeWorld>([&](RopeWorld&) { ++count; });
        return count;
    };
    // Three awkward moments for an interruption: a rope in the hand, two worlds during a build,
    // and a retraction that has begun.
    const std::function<void()> moments[] = {
        [&] { Carry(stage, move); },
        [&] {
            Levels(stage).RetryPublished();
            stage.Await("a build", [&] { return worlds() == 2; });
        },
        [&] {
            Carry(stage, move);
            stage.Lift().Await("a retraction", [&] { return Host(stage).World()->retraction.RetractedCount() > 0; });
        }};
    for (bool wide = true; const auto& moment : moments) {
        moment();
        // exchange hands out the old value and stores the opposite, so the sizes are 768 by 1024,
        // 1080 by 2400 and 768 by 1024 again.
        stage.Resize(std::exchange(wide, !wide) ? glm::ivec2(768, 1024) : glm::ivec2(1080, 2400));
        Levels(stage).RetryPublished();
        if (Host(stage).World()->gestures.IsPointerDragging()) stage.Lift();
        AwaitLevel(stage, 1);
        EXPECT_EQ(Levels(stage).PublishedError(), "");
        EXPECT_EQ(worlds(), 1);
    }
    for (const auto& moment : moments) {
        moment();
        // The Ref turns empty when its world is destroyed, which the check after the scene change
        // relies on. Whether a rope is held must be read before that, while the world exists.
        const engine::Ref<RopeWorld> world = Host(stage).World();
        const bool held = world->gestures.IsPointerDragging();
        MiniGames::ReturnHome();
        stage.AwaitScene("MainScene");
        // The finger comes up in another scene, when the rope it held is gone.
        if (held) stage.Lift();
        EXPECT_FALSE(world);
        Enter(stage);
        Levels(stage).LoadPublished(1);
        AwaitLevel(stage, 1);
    }
    const Senses senses(stage);
    Untangle(stage, 1);
    stage.Await("the jingle", [&] { return senses.Times("solved") == 1; });
    EXPECT_FALSE(senses.Felt().empty()) << "each pair of cups that leaves";
}

TEST(RopeSeries, TheBoardLeavesTheWayHomeFree) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    for (const int number : {1, 40, 100}) {
        Levels(stage).LoadPublished(number);
        AwaitLevel(stage, number);
        const RopeWorld& world = *Host(stage).World();
        constexpr float Frame = 0.14f;
        const BoardRect board = world.Board()->VisualBounds();
        // Screen heights grow upwards, so the board's corner needs the smaller y to lie below the
        // lower edge of the home button. The corner is moved out by the frame on both axes.
        const glm::vec2 corner = Pixel(world, {board.XMin - Frame, world.FloorY(), board.ZMax + Frame});
        const engine::Node& home = stage["home"].node;
        EXPECT_LT(corner.y, stage.Ui().ToScreen(home, home.Area().min).y) << number;
    }
}

TEST(RopeSeries, WhoHasSolvedAllLevelsBeginsWithTheFirstAgain) {
    GameStage stage;
    stage.LogInAs(Returning);
    Enter(stage);
    // Marked at the client, without playing. The next visit counts up to 101, finds that the
    // series ends at 100 and starts with 1.
    for (int number = 1; number <= 100; ++number) Levels(stage).PublishedClient()->MarkCompleted(number);
    MiniGames::Road::GoHome(stage, "GamePanel");
    Enter(stage);
    AwaitLevel(stage, 1);
    EXPECT_EQ(Levels(stage).PublishedError(), "");
}

}  // namespace
}  // namespace RopeSeries::Road
