/*
 * Plays whole drags on a small world: a test presses an end, carries it and then drops, cancels or
 * interrupts it, and reads the outcome from the sockets, the hints, the cancel reason and the
 * shape of the ropes. Most tests share a fixture with two crossing ropes, so that a failed drag
 * can be seen to leave the crossing as it was. Hashes and dumps taken before the press tell
 * whether the world is restored exactly. The last part gives picking a board of its own, where
 * ends stand too close to be told apart by distance.
 */
#include <gtest/gtest.h>

#include <functional>

#include "DadaZARA/Gestures/RopeInputGate.h"
#include "DadaZARA/Gestures/RopePicking.h"
#include "DadaZARA/World/RopeDumps.h"
#include "DadaZARA/World/TestWorld.h"
#include "core/Log.h"

namespace DadaZARA {
namespace {

using enum RopePointerPhase;

// Rope 0 runs from (-2, 0) to (2, 0) and rope 1 crosses it from (0, -2) to (0, 2). Their four ends
// take four sockets, which is the count that the tests expect after a drop or a cancel.
class RopeGesture : public testing::Test {
protected:
    RopeGesture() {
        table.Lay({-2, 0}, {2, 0});
        table.Lay({0, -2}, {0, 2}, 0.3f);
        table->WarmStart(120, 1.0f / 240);
        table->gestures.PointerFeedback.Add({&stage.application, [this] { ++feedback; }});
    }

    // Must be declared before the table, which is built from it and has to be destroyed first.
    engine::Stage stage;
    TestWorld table{stage};
    int feedback = 0;
};

// Covers the lowest 300 pixels, as pointer positions count from the lower left. A release at (500,
// 100) falls on it.
struct Panel : engine::Object {
    bool Covers(Vec2 point) const { return point.y < 300; }
};

TEST_F(RopeGesture, AnEndIsLiftedCarriedAndComesDownOnItsNewSocket) {
    RopeHandle& handle = table.Handle(0);
    const Vec3 scale = handle.Tr->Scale();
    table.Press(0);
    // 1.15 is the default of SelectScale.
    EXPECT_EQ(handle.Tr->Scale(), scale * 1.15f);
    // A second finger, with Id 1, presses another end and lets go in the middle of the drag. It
    // must neither take over the drag nor end it, nor add to the feedback counted below.
    table->gestures.InjectPointerEvent({1, Down, table.Pixel(table.Handle(1).Pin)});
    table->gestures.InjectPointerEvent({1, Up, Vec2(0)});
    table.Carry({-2.8f, 1});
    EXPECT_EQ(table->drops.DropHint(), "松手放到此处");

    table.Release();
    EXPECT_EQ(table->binding.GetSocketOccupant(TestWorld::Socket({-3, 1})), &handle);
    // Still four: the old socket is given up when the new one is taken.
    EXPECT_EQ(table->binding.OccupiedCellCount(), 4);
    EXPECT_EQ(handle.Tr->Scale(), scale);
    EXPECT_EQ(feedback, 2);
    // The end is still coming down, and PickHandle passes over a handle whose move is pending or
    // active.
    EXPECT_EQ(PickHandle(table.world, table.Pixel(handle.Pin)).reason, "no-hit");
    // 0.65 / 2.5 is 0.26 seconds, give or take 0.03.
    EXPECT_NEAR(table.RunUntil([&] { return !table->IsGestureActive(); }, 1), 0.65f / 2.5f, 0.03f);
}

TEST_F(RopeGesture, TheCandidateStaysUntilTheEndIsWellAway) {
    table.Press(0);
    // The order matters, since each answer depends on the one before. At 0.66 the next socket is
    // already nearer, 0.34 away, but the old one is kept; at 0.8 it changes. On the way back 0.34
    // keeps the new one, and only 0.2 gives it up.
    const std::pair<float, GridCell> walk[] = {{0.66f, {-2, 0}}, {0.8f, {-2, 1}}, {0.34f, {-2, 1}}, {0.2f, {-2, 0}}};
    for (const auto& [z, cell] : walk) {
        table.Carry({-2, z});
        EXPECT_EQ(table->drops.DropCandidateSocketId(), TestWorld::Socket(cell)) << z;
    }
}

TEST_F(RopeGesture, AnEndThatCannotBePlacedGoesBackAndTheTangleIsAsItWas) {
    Panel panel;
    RopeInputGate::Register(RopeInputGate::Blocker::Of<&Panel::Covers>(&panel));
    const auto release = [&] { table.Release(); };
    // The first two are drops that the board refuses; the others end the drag from outside: over a
    // panel, by a cancel event, by a frame that brings no touch, and by loss of focus.
    const std::tuple<Vec2, std::function<void()>, std::string> cases[] = {
        {{0, -2}, release, "invalid:occupied"},
        {{-4, 3}, release, "invalid:length"},
        {{-1, 1}, [&] { table.Send(Up, {500, 100}); }, "ui-blocked"},
        {{-1, 1}, [&] { table.Send(Cancel, {}); }, "pointer-cancel"},
        {{-1, 1}, [&] { stage.Frame(); }, "touch-lost"},
        {{-1, 1}, [&] { stage.application.focusChanged(false); }, "focus-lost"},
    };
    for (const auto& [cell, end, reason] : cases) {
        table.Press(0);
        table.Carry(cell);
        end();
        EXPECT_EQ(table->gestures.LastCancelReason, reason);
        EXPECT_EQ(table.Handle(0).Pin, TestWorld::Place({-2, 0}));
        // Gives the end time to come down and the ropes to settle before the crossing is looked
        // at.
        table.Run(0.7f);
        EXPECT_EQ(table.CrossingPairs(), "1");
        // The crossing alone does not tell which rope is on top: rope 0 must still pass below rope
        // 1 at particle 20.
        EXPECT_LT(table->Ropes[0].P[20].y, table->Ropes[1].P[20].y) << reason;
    }
    // With so much allowance the length of the rope no longer decides, and the drop fails because
    // no socket is a candidate there.
    table->Settings().MoveExtensionCells = 5;
    table.Press(1);
    table.Carry({0, -5});
    table.Release();
    EXPECT_EQ(table->gestures.LastCancelReason, "no-candidate");
}

TEST_F(RopeGesture, ACancelledDragTakesBackItsHookButNotARopeThatWasLeaving) {
    table.Lay({-4, 4}, {4, 4});
    table->retraction.ConfigureRetractionPresentation(0.2f, 0.1f);
    table->retraction.BeginRetract(2);
    // Taken after rope 2 has begun to leave, so the cancel has to give back this state and not an
    // earlier one.
    const uint64_t positions = HashPositions(table.world);
    const float length = table->Ropes[0].RestLength;
    table.Press(0);
    table.Carry({2, -1});
    table.Carry({1, 1});
    // From (1, 1) to the other end at (2, 0) is only about 1.41, so a path above 2 shows that the
    // rope is not straight and there is something to undo.
    ASSERT_GT(RopeGeo::PolylineLength(table->Ropes[0].P), 2);

    table->gestures.CancelActiveGesture();
    EXPECT_EQ(HashPositions(table.world), positions);
    EXPECT_EQ(table->Ropes[0].RestLength, length);
    EXPECT_FALSE(table->IsGestureActive());
    EXPECT_FALSE(table->retraction.ParticipatesInProjection(2));
    // The four ends of ropes 0 and 1; the sockets of the leaving rope are not taken again.
    EXPECT_EQ(table->binding.OccupiedCellCount(), 4);
}

TEST_F(RopeGesture, AnInterruptedDragRestoresTheBoardToTheLastBit) {
    // In the last case another owner takes the origin socket during the drag. The handle must get
    // it back all the same, and the reason tells of the conflict.
    const std::pair<std::function<void()>, std::string> cases[] = {
        {[&] { stage.application.Suspend(); }, "application-pause"},
        {[&] { table->SetEnabled(false); }, "disabled"},
        {[&] {
             table->Board()->TryRelease(table.Handle(0, false).SocketId, table.Handle(0, false).OwnerId);
             table->Board()->TryOccupy(table.Handle(0, false).SocketId, "handle:intruder");
             table->gestures.CancelActiveGesture();
         },
         "cancel:origin-occupied"},
    };
    for (const auto& [interrupt, reason] : cases) {
        const uint64_t positions = HashPositions(table.world);
        const std::string handles = DumpHandles(table.world);
        const float length = table->Ropes[0].RestLength;
        table.Press(0, false);
        table.Carry({3, 2});
        // Without a real change the comparisons after the interruption would prove nothing.
        ASSERT_NE(HashPositions(table.world), positions);
        interrupt();
        EXPECT_EQ(table->gestures.LastCancelReason, reason);
        EXPECT_EQ(HashPositions(table.world), positions);
        EXPECT_EQ(DumpHandles(table.world), handles);
        EXPECT_EQ(table->Ropes[0].RestLength, length);
        EXPECT_TRUE(table->reels.IsAtStart(0));
        EXPECT_EQ(table->binding.GetSocketOccupant(TestWorld::Socket({2, 0})), &table.Handle(0, false));
        EXPECT_FALSE(table->IsGestureActive());
    }
}

TEST_F(RopeGesture, ASnapshotOfAnotherStructureIsNotAppliedAndTheEndComesDown) {
    engine::LogCapture log;
    table.Press(0);
    table.Carry({-2, 1});
    // The press was made with two ropes, and this one makes three, so the state kept from then no
    // longer fits the world. It is refused with one logged error, and the end comes down by
    // itself.
    XpbdRope added(4, 0.1f, 0.05f);
    added.SetStraight({5, 0, 5}, {5.4f, 0, 5});
    table->AddRope(added);
    table->gestures.RecoverImmediately("disabled");
    EXPECT_EQ(log.Count(engine::Severity::Error, "手势快照与当前世界结构"), 1u);
    EXPECT_LT(table.RunUntil([&] { return !table->IsGestureActive(); }, 2), 1);
}

TEST_F(RopeGesture, ADropThatIsALittleShortIsGrantedTheRopeOnlyRightAboveItsSocket) {
    // The socket lies within the limit, but beyond the comfortable reach.
    table->Settings().MoveExtensionCells = 1.1f;
    table.Press(0);
    table.Carry({-2.6f, 0});
    // 0.25 from the socket at (-3, 0) is too far for the grace, whose radius is smaller than the
    // usual one, so the hint tells that the rope is short. Right above the socket the same drop is
    // legal.
    table.Carry({-2.75f, 0});
    EXPECT_EQ(table->drops.DropHint(), "绳长不足");
    table.Carry({-3, 0});
    ASSERT_TRUE(table->drops.DropCandidateLegal());
    EXPECT_TRUE(table->drops.Current().near);
    table.Release();
    EXPECT_EQ(table.Handle(0).SocketId, TestWorld::Socket({-3, 0}));
    EXPECT_TRUE(table.Handle(0).SnapAssistActive);
}

// It hangs along the post by which the handle stands in its socket.
TEST(RopeGestures, SlackIsTakenInBelowALiftedEnd) {
    engine::Stage stage;
    TestWorld table(stage);
    table.dt = 1.0f / 30;
    table.Lay({-1, 0}, {1, 0});
    table->Ropes[0].AdaptiveRestDistribution = true;
    table->Handles.SetHandleAttachmentDepth(table.Handle(0), 0.075f);
    table.Press(0);
    table.Carry({-1, 2});
    table.Run(1);
    // The lifted end could have rope up to the move limit; the reel must keep it at least 0.4
    // shorter than that.
    EXPECT_LT(table->Ropes[0].RestLength, table->reels.GetMoveLengthLimit(0) - 0.4f);
}

TEST_F(RopeGesture, AFingerNearTheHorizonPullsTheEndNoFartherThanItsRopeReaches) {
    // A level camera at height 2 has its horizon at pixel 960, half of 1920. A ray 0.1 pixel lower
    // falls only about 0.04 millimetres in a metre, so it meets the board very far away.
    table->screen.Cam =
        RopeCamera(glm::mat4({1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 2, -12, 1}), 40, {{0, 0}, {1080, 1920}});
    for (const float belowHorizon : {0.1f, 0.001f}) {
        table.Press(0);
        for (int frames = 0; frames < 60; ++frames) {
            table.Send(Move, {540, 960 - belowHorizon});
            table.Tick();
        }
        // The goal may lie this far out; it is the pin that must stop at the length of the rope,
        // without stretching a segment to 1.2.
        EXPECT_GT(table.Handle(0).Desired.z, 1000);
        EXPECT_LE(Length(table.Handle(0).Pin - table.Handle(0, false).Pin), table->reels.GetMoveLengthLimit(0) + 0.01f);
        EXPECT_LT(table->judge.FrameMaxSegmentStretch, 1.2f);
        table.Release();
        EXPECT_EQ(table.Handle(0).Pin, TestWorld::Place({-2, 0}));
        table.Run(1);
        EXPECT_EQ(table.CrossingPairs(), "1");
    }
}

TEST(RopePicking, TakesTheEndThatThePlayerMeansAndNeverALockedOne) {
    // Each handle is a small box.
    struct Boxes : engine::Object, RopeView {
        std::optional<PickBody> PickBodyOf(const RopeHandle& handle) const override {
            return PickBody{handle.Tr->ToWorld(), {Vec3(-0.5f), Vec3(0.5f)}};
        }
    } boxes;
    engine::Stage stage;
    TestWorld table(stage);
    std::string error;
    // "a" and "b" are 0.05 apart, so the circles of their handles overlap; "fixed" is a locked
    // socket 0.3 beside "c".
    const auto board = BoardSnapshot::TryCreate(
        {.boardId = "close",
         .playBounds = BoardBounds::TryCreateRect({-3, -3, 3, 3}, error),
         .referenceSpacing = 1,
         .sockets = {{"a", 0, 0}, {"b", 0.05f, 0}, {"c", 2, 0}, {"fixed", 2.3f, 0, BoardSocketKind::Locked}}},
        error);
    table->binding.TryBindBoard(board, error);
    table->SetView(engine::Ref(&boxes));
    table->TryAddStrand(XpbdRope(4, 0.5f, 0.05f), "a", "c", {}, error);
    table->TryAddStrand(XpbdRope(4, 0.5f, 0.05f), "b", "fixed", {}, error);

    // 0.16 is 0.05 nearer to "b" than to "a", enough to decide by distance. 2.2 lies 0.1 from the
    // locked end and 0.2 from "c", yet "c" is not taken instead.
    const std::tuple<Vec3, RopeHandle*, std::string_view> cases[] = {
        {{0.04f, 0, 0}, &table.Handle(0), "visual"},  // as near to both: the one nearer to the camera
        {{0.16f, 0, 0}, &table.Handle(1), "visual"}, {{2, 0, 0.4f}, &table.Handle(0, false), "distance"},
        {{2.2f, 0, 0}, nullptr, "locked"},           {{1, 0, 0}, nullptr, "no-hit"},
    };
    for (const auto& [place, handle, reason] : cases) {
        const RopePick pick = PickHandle(table.world, table.Pixel(place));
        EXPECT_EQ(pick.handle, handle) << place.x;
        EXPECT_EQ(pick.reason, reason) << place.x;
    }
    // Placement refuses a locked end by itself, not only picking, and names the lock although "a"
    // is occupied as well.
    EXPECT_FALSE(table->placement.TryMoveHandleToSocket(1, false, "a", {}, error));
    EXPECT_EQ(error, "locked");
}

}  // namespace
}  // namespace DadaZARA
