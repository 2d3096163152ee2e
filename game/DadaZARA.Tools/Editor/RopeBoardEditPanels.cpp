/*
 * Draws the board editor's two panels and turns their buttons into calls on the controller and its
 * draft. Draw leaves at once unless a mode is active in a session with a world; otherwise it
 * refreshes the styles, covers the screen around the board, and draws the top panel and the dock
 * that suits the mode. Top and Dock work out their places anew from the safe area at each call,
 * while the drawing scales by the unit that EnsureStyles stored, so that step has to come first. A
 * pressed button is only remembered in `pressed` and runs after the last control is drawn.
 */
#include "DadaZARA.Tools/Editor/RopeBoardEditPanels.h"

#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA.Tools/Shell/ShellStyles.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "core/Changes.h"
#include "immediate/Gui.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;
using enum RopeBoardEditMode;

namespace {
constexpr float ButtonHeight = 44, Gap = 8, Pad = 16;  // logical units
constexpr const char *Passed = "可放置 · 长度与碰撞检查通过", *TapARope = "点击绳身选择",
                     *TapACrossing = "点击绳身选择，交叉处可切换目标";

// In pixels. Camera points count y from the bottom and gui rectangles from the top, so this height
// is what turns one into the other.
glm::vec2 ScreenSize() {
    return Application::Current().Service<Interface>().Screen();
}

// The y is a place on the screen, not an offset within the room.
GuiRect Line(const GuiRect& room, float y, float height) {
    return {room.x, y, room.width, height};
}
}  // namespace

// ---- Where they lie

// On a squat screen the panels shrink, or they would leave no room for the board between them.
float RopeBoardEditPanels::Unit() {
    constexpr float LeastHeight = 640;
    const GuiRect safe = RopeHudLayout::SafeGui();
    // A safe area 480 pixels high caps the unit at 480 / 640 = 0.75. Below 320 pixels the cap
    // stays at 0.5, so that text does not shrink away with the screen.
    return std::min(RopeHudLayout::PixelsPerLogicalUnit(safe), std::max(safe.height / LeastHeight, 0.5f));
}

GuiRect RopeBoardEditPanels::Top() const {
    const GuiRect safe = RopeHudLayout::SafeGui();
    const float u = Unit();
    // A margin of 8 units on both sides makes the 16. The width never falls below 200 units, even
    // when the safe area is narrower.
    return {safe.x + 8 * u, safe.y + 8 * u, std::max(200 * u, safe.width - 16 * u), 136 * u};
}

GuiRect RopeBoardEditPanels::Dock() const {
    const float u = Unit();
    // Only placing needs the taller docks. The 280 holds 20 of margins, 6 below the text, four
    // rows of 50 and the last row of 44, with 10 to spare. A detail text of 60 units thus gives
    // 340; the limits take over below 36 and above 100 units. Before the first measurement the
    // text counts as 0, which gives 316.
    const float height = editor.Mode() != Place ? 132
                         : advanced             ? std::clamp(advancedDetailPx / u + 280, 316.0f, 380.0f)
                                                : 224;
    return Line(Top(), RopeHudLayout::SafeGui().Bottom() - (8 + height) * u, height * u);
}

// ---- Drawing

void RopeBoardEditPanels::EnsureStyles(const GuiSkin& skin) {
    // The styles are rebuilt only when the scale has changed. The field starts at -1, which is no
    // real scale, so the first pass builds them.
    if (!Changes(unit, Unit())) return;
    // The style comes in by value, so the skin's own stays as it was. Font sizes are rounded to
    // whole pixels: 14 at a unit of 1.3 is 18.2 and becomes 18.
    const auto sized = [&](GuiStyle style, float size, Color color) {
        style.fontSize = std::nearbyint(size * unit);
        style.normal.text = color;
        return style;
    };
    title = sized(skin.label, 18, Rgb(0.93f, 0.95f, 0.98f));
    title.bold = true;
    body = sized(skin.label, 14, Rgb(0.88f, 0.92f, 0.96f));
    small = sized(skin.label, 12, Rgb(0.62f, 0.74f, 0.84f));
    button = sized(skin.button, 14, Rgb(1, 1, 1));
    button.wrap = true;
    // Copied after size and wrapping are set and before the backgrounds, which are all that should
    // differ, besides the text colour.
    danger = button;
    SetFlatBackground(button, Rgb(0.13f, 0.20f, 0.26f), Rgb(0.16f, 0.24f, 0.31f));
    SetFlatBackground(danger, Rgb(0.62f, 0.24f, 0.28f), Rgb(0.72f, 0.28f, 0.32f));
    danger.normal.text = Rgb(1, 0.88f, 0.88f);
}

void RopeBoardEditPanels::Draw(Gui& gui) {
    // The methods below use the session and its world without asking again, so this test has to
    // stay ahead of them.
    if (!editor.Active() || !editor.Session() || !editor.Session()->CurrentWorld()) return;
    EnsureStyles(gui.skin);
    const float width = std::max(80 * unit, Top().width - 2 * Pad * unit);
    // Measured before Dock is asked for, since the dock's height depends on it. The width has to
    // be the one the text is later drawn in, or it would wrap into another number of lines than
    // were measured.
    if (editor.Mode() == Place && advanced) advancedDetailPx = StyleTextHeight(small, AdvancedDetail(), width);
    FillAroundBoard(gui);
    DrawEndpoint(gui, editor.draft.Rope().StartSocketId, "A 起点");
    DrawEndpoint(gui, editor.draft.Rope().EndSocketId, "B 终点");
    DrawTop(gui);

    const GuiRect dock = Dock(), room{dock.x + Pad * unit, dock.y + 10 * unit, width, dock.height - 20 * unit};
    // The last row stands on the bottom of the room. In a dock of 132 units the room is 112 high,
    // which leaves 68 above the buttons.
    const float lastRow = room.Bottom() - ButtonHeight * unit;
    // Deleting and placing wait until the session is idle; cancelling is possible at any time.
    const bool idle = !editor.Session()->IsBusy();
    gui.Fill(dock, Rgb(0.09f, 0.14f, 0.19f, 0.98f));
    if (editor.Mode() == Delete) {
        DrawDeleteDock(gui, room);
        Row(gui, room, lastRow,
            {Cancel(), {"删除这根绳", [this] { editor.ConfirmDelete(); }, editor.AwaitsDeletion() && idle, true}});
    } else if (editor.Mode() == LookSelect) {
        gui.Label(Line(room, room.y, 24 * unit), TapARope, body);
        Row(gui, room, lastRow, {Cancel()});
    } else {
        advanced ? DrawAdvancedDock(gui, room) : DrawSimpleDock(gui, room);
        Row(gui, room, lastRow,
            {Cancel(),
             {"上一步", [this] { editor.draft.StepBack(); }},
             {"放置绳", [this] { editor.ConfirmPlace(); }, editor.draft.HasPreview() && idle}});
    }
    // An action may end the mode or change the draft, both of which the drawing above reads, so it
    // runs last. It is taken out of the field first, so that it runs once and not again in the
    // next pass.
    if (const auto run = std::exchange(pressed, nullptr)) run();
}

void RopeBoardEditPanels::FillAroundBoard(Gui& gui) const {
    const glm::vec2 screen = ScreenSize();
    // The viewport counts from the lower left. On a screen 1080 high, a view from 200 to 900 gives
    // a top of 180 and a height of 700, and the lower band starts at 880 and is 200 high.
    const Box view = editor.Session()->CurrentWorld()->screen.ActiveViewport().Intersection({{0, 0}, screen});
    if (view.Empty()) return;
    const float top = screen.y - view.max.y, height = view.Size().y;
    // The upper and lower bands span the whole screen and the side ones only the height of the
    // view, so none overlap.
    for (const GuiRect& band : {GuiRect{0, 0, screen.x, top},
                                {0, top + height, screen.x, view.min.y},
                                {0, top, view.min.x, height},
                                {view.max.x, top, screen.x - view.max.x, height}})
        if (band.width > 0 && band.height > 0) gui.Fill(band, Rgb(0.055f, 0.085f, 0.12f));
}

void RopeBoardEditPanels::DrawTop(Gui& gui) {
    const GuiRect panel = Top();
    const float u = unit, side = ButtonHeight * u;
    gui.Fill(panel, Rgb(0.06f, 0.10f, 0.14f, 0.97f));
    gui.Label({panel.x + Pad * u, panel.y + 8 * u, panel.width - 68 * u, 34 * u},
              editor.Mode() == Place    ? "放置绳"
              : editor.Mode() == Delete ? "删除绳"
                                        : "选择绳",
              title);
    if (gui.Button({panel.Right() - Pad * u - side, panel.y + 6 * u, side, side}, "×", button)) pressed = Cancel().run;

    const GuiRect room{panel.x + Pad * u, panel.y + 50 * u, std::max(80 * u, panel.width - 32 * u), 80 * u};
    constexpr const char* Holding = "编辑中 · 已暂缓自动收绳";
    const float holding = StyleTextHeight(small, Holding, room.width);
    const float step = StyleTextHeight(body, StepText(), room.width);
    float y = room.y;
    // The step text matters more than this notice, which is left out when both do not fit into 80
    // units. Heights of 18 and 40 need 62 and fit; 18 and 60 need 82 and do not.
    if (holding + 4 * u + step <= room.height) {
        gui.Label(Line(room, y, holding), Holding, small);
        y += holding + 4 * u;
    }
    gui.Label(Line(room, y, std::min(step, room.Bottom() - y)), StepText(), body);
    y += step + 2 * u;
    // The label is 22 high but 18 will do, as the panel goes on for 6 units below this room.
    if (room.Bottom() - y >= 18 * u) gui.Label(Line(room, y, 22 * u), "所有选择都在棋盘上完成", small);
}

void RopeBoardEditPanels::DrawDeleteDock(Gui& gui, GuiRect room) {
    constexpr const char* Comfort = "删除后可以撤销。";
    const std::string text = editor.AwaitsDeletion() ? "删除选中的" + editor.SelectedRopeLabel() + "？" : TapACrossing;
    const GuiRect first = Line(room, room.y, StyleTextHeight(body, text, room.width));
    const GuiRect second = Line(room, first.Bottom() + 4 * unit, StyleTextHeight(small, Comfort, room.width));
    gui.Label(first, text, body);
    // The comfort line gives way when a long question would push it into the buttons.
    if (second.Bottom() <= room.Bottom() - ButtonHeight * unit) gui.Label(second, Comfort, small);
}

void RopeBoardEditPanels::DrawSimpleDock(Gui& gui, GuiRect room) {
    gui.Label(Line(room, room.y, 24 * unit),
              editor.draft.HasPreview() ? Format("新绳预览，材料长度 {0:F1} 米", editor.draft.Rope().MaterialLength)
                                        : "选择 A、B 后显示完整预览",
              body);
    // There is a fixed height for one line here, so a longer status is cut; the advanced dock
    // shows the details.
    gui.Label(Line(room, room.y + 28 * unit, 22 * unit), TruncateOneLine(small, HumanStatus(), room.width), small);
    Row(gui, room, room.y + 54 * unit, {Skin(), Tint()});
    // This row ends at 150 of the room's 204 units, and the last row starts at 160.
    Row(gui, room, room.y + 106 * unit, {{"高级设置…", [this] { ToggleAdvanced(); }}});
}

void RopeBoardEditPanels::DrawAdvancedDock(Gui& gui, GuiRect room) {
    RopePlacementDraft& draft = editor.draft;
    gui.Label(Line(room, room.y, advancedDetailPx), AdvancedDetail(), small);
    const float y = room.y + advancedDetailPx + 6 * unit, pitch = 50 * unit;
    // The label names what PressVia will do in the same state: end the picking, begin it, or clear
    // the point.
    const char* via = draft.PicksVia()                   ? "点击棋盘选中转"
                      : draft.Rope().ViaSocketId.empty() ? "添加中转点"
                                                         : "清除中转";
    // These actions run after this method has returned. Capturing by reference works because
    // `draft` refers to a member of the editor; a local value would be gone by then.
    Row(gui, room, y, {Skin(), Tint(), {via, [&] { draft.PressVia(); }}});
    Row(gui, room, y + pitch,
        {{"材料 -0.2", [&] { draft.AdjustMaterial(-0.2f); }},
         {"材料 +0.2", [&] { draft.AdjustMaterial(0.2f); }},
         {"自动长度", [&] { draft.UseComputedMaterial(); }}});
    Row(gui, room, y + 2 * pitch,
        {{"半径 -", [&] { draft.AdjustRadius(-0.005f); }},
         {"半径 +", [&] { draft.AdjustRadius(0.005f); }},
         {"段数 +4", [&] { draft.AddSegments(); }}});
    Row(gui, room, y + 3 * pitch, {{"返回", [this] { ToggleAdvanced(); }}});
}

void RopeBoardEditPanels::DrawEndpoint(Gui& gui, const std::string& socketId, std::string_view text) const {
    const RopeWorld& world = *editor.Session()->CurrentWorld();
    const auto camera = world.screen.ActiveCamera();
    const auto place = world.binding.TryGetSocketWorld(socketId);
    const auto seen = camera && place ? camera->ToScreen(*place) : std::nullopt;
    // An end that is not chosen yet, or that the camera cannot show, gets no label.
    if (!seen) return;
    GuiStyle onTheBoard = small;
    onTheBoard.align = GuiAlign::Center;
    onTheBoard.normal.fill = Rgb(0.06f, 0.10f, 0.14f, 0.8f);
    // Centred over the socket. The label starts 34 units above it and is 24 high, so 10 units stay
    // free between them.
    gui.Label({seen->x - 30 * unit, ScreenSize().y - seen->y - 34 * unit, 60 * unit, 24 * unit}, text, onTheBoard);
}

void RopeBoardEditPanels::Row(Gui& gui, const GuiRect& room, float y, std::initializer_list<Action> actions) {
    const auto count = static_cast<float>(actions.size());
    // The buttons share what the gaps leave: three in 336 units get (336 - 16) / 3, about 107
    // each.
    GuiRect rect{room.x, y, (room.width - Gap * unit * (count - 1)) / count, ButtonHeight * unit};
    for (const Action& action : actions) {
        gui.enabled = action.enabled;
        if (gui.Button(rect, action.text, action.dangerous ? danger : button)) pressed = action.run;
        rect.x += rect.width + Gap * unit;
    }
    // The flag belongs to the gui and outlasts this row, so a disabled last button would otherwise
    // disable whatever is drawn next.
    gui.enabled = true;
}

RopeBoardEditPanels::Action RopeBoardEditPanels::Cancel() const {
    return {"取消", [this] { editor.CancelAndExit(); }};
}

RopeBoardEditPanels::Action RopeBoardEditPanels::Tint() const {
    return {"颜色 ●", [this] { editor.draft.CyclePreviewTint(); }};
}

RopeBoardEditPanels::Action RopeBoardEditPanels::Skin() const {
    const std::string& id = editor.draft.Rope().SkinId;
    const RopeSkinCatalog* catalog = editor.Session()->ResolveSkinCatalog();
    const RopeSkin skin = catalog ? catalog->Find(id) : nullptr;
    // A missing catalog counts as a missing skin. Only an empty id is then called the default; an
    // id that is not found gets the general word.
    const std::string name = !skin                       ? (id.empty() ? "默认皮肤" : "皮肤")
                             : id == "default"           ? "默认纯色"
                             : skin->DisplayName.empty() ? "皮肤"
                                                         : skin->DisplayName;
    return {"皮肤：" + name, [this] { editor.draft.CyclePreviewSkin(); }};
}

// ---- Texts

std::string_view RopeBoardEditPanels::StepText() const {
    const RopeAddition& rope = editor.draft.Rope();
    // A message from the controller goes before the instructions for as long as it lasts.
    if (!editor.StatusText().empty()) return editor.StatusText();
    if (editor.Mode() == Delete) return editor.AwaitsDeletion() ? TapACrossing : "点击绳身选择要删除的绳";
    if (editor.Mode() == LookSelect) return TapARope;
    if (rope.StartSocketId.empty()) return "点击空落点作为 A 起点";
    return rope.EndSocketId.empty() ? "点击另一个空落点作为 B 终点" : "起点与终点已选择，可点空点修改";
}

std::string RopeBoardEditPanels::HumanStatus() const {
    const RopePlacementDraft& draft = editor.draft;
    if (draft.HasPreview()) return Passed;
    if (draft.IsChecking()) return "正在检查路径与碰撞…";
    if (!draft.PreviewError().empty()) return Format("无法放置 · {0}（高级里看详情）", HintFor(draft.PreviewError()));
    if (draft.Rope().StartSocketId.empty()) return "先点一个空点作为起点";
    // With both ends chosen this is reached when there is neither a job nor an error, as after
    // Pump has dropped a stale preview.
    return draft.Rope().EndSocketId.empty() ? "再点另一个空点作为终点" : "选择起点和终点后会检查长度与碰撞";
}

// Draw measures this text and the dock draws it later in the same pass. Both get the same words
// because no action runs in between.
std::string RopeBoardEditPanels::AdvancedDetail() const {
    const RopePlacementDraft& draft = editor.draft;
    const RopeAddition& rope = draft.Rope();
    if (draft.HasPreview())
        return Format("{0} · 半径 {1:F3} m{2}", draft.Job()->Preview().empty() ? Passed : draft.Job()->Preview(),
                      rope.Radius, rope.ViaSocketId.empty() ? "" : " · 已选中转");
    if (!draft.PreviewError().empty()) return "无法放置：" + draft.PreviewError();
    if (rope.StartSocketId.empty()) return "选中起点后，这里会显示路径、材料、段数与最近旧绳。";
    return rope.EndSocketId.empty() ? "再选中终点后，这里会显示完整检查详情。"
                                    : "正在检查路径、材料长度与真实半径碰撞…";
}

std::string_view RopeBoardEditPanels::HintFor(std::string_view error) {
    constexpr std::string_view TooLong = "路径超过材料长度", Forbidden = "当前不允许编辑", Later = "请稍后再试";
    constexpr std::pair<std::string_view, std::string_view> Hints[] = {{"碰撞", "与已有绳太近"},
                                                                       {"超过材料", TooLong},
                                                                       {"材料上限", TooLong},
                                                                       {"路径", TooLong},
                                                                       {"占用", "落点已经被占用"},
                                                                       {"授权", Forbidden},
                                                                       {"编辑入口", Forbidden},
                                                                       {"动画", Later},
                                                                       {"执行", Later}};
    // The first word found decides, so the order of the table matters: an error that names both
    // the path and a collision gets the hint about the collision.
    for (const auto& [word, hint] : Hints)
        if (error.find(word) != error.npos) return hint;
    return error.empty() ? "请调整选择" : "请调整端点或高级设置";
}

}  // namespace DadaZARA
