/*
 * Plays the store through simulated fingers and checks what remains when things go wrong. Each
 * test enters the venue at a level and starts a round from there. Between them they cover
 * interrupted moves, a button lying over a rope's end, and a level that refuses to load.
 */
#include "GameStage/GameStage.h"
#include "UntieTheRope/Store.road.h"
#include "ui/Interface.h"

namespace UntieTheRope::Road {
namespace {
using namespace DadaZARA;
using namespace ReZazerove;

struct Store : testing::Test {
    GameStage stage;

    void Enter(int level) {
        stage.frameSeconds = 1.0 / 30;
        stage.LogInAs(Rich);
        Arrange(stage, Venue, level, 200);
        GoToVenue(stage, Venue);
    }
    // Shows whether an old world has gone: one is expected after a restart and none after going
    // home.
    int Worlds() {
        int count = 0;
        stage.App().world.Scene().EachInSubtree<RopeWorld>([&](RopeWorld&) { ++count; });
        return count;
    }
    // Pointer 0 may still be holding a rope, so the tap comes from pointer 1 and leaves that hold
    // in place.
    void TapWithAnotherFinger(const char* what) { stage.Press(what, 1).Lift(1); }
};

TEST_F(Store, WhateverInterruptsAMoveLeavesAGameThatCanBePlayed) {
    Enter(1);
    StartRound(stage);
    const RopeSolutionStep move = BookLevel(1).Solution.Steps[0];
    // Three moments, at the start, with a rope in hand and while one is leaving, each meet three
    // interruptions: nine rounds in all.
    const std::function<void()> moments[] = {
        [&] { EventCenter::Trigger(MyEventType::GameStart); }, [&] { RopeRoad::Carry(stage, move); },
        [&] {
            RopeRoad::Carry(stage, move);
            stage.Lift().Await("a rope leaves", [] { return Flow().World()->retraction.IsRetractionAnimating(); });
        }};
    const std::function<void()> interruptions[] = {[&] { TapWithAnotherFinger("pause"), stage.Resize({768, 1024}); },
                                                   [&] { TapWithAnotherFinger("pause"), stage.Resize({1080, 1920}); },
                                                   [&] { TapWithAnotherFinger("bar/back"); }};
    for (const auto& moment : moments)
        for (const auto& interrupt : interruptions) {
            AwaitLevel(stage);
            moment();
            interrupt();
            // Carry may have left this finger down; the next round must not begin with it.
            stage.Ui().pointers.Cancel(0);
            const float left = Flow().RemainingSeconds();
            stage.Run(0.4);
            // Exact equality: over 0.4 seconds, about 12 frames, a stopped clock loses nothing.
            EXPECT_EQ(Flow().RemainingSeconds(), left);
            EXPECT_FALSE(Flow().World()->gestures.InteractionEnabled);
            // Leaving by the back button may show no PausePanel, and the round is then started
            // afresh. The cast to void gives both branches one type.
            stage.Has("PausePanel") ? void(stage.Tap("PausePanel/restart").Gone("PausePanel")) : StartRound(stage);
            AwaitLevel(stage);
            EXPECT_EQ(Worlds(), 1);
            EXPECT_EQ(Flow().World()->retraction.RetractedCount(), 0);
        }
    Win(stage, [&] { UntangleAll(stage); });

    NextLevel(stage);
    stage.Tap("pause");
    GoHome(stage, "PausePanel");
    EXPECT_EQ(Worlds(), 0);
}

TEST_F(Store, AButtonAboveAnEndTakesNoRope) {
    Enter(1);
    StartRound(stage);
    AwaitLevel(stage);
    RopeWorld& world = *Flow().World();
    const glm::vec2 end = RopeRoad::Pixel(world, world.Handles[0].Pin);
    // The button is moved over the rope's end, so the press at that pixel must go to the button.
    stage["pause"].node.SetWorldPosition({end + glm::vec2(-20, 20), 0});
    stage.Press(end);
    EXPECT_FALSE(world.gestures.IsPointerDragging());
}

TEST_F(Store, ALevelThatCannotBeLoadedLeadsBackToAStartThatCostsNothing) {
    Enter(7);
    // Numbers start at 1, so index 6 is level 7. The entry belongs to the host's own table and is
    // enabled again below for the second try.
    RopeGameLevelEntry& level = Flow().Host()->LevelTable->Levels[6];
    level.Enabled = false;
    // 200 seconds outlast the default countdown of 180, which Load starts before it fails; the
    // abandoned clock must not bring up a loss.
    stage.Expect("关卡表没有第 7 关").Tap("StartPanel/start").SeeToast("关卡没能载入").Run(200);
    EXPECT_FALSE(stage.Has("FailPanel"));
    level.Enabled = true;
    stage.Tap("StartPanel/start");
    AwaitLevel(stage);
    // Start was pressed twice, but only the attempt that loaded may reach the server.
    EXPECT_EQ(stage.server.Requests("/game/scene/{id}/enter"), 1);

    // A copy, so that breaking it leaves the host's table whole.
    RopeGameLevelTable table = *Flow().Host()->LevelTable;
    std::string error;
    EXPECT_TRUE(table.Validate(error)) << error;
    table.Levels[2].LevelNumber = 4;
    EXPECT_FALSE(table.Validate(error));
    EXPECT_THAT(error, testing::HasSubstr("Levels[2] 的 LevelNumber = 4，应为 3"));
}

}  // namespace
}  // namespace UntieTheRope::Road
