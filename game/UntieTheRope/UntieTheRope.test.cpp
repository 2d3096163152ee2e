/*
 * Puts the store's rope game through interrupted moves, pauses, failed and slow downloads,
 * unusable levels, revivals and wins, on a stage whose server can refuse, delay or cut its
 * answers. The shared RoundTroubles suite gets one row that says how a round here is won, spoiled
 * and mended. The Store tests drive the real panels, and wait with AwaitLevel before they reach
 * into Flow().World(). The last two tests need no venue: one sets up the bootstrap by itself, the
 * other opens the game panel alone.
 */
#include "DadaZARA.View/RopeCameraRig.h"
#include "MiniGames/Rounds.test.h"
#include "UntieTheRope/UntieTheRope.road.h"
#include "ui/Interface.h"
#include "ui/widgets/Particles.h"

namespace UntieTheRope::Road {
namespace {
using namespace DadaZARA;
using namespace ReZazerove;

constexpr const char* AnyBundle = "/files/{bundle}";

// The list counts from zero, so Levels[1] is level 2, the one that the row below plays and whose
// absence its complaint names.
void TurnLevel(bool isThere) {
    Flow().Host()->LevelTable->Levels[1].Enabled = isThere;
}

// Clear for half a second, or it is not won.
void UntangleAndWait(GameStage& stage) {
    UntangleAll(stage);
    stage.Await("it is won", [] { return Flow().LastRunWon(); });
}

BoardPlace PlaceOfSockets(GameStage& stage) {
    // Starts inside out, so that the first socket sets both corners: a pixel at (300, 500) makes
    // min and max (300, 500), and later ones widen the box.
    Box all{glm::vec2(1e9f), glm::vec2(-1e9f)};
    const RopeWorld& world = *Flow().World();
    for (const BoardSocket& socket : world.Board()->Sockets()) {
        const Vec2 pixel = RopeRoad::Pixel(world, world.binding.PlaceOf(socket));
        all = {glm::min(all.min, pixel), glm::max(all.max, pixel)};
    }
    return {.board = all, .room = OnScreen(stage, stage["UntieTheRopeGamePanel/board"].node), .fills = false};
}

INSTANTIATE_TEST_SUITE_P(Store, RoundTroubles,
                         testing::Values(RoundRow{.venue = Venue,
                                                  .level = 2,
                                                  .win = UntangleAndWait,
                                                  .spoil = [](GameStage&) { TurnLevel(false); },
                                                  .mend = [](GameStage&) { TurnLevel(true); },
                                                  .complaint = "关卡表没有第 2 关",
                                                  .board = PlaceOfSockets}));

struct Store : testing::Test {
    GameStage stage;

    // Goes no further than the venue. The tests start the round themselves, which leaves room to
    // tamper with the level table first.
    void Enter(int level) {
        stage.frameSeconds = 1.0 / 30;
        stage.LogInAs(Rich);
        Arrange(stage, Venue, level, 200);
        GoToVenue(stage, Venue);
    }
    // Searches the whole scene, so a board left behind by a restart is counted too: one is right
    // in play, none after going home.
    int Worlds() {
        int count = 0;
        stage.App().world.Scene().EachInSubtree<RopeWorld>([&](RopeWorld&) { ++count; });
        return count;
    }
    // Uses pointer 1, so that pointer 0 can go on holding a rope while a button is pressed.
    void TapWithAnotherFinger(const char* what) { stage.Press(what, 1).Lift(1); }
};

TEST_F(Store, WhateverInterruptsAMoveLeavesAGameThatCanBePlayed) {
    Enter(1);
    StartRound(stage);
    const RopeSolutionStep move = StoreLevel(1).Solution.Steps[0];
    // Three states to interrupt: the start event raised once more, an end held in mid-air, and a
    // rope that is already leaving after its end was dropped.
    const std::function<void()> moments[] = {
        [&] { EventCenter::Trigger(MyEventType::GameStart); }, [&] { RopeRoad::Carry(stage, move); },
        [&] {
            RopeRoad::Carry(stage, move);
            stage.Lift().Await("a rope leaves", [] { return Flow().World()->retraction.IsRetractionAnimating(); });
        }};
    const glm::vec2 shapes[] = {{768, 1024}, {1080, 1920}};
    for (const auto& moment : moments)
        for (const glm::vec2 shape : shapes) {
            // Three moments in two shapes make six turns. Each turn after the first plays the
            // round that the restart before it has begun.
            AwaitLevel(stage);
            moment();
            TapWithAnotherFinger("pause");
            stage.Resize(shape);
            // In the second moment this finger still holds the end, so its gesture is cancelled on
            // top of the pause and the new screen shape.
            stage.Ui().pointers.Cancel(0);
            // Read once the pause is on. The exact comparison after 0.4 seconds shows that the
            // clock stands still.
            const float left = Flow().RemainingSeconds();
            stage.Run(0.4);
            EXPECT_EQ(Flow().RemainingSeconds(), left);
            EXPECT_FALSE(Flow().World()->gestures.InteractionEnabled);
            stage.Tap("PausePanel/restart").Gone("PausePanel").Run(0.3);
            EXPECT_FALSE(stage.Has("UntieTheRopeGamePanel/waiting")) << "over the old board";
            AwaitLevel(stage);
            EXPECT_EQ(Worlds(), 1);
            // In the third moment a rope was on its way out, and it must not count in the new
            // round.
            EXPECT_EQ(Flow().World()->retraction.RetractedCount(), 0);
        }
    Win(stage, [&] { UntangleAll(stage); });

    NextLevel(stage);
    // There is no AwaitLevel here, so the pause may come while the next level is still being set
    // up. Going home must leave no world even then.
    stage.Tap("pause");
    GoHome(stage, "PausePanel");
    EXPECT_EQ(Worlds(), 0);
}

TEST_F(Store, AnEndThatFliesAsTheGameIsPausedLands) {
    Enter(1);
    StartRound(stage);
    AwaitLevel(stage);
    RopeWorld& world = *Flow().World();
    const RopeSolutionStep move = StoreLevel(1).Solution.Steps[0];
    // The solution names a rope by id, while handles are found by index, so the session's looks
    // translate between them.
    const RopeHandle& end =
        *world.Handles.FindHandle(*Flow().Host()->Session()->looks.TryGetRopeIndex(move.RopeId), move.IsStart);
    const Vec3 place = world.binding.PlaceOf(*world.binding.FindSocket(move.TargetSocketId));
    stage.Press(RopeRoad::Pixel(world, end.Pin));
    // The finger aims DragLift above the socket, not at the socket itself, to allow for the height
    // at which an end is dragged.
    stage.Slide(RopeRoad::Pixel(world, place + Up * world.Settings().DragLift), 0.1).Lift();
    // Without an end in flight at this moment, the pause below would prove nothing.
    ASSERT_TRUE(world.gestures.IsFlying());
    TapWithAnotherFinger("pause");
    stage.Tap("PausePanel/resume").Gone("PausePanel");
    stage.Await("the end has landed", [&] { return !world.IsGestureActive(); });
    EXPECT_EQ(end.SocketId, move.TargetSocketId);
}

TEST_F(Store, AButtonAboveAnEndTakesNoRope) {
    Enter(1);
    StartRound(stage);
    AwaitLevel(stage);
    RopeWorld& world = *Flow().World();
    const glm::vec2 end = RopeRoad::Pixel(world, world.Handles[0].Pin);
    // Lays the button over the end, so that one press falls on both and the button has to win.
    stage["pause"].node.SetWorldPosition({end + glm::vec2(-20, 20), 0});
    stage.Press(end);
    EXPECT_FALSE(world.gestures.IsPointerDragging());
}

TEST_F(Store, ALevelThatCannotBeLoadedLeadsBackToAStartThatCostsNothing) {
    Enter(7);
    RopeGameLevelEntry& level = Flow().Host()->LevelTable->Levels[6];
    level.Enabled = false;
    // Runs on for 200 seconds, to show that no clock is ticking behind the start panel that would
    // bring up the FailPanel.
    stage.Expect("关卡表没有第 7 关").Tap("StartPanel/start").SeeToast("这一局没能摆好").Run(200);
    EXPECT_FALSE(stage.Has("FailPanel"));
    level.Enabled = true;

    // Accepted, and then not built: the layout is another board's.
    const std::string ownLayout = std::exchange(level.LayoutId, Flow().Host()->LevelTable->Levels[99].LayoutId);
    stage.Tap("StartPanel/start").SeeToast("这一局没能摆好");
    EXPECT_EQ(Flow().LastLevelError(), "layout.boardId 与目标 Board 不一致");
    level.LayoutId = ownLayout;
    stage.Tap("StartPanel/start");
    AwaitLevel(stage);
    // Start was tapped three times, but the entry was requested once: the failed starts did not
    // ask for it again.
    EXPECT_EQ(stage.server.Requests("/game/scene/{id}/enter"), 1);

    // A copy, so that the wrong number below does not spoil the host's own table. Levels[2] must
    // carry number 3, its index plus one.
    RopeGameLevelTable table = *Flow().Host()->LevelTable;
    std::string error;
    EXPECT_TRUE(table.Validate(error)) << error;
    table.Levels[2].LevelNumber = 4;
    EXPECT_FALSE(table.Validate(error));
    EXPECT_THAT(error, testing::HasSubstr("Levels[2] 的 LevelNumber = 4，应为 3"));
}

TEST_F(Store, AFailedDownloadIsTriedAgainAtEachStart) {
    stage.Expect("加载失败").Expect("关卡内容尚未下载完成").LogInAs(Rich);
    Arrange(stage, Venue, 1);
    // Enough refusals to outlast repeated attempts. They end when ForgetTroubles is called.
    stage.server.Refuse(AnyBundle, "", {.status = 503, .times = 100});
    GoToVenue(stage, Venue);

    // It fails behind the pause panel, whose restart would begin a round under the start panel.
    StartRound(stage);
    stage.Tap("pause").SeeToast("这一局没能摆好").Settle();
    EXPECT_FALSE(stage.Has("PausePanel"));

    stage.server.ForgetTroubles();
    stage.Tap("StartPanel/start");
    Win(stage, [&] { UntangleAll(stage); });
    // Two starts and one request, so the second start did not have to be paid for.
    EXPECT_EQ(stage.server.Requests("/game/scene/{id}/enter"), 1);
}

TEST_F(Store, ADownloadThatOutlastsTheLoadingPageLeavesAWayOn) {
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich);
    Arrange(stage, Venue, 1);
    stage.server.Delay(AnyBundle, 45s, 10);
    stage.server.Cut(AnyBundle);
    MainGame::MapRoad::TapHouse(stage, Venue);
    // The 33 seconds fall short of the 45 by which the bundle is delayed, so the start panel has
    // to be there while the content is not.
    stage.Run(33);
    ReadStories(stage);
    ASSERT_FALSE(Flow().Host()->IsContentWorkflowReady());
    ASSERT_TRUE(stage.Has("StartPanel/home"));

    StartRound(stage);
    stage.See("UntieTheRopeGamePanel/waiting");
    stage.server.ForgetTroubles();
    AwaitLevel(stage);
    EXPECT_FALSE(stage.Has("UntieTheRopeGamePanel/waiting"));
    // Waiting for the download has not used up the round's time: the clock is still almost full
    // when the ropes lie ready.
    EXPECT_GT(Flow().RemainingSeconds(), 179);
}

TEST_F(Store, AnEndThatIsHeldWhenTheTimeIsUpGoesBackAndTheRevivedRoundCanBeWon) {
    Enter(1);
    StartRound(stage);
    AwaitLevel(stage);
    // Long frames hurry through most of the round. The short ones come back before the drag, which
    // needs finer steps.
    stage.frameSeconds = 0.25;
    stage.Await("the last seconds", [] { return Flow().RemainingSeconds() < 4; }, 200);
    stage.frameSeconds = 1.0 / 30;
    RopeRoad::Carry(stage, StoreLevel(1).Solution.Steps[0]);
    stage.See("FailPanel");
    // The finger lets go only after the FailPanel is there, and this late drop must not take a
    // rope out.
    stage.Lift().Run(2);
    EXPECT_EQ(Flow().World()->retraction.RetractedCount(), 0);
    Revive(stage);
    Win(stage, [&] { UntangleAll(stage); });
}

TEST_F(Store, ConfettiFallsOnTheEmptyBoardBeforeTheWindowCoversIt) {
    Enter(1);
    StartRound(stage);
    AwaitLevel(stage);
    UntangleAndWait(stage);
    EXPECT_TRUE(stage["UntieTheRopeGamePanel/confetti"].As<Particles>().Playing());
    // The window is still away after 1.8 seconds and must come within the next 0.5, so it opens
    // between about 1.8 and 2.3 seconds after the win.
    stage.Run(1.8);
    EXPECT_FALSE(stage.Has("WinPanel"));
    stage.See("WinPanel", 0.5);
}

TEST(RopeGameBootstrap, BringsACameraAndALightWhereTheSceneHasNone) {
    GameStage stage;
    stage.LogInAs(Rich);
    auto& host = stage.App().world.Scene().AddChild("host").Add<RopeGameBootstrap>();
    std::string error;
    // The first attempt comes too early on purpose: it must be turned down with a reason, not
    // waited for.
    EXPECT_FALSE(host.TryLoadLevel(1, error));
    EXPECT_EQ(error, "资源加载中，请稍候");
    stage.Await("the host is ready", [&] { return host.IsContentWorkflowReady(); });
    ASSERT_TRUE(host.TryLoadLevel(1, error)) << error;
    // A true result means that the level was accepted. The world appears later, so it has to be
    // awaited.
    stage.Await("the level stands", [&] { return host.World(); });
    EXPECT_EQ(host.DemoCamera()->node.Name(), "DemoCamera");
    EXPECT_EQ(host.KeyLight()->node.Name(), "KeyLight");
    EXPECT_EQ(host.CameraRig()->LastLayoutError(), "");
}

TEST(GamePanel, OpensWithoutAStoreAroundIt) {
    GameStage stage;
    // Asserts nothing itself: opening the panel and running it for half a second with no round is
    // the whole test.
    stage.Open("UntieTheRopeGamePanel").Run(0.5);
}

}  // namespace
}  // namespace UntieTheRope::Road
