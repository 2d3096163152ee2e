/*
 * Lets a developer place a rope, delete one, or pick one to change its look by tapping on the
 * board. Begin checks that editing is possible, then holds back the camera and automatic
 * retraction; EndMode is the one place that gives both back, whatever ended the mode. In between,
 * each update makes sure that the world is still the session's own, turns pointer events into taps
 * and advances the preview. Confirming sends a request to the session, and the shell is told of it
 * afterwards.
 */
#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"

#include "DadaZARA.Tools/Editor/RopeBoardPicking.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.Tools/Shell/ShellNames.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeDragVisuals.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "graphics/scenery/Scenery.h"
#include "immediate/Gui.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;
using enum RopeBoardEditMode;

REGISTER(RopeBoardEditController)

namespace {

// Pointer positions count upwards from the bottom and panels downwards from the top; this height
// converts between them.
float ScreenHeight() {
    return Application::Current().Service<Interface>().Screen().y;
}

// Built the same way for registering and unregistering, so that the gate can match the two.
RopeInputGate::Blocker BlockerOf(RopeBoardEditController* editor) {
    return RopeInputGate::Blocker::Of<&RopeBoardEditController::BlocksPointer>(editor);
}

// Picks the mark by words in the message, so rewording an error can change its mark. Occupation is
// tested first, then length: "路径超过材料长度" gives Length although it also speaks of the path. Anything
// unknown counts as Path.
std::string_view ReasonOf(std::string_view error) {
    const auto has = [&](std::string_view word) { return error.find(word) != error.npos; };
    return has("占用") ? DropReason::Occupied : has("长度") || has("材料") ? DropReason::Length : DropReason::Path;
}
}  // namespace

// ---- Its life

void RopeBoardEditController::Bind(RopeRuntimeSession* forSession, RopeDemoHud* shell) {
    // The shell may be none, and its uses test for that; the tests run the editor without one.
    session = forSession;
    hud = shell;
}

void RopeBoardEditController::OnCreated() {
    visuals = &node.AddChild("BoardEditVisuals").Add<RopeDragVisuals>();
    ghost = &node.AddChild("BoardEditGhost").Add<LineRenderer>();
    ghost->SetEnabled(false);
    // Marks are rebuilt when the draft reports a change, not on every frame.
    draft.changed.Add({this, &RopeBoardEditController::ShowMarks});
    node.Add<GuiView>().passes.Add({this, [this](Gui& gui) { panels.Draw(gui); }});

    Application& application = Application::Current();
    // Losing the application's attention may swallow the release of a finger, so the mode ends.
    // Without a mode EndMode does nothing, so these events may come at any time.
    application.suspended.Add({this, [this] { EndMode("application-pause"); }});
    application.focusChanged.Add({this, [this](bool focused) {
                                      if (!focused) EndMode("focus-lost");
                                  }});
}

void RopeBoardEditController::OnEnabled() {
    RopeInputGate::Register(BlockerOf(this));
}

void RopeBoardEditController::OnDisabled() {
    RopeInputGate::Unregister(BlockerOf(this));
    EndMode("disabled");
}

void RopeBoardEditController::OnUpdate() {
    if (!Active()) return;
    // Comes before anything that touches the world, which an undo or another level may have
    // replaced.
    if (!session || !session->IsWorldCurrent(world.Get())) return EndMode("world-changed");
    ReserveViewport();
    CollectInput();
    // Unscaled time lets the preview go on while the game's own time is slowed or stopped.
    draft.Pump(FrameSeconds(Clock::Unscaled));
}

// ---- Modes

std::string_view RopeBoardEditController::WhyNot(RopeBoardEditMode wanted) const {
    // An empty answer means yes. The session and its world are tested before the questions that
    // need them.
    if (wanted == None) return "无法进入编辑：未指定编辑模式";
    if (!session || !session->EditingAllowed) return "编辑入口未授权（正式包/调试开关关闭）";
    const RopeWorld* current = session->CurrentWorld();
    if (!current) return "当前没有可编辑世界";
    if (session->IsBusy()) return "已有结构请求正在执行，请稍后再进入编辑";
    if (current->IsGestureActive()) return "正在拖拽或回位，请稍后再进入编辑";
    if (current->retraction.IsRetractionAnimating()) return "正在收绳，请稍后再进入编辑";
    return "";
}

bool RopeBoardEditController::Begin(RopeBoardEditMode wanted) {
    if (const std::string_view refusal = WhyNot(wanted); !refusal.empty()) return Say(refusal);
    // Only after the check, so that a refused request leaves a running mode as it was.
    EndMode("restart");
    mode = wanted;
    world = session->CurrentWorld();
    // Stays empty when the world uses another kind of rig; the camera is then neither held nor
    // given reserved space.
    rig = dynamic_cast<RopeCameraRig*>(world->screen.CameraRig.Get());
    if (rig) rig->SuppressInteraction(this);
    session->SetAutoRetractEditHold(true);
    selected = {};
    status.clear();
    if (hud) hud->CollapseForBoardEdit();
    ReserveViewport();
    // Comes last because a change of the draft leads to ShowMarks, which reads the mode and the
    // world.
    draft.Reset(session.Get());
    return true;
}

void RopeBoardEditController::EndMode(std::string_view reason) {
    // Sets the mode to None and goes on only if it was something else, so the holds are released
    // once. The marks also see None when the draft is reset below. The selection itself is kept
    // until the next Begin or ClearSelectedRope.
    if (!Changes(mode, None)) return;
    if (session) {
        session->SetAutoRetractEditHold(false);
        session->looks.ClearHighlight();
    }
    if (rig) {
        rig->ClearViewportReservation(this);
        rig->ReleaseInteraction(this);
    }
    press.reset();
    draft.Reset(session.Get());
    if (reason == "cancel") Say("已取消编辑", 3);
}

// The mode ends first, so the camera and retraction are free again before the shell reopens.
void RopeBoardEditController::Finish(std::string_view reason, const std::string& forShell) {
    EndMode(reason);
    if (!hud) return;
    hud->ReopenBoardTab();
    hud->ShowBoardEditStatus(forShell);
}

// Returns false in every case, so that a refusal can be reported and returned in one statement.
// Real time lets the text expire even while the game is paused.
bool RopeBoardEditController::Say(std::string_view text, double seconds) {
    status = text;
    statusUntil = Now(Clock::Real) + seconds;
    return false;
}

std::string_view RopeBoardEditController::StatusText() const {
    return Now(Clock::Real) < statusUntil ? std::string_view(status) : "";
}

// Keeps the board out from under the panels. On a screen 1000 high with a unit of 1, a dock
// starting at 800 reserves 206 below, and a top panel ending at 90 reserves 96 above. It is
// repeated each update because the panels can change size.
void RopeBoardEditController::ReserveViewport() {
    const float gap = 6 * panels.Unit();
    if (rig)
        rig->SetViewportReservation(this, 0, gap + std::max(ScreenHeight() - panels.Dock().y, 0.0f), 0,
                                    gap + std::max(panels.Top().Bottom(), 0.0f));
}

// ---- Taps

bool RopeBoardEditController::BlocksPointer(Vec2 screenPoint) const {
    // On a screen 1000 high, a pointer at 950 is 50 from the top in the panels' terms.
    const Vec2 point(screenPoint.x, ScreenHeight() - screenPoint.y);
    return Active() && (panels.Top().Contains(point) || panels.Dock().Contains(point));
}

// Needs a world, which the callers have tested. The gate also asks this editor's own blocker, so
// its panels do not count as board.
bool RopeBoardEditController::OnBoard(Vec2 point) const {
    return !RopeInputGate::IsBlocked(point) && world->screen.ActiveCamera() && world->screen.PointInViewport(point);
}

void RopeBoardEditController::CollectInput() {
    pointerEvents.clear();
    world->View().CollectPointerEvents(pointerEvents);
    for (const RopePointerEvent& event : pointerEvents) InjectPointerEvent(event);
    // A held pointer is expected among each frame's events. One that vanished without a release
    // would otherwise block every later press, since only one is tracked.
    if (press && !std::ranges::count(pointerEvents, press->id, &RopePointerEvent::Id)) press.reset();
}

void RopeBoardEditController::InjectPointerEvent(const RopePointerEvent& event) {
    if (!Active() || !world) return;
    if (event.Phase == RopePointerPhase::Down) {
        // The first finger wins; others are ignored until its press is over.
        if (!press && OnBoard(event.Position)) press = {event.Id, event.Position, Now(Clock::Real)};
        return;
    }
    if (!press || press->id != event.Id) return;
    // Once set, it stays set, so a finger that wanders off and returns is still a drag.
    press->moved |= glm::distance(press->from, event.Position) > TapToleranceLogical * panels.Unit();
    if (event.Phase == RopePointerPhase::Move) return;
    // Cleared before the tap is handled, because the tap may end the mode.
    const Press ended = *std::exchange(press, std::nullopt);
    // A cancelled, moved or overlong press is no tap.
    if (event.Phase != RopePointerPhase::Up || ended.moved || Now(Clock::Real) - ended.time > MaxStepSeconds) return;
    if (OnBoard(event.Position)) mode == Place ? TapSocket(event.Position) : TapRope(event.Position);
}

void RopeBoardEditController::TapSocket(Vec2 point) {
    const BoardSocket* socket = RopeBoardPicking::PickSocket(*world, point, panels.Unit());
    Say(socket ? draft.Choose(socket->Id) : "请点击空落点");
}

// Another tap on the same crossing takes the next of its ropes.
void RopeBoardEditController::TapRope(Vec2 point) {
    const std::vector<int> ropes = RopeBoardPicking::RopesAt(*world, point, panels.Unit());
    if (ropes.empty()) return void(Say(mode == Delete ? "请点击绳身" : "没有点中绳身"));
    const auto present = std::ranges::find(ropes, selected.index);
    // For ropes 3 and 5: with 3 selected, two entries remain from there, so 5 is next. With 5
    // selected only one remains, so it wraps to 3. A selection not in the list leaves zero and
    // also takes the first.
    const int index = ropes.end() - present > 1 ? present[1] : ropes[0];
    if (index == selected.index) return;
    // The generation is stored so that ConfirmDelete can tell when the session has changed since
    // the tap.
    selected = {session->looks.GetRopeId(index), index, session->Generation()};
    session->looks.HighlightRope(selected.id, true);
    if (mode == Delete) return void(Say("已选中 " + SelectedRopeLabel() + "，请确认删除"));
    Say("已选择 " + SelectedRopeLabel());
    EndMode("look-selected");
    if (hud) hud->ReopenLookTab();
}

std::string RopeBoardEditController::SelectedRopeLabel() const {
    return ShellNames::RopeHumanLabel(*session, selected.index);
}

void RopeBoardEditController::ClearSelectedRope() {
    selected = {};
    if (session) session->looks.ClearHighlight();
}

// ---- The developer's word

bool RopeBoardEditController::ConfirmPlace() {
    if (mode != Place) return false;
    // The draft decides: a preview that is still being checked, or that failed, is refused with
    // its reason.
    if (std::string refusal; !draft.TryCommit(refusal)) return Say(refusal);
    Say("已提交放置；确认只增一根");
    Finish("placed", "已请求放置一根新绳");
    return true;
}

bool RopeBoardEditController::ConfirmDelete() {
    if (!AwaitsDeletion()) return false;
    if (selected.id.empty()) return Say("没有选择绳");
    // The world, the generation and the id are checked again, because the rope was picked at an
    // earlier moment.
    if (!session || !session->IsWorldCurrent(world.Get())) return Say("世界已切换");
    if (session->Generation() != selected.generation) return Say("选择已失效，请重新点绳");
    if (!session->looks.TryGetRopeIndex(selected.id)) return Say("目标绳已不存在");
    // This only asks; the rope goes when the session carries out the request, hence the wording of
    // the messages.
    if (std::string error; !session->editing.RequestDeleteRope(selected.id, error)) return Say("删除失败：" + error);
    Say("已请求删除整根绳（可撤销）");
    Finish("deleted", "已请求删除整根绳，可撤销");
    return true;
}

// ---- Marks on the board

void RopeBoardEditController::ShowMarks() {
    if (!visuals || !ghost) return;
    visuals->Hide();
    // The ghost needs a finished path, so it stays hidden in the other modes and before the draft
    // has a preview.
    ghost->SetEnabled(mode == Place && draft.HasPreview());
    if (mode != Place || !world) return;
    ShowAvailableSockets();

    const auto end = world->binding.TryGetSocketWorld(draft.Rope().EndSocketId);
    // A refused preview is marked at its far end, with the reason derived from the message.
    if (end && !draft.PreviewError().empty())
        visuals->ShowCandidate({end->x, world->FloorY() + 0.006f, end->z}, 0.08f, 0.018f, false,
                               ReasonOf(draft.PreviewError()));
    if (!draft.HasPreview()) return;
    // The new rope is the last one in the previewed layout. The points are copied, so lifting them
    // by 0.012 leaves that layout unchanged.
    std::vector<Vec3> points = draft.Job()->Layout()->Ropes.back().Points;
    for (Vec3& point : points) point.y += 0.012f;
    ghost->SetPoints(points);
    ghost->SetStyle({.startWidth = 0.045f, .endWidth = 0.045f, .capCorners = 2});
    ghost->material = RopeRenderAssets::Shared();
    RopeRenderAssets::ApplyTint(*ghost, draft.Rope().Tint, 0.35f);
}

void RopeBoardEditController::ShowAvailableSockets() {
    std::vector<Vec3> normal, locked;
    for (const BoardSocket& socket : world->Board()->Sockets())
        if (RopeBoardPicking::IsFree(*world, socket))
            (socket.Kind == BoardSocketKind::Normal ? normal : locked).push_back(world->binding.PlaceOf(socket));
    // Converts 5 logical units to world size at handle height, so the marks look alike at
    // different zooms. The result is held between 0.015 and 0.25, and 0.03 is used when no
    // positive size comes back. Locked marks are smaller: 0.03 gives about 0.019.
    const float metres = world->screen.LogicalToWorld(5, world->HandleHeight());
    const float radius = metres > 0 ? std::clamp(metres, 0.015f, 0.25f) : 0.03f;
    visuals->ShowAvailable(normal, radius, locked, radius * 0.62f);
}

}  // namespace DadaZARA
