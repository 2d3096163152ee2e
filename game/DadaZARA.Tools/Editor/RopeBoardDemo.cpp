/*
 * Sets up a small playable stage in code: camera, light, floor, a board with eight irregular
 * sockets, and two ropes with handles. The remote assets are awaited first, because the meshes and
 * ropes share a material from them. The board is then bound to the world before any rope is built,
 * since rope ends take their positions from that binding. After that the camera rig, the input
 * blocker and the help text are attached. A board that cannot be created or bound ends the build
 * with a logged error.
 */
#include <numbers>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA.View/RopeRemoteAssets.h"
#include "DadaZARA.View/RopeWorldView.h"
#include "DadaZARA/Board/BoardSnapshot.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/maths/Euler.h"
#include "graphics/scenery/Scenery.h"
#include "immediate/Gui.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;

namespace RopeBoardDemoData {
// These ids tie the sockets to the rope ends. BuildRope looks them up without testing the result,
// so an end passed to it must be among the sockets of TryCreateBoard.
constexpr const char *LockedLeft = "L0", *LeftA = "A0", *LeftB = "A1", *BottomA = "C0", *BottomB = "C1",
                     *BottomC = "C2", *RightA = "B0", *RightB = "B1";
// Both values go into the board snapshot and into the world's tuning, and are shared here so that
// the two agree.
constexpr float ReferenceSpacing = 0.55f, HandleHeight = 0.13f;
// Corners in order around the board, 3.6 wide and 2.9 deep. The first is not repeated at the end,
// because the drawn line closes itself.
constexpr BoardPoint Outline[] = {{-1.75f, -1.35f}, {1.85f, -1.35f}, {1.85f, 1.55f}, {-1.75f, 1.55f}};

// Returns null and leaves the reason in the error when the outline or the snapshot is refused.
static std::shared_ptr<BoardSnapshot> TryCreateBoard(std::string& error) {
    using enum BoardSocketKind;
    const auto bounds = BoardBounds::TryCreatePolygon(Outline, error);
    if (!bounds) return nullptr;
    // The visual bounds reach 0.15 beyond the outline on each side: -1.75 becomes -1.9, and 1.85
    // becomes 2.
    return BoardSnapshot::TryCreate({.boardId = "b2-rect-board",
                                     .playBounds = bounds,
                                     .visualBounds = {-1.9f, -1.5f, 2, 1.7f},
                                     .referenceSpacing = ReferenceSpacing,
                                     .handleRestHeight = HandleHeight,
                                     .sockets = {{LockedLeft, -1.25f, 0.95f, Locked, "固定端"},
                                                 {LeftA, -1.10f, 0.55f, Normal, "左臂 A"},
                                                 {LeftB, -1.20f, 0.20f, Normal, "左臂 B"},
                                                 {BottomA, -0.90f, -0.85f, Normal, "底部 A"},
                                                 {BottomB, 0, -1, Normal, "底部 B"},
                                                 {BottomC, 0.95f, -0.80f, Normal, "底部 C"},
                                                 {RightA, 1.15f, 0.55f, Normal, "右臂 A"},
                                                 {RightB, 1.30f, 0.95f, Normal, "右臂 B"}}},
                                    error);
}
}  // namespace RopeBoardDemoData

// Two ropes on a board whose sockets lie on no grid, to try by hand. It builds all that it needs below its own node.
class RopeBoardDemo : public Component {
public:
    DESCRIBE(RopeBoardDemo, Component)

protected:
    // Only starts the task; the stage may appear frames later, when the assets have arrived.
    void OnCreated() override { Start(StartUp()); }
    void OnDestroyed() override { RopeRemoteAssets::Current().ReleaseAll(); }

private:
    // Used for both the marker and the handle of a locked socket, so that the end which cannot be
    // lifted is recognised by colour.
    static constexpr glm::vec4 LockedTint{0.98f, 0.55f, 0.12f, 1};

    Task StartUp() {
        co_await RopeRemoteAssets::Current().EnsureLoaded();
        Build();
    }

    // The order matters: tuning, binding, drawing, ropes, then the rig that frames the world. An
    // early return leaves the camera, light and floor standing.
    void Build() {
        using namespace RopeBoardDemoData;
        Camera& camera = SetStage();
        std::string error;
        const auto board = TryCreateBoard(error);
        if (!board) return Log::Error("[DadaZARA] B2 演示棋盘创建失败：{}", error);

        Node& root = node.AddChild("RopeWorld");
        root.Add<RopeWorldView>().Cam = &camera;
        // Adding the view has already brought the world onto this node, so it is fetched here and
        // not added.
        RopeWorld& world = *root.Get<RopeWorld>();
        world.tuning.Configure(
            {.GridSpacing = ReferenceSpacing, .HandleHeight = HandleHeight, .DragLift = 0.55f, .AutoRetract = false});
        if (!world.binding.TryBindBoard(board, error))
            return Log::Error("[DadaZARA] B2 演示绑定 Board 失败：{}", error);

        DrawBoard(*board);
        // The ends lie 2.25 apart here and 2.55 for the next rope. With 70 and 46 segments their
        // points start about 0.032 and 0.055 apart, so the second rope is the coarser one.
        BuildRope(world, LeftA, RightA, 70, {0.92f, 0.30f, 0.32f, 1});
        BuildRope(world, LockedLeft, RightB, 46, {0.30f, 0.56f, 0.92f, 1});
        camera.node.Add<RopeCameraRig>().Bind(&camera, &world, world.Settings(), 1);
        RopeInputGate::Register(RopeInputGate::Blocker::Of<&RopeBoardDemo::Covered>(this));
        GuiView& help = node.Add<GuiView>();
        // The text lies over the board; taking touches would keep the ropes beneath it from being
        // dragged.
        help.takesTouches = false;
        help.passes.Add({this, [](Gui& gui) { DrawHelp(gui); }});
    }

    Camera& SetStage() {
        Camera& camera = node.AddChild("BoardDemoCamera").Add<Camera>();
        camera.isMain = true;
        camera.fieldOfView = 40;
        camera.nearPlane = 0.05f;
        camera.farPlane = 100;
        camera.background = Color::From({0.055f, 0.065f, 0.085f, 1});
        // A pitch of 90 degrees looks straight down on the board, which lies in the XZ plane.
        camera.node.SetRotation(Euler({90, 0, 0}));
        camera.node.SetPosition({0, 0.1f, 0});

        DirectionalLight& light = node.AddChild("BoardDemoLight").Add<DirectionalLight>();
        light.color = Color::From({1, 0.96f, 0.9f, 1});
        light.intensity = 1.15f;
        light.node.SetRotation(Euler({52, -34, 0}));
        Application::Current().Service<Scenery>().SetAmbient({0.30f, 0.33f, 0.42f});

        // Centred at -0.06 and 0.1 thick, the floor has its top at -0.01. The outline at 0.012 and
        // the socket markers, which begin at 0.005, therefore stay clear of it.
        AddCube("BoardDemoFloor", {0, -0.06f, 0}, {4.2f, 0.1f, 3.4f}, {0.17f, 0.18f, 0.21f, 1}, 0.15f);
        return camera;
    }

    // The cubes share one material and get their colour through a tint on the renderer. The
    // returned reference lets the caller change further settings, such as shadows.
    MeshRenderer& AddCube(const std::string& name, Vec3 place, Vec3 size, glm::vec4 tint, float smoothness) {
        MeshRenderer& cube = node.AddChild(name).Add<MeshRenderer>();
        cube.node.SetPosition(place);
        cube.node.SetScale(size);
        cube.mesh = Mesh::Cube();
        cube.material = RopeRenderAssets::Shared();
        RopeRenderAssets::ApplyTint(cube, tint, smoothness);
        return cube;
    }

    // Only draws; the places where ropes can be attached come from the world's binding, not from
    // these meshes.
    void DrawBoard(const IBoard& board) {
        std::vector<Vec3> corners;
        for (const BoardPoint point : RopeBoardDemoData::Outline) corners.emplace_back(point.X, 0.012f, point.Z);
        LineRenderer& outline = node.AddChild("BoardDemoBoundary").Add<LineRenderer>();
        // The points are relative to the node, so the outline moves with it.
        outline.SetWorldSpace(false);
        outline.SetPoints(corners);
        outline.SetStyle({.closed = true, .startWidth = 0.025f, .endWidth = 0.025f});
        outline.material = RopeRenderAssets::Shared();
        RopeRenderAssets::ApplyTint(outline, {0.95f, 0.62f, 0.18f, 1}, 0.05f);

        for (const BoardSocket& socket : board.Sockets()) {
            // Locked sockets are both larger, 0.16 against 0.11, and differently tinted.
            const bool locked = socket.Kind == BoardSocketKind::Locked;
            const float side = locked ? 0.16f : 0.11f;
            AddCube("Socket_" + socket.Id, {socket.X, 0.015f, socket.Z}, {side, 0.02f, side},
                    locked ? LockedTint : glm::vec4(0.30f, 0.72f, 0.95f, 1), 0.05f)
                .castsShadows = false;
        }
    }

    // Lays a straight rope between two sockets, arches it slightly, hands it to the world and
    // fastens both ends.
    static void BuildRope(RopeWorld& world, const char* start, const char* end, int segments, glm::vec4 color) {
        XpbdRope rope(segments, 0.085f, 0.055f);
        rope.Name = Format("BoardDemoRope{0}", world.Ropes.size());
        rope.BendCompliance = 3e-5f;
        rope.SetStraight(*world.binding.TryGetSocketWorld(start), *world.binding.TryGetSocketWorld(end));
        // Skips both end points, which must stay at their sockets. The lift follows half a sine
        // wave: with 70 segments, point 35 rises by the full 0.05 and its neighbours by less.
        for (int i = 1; i < segments; ++i)
            rope.P[i].y +=
                0.05f * std::sin(static_cast<float>(i) * std::numbers::pi_v<float> / static_cast<float>(segments));
        // The solver reads velocity from the difference to the previous positions; without this
        // copy the arch would start as a jolt.
        rope.PPrev = rope.P;

        const auto material = RopeRenderAssets::Shared();
        // The rope is moved into the world, so from here on it must be reached by its index.
        const int index = world.AddRope(std::move(rope), {material, color, 14});
        const bool locked = world.binding.FindSocket(start)->Kind == BoardSocketKind::Locked;
        world.Handles.AddHandleAtSocket(index, true, start, {material, locked ? LockedTint : Lighten(color)});
        world.Handles.AddHandleAtSocket(index, false, end, {material, Lighten(color)});
        // Pins need both handles in place, and the starting length is taken only after the ends
        // are pinned.
        world.Ropes[index].ApplyPins();
        world.reels.RebaseMoveStartLength(index);
    }

    static void DrawHelp(Gui& gui) {
        constexpr const char* Help =
            "B2 非网格手测（临时未保存）\n"
            "红/蓝可拖，橙色固定端不可提\n"
            "轮廓只作显示，不阻挡绳子\n"
            "附近有合法空点就吸附\n"
            "否则回最近停留点；取消/失焦也一样\n"
            "吸附：绳长临界 8 < 普通 26 < 离开 36\n"
            "长度略不足仅在临界小范围容错";
        const glm::vec2 screen = Application::Current().Service<Interface>().Screen();
        GuiStyle style = gui.skin.label;
        // The font takes 2.2% of the screen height within limits: 1080 gives 24, while 600 would
        // give 13 and is raised to 18.
        style.fontSize = std::nearbyint(std::clamp(screen.y * 0.022f, 18.0f, 54.0f));
        const GuiRect safe = RopeHudLayout::SafeGui();
        // The width is kept at 1 or more, even where two margins would use up a very narrow
        // screen.
        const float margin = std::nearbyint(screen.x * 0.035f), width = std::max(safe.width - 2 * margin, 1.0f);
        gui.Label({safe.x + margin, safe.y + margin, width, style.Height(Help, width) + 2 * margin}, Help, style);
    }

    // Tells the input gate that an interface element is on top at this point, so that a touch
    // there does not reach the ropes.
    bool Covered(Vec2 point) { return Application::Current().Service<Interface>().pointers.TopAt(point) != nullptr; }
};

REGISTER(RopeBoardDemo)

}  // namespace DadaZARA
