/*
 * Checks the reading of an authored board from both sides. The first test makes a sound board,
 * compares its bounds and pins it in a catalog; the second spoils a fresh copy in one way at a
 * time and expects both the message and the node at fault. Both start from the same small
 * template.
 */
#include "DadaZARA.View/RopeBoardAuthoring.h"

#include <gmock/gmock.h>

#include <glm/ext/quaternion_trigonometric.hpp>

#include "graphics/scenery/Scenery.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

using namespace engine;
using testing::HasSubstr;

// Two sockets off the origin on different axes, so that a mix-up of x and z would show. The second
// is inactive and must still be read.
TemplateRef Board() {
    return Application::Current().Service<Templates>().Parse(R"(
        <RopeBoardAuthoring name="pair" BoardId="pair">
          <Node name="Sockets">
            <RopeBoardSocket name="a" SocketId="a" x="1"/>
            <RopeBoardSocket name="b" SocketId="b" Kind="Locked" z="0.5" active="false"/>
          </Node>
          <Node name="Visual"/>
          <Node name="FX"/>
        </RopeBoardAuthoring>)",
                                                             "pair.xml", "DadaZARA");
}

TEST(RopeBoardAuthoring, MakesTheBoardOfATemplateAndTheCatalogHoldsItToItsPin) {
    Stage stage;
    Node& root = Board()->Instantiate(stage.Scene());
    // The table is wider than the play area in x but has no depth, so it should widen the visual
    // bounds in x alone.
    auto& table = root.Find("Visual")->Add<MeshRenderer>();
    table.mesh = std::make_shared<Mesh>("table");
    table.mesh->SetBounds({{-2, 0, 0}, {2, 0, 0}});
    std::string error;
    const auto board = root.Get<RopeBoardAuthoring>()->TryCreateSnapshot(error);
    ASSERT_TRUE(board) << error;
    EXPECT_EQ(board->TryGetSocket("b")->Kind, BoardSocketKind::Locked);
    // The sockets span 0 to 1 in x and 0 to 0.5 in z; the margin of 0.3125 is added on each side.
    EXPECT_EQ(board->PlayBounds().Rect(), (BoardRect{-0.3125f, -0.3125f, 1.3125f, 0.8125f}));
    EXPECT_EQ(board->VisualBounds(), (BoardRect{-2, -0.3125f, 2, 0.8125f}));

    RopeContentCatalog catalog;
    // The hash comes from the board just made, so the pin matches the template until its revision
    // is raised to 2 below.
    catalog.Boards = {{.BoardTemplate = Board(), .BoardId = "pair", .GameplayHash = board->GameplayHash()}};
    EXPECT_TRUE(catalog.TryGetBoard("pair", 1, error)) << error;
    catalog.Boards[0].Revision = 2;
    EXPECT_FALSE(catalog.Validate(error));
    EXPECT_THAT(error, HasSubstr("Revision 与模板不一致：pin=2"));
}

TEST(RopeBoardAuthoring, NamesTheNodeAtFault) {
    // Each case spoils the board through its root or through socket b. The numbers lie just past
    // the limits: a height of 0.0002 exceeds the tolerance of 0.0001, and x = 1.00004 rounds onto
    // socket a at 1.
    const struct {
        void (*spoil)(Node& root, Node& socket);
        std::string_view node, text;
    } cases[] = {
        {[](Node& root, Node&) { root.SetPosition({0, 0, 0.5f}); }, "pair", "(0.000000, 0.000000, 0.500000)"},
        {[](Node& root, Node&) { root.SetRotation(glm::angleAxis(glm::radians(90.0f), Vec3(0, 1, 0))); }, "pair",
         "(0.000, 90.000, 0.000)"},
        {[](Node& root, Node&) { root.AddChild("Visual"); }, "pair", "存在 2 个同名直属子节点 'Visual'"},
        {[](Node& root, Node&) { root.Find("Sockets")->SetScale(2); }, "Sockets", "局部缩放必须为 1"},
        {[](Node& root, Node& socket) { socket.SetParent(*root.Find("FX")); }, "b", "不属于直属 Sockets 组"},
        {[](Node&, Node& socket) { socket.Get<RopeBoardSocket>()->SocketId = "a"; }, "b", "SocketId 重复（'a'）"},
        {[](Node&, Node& socket) { socket.SetPosition({0, 0.0002f, 0}); }, "b", "局部 Y = 0.000200"},
        {[](Node&, Node& socket) { socket.SetPosition({1.00004f, 0, 0}); }, "b", "同一量化格（X = 1.000000"},
    };
    Stage stage;
    for (const auto& [spoil, node, text] : cases) {
        // A new board for each case, so that one fault cannot cover another.
        Node& root = Board()->Instantiate(stage.Scene());
        spoil(root, *root.Find("Sockets/b"));
        std::string error;
        Ref<Node> problem;
        // A board that is wrongly accepted stops the test here, before the missing problem node is
        // used.
        ASSERT_FALSE(root.Get<RopeBoardAuthoring>()->TryCreateSnapshot(error, problem)) << text;
        EXPECT_THAT(error, HasSubstr(text));
        EXPECT_EQ(problem->Name(), node);
    }
}

}  // namespace
}  // namespace DadaZARA
