/*
 * Plays whole gestures through a real camera, the pointers and a test world, and checks in which
 * socket an end comes to rest. The fixture lays one rope from (-2, 0) to (2, 0); the tests press,
 * move and lift fingers at projected pixels and step the stage so that each change is seen. Much
 * of it concerns the time in which a released end is still flying: new presses, second fingers and
 * interruptions must not keep it from landing. The last test stands apart and covers the board's
 * decoration.
 */
#include "DadaZARA.View/RopeWorldView.h"

#include <gtest/gtest.h>

#include <glm/ext/quaternion_trigonometric.hpp>

#include "DadaZARA/Gestures/RopeInputGate.h"
#include "DadaZARA/World/TestWorld.h"
#include "core/reflection/Template.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"
#include "ui/Interface.h"

namespace DadaZARA {
namespace {

using namespace engine;

class RopeFinger : public testing::Test {
protected:
    RopeFinger() {
        camera.isMain = true;
        camera.fieldOfView = 40;
        camera.node.SetPosition({1, 14, -4});
        camera.node.SetRotation(glm::angleAxis(1.3f, Vec3(1, 0, 0)));
        // Without a camera of its own the table goes by the scene's main one, which is the camera
        // set up above.
        table->screen.Cam.reset();
        table->gestures.SandboxProjectionPicking = false;
        table->node.Add<RopeWorldView>();
        table.Lay({-2, 0}, {2, 0});
    }
    Vec2 Pixel(Vec3 place) const { return camera.View().ToScreen(place); }
    // Aims at a point 0.65 above the cell, since a held end follows the finger at a height. The
    // first test confirms that this brings the end over the cell to within 0.001.
    Vec2 Above(GridCell cell) const { return Pixel(TestWorld::Place(cell) + Up * 0.65f); }

    // A press, three moves to 30, 70 and 100 percent of the way and a release, each with its own
    // frame: five frames, or about 83 ms at 60 a second. The start pixel is taken before the press
    // because the pin moves with the drag.
    void Flick(const RopeHandle& end, GridCell to, double frame = 1.0 / 60) {
        const Vec2 from = Pixel(end.Pin);
        pointers.Down(0, from);
        stage.Frame(frame);
        for (const float part : {0.3f, 0.7f, 1.0f}) {
            pointers.Move(0, glm::mix(from, Above(to), part));
            stage.Frame(frame);
        }
        pointers.Up(0, Above(to));
        stage.Frame(frame);
    }
    void AwaitLanding(double frame = 1.0 / 60) {
        // Gives up after 120 frames without failing, so the expectation that follows has to show
        // whether the end landed.
        for (int i = 0; i < 120 && table->IsGestureActive(); ++i) stage.Frame(frame);
    }

    // Members are built in this order, and the camera, the table and the pointers all need the
    // stage.
    Stage stage;
    Camera& camera = stage.Scene().AddChild("camera").Add<Camera>();
    TestWorld table{stage};
    Pointers& pointers = stage.application.Service<Interface>().pointers;
};

TEST_F(RopeFinger, MovesTheEndThatTheCameraShowsUnderIt) {
    pointers.Down(0, Pixel(table.Handle(0).Pin));
    stage.Run(0.1);
    pointers.Move(0, Above({-2, 2}));
    stage.Run(0.5);
    EXPECT_LT(Length(Horizontal(table.Handle(0).Pin - TestWorld::Place({-2, 2}))), 0.001f);
    pointers.Up(0, table->gestures.DragScreenPosition());
    stage.Run(0.5);
    EXPECT_EQ(table.Handle(0).SocketId, TestWorld::Socket({-2, 2}));

    // With its renderer hidden the handle offers no body to pick, so the same press takes hold of
    // nothing.
    table->HideSandboxRenderers();
    pointers.Down(0, Pixel(table.Handle(0).Pin));
    stage.Frame();
    EXPECT_FALSE(table->gestures.IsPointerDragging());
}

TEST_F(RopeFinger, FlicksAnEndAsFarAsItWent) {
    for (const double frame : {1.0 / 60, 1.0 / 30})
        for (const GridCell to : {GridCell{1, 3}, GridCell{-2, 0}}) {
            Flick(table.Handle(0), to, frame);
            stage.Frame(0.002);  // the one after a late frame
            AwaitLanding(frame);
            EXPECT_EQ(table.Handle(0).SocketId, TestWorld::Socket(to)) << frame;
        }
}

TEST_F(RopeFinger, AFlyingEndLandsWhateverIsPressedMeanwhile) {
    Flick(table.Handle(0), {1, 3});
    // One press falls on the flying end itself and one on another part of the board; neither may
    // change where the end lands.
    for (const Vec2 beside : {Pixel(table.Handle(0).Pin), Above({-3, -3})}) {
        pointers.Down(0, beside);
        stage.Frame();
        pointers.Move(0, Above({-4, -3}));
        stage.Frame();
        pointers.Up(0, Above({-4, -3}));
    }
    AwaitLanding();
    EXPECT_EQ(table.CellOf(0), Vec2(1, 3));

    // The next end, flicked at once, follows.
    Flick(table.Handle(0), {-2, 0});
    Flick(table.Handle(0, false), {2, 2});
    // Both flicks are over, yet the first end is still the one being moved. The second gesture has
    // to wait its turn without getting lost.
    EXPECT_EQ(table->gestures.DraggingHandle(), &table.Handle(0));
    AwaitLanding();
    EXPECT_EQ(table.CellOf(0), Vec2(-2, 0));
    EXPECT_EQ(table.CellOf(0, false), Vec2(2, 2));
}

TEST_F(RopeFinger, AnEndCanBeTakenAgainFromWhereItIsStillFlyingTo) {
    for (const int framesLater : {0, 8, 20}) {
        Flick(table.Handle(0), {-2, 3});
        for (int i = 0; i < framesLater; ++i) stage.Frame();
        ASSERT_TRUE(table->IsGestureActive()) << framesLater;
        // Pressed at the goal and not at the pin, which after 0 or 8 frames may still be on its
        // way there.
        pointers.Down(0, Pixel(TestWorld::Place({-2, 3})));
        stage.Frame();
        pointers.Move(0, Above({-2, 0}));
        stage.Frame();
        pointers.Up(0, Above({-2, 0}));
        stage.Frame();
        AwaitLanding();
        // The second gesture may start only after the first has landed. This gives it time to
        // begin, and the next wait sees it through.
        stage.Run(0.1);
        AwaitLanding();
        EXPECT_EQ(table.CellOf(0), Vec2(-2, 0)) << framesLater;
    }
}

TEST_F(RopeFinger, TheEndThatIsTakenWhileAnotherFliesFollowsItsOwnFingerOnly) {
    Flick(table.Handle(0), {1, 3});
    const Vec2 next = Pixel(table.Handle(0, false).Pin);
    pointers.Down(1, next);
    stage.Frame();
    // A further finger goes down on the same end and later lifts without having moved. Neither may
    // disturb the drag of finger 1.
    pointers.Down(2, next);
    pointers.Move(1, Above({2, 2}));
    stage.Frame();
    pointers.Up(1, Above({2, 2}));
    pointers.Up(2, next);
    ASSERT_TRUE(table->gestures.IsFlying());
    AwaitLanding();
    EXPECT_EQ(table.CellOf(0, false), Vec2(2, 2)) << table->gestures.LastCancelReason;
}

TEST_F(RopeFinger, AFingerThatRestsOnTheBoardKeepsTheOtherFromNoEnd) {
    Flick(table.Handle(0), {1, 3});
    // This finger holds no end and isn't lifted during the test, so the other one has to work
    // beside it.
    pointers.Down(1, Above({-1, 1}));
    stage.Frame();
    pointers.Down(2, Pixel(table.Handle(0, false).Pin));
    stage.Frame();
    pointers.Move(2, Above({2, 2}));
    stage.Frame();
    pointers.Up(2, Above({2, 2}));
    AwaitLanding();
    stage.Run(0.1);
    AwaitLanding();
    EXPECT_EQ(table.CellOf(0), Vec2(1, 3));
    EXPECT_EQ(table.CellOf(0, false), Vec2(2, 2)) << table->gestures.LastCancelReason;
}

TEST_F(RopeFinger, AnEndThatGoesHomeSaysWhyThoughTheNextIsTakenAlready) {
    Flick(table.Handle(0), {9, 9});
    pointers.Down(0, Pixel(table.Handle(0, false).Pin));
    std::string reason;
    for (int i = 0; i < 120 && table->gestures.DraggingHandle() != &table.Handle(0, false); ++i) {
        stage.Frame();
        // Keeps the first reason that shows up, so that nothing the next drag does can take its
        // place.
        if (reason.empty()) reason = table->gestures.LastCancelReason;
    }
    EXPECT_EQ(reason, DropReason::NoCandidate);
}

TEST_F(RopeFinger, AnEndThatIsLetGoOfOutOfReachGoesHomeOnceItStands) {
    const RopeHandle& end = table.Handle(0);
    Flick(end, {-4, 4});
    int still = 0;
    for (Vec3 before = end.Pin; table->gestures.IsFlying(); before = end.Pin) {
        stage.Frame();
        // Counts frames in a row with less than 0.01 of movement: steps of 0.02, 0.005 and 0.004
        // give 0, 1 and 2. Six would mean that the end hangs in the air instead of going home.
        still = Length(end.Pin - before) < 0.01f ? still + 1 : 0;
        ASSERT_LT(still, 6);
    }
    EXPECT_EQ(table.CellOf(0), Vec2(-2, 0));
}

TEST_F(RopeFinger, AFlyingEndLandsWhateverInterruptsThePlayer) {
    struct Panel : Object {
        bool Covers(Vec2) const { return true; }
    } panel;
    // The panel covers every point and stays registered, so it comes last, with no flick after it.
    const std::function<void()> interruptions[] = {
        [&] { stage.application.Suspend(), stage.application.Resume(); },
        [&] { stage.application.focusChanged(false); },
        [&] { RopeInputGate::Register(RopeInputGate::Blocker::Of<&Panel::Covers>(&panel)); },
    };
    GridCell to{1, 3};
    for (const auto& interrupt : interruptions) {
        Flick(table.Handle(0), to);
        ASSERT_TRUE(table->gestures.IsFlying());
        interrupt();
        AwaitLanding();
        EXPECT_EQ(table.CellOf(0), Vec2(to)) << table->gestures.LastCancelReason;
        // Mirrors the goal, (1, 3) to (-1, 3) and back, so an end that never left its socket can't
        // pass the next round.
        to = {-to.x, to.y};
    }
}

TEST(RopeWorldView, ABoardsPictureIsOnlyDecoration) {
    Stage stage;
    Node& root = stage.Scene().AddChild("sandbox");
    auto& view = root.Add<RopeWorldView>();
    // Clears the current instance, so that the check at the end can tell whether the world inside
    // the template ever woke.
    RopeWorld::RestoreInstanceForSandbox(nullptr);
    std::string error;
    const Node* grid = view.AddMatrixGridVisual(*RopeMatrixBoard::TryCreate("m", 1, 3, 2, 0, error), 0.007f, nullptr);
    // Five lines of 12 indices each.
    EXPECT_EQ(grid->Get<MeshRenderer>()->mesh->IndexCount(), 60u);

    const auto board = stage.application.Service<Templates>().Parse(
        R"(<RopeWorldView name="garden"><BoxCollider name="wall"/></RopeWorldView>)", "garden.xml");
    Node& copy = view.AddTemplateVisual(*board);
    stage.Frame();
    EXPECT_EQ(root.Find("garden_Visual"), &copy);
    EXPECT_TRUE(copy.ActiveInTree());
    // The template's root held nothing but a view, and that has been destroyed.
    EXPECT_TRUE(copy.Components().empty());
    EXPECT_FALSE(copy.Find("wall")->Get<BoxCollider>()->Enabled());
    EXPECT_EQ(RopeWorld::Instance(), nullptr);
}

}  // namespace
}  // namespace DadaZARA
