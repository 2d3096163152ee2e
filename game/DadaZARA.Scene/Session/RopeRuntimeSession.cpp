/*
 * Runs the requests that change the rope world. A request is checked, stored in `pending` by
 * Accept and started by Pump as a task on the host, which builds an inactive world over several
 * frames. Promote then hands the finished world to Activate, and the replaced one goes to the
 * history or is destroyed. Undo and redo build nothing: they pass a kept world straight to
 * Activate. `pending` doubles as the busy flag, so it must be cleared before any listener is
 * called.
 */
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"

#include <cxxabi.h>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "DadaZARA.View/RopeRemoteAssets.h"
#include "DadaZARA.View/RopeWorldView.h"
#include "core/Changes.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

using namespace engine;

namespace {

// RunPendingRequest waits a frame after each fourth rope: ten ropes give waits after the 4th and
// the 8th.
constexpr size_t RopesPerFrame = 4;
constexpr float GridLineWidth = 0.007f;

// A world that is not finished goes with its task, however that ends.
struct Scaffold {
    Ref<Node> root;
    ~Scaffold() {
        // Null once the build has succeeded, and dead already if the host's node was destroyed
        // together with its children.
        if (root.Any().Live()) Destroy(*root);
    }
};

void DestroyWorld(const Ref<RopeWorld>& world) {
    if (world.Any().Live()) world->DestroyOwnedWorldRoot();
}

// Called from Pump, so after the request was accepted: a mismatch here is reported as a failure
// through ErrorReported, not returned as a refusal.
void ValidateRequest(const RopeLayoutV2& layout, const IBoard& board) {
    Demand(layout.BoardId == board.BoardId(), "layout.boardId 与目标 Board 不一致");
    Demand(layout.BoardRevision == board.Revision(), "layout.boardRevision 与目标 Board 不一致");
    Demand(layout.GameplayHash == board.GameplayHash(), "layout.gameplayHash 与目标 Board 不一致");
    Demand(ContainsOrdinal(RopeRules::SupportedRules(), layout.RulesVersion), "不支持的 rulesVersion：{0}",
           layout.RulesVersion);
    Demand(ContainsOrdinal(RopeRules::SupportedPhysics(), layout.PhysicsProfileId), "不支持的 physicsProfileId：{0}",
           layout.PhysicsProfileId);
}

std::string TypeName(const std::exception& failure) {
    const char* mangled = typeid(failure).name();
    // __cxa_demangle allocates its result with malloc, hence `free` as the deleter. It gives null
    // when it fails, and then the mangled name is returned.
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr), free);
    return name ? name.get() : mangled;
}

}  // namespace

RopeRuntimeSession::RopeRuntimeSession(Component& host, Ref<Camera> camera, Ref<IRopeCameraRig> rig,
                                       RopeSettings settings, std::shared_ptr<RopeContentCatalog> catalog)
    : Catalog(std::move(catalog)),
      EditingAllowed(RopeDemoDebugGate::Current().Enabled()),
      host(&host),
      camera(std::move(camera)),
      rig(std::move(rig)),
      settings(settings),
      autoRetractUser(settings.AutoRetract) {}

RopeRuntimeSession::~RopeRuntimeSession() {
    // Must come first: the task works on `pending` and on this session, and stopping it lets its
    // Scaffold take the unfinished world away.
    runner.Stop();
    DestroyWorld(current.World);
    for (const Stack* stack : {&history, &redo})
        for (const WorldState& state : *stack) DestroyWorld(state.World);
}

const RopeSkinCatalog* RopeRuntimeSession::ResolveSkinCatalog() {
    // A registered catalog is kept once found. As long as there is none, each call looks again.
    if (!SkinCatalog) SkinCatalog = RopeAssetRegistry::Current().SkinCatalog;
    return SkinCatalog.get();
}

// ---- Accepting

bool RopeRuntimeSession::RequestApply(RopeBoardSetup setup, std::optional<RopeLayoutV2> layout,
                                      const RopeApplyOptions& options) {
    return Passes(LastError, [&] {
        // Comes before DemandUnblocked, so a second request gets this check's message about being
        // busy. It also proves that `layout` holds a value, which the move below relies on.
        DemandApplicable(setup, layout);
        DemandUnblocked();
        // An edit keeps the origin of the world it changes, and `options.origin` is then ignored.
        const std::string& origin = options.edits ? current.Origin : options.origin;
        Accept({{.Setup = std::move(setup), .Layout = std::move(*layout), .Origin = origin}, options}, "等待构造");
    });
}

int RopeRuntimeSession::RequestApplyPublished(RopeBoardSetup setup, std::optional<RopeLayoutV2> layout,
                                              const RopeApplyOptions& options) {
    const auto accept = [&] {
        DemandApplicable(setup, layout);
        // Checked here as well as in ValidateRequest, so that a foreign profile is refused with 0
        // and doesn't become an accepted request that fails.
        Demand(layout->PhysicsProfileId == PhysicsProfileId, "正式内容 physicsProfileId 不是固定 profile：{0}",
               layout->PhysicsProfileId);
        DemandUnblocked();
        return Accept({{.Setup = std::move(setup), .Layout = std::move(*layout), .Published = true},
                       {.pushHistory = options.pushHistory, .clearDraftOnSuccess = options.clearDraftOnSuccess},
                       CreateRulesSettings(true)},
                      "等待构造（正式内容）");
    };
    // Serials begin at 1, as Accept increments before use, so 0 is free to mean a refusal.
    return TryMake(LastError, accept).value_or(0);
}

bool RopeRuntimeSession::RequestReplay(std::string& error) {
    return Passes(error, [&] {
        Demand(CurrentWorld(), "当前没有可回放的 World");
        Demand(!IsBusy(), "已有请求正在执行");
        DemandUnblocked();
        // Copies the stored layout, not the ropes as they lie now. If that world was warmed up,
        // its layout already holds the settled shape, so no warm-up is asked for. The replaced
        // world is not kept.
        Accept({{.Setup = current.Setup,
                 .Layout = current.Layout,
                 .Origin = current.Origin,
                 .Published = current.Published},
                {.pushHistory = false}},
               "等待回放");
    });
}

void RopeRuntimeSession::DemandApplicable(const RopeBoardSetup& setup,
                                          const std::optional<RopeLayoutV2>& layout) const {
    Demand(!IsBusy(), "已有请求正在执行；IsBusy 防重复提交");
    Demand(setup.board != nullptr, "Board 为空");
    Demand(layout.has_value(), "Layout 为空");
    if (setup.mode == RopeRuntimeMode::Grid) return;
    Demand(setup.mode == RopeRuntimeMode::Prefab, "Mode 必须显式是 Grid 或 Prefab");
    Demand(setup.prefab != nullptr, "Prefab 模式缺少 Prefab");
}

// The reasons are literals, so the view stays valid after the state has changed. A gesture is
// named before a retraction when both are under way.
std::string_view RopeRuntimeSession::StructureBlocked() const {
    if (IsBusy()) return "已有结构请求正在执行";
    if (!IsWorldMoving()) return {};
    return CurrentWorld()->IsGestureActive() ? "正在拖动/回位/抬起，拒绝结构动作" : "收绳动画进行中，拒绝结构动作";
}

bool RopeRuntimeSession::IsWorldMoving() const {
    const RopeWorld* world = CurrentWorld();
    return world && (world->IsGestureActive() || world->retraction.IsRetractionAnimating());
}

void RopeRuntimeSession::DemandUnblocked() const {
    const std::string_view reason = StructureBlocked();
    Demand(reason.empty(), "{0}", reason);
}

void RopeRuntimeSession::DemandEditing() const {
    Demand(EditingAllowed, "编辑入口未授权（正式包/调试开关关闭）");
}

int RopeRuntimeSession::Accept(PendingRequest request, std::string_view progress) {
    // Kept in a local because Pump may fail the request at once, and a listener may then have put
    // another into `pending` before this returns.
    const int serial = request.state.RequestSerial = ++requestSerial;
    pending = std::move(request);
    ProgressText = progress;
    Pump();
    return serial;
}

// ---- Building. The request stays in `pending` to its end, and whatever takes it away stops or ends its task

void RopeRuntimeSession::Pump() {
    // Does nothing while a task runs. A request whose task was interrupted is still in `pending`,
    // so the next call starts it from the beginning.
    if (!pending || runner.Running() || !AutoPump || !host || !host->Running()) return;
    const WorldState& wanted = pending->state;
    if (std::string fault; !Passes(fault, [&] { ValidateRequest(wanted.Layout, *wanted.Setup.board); }))
        return FinishFailure(fault);
    ProgressText = "校验布局";
    runner = host->Start(RunPending());
}

Task RopeRuntimeSession::RunPending() {
    // No work is done before the first frame has passed, so Pump has stored the handle in `runner`
    // before Finish can reset it.
    co_await NextFrame();
    try {
        co_await RunPendingRequest();
    } catch (const Refusal& refusal) {
        // The inner task has been unwound by now and its Scaffold with it, so listeners hear of
        // the failure after the unfinished world was given up.
        FinishFailure(refusal.what());
    } catch (const std::exception& failure) {
        FinishFailure(Format("运行时异常：{0}：{1}", TypeName(failure), failure.what()));
    }
}

Task RopeRuntimeSession::RunPendingRequest() {
    using enum RopeLayoutValidationMode;
    const RopeBoardSetup& setup = pending->state.Setup;
    // These references last across the waits because `pending` stays put until Promote, and Cancel
    // stops the task before it clears it. The layout is not const, as a warm-up writes the settled
    // ropes back into it.
    RopeLayoutV2& layout = pending->state.Layout;
    const RopeLayoutReport report = layout.Validate(
        RopeLayoutValidationContext::ForGame(*setup.board, pending->state.Published ? Published : EditableDraft));
    Demand(report.Ok(), "布局校验失败：{0}", report.JoinedErrors());

    ProgressText = "创建临时世界";
    // Activate raises the generation, so the first world is named ..._1 and the next ..._2. A
    // cancel raises it too and leaves a gap.
    Scaffold scaffold{&host->node.AddChild(Format("RopeWorld_Content_{0}", generation + 1))};
    RopeWorld& world = SetUpWorld(*scaffold.root);
    for (size_t built = 1; const RopeLayoutStrandV2& strand : layout.Ropes) {
        ProgressText = Format("构造绳 {0}/{1}", built, layout.Ropes.size());
        // A missing skin doesn't fail the build; it is told in the progress text alone.
        const bool skinFound = RopeWorldLayouts::AddStrand(world, strand, ResolveSkinCatalog());
        if (!skinFound) ProgressText = "皮肤缺失，已回退保底：" + strand.SkinId;
        if (built++ % RopesPerFrame == 0) co_await NextFrame();
    }

    RopeWorldView& view = *world.node.Get<RopeWorldView>();
    if (setup.mode == RopeRuntimeMode::Prefab)
        view.AddTemplateVisual(*setup.prefab);
    else
        view.AddMatrixGridVisual(*setup.board, GridLineWidth, RopeRenderAssets::Shared());
    view.EnsureContactShadow();

    if (const RopeApplyOptions& options = pending->options; options.warmStartSteps > 0) {
        ProgressText = Format("预热 {0} 步", options.warmStartSteps);
        co_await NextFrame();
        // A step of zero or less falls back to 1/240 s: 240 such steps settle the ropes for one
        // second of their own time.
        world.WarmStart(options.warmStartSteps, options.warmStartStep > 0 ? options.warmStartStep : 1.0f / 240);
        // The settled shape replaces the requested one, so CurrentLayout and a later replay begin
        // from it.
        RopeWorldLayouts::CaptureWarmedLayout(world, layout);
    }

    ProgressText = "初始判定";
    world.ResetStats();
    world.judge.UpdateJudge(1.0f / 60);
    world.CaptureInitialShape();
    co_await NextFrame();
    // From here the session owns the world. Without this the Scaffold would destroy what Promote
    // has just shown.
    scaffold.root = nullptr;
    Promote(world);
}

RopeWorld& RopeRuntimeSession::SetUpWorld(Node& root) {
    // Inactive until Activate, so that the world is neither seen nor run before it is complete.
    root.SetActive(false);
    root.Add<RopeWorldView>().Cam = camera;
    RopeWorld& world = *root.Get<RopeWorld>();
    world.IsContentSandbox = world.gestures.IgnoreExternalInputGate = !PromoteAsPrimary;
    world.screen.CameraRig = rig;
    // The published rules come first, then the settings of the current world, so that its tuning
    // carries over, and those from the constructor for the first world. The retract policy is laid
    // over whichever was taken.
    world.tuning.Configure(pending->SettingsOverride.value_or(CurrentWorld() ? CurrentWorld()->Settings() : settings));
    ApplyAutoRetractPolicy(&world);
    std::string reason;
    Demand(world.binding.TryBindBoard(pending->state.Setup.board, reason), "绑定 Board 失败：{0}", reason);
    return world;
}

void RopeRuntimeSession::Promote(RopeWorld& world) {
    // Moved out before Finish clears `pending`. References into the old request must not be used
    // after this.
    PendingRequest request = std::move(*pending);
    Finish();
    request.state.World = &world;
    WorldState replaced = Activate(std::move(request.state));
    if (request.options.pushHistory)
        Keep(history, std::move(replaced));
    else
        DestroyWorld(replaced.World);
    // A new world ends the line of redo: after A, B and an undo to A, applying C destroys B. A
    // replay does the same.
    for (const WorldState& state : std::exchange(redo, {})) DestroyWorld(state.World);
    if (request.options.clearDraftOnSuccess) draft.DiscardDraft();
    // Comes last, since a listener may make the next request and must find the session complete
    // and idle.
    Announce();
}

void RopeRuntimeSession::Finish() {
    pending.reset();
    // Lets go of the handle without stopping the task, because Promote and FinishFailure get here
    // from inside that very task.
    runner = {};
    ProgressText.clear();
}

void RopeRuntimeSession::FinishFailure(std::string text) {
    Finish();
    ReportExternalError(std::move(text));
}

void RopeRuntimeSession::ReportExternalError(std::string message) {
    LastError = message;
    // Listeners get `message` and not LastError, which a request made by one of them can overwrite
    // during the call.
    ErrorReported(message);
}

void RopeRuntimeSession::Cancel() {
    runner.Stop();
    Finish();
    // Counts up even when nothing was pending, so whatever was prepared against the earlier
    // generation is outdated.
    ++generation;
    ProgressText = "已取消";
}

// ---- Changing worlds

bool RopeRuntimeSession::RequestUndo(std::string& error) {
    return Passes(error, [&] { Step(history, redo, "没有可撤销的结构状态", "拖动/收绳动画中，拒绝 Undo"); });
}

bool RopeRuntimeSession::RequestRedo(std::string& error) {
    return Passes(error, [&] { Step(redo, history, "没有可重做的结构状态", "拖动/收绳动画中，拒绝 Redo"); });
}

void RopeRuntimeSession::Step(Stack& from, Stack& to, std::string_view ifEmpty, std::string_view ifMoving) {
    DemandEditing();
    Demand(!IsBusy(), "已有请求正在执行");
    // Dead worlds are dropped before the test for emptiness, so a stack that holds nothing else
    // counts as empty.
    std::erase_if(from, [](const WorldState& state) { return !state.World.Any().Live(); });
    Demand(!from.empty(), ifEmpty);
    Demand(!IsWorldMoving(), ifMoving);
    WorldState taken = std::move(from.back());
    from.pop_back();
    WorldState replaced = Activate(std::move(taken));
    Announce();
    Keep(to, std::move(replaced));
    draft.DiscardDraft();
}

// Gives the state that it has replaced.
RopeRuntimeSession::WorldState RopeRuntimeSession::Activate(WorldState state) {
    // Must run while the highlighted rope's world is still the current one.
    looks.ClearHighlight();
    if (RopeWorld* old = CurrentWorld()) old->node.SetActive(false);
    // `state` now holds the replaced world. For the first world that is an empty state, which Keep
    // ignores.
    std::swap(current, state);
    RopeWorld& world = *current.World;
    // A world from the history may have been put away under another policy.
    ApplyAutoRetractPolicy(&world);
    if (PromoteAsPrimary)
        world.ActivateAsPrimary();
    else
        world.SetEnabled(false);
    world.node.SetActive(true);
    ++generation;
    LastError.clear();
    ProgressText.clear();
    return state;
}

void RopeRuntimeSession::Announce() {
    if (PromoteAsPrimary) WorldPromoted(*current.World);
}

void RopeRuntimeSession::Keep(Stack& stack, WorldState state) const {
    if (state.World) stack.push_back(std::move(state));
    // Drops the oldest first. With a capacity of 2 a third state pushes out the first; with 0, or
    // a negative one, the state just added is destroyed at once.
    for (; std::ssize(stack) > std::max(HistoryCapacity, 0); stack.pop_front()) DestroyWorld(stack.front().World);
}

std::optional<RopeLayoutV2> RopeRuntimeSession::TryCaptureLayout(std::string& error) const {
    return TryMake(error, [&] {
        Demand(CurrentWorld(), "当前没有可捕获的 World");
        return RopeWorldLayouts::Capture(*CurrentWorld(), current.Layout);
    });
}

// ---- Retracting

bool RopeRuntimeSession::SetUserAutoRetract(bool enabled) {
    autoRetractUser = enabled;
    ApplyAutoRetractPolicy(CurrentWorld());
    // Gives back the user's choice, which an edit hold may still override: with both on,
    // EffectiveAutoRetract is false.
    return enabled;
}

void RopeRuntimeSession::SetAutoRetractEditHold(bool hold) {
    if (Changes(autoRetractEditHold, hold)) ApplyAutoRetractPolicy(CurrentWorld());
}

void RopeRuntimeSession::ApplyAutoRetractPolicy(RopeWorld* world) {
    if (!world) return;
    world->Settings().AutoRetract = EffectiveAutoRetract();
    // Lets a switch made in the world reach SetUserAutoRetract, so that it also holds for the
    // worlds that follow.
    world->tuning.AutoRetractPolicy = Ref(this);
}

}  // namespace DadaZARA
