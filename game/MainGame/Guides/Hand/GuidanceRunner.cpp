/*
 * Holds at most one run and asks the solver for its next step whenever anchors, panels or the
 * scene change. The answer moves the hand, starts a wait or ends the run, while a timer ends runs
 * that stand still. Handles carry a growing generation number, by which an owner whose run is past
 * is told from the present one. Many calls here can lead back into the runner before they return,
 * so the state is changed first and the signals go out last.
 */
#include "MainGame/Guides/Hand/GuidanceRunner.h"

#include <fmt/ranges.h>

#include "GameServerApi/Career/TaskModels.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Guides/SingleClickGuide.h"
#include "MainGame/Map/SceneDataService.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ReZazeroveUI/Widgets/IScrollablePanel.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {
namespace {
using enum SolveResultType;

std::string Printed(const GuidanceRunHandle& handle) {
    return handle.Generation > 0 ? fmt::format("run#{}('{}')", handle.Generation, handle.TaskGuidanceId)
                                 : "<invalid-run-handle>";
}

std::string Printed(const std::optional<GuidanceInstruction>& instruction) {
    return instruction ? fmt::format("{}@{}", EnumName(instruction->type), instruction->targetAnchorId) : "<null>";
}

// Without a UI manager the page is empty, which differs from whatever page a task names.
GuidanceSolver::Place PlaceNow() {
    const UIManager* panels = UIManager::Instance();
    return {Application::Current().scenes.Active(), panels ? panels->PeekTopmostPage() : ""};
}

bool GlobalPanelShows() {
    const UIManager* panels = UIManager::Instance();
    return panels && panels->HasAnyActive(UILayerType::Global);
}

std::string ResolveNode(const GuidanceRunner::Request& request) {
    // An override wins even when it is empty; the run then has no target node and arrives as soon
    // as scene and page are right.
    std::string node = request.overrideTargetNode.value_or(request.task->targetNode);
    const auto fill = [&](const std::string& name, const std::string& value) {
        const std::string gap = "{{" + name + "}}";
        // In "main.{{tab}}_button" the gap is found at 5, "team" takes its place and the search
        // goes on at 9. Going on behind the value keeps a value that contains its own gap from
        // being filled without end.
        for (size_t at = 0; (at = node.find(gap, at)) != node.npos; at += value.size())
            node.replace(at, gap.size(), value);
    };
    // The item's values go in first, so an event member of the same name finds no gap left. Gaps
    // that nobody fills stay in the name as they are.
    if (const GameTaskItemModel* item = request.taskItem) {
        fill("templateId", std::to_string(item->templateId));
        fill("taskCode", item->taskCode);
        fill("sortOrder", std::to_string(item->sortOrder));
    }
    if (const Json::Object* members = request.eventData.AsObject())
        for (const auto& [name, value] : *members)
            fill(name, value.AsText() ? *value.AsText() : value.HasValue() ? value.Print() : "");
    return node;
}

std::string ResolveScene(const GuidanceRunner::Request& request) {
    // A scene given with the request comes first, then the one that the task item's code leads to.
    // An empty result leaves the choice to the guidance's own targetScene, and so does a code that
    // the catalogue doesn't know.
    if (!request.runtimeTargetScene.empty() || !request.taskItem || request.taskItem->triggerSceneCode.empty())
        return request.runtimeTargetScene;
    const std::string& code = request.taskItem->triggerSceneCode;
    const SceneDataEntry* entry = SceneDataService::Current().TryGetBySceneCode(code);
    if (!entry) return Log::Warning("[GuidanceRunner] triggerSceneCode='{}' 未在 SceneCatalogSO 中找到匹配", code), "";
    Log::Info("[GuidanceRunner] triggerSceneCode='{}' → sceneName='{}'", code, entry->sceneName);
    return entry->sceneName;
}

void TraceStart(const GuidanceRunner::Request& request, const std::string& node, const std::string& scene) {
    const GuidanceTaskSO& task = *request.task;
    const GameTaskItemModel* item = request.taskItem;
    const std::string about =
        item ? fmt::format("taskId={} taskCode={} sortOrder={} triggerEvents={} triggerSceneCode={}", item->taskId,
                           item->taskCode, item->sortOrder, fmt::join(item->triggerEventTypes, ","),
                           item->triggerSceneCode)
             : "<null>";
    const GuidanceSolver::Place place = PlaceNow();
    // The list of global panels is read at its front only while one shows, for an empty list has
    // no front.
    Log::Info(
        "[GuideTrace] Start SO(id='{}' scene='{}' page='{}' node='{}' mid='{}') resolvedNode='{}' overrideScene='{}' "
        "item({}) now(scene='{}' page='{}' globalActive={} globalTop='{}')",
        task.taskGuidanceId, task.targetScene, task.targetPage, task.targetNode, task.intermediatePanel, node, scene,
        about, place.scene, place.page, GlobalPanelShows(),
        GlobalPanelShows() ? UIManager::Instance()->GetActiveKeys(UILayerType::Global).front() : "");
    Log::Info("[GuideTrace] Start 已注册锚点=[{}]", fmt::join(GuideAnchorRegistry::EnumerateIds(), ","));
}

void TraceRefusal(fmt::format_string<std::string, std::string> text, const GuidanceRunHandle& owner,
                  const GuidanceRunHandle& current) {
    Log::Warning("[GuidanceRunner] {}", fmt::format(text, Printed(owner), Printed(current)));
}

void TraceWaiting(const GuidanceSolver::Place& place, const std::string& scene, const GuidanceTaskSO& task,
                  const std::string& node) {
    Log::Info(
        "[GuidanceRunner] 进入 Waiting 状态，等待 Anchor 注册或 UI 变化。 scene={}/{} page={}/{} anchor='{}' "
        "registered={}",
        place.scene, scene.empty() ? task.targetScene : scene, place.page, task.targetPage, node,
        GuideAnchorRegistry::TryGet(node) != nullptr);
}

// Scrolls a loaded panel until the wanted entry is in view. Without a key, a parameter or a loaded
// panel the guidance goes on without scrolling.
void EnsureVisible(const std::string& panelKey, const std::string& parameter) {
    if (panelKey.empty() || parameter.empty()) return;
    AbstractBasePanel* panel = Panels::Get(panelKey);
    if (!panel) return Log::Info("[GuidanceRunner] EnsureVisible: 面板 '{}' 未加载，跳过滚动", panelKey);
    auto* scrollable = dynamic_cast<IScrollablePanel*>(panel);
    if (!scrollable) return Log::Warning("[GuidanceRunner] 面板 '{}' 未实现 IScrollablePanel", panelKey);
    Log::Info("[GuidanceRunner] EnsureVisible: 调用 {}.ScrollToTarget('{}')", panelKey, parameter);
    scrollable->ScrollToTarget(parameter);
}

}  // namespace

GuidanceRunner& GuidanceRunner::Current() {
    return Application::Current().Service<GuidanceRunner>();
}

GuidanceRunner::GuidanceRunner() {
    // The anchor's name is ignored: one that comes or goes may open or close a way to the target
    // even if it isn't the target itself.
    const auto onAnchorsChanged = [this](const std::string&) { Reevaluate(); };
    GuideAnchorRegistry::OnAnchorRegistered().Add({this, onAnchorsChanged});
    GuideAnchorRegistry::OnAnchorUnregistered().Add({this, onAnchorsChanged});
    GuideAnchorRegistry::OnAnchorClicked().Add({this, &GuidanceRunner::OnAnchorClicked});
    GuidanceTipPanel::OnTargetLost().Add({this, &GuidanceRunner::Reevaluate});
    SignalBus::Subscribe(this, &GuidanceRunner::OnTaskClaimed);
    Application::Current().scenes.loaded.Add({this, &GuidanceRunner::OnSceneLoaded});
    Application::Current().phases.timers.Add({this, &GuidanceRunner::Tick});
}

// ---- Beginning and end

GuidanceRunHandle GuidanceRunner::Start(const Request& request) {
    if (!request.task) return Log::Warning("[GuidanceRunner] Start 被调用但 task 为 null"), GuidanceRunHandle();
    // The number is taken before the old run is stopped. Say run 3 gives way to 4, and a listener
    // to its stop starts 5: the check below finds that 4 is no longer the newest and leaves 5
    // alone. The caller gets handle 4, which owns nothing.
    const GuidanceRunHandle handle{++lastIssuedGeneration, request.task->taskGuidanceId};
    // Whoever arrived last loses the right to lead on, even if no run was left to replace.
    arrivalContinuationGeneration = 0;
    if (run) {
        Log::Info("[GuidanceRunner] 已有引导在运行，停掉旧引导启动新引导");
        Stop(GuidanceStopReason::Replaced);
    }
    if (!IsGenerationCurrent(handle))
        return Log::Warning("[GuidanceRunner] Start 让位：期间已启动更新的引导（本次 {}）", Printed(handle)), handle;

    // The names are resolved and copied here, so the request's task item needn't outlive the call.
    // The guidance itself is shared and stays alive with the run.
    run.emplace(Run{.handle = handle,
                    .task = request.task,
                    .targetNode = ResolveNode(request),
                    .overrideTargetScene = ResolveScene(request),
                    .eventData = request.eventData,
                    .lastActivityTime = Now(Clock::Real)});
    Log::Info("[GuidanceRunner] 引导开始 task='{0}' id='{0}' targetNode='{1}' override={2} handle={3}",
              handle.TaskGuidanceId, run->targetNode, request.overrideTargetNode.has_value(), Printed(handle));
    TraceStart(request, run->targetNode, run->overrideTargetScene);
    SingleClickGuide::Current().Cancel("任务引导启动");
    // The manager may be absent when the runner is made, so the subscription is asked for at each
    // start.
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.AddOnce({this, &GuidanceRunner::OnPanelVisibilityChanged});
    // Cancelling the one-tap guide calls its owner back, who may have stopped or replaced this run
    // meanwhile.
    if (IsCurrent(handle)) Reevaluate();
    return handle;
}

void GuidanceRunner::Stop(GuidanceStopReason reason) {
    if (!run) return;
    // The run is emptied before the tip is hidden and the signal goes out. A listener thus finds
    // no run, may start the next one at once, and a second Stop from within does nothing.
    const GuidanceRunHandle handle = std::exchange(run, {})->handle;
    arrivalContinuationGeneration = 0;
    HideTipPanel();
    Log::Info("[GuidanceRunner] 引导结束（{}）handle={}", EnumName(reason), Printed(handle));
    SignalBus::Publish(GuidanceStoppedSignal{handle, handle.TaskGuidanceId, reason});
}

void GuidanceRunner::Arrive(std::string_view detail) {
    // Needs a run, which the callers have checked. It is moved out whole, because the handle, node
    // and event data are still read for the signal after a listener could have started another.
    const std::optional<Run> ended = std::exchange(run, {});
    const GuidanceRunHandle& handle = ended->handle;
    HideTipPanel();  // there may be nobody who leads on from here
    Log::Info("[GuidanceRunner] 已到达最终目标（{}）handle={}，发布 GuidanceArrivedSignal", detail, Printed(handle));
    Log::Info("[GuidanceRunner] 引导结束（Arrived）handle={}", Printed(handle));
    // Set before the signal, so that a listener can redirect from within it. Set afterwards, it
    // would undo the zero that such a new start has written.
    arrivalContinuationGeneration = handle.Generation;
    SignalBus::Publish(GuidanceArrivedSignal{handle, handle.TaskGuidanceId, ended->targetNode, ended->eventData});
}

void GuidanceRunner::HideTipPanel() {
    if (GuidanceTipPanel* tip = GuidanceTipPanel::Instance()) tip->HideTip();
}

void GuidanceRunner::Tick() {
    if (!run) return;
    const double now = Now(Clock::Real);
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    // A slow load is no dead end, and nor is a new friend's card that he takes his time to read.
    if (run->isBlocked || (scenes && scenes->IsLoading()) || !Attention::Current().IsClear()) {
        run->lastActivityTime = now;
        if (run->waitingSince) run->waitingSince = now;
    } else if (now - run->lastActivityTime > TIMEOUT_SECONDS) {
        Log::Warning("[GuidanceRunner] 整体超时（{}s 无活动），自动停止", TIMEOUT_SECONDS);
        Stop(GuidanceStopReason::Timeout);
    } else if (run->waitingSince && now - *run->waitingSince > PATH_ERROR_WAIT_SECONDS) {
        Log::Warning("[GuidanceRunner] 路径错误：连续 Waiting {}s，无可用路径", PATH_ERROR_WAIT_SECONDS);
        Stop(GuidanceStopReason::PathError);
    }
}

// ---- For owners

bool GuidanceRunner::TryStop(const GuidanceRunHandle& owner, GuidanceStopReason reason) {
    if (IsCurrent(owner)) return Stop(reason), true;
    TraceRefusal("TryStop 被拒绝：handle={} 非当前运行流（当前 {}），不停止他人引导", owner, CurrentHandle());
    return false;
}

bool GuidanceRunner::TryHideTip(const GuidanceRunHandle& owner) {
    // Also granted after an arrival, when nothing runs but the next start hasn't come yet.
    if (CanActAsOwner(owner)) return HideTipPanel(), true;
    TraceRefusal("TryHideTip 被拒绝：handle={} 非运行中所有者/非到达交接窗口（当前 {}），不隐藏他人引导的 Tip", owner,
                 CurrentHandle());
    return false;
}

std::optional<GuidanceRunHandle> GuidanceRunner::TryRedirect(const GuidanceRunHandle& owner, const Request& next) {
    if (!CanActAsOwner(owner)) {
        TraceRefusal("TryRedirect 被拒绝：handle={} 非运行中所有者/非到达交接窗口（当前 {}），不触碰当前引导", owner,
                     CurrentHandle());
        return std::nullopt;
    }
    const GuidanceRunHandle handle = Start(next);
    // A leg that arrived inside Start still has the newest number, so its handle is returned and
    // may lead on again. It is empty if a newer run came in between, or if the next request had no
    // task; in that last case Start has touched nothing.
    if (IsGenerationCurrent(handle)) return handle;
    if (handle.Generation > 0)
        Log::Warning("[GuidanceRunner] TryRedirect 让位：启动期间已产生更新的引导（本次 {}）", Printed(handle));
    return std::nullopt;
}

// ---- The next step

void GuidanceRunner::Reevaluate() {
    if (!run) return;
    // Takes the old state while storing the new one. If a global panel showed until now, the hand
    // was hidden although the last instruction is still noted, so the step must be shown again
    // even when it is the same.
    const bool forceReshow = std::exchange(run->isBlocked, GlobalPanelShows());
    if (run->isBlocked) {
        Log::Info("[GuideTrace] Reevaluate 被 Global 遮罩阻塞 -> 清屏并挂起重显（tipSuppressedByBlocker=true）");
        return HideTipPanel();
    }
    const GuidanceSolver::Place place = PlaceNow();
    const GuidanceInstruction instruction =
        GuidanceSolver::Solve(*run->task, place, run->targetNode, run->overrideTargetScene);
    // Comes before the check for repeats, which returns early. Suppose a wait is noted, then a way
    // appears while the tip panel is still loading, then it goes again: the instruction equals the
    // noted one, but the wait has to count anew.
    TrackWaiting(instruction, place);
    // Anchors may come and go often without changing the step. Showing it again each time would
    // also renew the time of the last activity and put off the time-out.
    if (!forceReshow && instruction == run->lastInstruction)
        return Log::Info("[GuideTrace] Reevaluate 去重跳过：{}", Printed(instruction));

    // The solver says this only when no target node is named. With a node, the run arrives by the
    // player's tap on it.
    if (instruction.type == AtTarget) return Arrive("Solver 求解到达");
    if (instruction.type != Waiting) return Point(instruction);
    run->lastInstruction = instruction;
    HideTipPanel();  // or the hand would point at whatever has taken its anchor's place
}

void GuidanceRunner::TrackWaiting(const GuidanceInstruction& instruction, const GuidanceSolver::Place& place) {
    if (instruction.type != Waiting) return run->waitingSince.reset();
    // The first moment of a wait is kept, so repeated evaluations neither prolong it nor log it
    // again.
    if (run->waitingSince) return;
    run->waitingSince = Now(Clock::Real);
    TraceWaiting(place, run->overrideTargetScene, *run->task, run->targetNode);
}

// Scrolling and loading bring anchors, and so evaluate anew before they return: they come last.
void GuidanceRunner::Point(const GuidanceInstruction& instruction) {
    // A new step counts as progress and gives the player another full 30 seconds.
    run->lastActivityTime = Now(Clock::Real);
    GuidanceTipPanel* tip = GuidanceTipPanel::Instance();
    if (!tip) {
        // The flag keeps a second load from being asked for while one is under way. The
        // instruction isn't noted yet, or the evaluation after the load would take it for a repeat
        // and show no hand.
        if (!UIManager::Instance() || !First(run->tipPanelLoading)) return;
        Log::Info("[GuidanceRunner] TipPanel 未加载，触发 PreloadPanelAsync");
        Panels::PreloadAsync(GuidanceTipPanel::RegistryKey, {this, &GuidanceRunner::OnTipPanelLoaded});
        return;
    }
    // A nested evaluation below may end or replace the run, so the guidance is held here and the
    // run isn't read again.
    const std::shared_ptr<const GuidanceTaskSO> task = run->task;
    // Noted before the tip shows, so that an evaluation set off by the calls below sees a repeat
    // and stops there.
    run->lastInstruction = instruction;
    tip->ShowTip(instruction.targetAnchorId, instruction.hintKey, instruction.type);
    if (instruction.type == TargetNode) EnsureVisible(task->ensureVisiblePanelKey, task->ensureVisibleParam);
    // For a scene's opener the entry to scroll to is the scene that it opens, not the guidance's
    // fixed parameter. The anchor is looked up again because the lines above may have changed what
    // is registered.
    if (const IGuideAnchor* opener = GuideAnchorRegistry::TryGet(instruction.targetAnchorId);
        opener && instruction.type == SceneOpener)
        EnsureVisible(task->ensureVisiblePanelKey, std::string(opener->OpenerTarget()));
}

void GuidanceRunner::OnTipPanelLoaded(AbstractBasePanel* panel) {
    // Cleared after a failure too, so a later step can ask for the panel again.
    if (run) run->tipPanelLoading = false;
    panel ? Reevaluate() : Log::Warning("[GuidanceRunner] TipPanel 预载失败");
}

void GuidanceRunner::OnAnchorClicked(const std::string& anchorId) {
    if (!run) return;
    const std::optional<GuidanceInstruction> last = run->lastInstruction;
    Log::Info("[GuideTrace] OnAnchorClicked anchor='{}' resolvedTarget='{}' last='{}'", anchorId, run->targetNode,
              Printed(last));
    // The target counts wherever the hand points at that moment, so a player who knows the way may
    // take a short cut.
    if (anchorId == run->targetNode) return Arrive(fmt::format("玩家点击目标 anchor '{}'", anchorId));
    // A tap on the anchor pointed at is progress, and while there is nothing to point at no tap
    // can be wrong. With the hand at "main.bag_button", a tap on the map's button falls through
    // and ends the run.
    if (!last || last->type == Waiting || last->targetAnchorId == anchorId) return Reevaluate();
    Log::Info("[GuidanceRunner] 玩家点击了非引导链 anchor '{}'（当前指引: '{}'），停止引导", anchorId,
              last->targetAnchorId);
    Stop(GuidanceStopReason::OffChainClick);
}

void GuidanceRunner::OnSceneLoaded(const std::string& scene) {
    if (!run) return;
    Log::Info("[GuidanceRunner] 场景加载完成: {}", scene);
    Reevaluate();
}

void GuidanceRunner::OnTaskClaimed(const TaskClaimedSignal& signal) {
    // The code of the claimed task isn't compared: a claim ends whatever guidance runs.
    if (!run) return;
    Log::Info("[GuidanceRunner] 任务 {} 已领奖，停止引导", signal.TaskCode);
    Stop(GuidanceStopReason::TaskClaimed);
}

}  // namespace MainGame
