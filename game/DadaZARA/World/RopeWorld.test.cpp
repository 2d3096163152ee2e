/*
 * Plays whole rope worlds on a stage and checks how they end up: where ropes lie, whether they
 * sleep, who holds which socket and which settings were let through. Most tests go through
 * TestWorld, which lays ropes between sockets, presses and carries their ends, and moves time on
 * by ticks. Its arrow leads to the RopeWorld inside, so a test can alter settings or single
 * particles between ticks. The board binding tests add a bare RopeWorld to the scene instead. Each
 * Stage is local to its test, loop round or lambda call, so no world is carried over to the next.
 */
#include "DadaZARA/World/RopeWorld.h"

#include <gtest/gtest.h>

#include "DadaZARA/World/RopeDumps.h"
#include "DadaZARA/World/TestWorld.h"
#include "core/Log.h"
#include "core/WorkerPool.h"

namespace DadaZARA {
namespace {

using engine::LogCapture, engine::Severity, engine::Stage;

// Zero workers stands twice in the list of runs, so a run that does not even repeat itself is
// caught as well. The hash covers 500 stirred ticks and 100 after the release.
TEST(RopeSolver, MovesAlikeToTheLastBitWithAnyNumberOfWorkers) {
    const auto hashAfter600Ticks = [](int workers) {
        Stage stage;
        TestWorld table(stage);
        engine::WorkerPool pool(std::max(workers, 1));
        table->jobs = {workers > 0, &pool, 1, 1, 1};
        table.LayTangle();
        table.Press(0);
        for (int tick = 0; tick < 500; ++tick) table.Stir({-2, -1}, tick);
        table.Release();
        for (int tick = 500; tick < 600; ++tick) table.Tick();
        // Equal hashes would prove little if no work had reached the pool, so each run also shows
        // whether batches were handed out.
        EXPECT_EQ(table->stats.ContactJobBatches > 0 && table->stats.StrandJobBatches > 0, workers > 0);
        return HashPositions(table.world);
    };
    // When this number changes, ropes move differently, and the stored levels must be proved again.
    for (const int workers : {0, 0, 1, 4}) EXPECT_EQ(hashAfter600Ticks(workers), 1166559129033115270u) << workers;
}

TEST(RopeSolver, AFastFingerPullsNoRopeThroughAnother) {
    for (const float dt : {1.0f / 60, 1.0f / 30}) {
        Stage stage;
        TestWorld table(stage);
        table.LayTangle();
        table.dt = dt;
        table->solver.MeasureResponsiveCrossings = true;
        // Over the rope that lies on it and back to the far side: the two are hooked.
        table.Move(0, true, {{0, -1.5f}, {3, -1.5f}, {-2, 0}, {0, 0}});
        table.RunUntilAsleep(1);
        EXPECT_EQ(table.Handle(0).SocketId, TestWorld::Socket({0, 0}));
        EXPECT_EQ(table.crossings, 0);
        // Hooked round the other rope, this one must be at least 0.5 longer than the straight way
        // between its ends. Had it slipped through, it could lie straight, even if the count of
        // crossings had missed it.
        EXPECT_GT(RopeGeo::PolylineLength(table->Ropes[0].P),
                  Length(table->Ropes[0].P[0] - table->Ropes[0].P.back()) + 0.5f);
        EXPECT_LT(table->judge.FramePenetration, 0.002f);
    }
}

// The counterpart of the test above, whose zero crossings mean something only if the count can
// rise.
TEST(RopeSolver, NoticesARopeThatGoesThroughAnother) {
    Stage stage;
    TestWorld table(stage);
    // Two rods, held at both ends: neither can give way.
    for (const Vec3 along : {Vec3(1, 0, 0), Vec3(0, 0, 1)}) {
        XpbdRope rod(1, 2, 0.05f);
        rod.SetStraight(Up * (1 + along.z) - along, Up * (1 + along.z) + along);
        rod.SetPinnedEnds(true, true);
        // The first rod has z = 0 and stays at height 1. The second starts at 1 + 1 = 2 and is
        // pinned at 1 - 0.5 = 0.5, so a single tick takes it down through the first.
        rod.PinStartPos = Up * (1 - along.z / 2) - along;
        rod.PinEndPos = Up * (1 - along.z / 2) + along;
        table->AddBakedRope(rod);
    }
    table->solver.MeasureResponsiveCrossings = true;
    table.Tick();
    EXPECT_EQ(table.crossings, 2);
}

TEST(RopeSolver, ATangleFallsAsleepAndOnlyWhatIsDisturbedWakes) {
    Stage stage;
    TestWorld table(stage);
    // Rope 0 lies apart from the tangle, whose ropes are 1 to 4. It tells a wake that spreads by
    // touch from one that reaches everything.
    table.Lay({-4, 4}, {4, 4});
    table.LayTangle();
    EXPECT_LT(table.RunUntilAsleep(), 3);
    const uint64_t asleep = HashPositions(table.world);
    const int64_t steps = table->stats.AcceptedSteps;
    // A changed setting that has no bearing on ropes at rest must not wake them: no step is taken
    // and not a bit of a position changes.
    table->Settings().MaxDragSpeed = 3;
    table.Run(1);
    EXPECT_EQ(table->stats.AcceptedSteps, steps);
    EXPECT_EQ(HashPositions(table.world), asleep);
    EXPECT_LT(table->judge.FrameMaxSegmentStretch, 1.05f) << "it is evenly taut";

    // Moving one particle by a ten-thousandth is enough to wake its rope and, through the tangle,
    // rope 3. The sleeping particles left are exactly those of rope 0.
    table->Ropes[1].P[20].y += 1e-4f;
    table.Tick();
    EXPECT_TRUE(table->Ropes[3].Awake());
    EXPECT_EQ(table->solver.activity.SleepingParticles, table->Ropes[0].Count());
    // Unlike the drag speed, this one bears on ropes at rest, so the lone rope wakes too.
    table->Settings().ReelTensionStrain = 0.002f;
    table.Tick();
    EXPECT_TRUE(table->Ropes[0].Awake());
}

TEST(RopeActivity, ARopeIsReeledInWholeAndOffTheOtherBeforeItSleeps) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({2, -4}, {3, 3});
    table.Lay({-4, 0}, {4, 0}, 0.3f);
    // Where the second coordinate is 1, rope 0 passes at 2 + 5 / 7 = 2.71. With its ends at (3, 1)
    // and (4, 0), rope 1 then belongs wholly on the far side, and must slide off instead of
    // resting across it.
    table.Move(1, true, {{-2, 2}, {3, 1}});
    EXPECT_LT(table.RunUntilAsleep(), 4.5f);
    const XpbdRope& rope = table->Ropes[1];
    EXPECT_LT(RopeGeo::PolylineLength(rope.P), Length(rope.P.back() - rope.P.front()) + 0.1f);
    EXPECT_EQ(table.CrossingPairs(), "0");
}

TEST(RopeActivity, ACancelledDragLetsTheOtherRopesFallOn) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-4, 4}, {-1, 4});
    table.Lay({-4, -4}, {4, -4}, 1);
    table.Tick();
    table.Press(0);
    table.Run(3);
    // It was laid at height 1 and is still above 0.9, so it fell asleep in the air during the
    // drag, not on the floor. The cancel has to let it fall again.
    EXPECT_TRUE(table->Ropes[1].ResponsiveSleeping);
    table->gestures.CancelActiveGesture("pointer-cancel");
    const auto height = [&] { return std::ranges::max(table->Ropes[1].P, {}, &Vec3::y).y; };
    const float before = height();
    EXPECT_GT(before, 0.9f);
    table.Run(0.1f);
    EXPECT_LT(height(), before - 0.02f);
}

TEST(RopeActivity, WhoPutsRopesElsewhereGivesThemTimeToComeToRest) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0}, 1);
    // Captured before the rope has fallen, so the reset lifts a sleeping rope back into the air.
    // If it went on sleeping it would hang there.
    table->CaptureInitialShape();
    table.RunUntilAsleep();
    table->ResetAll();
    const auto height = [&] { return std::ranges::max(table->Ropes[0].P, {}, &Vec3::y).y; };
    const float before = height();
    EXPECT_GT(before, 0.9f);
    table.Run(0.1f);
    EXPECT_LT(height(), before - 0.02f);

    table.RunUntilAsleep();
    table->Handles.SetHandleAttachmentDepth(table.Handle(0), 0.075f);
    table.Tick();
    EXPECT_EQ(table->solver.activity.MotionShare(0), 1);
}

TEST(RopeReels, ARopeThatNobodyMovesIsPaidOutSlowlyOnceItsWayIsTooLong) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0});
    XpbdRope& rope = table->Ropes[0];
    rope.SetResponsiveLength(2.4f, true);
    table.Run(0.1f);
    // From 2.4 to 2.46 in 0.1 s is a pay-out of 0.6 a second.
    EXPECT_NEAR(rope.RestLength, 2.46f, 0.005f);
    EXPECT_LT(table.RunUntilAsleep(), 2);
    EXPECT_LE(RopeGeo::PolylineLength(rope.P), rope.MaterialPathLimit() + 1e-4f);

    rope.SetResponsiveLength(1.2f, true);  // by more than one move may lengthen it
    // The limit is counted from the rebased length, so the rope has to come to rest although it
    // may not be paid out as far as it needs.
    table->reels.RebaseMoveStartLength(0);
    EXPECT_LT(table.RunUntilAsleep(), 3);
    EXPECT_LE(rope.RestLength, table->reels.GetMoveLengthLimit(0));
}

TEST(RopeSolver, CutsAFrameIntoSubstepsWithinItsCap) {
    // The still cases fit steps of 1/240 s: 1/60 gives 4, and 1/120 would give 2 but gets 3, as
    // does a cap of 0. A frame of 0.25 s is first cut to a thirtieth, hence 8. Motion asks for
    // more, 7 instead of 4 at 1/60, until the cap cuts it. Negative time takes no step.
    const struct {
        float dt;
        int cap;
        bool moving;
        int substeps;
    } cases[] = {{1.0f / 60, 4, false, 4}, {1.0f / 120, 4, false, 3}, {1.0f / 120, 4, true, 4}, {0.25f, 20, false, 8},
                 {1.0f / 60, 8, false, 4}, {1.0f / 60, 8, true, 7},   {1.0f / 60, 0, true, 3},  {-1, 4, true, 0}};
    for (const auto& [dt, cap, moving, substeps] : cases) {
        Stage stage;
        TestWorld table(stage, {.ResponsiveSubstepCap = cap});
        table.Lay({-2, 0}, {2, 0});
        table.Handle(0).Desired.z += moving ? 0.2f : 0;
        table->TickContentReplay(dt);
        EXPECT_EQ(table->stats.ActualSubsteps, substeps) << dt << ' ' << cap;
    }
}

TEST(RopeSolver, HealsFromNotANumberNextToADraggedEnd) {
    Stage stage;
    TestWorld table(stage);
    table.LayTangle();
    table.Press(0);
    table.Carry({-3, -1});
    // Arithmetic passes NaN on, so one velocity could spoil each rope that touches this one; hence
    // all of them are checked, and that the drag still arrives.
    table->Ropes[0].V[1].x = NAN;
    table.Carry({-3, 0});
    for (const XpbdRope& rope : table->Ropes) EXPECT_TRUE(std::ranges::all_of(rope.P, IsFinite));
    EXPECT_EQ(table.CellOf(0), Vec2(-3, 0));
}

TEST(RopeSampling, ContactsSplitRopesOnlyIntoSoMany) {
    Stage stage;
    TestWorld table(stage);
    table.LayTangle();
    // Asks for far finer ropes than can be afforded. The sum over all ropes meets the limit
    // exactly, so it is one budget for the world and not one for each rope.
    for (XpbdRope& rope : table->Ropes) rope.SegLen = 0.0001f;
    table.Press(0);
    table.Run(0.1f);
    size_t particles = 0;
    for (const XpbdRope& rope : table->Ropes) particles += rope.P.size();
    EXPECT_EQ(particles, static_cast<size_t>(RopeSampling::MostParticles));
}

TEST(RopeJudge, FreedRopesLeaveOnceTheBoardIsStillAndAResetBringsThemBack) {
    Stage stage;
    TestWorld table(stage, CreateRulesSettings(true));
    table.Lay({-2, 0}, {2, 0});
    table.Lay({0, -1}, {0, 2}, 0.3f);
    table->WarmStart(360, 1.0f / 240);
    table.Run(1);
    EXPECT_TRUE(table->judge.HasProjectedIntersection(1));

    table.Press(1);
    // From (1, 1) to (0, 2) the rope no longer crosses the other, which lies along 0. Both are
    // free now, yet neither may leave while the end is held.
    table.Carry({1, 1});
    table.Run(1);
    EXPECT_EQ(table.CrossingPairs(), "0");
    EXPECT_EQ(table->retraction.RetractedCount(), 0);
    table.Release();
    table.RunUntil([&] { return table->retraction.IsRetractionAnimating(); }, 2);
    EXPECT_EQ(table->retraction.RetractedCount(), 2);
    EXPECT_EQ(table->binding.OccupiedCellCount(), 0);
    EXPECT_NEAR(table.RunUntil([&] { return table->AllRopesRetracted(); }, 2), 0.4f, 0.02f);

    table->ResetAll();
    table.Run(1);
    EXPECT_EQ(table->retraction.RetractedCount(), 0);
    EXPECT_EQ(table->binding.GetSocketOccupant(TestWorld::Socket({0, -1})), &table.Handle(1));
    EXPECT_TRUE(table.Handle(1).Tr->Active());
    EXPECT_EQ(table.CrossingPairs(), "1");
}

TEST(RopeRetraction, AGatheringRopeFreesItsSocketsAtTheEndWhateverIsConfiguredMeanwhile) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0});
    table.Run(0.5f);
    EXPECT_TRUE(table->judge.AllFree);
    table->retraction.ConfigureRetractionPresentation(0.5f, 0.35f);
    table->retraction.BeginRetract(0);
    // The running retraction keeps the times it began with, 0.5 + 0.35 = 0.85 s. So both sockets
    // are still held after 0.5 s and free after 0.9 s; with the new zeros they would be free at
    // the first look.
    table->retraction.ConfigureRetractionPresentation(0, 0);
    table.Run(0.5f);
    EXPECT_NEAR(table->retraction.RetractionElapsed(0), 0.5f, 0.02f);
    EXPECT_EQ(table->binding.OccupiedCellCount(), 2);
    table.Run(0.4f);
    EXPECT_EQ(table->binding.OccupiedCellCount(), 0);
}

TEST(RopeRenderPoses, SmoothingGetsNoRoomWhereRopesTouchAndIsNotRedoneAtRest) {
    Stage stage;
    TestWorld table(stage);
    table.LayTangle();
    table.RunUntilAsleep();
    const XpbdRope& rope = table->Ropes[0];
    EXPECT_LE(std::ranges::min(rope.VisualSmoothingBudget), 0.05f * rope.Radius);
    EXPECT_GT(rope.VisualSmoothingBudget.front(), 0.05f * rope.Radius);
    const uint64_t revision = table->poses.Revision();
    const float penetration = table->judge.FramePenetration;
    table.Tick();
    EXPECT_EQ(table->poses.Revision(), revision);

    table->Settings().FreeEnterScale = 3;  // beyond what is measured for the picture
    table.Tick();
    EXPECT_FALSE(table->poses.CoversJudge());
    // The poses no longer cover what the judge needs, so it has to measure by other means and must
    // find the same depth.
    EXPECT_NEAR(table->judge.FramePenetration, penetration, 1e-6f);
}

TEST(RopePlacement, AScriptedMoveHoldsItsSocketAtOnceAndStaysLiftedAlongItsPath) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0});
    std::string error;
    const auto refusal = [&](std::string_view socket) {
        EXPECT_FALSE(table->placement.TryMoveHandleToSocket(0, true, socket, {}, error));
        return error;
    };
    EXPECT_EQ(refusal("nowhere"), "socket 不存在");
    // The socket is held by the other end of the same rope, which counts as occupied like any
    // other.
    EXPECT_EQ(refusal(TestWorld::Socket({2, 0})), "occupied");
    EXPECT_EQ(refusal(TestWorld::Socket({-4, 4})), "length");
    EXPECT_FALSE(table->Handles.TryAddHandleAtSocket(0, true, "m:0:0", {}, error));
    EXPECT_EQ(error, "同一绳端已存在把手：0:start");

    // Each leg is a whole number of the handle's steps, so it stops exactly on the waypoint.
    const float leg = 20 * 0.55f * TestWorld::Radius;
    const BoardPoint path[] = {{-1.25f, leg}};
    ASSERT_TRUE(table->placement.TryMoveHandleToSocket(0, true, TestWorld::Socket({0, 2}), path, error));
    // The old socket is given up as soon as the move is accepted, not on arrival. While the handle
    // travels, the board cannot be exchanged.
    EXPECT_FALSE(table->Board()->TryGetOccupant(TestWorld::Socket({-2, 0})));
    EXPECT_FALSE(table->binding.TryBindBoard(RopeMatrixBoard::TryCreate("b", 1, 3, 3, 0, error), error));
    EXPECT_EQ(error, "手势/回位/脚本移动进行中，拒绝切换 Board");
    table.RunUntil([&] { return table.Handle(0).Pin.x > -0.5f; }, 1);
    EXPECT_EQ(table.Handle(0).LiftTarget, 0.65f);
    table.RunUntil([&] { return !table->IsGestureActive(); }, 2);
    EXPECT_LT(Length(table.Handle(0).Tr->WorldPosition() - TestWorld::Place({0, 2})), 0.02f);

    EXPECT_FALSE(table->placement.TryReturnHandleToSocket(table.Handle(0), "m:0:0", {}, error));
    EXPECT_TRUE(table->placement.TryReturnHandleToHome(table.Handle(0), {}, error));
    table.Run(1);
    EXPECT_EQ(table.CellOf(0), Vec2(-2, 0));

    table->retraction.BeginRetract(0);
    EXPECT_EQ(refusal(TestWorld::Socket({0, 2})), "找不到把手") << "a rope that has left would hold it for good";
}

TEST(RopePlacement, AnEndOnAPathReachesItsSocketAlsoWhenADragIsCancelledMeanwhile) {
    Stage stage;
    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0});
    table.Lay({-2, -3}, {2, -3});
    std::string error;
    const BoardPoint corner[] = {{-1.25f, 1.1f}};
    ASSERT_TRUE(table->placement.TryMoveHandleToSocket(0, true, TestWorld::Socket({0, 2}), corner, error)) << error;
    table.Run(0.1f);
    table.Press(1);
    ASSERT_TRUE(table->gestures.IsPointerDragging());
    table->gestures.CancelActiveGesture("pointer-cancel");
    // Waits for both handles, the cancelled one and the one on its path, since either keeps the
    // gesture active.
    table.RunUntil([&] { return !table->IsGestureActive(); }, 2);
    EXPECT_TRUE(table.Handle(0).IsNear(TestWorld::Place({0, 2})));
}

TEST(RopeBoardBinding, ItsOwnGridFollowsTheSettingsUntilAHandleStandsOnIt) {
    Stage stage;
    LogCapture log;
    RopeWorld& world = stage.Scene().AddChild("world").Add<RopeWorld>();
    world.tuning.SetGridHalf(3);
    world.AddRope(XpbdRope(10, 0.1f, 0.05f));
    const RopeHandle* handle = world.Handles.AddHandle(0, true, {3, -3}, {});
    EXPECT_EQ(handle->OwnerId, "handle:1:0:start");

    // Refused with a warning, because a handle already stands on the grid. The height may still
    // change, and takes the handle's Desired point along without losing its cell.
    world.tuning.SetGridHalf(4);
    EXPECT_EQ(world.Settings().GridHalf, 3);
    EXPECT_EQ(log.Count(Severity::Warning, "已有把手时不允许改"), 1u);
    world.tuning.SetHandleHeight(0.5f);
    EXPECT_EQ(handle->Desired.y, 0.5f);
    EXPECT_EQ(world.binding.GetCellOccupant({3, -3}), handle);
}

TEST(RopeBoardBinding, WorldsShareABoardButNotWhoStandsOnIt) {
    Stage stage;
    std::string error;
    const auto board = RopeMatrixBoard::TryCreate("shared", 1, 3, 3, 0.2f, error);
    RopeWorld* worlds[2];
    for (RopeWorld*& world : worlds) {
        world = &stage.Scene().AddChild("world").Add<RopeWorld>();
        ASSERT_TRUE(world->binding.TryBindBoard(board, error));
        ASSERT_TRUE(world->TryAddStrand(XpbdRope(10, 0.1f, 0.05f), "m:0:0", "m:2:0", {}, error)) << error;
        EXPECT_TRUE(world->binding.TryBindBoard(board, error));
    }
    // Both worlds have a handle on m:0:0, but each keeps its own occupants, so the board they
    // share knows of none.
    EXPECT_FALSE(board->TryGetOccupant("m:0:0"));
    worlds[1]->tuning.Configure({});
    // Configuring with defaults does not override the 0.2 that the board was created with.
    EXPECT_EQ(worlds[1]->Settings().HandleHeight, 0.2f);

    EXPECT_EQ(RopeWorld::Instance(), worlds[0]);
    worlds[0]->DestroyOwnedWorldRoot();
    stage.Frame();
    // The second world is not promoted when the primary one goes, though it has run its frame.
    EXPECT_EQ(RopeWorld::Instance(), nullptr);
    EXPECT_EQ(worlds[1]->FrameCount, 1);
}

TEST(RopeTuning, RepairsIllegalValuesAndKeepsHeightsUnderADrag) {
    Stage stage;
    LogCapture log;
    RopeWorld& fresh = stage.Scene().AddChild("fresh").Add<RopeWorld>();
    fresh.tuning.Configure(
        {.HandleHeight = -1, .PickDiameterUi = 100, .SnapEnterRadiusUi = 40, .SnapLeaveRadiusUi = 50, .DragLift = NAN});
    EXPECT_EQ(log.Count(Severity::Warning, "已回退为 临界 8 / 进入 26 / 离开 50（"), 1u);
    // Packed into a Vec3 to compare three repairs at once: -1 and NaN become 0, and 100 is cut to
    // 48.
    EXPECT_EQ(Vec3(fresh.HandleHeight(), fresh.Settings().DragLift, fresh.Settings().PickDiameterUi), Vec3(0, 0, 48));
    fresh.tuning.Configure({.SnapLengthGraceRadiusUi = 10, .SnapEnterRadiusUi = 9});
    EXPECT_EQ(log.Count(Severity::Warning, "已恢复最近合法值：临界 8 / 进入 26 / 离开 50。"), 1u);
    // 7 is below the critical 8 and is refused with an error, whereas 40 further down is accepted
    // but lowered to 36.
    fresh.tuning.SetSnapEnterRadiusUi(7);
    EXPECT_EQ(fresh.tuning.SnapConfigError(),
              "绳长临界吸附半径必须小于普通吸附进入半径（当前 临界 8 ≥ 进入 7），本次修改已拒绝");
    fresh.tuning.SetSnapEnterRadiusUi(40);
    EXPECT_EQ(fresh.Settings().SnapEnterRadiusUi, 36);

    TestWorld table(stage);
    table.Lay({-2, 0}, {2, 0});
    table.Press(0);
    // Written past the setters while an end is held. The next tick puts 0.65 back, and the ticks
    // after it add no second warning.
    table->Settings().DragLift = 3;
    table.Run(0.1f);
    EXPECT_EQ(table->Settings().DragLift, 0.65f);
    EXPECT_EQ(log.Count(Severity::Warning, "手势进行中已拒绝"), 1u);
}

}  // namespace
}  // namespace DadaZARA
