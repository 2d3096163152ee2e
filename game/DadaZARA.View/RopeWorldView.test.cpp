#include "DadaZARA.View/RopeWorldView.h"

#include <gtest/gtest.h>

#include <glm/ext/quaternion_trigonometric.hpp>

#include "DadaZARA/World/TestWorld.h"
#include "core/reflection/Template.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"
#include "ui/Interface.h"

namespace DadaZARA {
namespace {

using namespace engine;

TEST(RopeWorldView, AFingerOnTheScreenMovesTheEndThatTheCameraShowsUnderIt) {
    Stage stage;
    auto& camera = stage.Scene().AddChild("camera").Add<Camera>();
    camera.isMain = true;
    camera.fieldOfView = 40;
    camera.node.SetPosition({1, 14, -4});
    camera.node.SetRotation(glm::angleAxis(1.3f, Vec3(1, 0, 0)));
    TestWorld table(stage);
    table->screen.Cam.reset();
    table->gestures.SandboxProjectionPicking = false;
    table->node.Add<RopeWorldView>();
    table.Lay({-2, 0}, {2, 0});

    Pointers& pointers = stage.application.Service<Interface>().pointers;
    const auto pixel = [&](Vec3 place) { return Vec2(camera.View().ToScreen(place)); };
    pointers.Down(0, pixel(table.Handle(0).Pin));
    stage.Run(0.1);
    pointers.Move(0, pixel(TestWorld::Place({-2, 2}) + Up * 0.65f));
    stage.Run(0.5);
    EXPECT_LT(Length(Horizontal(table.Handle(0).Pin - TestWorld::Place({-2, 2}))), 0.001f);
    pointers.Up(0, table->gestures.DragScreenPosition());
    stage.Run(0.5);
    EXPECT_EQ(table.Handle(0).SocketId, TestWorld::Socket({-2, 2}));

    table->HideSandboxRenderers();
    pointers.Down(0, pixel(table.Handle(0).Pin));
    stage.Frame();
    EXPECT_FALSE(table->gestures.IsPointerDragging());
}

TEST(RopeWorldView, ABoardsPictureIsOnlyDecoration) {
    Stage stage;
    Node& root = stage.Scene().AddChild("sandbox");
    auto& view = root.Add<RopeWorldView>();
    RopeWorld::RestoreInstanceForSandbox(nullptr);
    std::string error;
    const Node* grid = view.AddMatrixGridVisual(*RopeMatrixBoard::TryCreate("m", 1, 3, 2, 0, error), 0.007f, nullptr);
    EXPECT_EQ(grid->Get<MeshRenderer>()->mesh->IndexCount(), 60u);

    const auto board = stage.application.Service<Templates>().Parse(
        R"(<RopeWorldView name="garden"><BoxCollider name="wall"/></RopeWorldView>)", "garden.xml");
    Node& copy = view.AddTemplateVisual(*board);
    stage.Frame();
    EXPECT_EQ(root.Find("garden_Visual"), &copy);
    EXPECT_TRUE(copy.ActiveInTree());
    EXPECT_TRUE(copy.Components().empty());
    EXPECT_FALSE(copy.Find("wall")->Get<BoxCollider>()->Enabled());
    EXPECT_EQ(RopeWorld::Instance(), nullptr);
}

}  // namespace
}  // namespace DadaZARA
