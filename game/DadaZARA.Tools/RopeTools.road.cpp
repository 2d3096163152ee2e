/*
 * Plays the rope tools through as a developer would, by taps, drags and typed text, and checks
 * what the shell shows, what the session holds and what lands among the written files. The steps
 * form one chain: a step hands its running scene, panel and tab to the next, so moving one can
 * break those after it. The sampling begun while a parameter is tuned is stopped by the export,
 * and the board made empty carries the level that is then saved, reloaded and solved. Two further
 * scenes get a shorter visit before the road ends in the town.
 */
#include "DadaZARA.Tools/RopeTools.road.h"

#include "DadaZARA.Tools/Diagnostics/RopeDemoAutoCapture.h"
#include "DadaZARA.Tools/Diagnostics/RopeRenderDiagnostics.h"
#include "DadaZARA.Tools/Diagnostics/ToolFiles.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA/Board/BoardSnapshot.h"
#include "device/TestDevice.h"

namespace DadaZARA::RopeRoad {

using namespace engine;

namespace {

// MakeABoard gets here by two presses of the column button and one of the row button, so it counts
// on starting from 9 by 9. Change these numbers and its presses together.
constexpr int Columns = 7, Rows = 8;  // of the board that he makes

Files& Written() {
    return *ReZazerove::Installation::Current().files;
}

// A file that cannot be read counts as empty text. When parsing fails, the check carries the
// parser's message and the caller gets a default Json, not an empty optional.
Json JsonOf(Player& player, const std::string& file) {
    std::string error;
    const auto json = ParseJson(Written().Read(file).value_or(""), error);
    player.Check(json.has_value(), file + " is JSON: " + error);
    return json.value_or(Json());
}

size_t Ropes(Player& player) {
    return Host(player).World()->Ropes.size();
}

// The ids are built for the size that MakeABoard leaves, so use them after that step.
std::string Socket(int column, int row) {
    return RopeMatrixBoard::BuildSocketId(column, row, Columns, Rows);
}

// Aims at handle height above the socket, not at the board's surface. The id must exist on the
// current board, for the lookup is dereferenced unchecked.
void TapSocket(Player& player, const std::string& id) {
    const RopeWorld& world = *Host(player).World();
    const BoardSocket& socket = *world.Board()->TryGetSocket(id);
    player.Tap(Pixel(world, {socket.X, world.HandleHeight(), socket.Z}));
}

// Aims an eighth of the way along the rope's points, away from its first end: of 40 points it
// takes index 5. The points come from the layout, not from the simulated rope, so the rope should
// still lie near where it was laid.
void TapRope(Player& player, int rope) {
    const RopeWorld& world = *Host(player).World();
    const auto points = Session(player).CurrentLayout()->Ropes[rope].Points;
    player.Run(0.2);
    player.Tap(Pixel(world, points[points.size() / 8]));
}

// The report is written when a world is promoted, so a world must stand before this reads it.
// Print gives JSON text, which is why the expected strings keep their quotes.
void ReadTheRenderReport(Player& player) {
    const Json report = JsonOf(player, std::string(RopeRenderDiagnostics::FileName));
    player.CheckEqual(report["reason"].Print(), R"("ContentPromote")", "why it was written");
    player.CheckEqual(report["materialSource"].Print(), R"("resources")", "where the material is from");
    player.CheckEqual(report["shaderSupported"].Print(), "true", "the shader runs");
}

// The press goes to the pixel of a real handle, which would take the rope if the open console let
// it through. The finger must lift before the second tap on the console's handle.
void TouchTheConsoleAboveARope(Player& player) {
    RopeWorld& world = *RopeWorld::Instance();
    player.Tap("logHandle").Press(Pixel(world, world.Handles.FindHandle(0, false)->Pin)).Run(0.2);
    player.Check(!world.IsGestureActive(), "no rope is taken through the console");
    player.Lift().Tap("logHandle");
}

// Leaves the sampling running for ExportThePerformance. The slider is dragged past its end, so the
// value checked is the parameter's maximum, 40. The last Use folds the group again.
void TuneAParameter(Player& player) {
    player.Tap("诊断").Tap("开始采样").Picture("diagnostics");
    SlideToMost(Use(player, "模拟  "), "内部阻尼");
    player.CheckEqual(Host(player).World()->Settings().InternalDamping, 40.0f, "the damping");
    player.See("40.0");
    Use(player.Picture("parameters"), "模拟  ");
}

// Exactly one report is expected, so the folder must hold none before the road starts. That check
// also guards the access to the first entry. The clipboard is compared by its first two lines,
// which leaves the hashes free to change.
void ExportThePerformance(Player& player) {
    player.Tap("诊断").Tap("停止采样").Tap("导出 JSON");
    Says(player, "性能报告：");
    const auto reports = Written().List("DadaZARA/perf", "perf-*.json");
    if (player.CheckEqual(reports.size(), 1u, "reports"))
        player.Check(ParseInt(JsonOf(player, reports[0])["sampleCount"].Print()) > 10, "it holds samples");
    Use(Use(player, "技术详情  "), "复制技术详情").Picture("details");
    player.Check(player.Device().clipboard.starts_with("board matrix-default R1\nlayout default-tangle-4 R1\n"),
                 "the details are copied");
}

// The switch is read when a world is promoted, so turning it on does nothing until the replay
// brings a new world. The fold stays open while the panel is closed, which lets the last line
// reach the switch directly to turn it off.
void RunTheAutoCapture(Player& player) {
    Use(Use(player, "进场 / 重建  "), "进场跑批：关闭");
    AwaitWorld(Use(player.Tap("关卡"), "重玩当前摆法"));
    const std::string folder(RopeDemoAutoCapture::Folder);
    player.Tap("×").Await("the report is written", [&] { return Written().Exists(folder + "/report.txt"); }, 60);
    player.CheckEqual(Written().List(folder, "*.png").size(), 4u, "pictures of the run");
    player.Check(Written().Read(folder + "/report.txt")->find("已收绳=True") != std::string::npos, "it freed its rope");
    Use(player.Picture("captured").Tap("调试面板").Tap("诊断"), "进场跑批：开启");
}

// Reads the skin and the tint back from the session for the rope that was tapped, so a choice
// applied to another rope would fail. The panel is reopened at the end because MakeABoard starts
// from its tabs.
void DressARope(Player& player) {
    player.Tap("外观").Tap("在棋盘上选择另一根绳");
    TapRope(player, 1);
    player.See("当前选中：");
    Use(player, "三股麻绳").Picture("look");
    player.CheckEqual(Session(player).looks.GetRopeSkinId(1), "laid", "its skin");
    ScrollTo(Use(player, "自定义颜色 / 发光"), "HEX 颜色").Type(player.All("field")[0], "#FF66AA");
    player.Picture("colour").Tap("×").Picture("dressed").Tap("调试面板");
    player.Check(Color::From(Session(player).looks.Tube(1)->Tint()) == Color::Hex(0xFF66AA), "its colour");
}

// The size buttons change a draft alone. The board is replaced after the confirmation, and it must
// then have the new id and no ropes.
void MakeABoard(Player& player) {
    Use(player.Tap("关卡"), "棋盘设置");
    for (const char* button : {"列 -", "列 -", "行 -", "应用棋盘尺寸"}) Use(player, button);
    Use(player.Picture("draft"), "重置棋盘").Picture("confirmation");
    AwaitWorld(player.Tap("应用并重置"));
    player.CheckEqual(Session(player).CurrentBoard()->BoardId(), "matrix-7x8", "the board");
    player.CheckEqual(Ropes(player), 0u, "ropes on it");
}

// The text of the button is on the screen twice by the end, and the last one confirms the placing.
// On the second rope the advanced settings are opened first, so the check of the room left for the
// board then covers the taller panel too.
void AddARope(Player& player, const std::string& from, const std::string& to) {
    const size_t before = Ropes(player);
    player.Tap("放置绳").Gone("调试工具").Run(0.2);
    TapSocket(player, from);
    TapSocket(player, to);
    player.See("可放置 · 长度与碰撞检查通过");
    if (before == 1) player.Picture("placing").Tap("高级设置…").Picture("advanced");
    const float room = Host(player).World()->screen.ActiveViewport().Size().y;
    player.Check(room > player.Ui().Screen().y / 5, "the board is seen between the panels");
    player.Tap(player.All("放置绳").back());
    Says(player, "已请求放置一根新绳");
    AwaitWorld(player);
    player.CheckEqual(Ropes(player), before + 1, "ropes with the new one");
}

// The ropes cross at column 3, row 4: one runs along that row from column 1 to 5, the other along
// that column from row 2 to 6. PlayIt needs this crossing. Undo must take away the second rope
// alone.
void MakeALevel(Player& player) {
    player.Tap("已开启").Tap("棋盘编辑");  // a rope that lies alone would leave
    AddARope(player, Socket(1, 4), Socket(5, 4));
    AddARope(player, Socket(3, 2), Socket(3, 6));
    AwaitWorld(player.Tap("撤销"));
    player.CheckEqual(Ropes(player), 1u, "ropes after undo");
    AwaitWorld(player.Picture("history").Tap("重做"));
    player.CheckEqual(Ropes(player), 2u, "ropes after redo");
}

// The game gives a layout's text, and whoever makes content writes it down.
void SaveAndLoadIt(Player& player) {
    std::string error;
    const auto saved = Session(player).draft.TrySaveCurrentLayoutV2Json(error);
    if (!player.Check(saved.has_value(), "the level can be saved: " + error)) return;
    // The path has to be remembered before the reload is pressed, as the reload prefers the layout
    // saved last.
    Host(player).sources.RememberSavedLayout(*WriteToolFile("DadaZARA/layouts/cross.json", saved->json));

    player.Tap("删除绳").Gone("调试工具");
    TapRope(player, 0);
    AwaitWorld(player.Picture("deleting").Tap("删除这根绳"));
    player.CheckEqual(Ropes(player), 1u, "ropes after one was deleted");
    AwaitWorld(Use(player.Tap("关卡"), "重载磁盘关卡"));
    // One rope was deleted since the save, so an equal hash shows that the level came back from
    // what was saved and not from the board as it stood.
    player.CheckEqual(Session(player).CurrentLayout()->ContentHash, saved->contentHash, "what was loaded");
}

// Turns back on what MakeALevel turned off, so that free ropes leave again. Moving the start of
// the second rope from column 3, row 2 to column 5, row 6 puts both its ends in row 6, clear of
// the other rope in row 4. The world is held by reference through the wait, so nothing here may
// rebuild it.
void PlayIt(Player& player) {
    player.Tap("已关闭").Tap("×").Run(1);
    player.Picture("level");
    const RopeWorld& world = *Host(player).World();
    player.Check(!world.Ropes[0].Retracted, "crossed ropes stay");
    Carry(player, {.RopeId = Session(player).looks.GetRopeId(1), .IsStart = true, .TargetSocketId = Socket(5, 6)});
    player.Lift().Await("both ropes have left", [&] { return world.AllRopesRetracted(); });
}

void TryTheBoardWithoutAGrid(Player& player) {
    player.Tap("gmHandle").Tap("ropeBoardDemo").AwaitScene("RopeBoardDemo");
    player.See("B2 非网格手测");
    player.Run(1);
    TouchTheConsoleAboveARope(player);
    RopeWorld& world = *RopeWorld::Instance();
    // The finger is aimed at the point above the socket by the drag lift, the height at which a
    // carried end is held.
    const Vec3 target = *world.binding.TryGetSocketWorld("C2") + Up * world.Settings().DragLift;
    player.Press(Pixel(world, world.Handles.FindHandle(0, false)->Pin)).Slide(Pixel(world, target), 0.5).Run(0.5);
    player.Lift().Await("the end stands there",
                        [&] { return world.Board()->TryGetOccupant("C2") && !world.IsGestureActive(); });
    player.Picture("free-board");
}

// Walks from level 1 to 2 with the shell's button and to 3 with the remote request. In between, F9
// and marking an unsolved level as completed must both be refused with a message.
void LeafThroughPublishedLevels(Player& player) {
    player.Tap("gmHandle").Tap("ropeSeries").AwaitScene("绳结码头");
    AwaitWorld(player);
    player.Picture("pier").Tap("调试面板").See("第 1 关 / 共 100 关 · 未完成");
    Use(player, "下一关").See("第 2 关 / 共 100 关");
    player.Picture("published").Key("F9");
    Says(player, "正式编号内容请在“关卡”页前后切换");
    Use(Use(player.Tap("诊断"), "技术详情  "), "标记当前关完成");
    Says(player, "无法标记完成：尚未全部收绳完成");
    Use(player.Picture("published-details"), "请求下一关（远端）").See("当前 #3");
    player.Tap("×");
}

}  // namespace

ROAD("rope-tools", .debug = true) {
    // With thirty frames to the second, a Run(0.2) spans about six frames.
    player.frameSeconds = 1.0 / 30;
    player.LogInAs(Rich).Tap("gmHandle").Picture("entrance").Tap("ropeWorkshop").AwaitScene("RopeWorkshop");
    AwaitWorld(player);
    ReadTheRenderReport(player);
    TouchTheConsoleAboveARope(player);
    player.Picture("workshop").Tap("调试面板").Picture("level-page");
    TuneAParameter(player);
    ExportThePerformance(player);
    RunTheAutoCapture(player);
    DressARope(player);
    MakeABoard(player);
    MakeALevel(player);
    SaveAndLoadIt(player);
    PlayIt(player);

    TryTheBoardWithoutAGrid(player);
    LeafThroughPublishedLevels(player);
    player.Tap("gmHandle").Tap("backToTown").AwaitScene("MainScene");
    player.Check(!RopeWorld::Instance() && !player.Has("调试面板"), "nothing of the tools is left in the town");
}

}  // namespace DadaZARA::RopeRoad
