/*
 * Owns the ropes of one puzzle and drives the parts that act on them. OnUpdate and
 * TickContentReplay share three stages: Simulate moves the ropes, RebuildVisuals makes the drawn
 * pose from them, and Judge measures that pose, so their order is fixed. AddBakedRope hands out
 * the one index that ropes, strands, reels and tubes share. CaptureInitialShape or WarmStart must
 * have stored a start before ResetAll can go back to it. Instance reaches the primary world, which
 * is kept as a service of the current application.
 */
#include "DadaZARA/World/RopeWorld.h"

#include <algorithm>
#include <stdexcept>

#include "core/Application.h"
#include "core/Now.h"

namespace DadaZARA {

using engine::Application;

REGISTER(RopeWorld)

namespace {

struct PrimaryWorld {
    engine::Ref<RopeWorld> world;
};

engine::Ref<RopeWorld>& Primary() {
    return Application::Current().Service<PrimaryWorld>().world;
}

}  // namespace

// ---- Ropes

int RopeWorld::AddRope(XpbdRope rope, const RopeLook& look) {
    RopeResampling::CompactResponsiveSampling(rope);
    return AddBakedRope(std::move(rope), look);
}

int RopeWorld::AddBakedRope(XpbdRope rope, const RopeLook& look) {
    const int index = static_cast<int>(Ropes.size());
    // The reels must see the rope before std::move empties it. Ropes and strands grow together, so
    // the index taken above fits both.
    reels.Add(rope);
    strands.push_back({.look = look});
    Ropes.push_back(std::move(rope));
    Sleeping = false;
    View().AddTube(index, look);
    return index;
}

bool RopeWorld::TryAddStrand(XpbdRope rope, std::string_view startSocketId, std::string_view endSocketId,
                             const RopeLook& look, std::string& error) {
    const int index = AddBakedRope(std::move(rope), look);
    if (!Handles.TryAddHandleAtSocket(index, true, startSocketId, look, error) ||
        !Handles.TryAddHandleAtSocket(index, false, endSocketId, look, error))
        return false;
    Handles.AlignHandlePinsToBakedPoints(index);
    reels.RebaseMoveStartLength(index);
    return true;
}

void RopeWorld::RestoreBakedDeployment(XpbdRope& rope, std::span<const Vec3> points, std::span<const float> rest,
                                       float startPayout, float endPayout) {
    // One point without a rest length would pass the count below, 0 + 1 == 1, though it makes no
    // segment.
    if (points.size() < 2) throw std::invalid_argument("points: 烘焙点云至少需要两个点");
    if (rest.size() + 1 != points.size()) throw std::invalid_argument("rest: 每段静止长度数量必须等于点数减一");
    rope.ResetDeployment({.Positions = {points.begin(), points.end()},
                          .Rest = {rest.begin(), rest.end()},
                          .StartPayout = startPayout,
                          .EndPayout = endPayout});
}

// Outlasts the finger: a released handle still counts until it is lowered, near its Desired point
// and out of waypoints. Hidden handles are passed over.
bool RopeWorld::IsGestureActive() const {
    return gestures.IsPointerDragging() || std::ranges::any_of(Handles, [](const RopeHandle& handle) {
               return !handle.Hidden && (handle.MoveActive || handle.PendingMove || !handle.MovePath.empty() ||
                                         handle.LiftTarget > 1e-4f || !handle.IsNear(handle.Desired));
           });
}

// ---- A frame

void RopeWorld::OnUpdate() {
    if (Ropes.empty()) return;
    stats.ResetProbe();
    Stopwatch watch;
    binding.SyncInternalBoardFromSettings();
    gestures.UpdateInput();
    const float dt = Min(engine::FrameSeconds(engine::Clock::Scaled), 0.1f);
    if (StressTest) DriveStressTest(dt);
    stats.PrepareMs = watch.Lap();

    Simulate(dt);
    stats.SimulateMs = watch.Lap();
    RebuildVisuals();
    stats.MeshMs = watch.Lap();
    Judge();
    stats.JudgeMs = watch.Lap();
    stats.SolveMs = stats.SimulateMs + stats.MeshMs;
    stats.FrameMs = stats.SolveMs + stats.PrepareMs + stats.JudgeMs;
    ++FrameCount;
}

void RopeWorld::TickContentReplay(float dt) {
    if (Ropes.empty()) return;
    binding.SyncInternalBoardFromSettings();
    Simulate(dt);
    RebuildVisuals();
    Judge();
    ++FrameCount;
    if (IsContentSandbox) HideSandboxRenderers();
}

void RopeWorld::Simulate(float dt) {
    // Retraction and judge run on this limited time, where -1 becomes 0; the solver gets dt as it
    // came.
    SimulationDeltaTime = Min(Max(dt, 0), RopeSolver::LongestFrame);
    // Settings can be written directly, so what may not change during a gesture is put back before
    // the solver reads it.
    tuning.EnforceGestureSafeTuning();
    Handles.EnforceLockedHandles();
    solver.SimulateResponsive(dt);
    drops.RefreshCandidateFromHead();
}

void RopeWorld::RebuildVisuals() {
    poses.EnsureRenderSmoothing();
    View().RebuildTubes();
}

// Needs the tubes rebuilt first, since the judge looks at the rendered pose. Retraction can free
// sockets, so the drop candidate is sought once more at the end.
void RopeWorld::Judge() {
    retraction.UpdateRetract(SimulationDeltaTime);
    judge.UpdateJudge(SimulationDeltaTime, RopeJudge::On::RenderedPose);
    drops.RefreshCandidateFromHead();
}

void RopeWorld::WarmStart(int steps, float h) {
    warming = true;
    for (int i = 0; i < steps; ++i) solver.ResponsiveStep(h);
    warming = false;

    if (Settings().EnableSleeping && !Handles.empty()) {
        // A rate of 60 with 4 substeps gives steps of 1/240 s, so the 1440 below last 6 s at most.
        // The lower bounds of 1 keep a setting of zero from dividing by zero.
        const float settling =
            1 / (Max(Settings().SimulationRate, 1) * Max(static_cast<float>(Settings().SubSteps), 1));
        for (int i = 0; i < 1440 && !Sleeping; ++i) solver.ResponsiveStep(settling);
    }
    // The ropes may have run out of steps while still moving, but the start captured below must be
    // at rest. What they pierced on the way down is not to count as the worst penetration.
    for (XpbdRope& rope : Ropes) std::ranges::fill(rope.V, Vec3(0));
    judge.UpdateJudge(1.0f / 60);
    judge.MaxPenetrationEver = 0;
    CaptureInitialShape();
}

// ---- Starting over

void RopeWorld::CaptureInitialShape() {
    for (size_t i = 0; i < strands.size(); ++i) strands[i].initialState = Ropes[i].CaptureDeployment();
}

// The gesture goes first, so that nothing holds an end while its rope is put back; the handles
// follow once every rope has its stored shape. The stress test is switched off too.
void RopeWorld::ResetAll() {
    gestures.DiscardGestureForReset();
    solver.sampling.Reset();
    ResetStress();
    solver.activity.Disturb();
    Sleeping = false;
    stats.ResetSteps();
    binding.EnsureBoard();
    for (int i = 0; i < std::ssize(Ropes); ++i) {
        retraction.Restore(i, {});
        Ropes[i].ResetDeployment(strands[i].initialState);
    }
    Handles.ResetBoardHandles();
    std::ranges::fill(judge.freeTimers, 0.0f);
    judge.ResetMetrics();
}

void RopeWorld::ResetStats() {
    judge.ResetMetrics();
    judge.MaxPenSnapshot = "-";
    stats.ResetSteps();
}

// ---- Its life

RopeWorld* RopeWorld::Instance() {
    return Primary().Get();
}

void RopeWorld::ActivateAsPrimary() {
    if (!IsContentSandbox) Primary() = this;
}

void RopeWorld::RestoreInstanceForSandbox(RopeWorld* previous) {
    Primary() = previous;
}

void RopeWorld::DestroyOwnedWorldRoot() {
    engine::Destroy(node);
}

void RopeWorld::OnCreated() {
    // A retired world no longer counts, so a new one can take over before the old one is
    // destroyed.
    if (!Instance() || Instance()->Retired()) ActivateAsPrimary();
}

void RopeWorld::OnEnabled() {
    Application::Current().suspended.Add({this, &RopeWorld::OnSuspended});
    Application::Current().focusChanged.Add({this, &RopeWorld::OnFocusChanged});
}

void RopeWorld::OnDisabled() {
    Application::Current().suspended.Remove({this, &RopeWorld::OnSuspended});
    Application::Current().focusChanged.Remove({this, &RopeWorld::OnFocusChanged});
    gestures.RecoverImmediately("disabled");
}

void RopeWorld::OnDestroyed() {
    // Another world may be primary by now, and clearing without this check would lose it.
    if (Instance() == this) Primary() = nullptr;
}

void RopeWorld::OnSuspended() {
    if (!gestures.IsFlying()) gestures.RecoverImmediately("application-pause");
}

void RopeWorld::OnFocusChanged(bool focused) {
    if (!focused && !gestures.IsFlying()) gestures.CancelActiveGesture("focus-lost");
}

// ---- The stress test

void RopeWorld::DriveStressTest(float dt) {
    constexpr float Left = -1.3f, Width = 2.15f;
    stressSeconds += dt;
    if (Handles.empty() || Handles[0].Hidden) return;
    // A triangle wave: at speed 15 a leg takes 2.15 / 15 = 0.143 s, there and back 0.287 s. After
    // 0.215 s the handle is on its way back, (0.287 - 0.215) / 0.143 = 0.5, and x is -1.3 + 2.15 *
    // 0.5 = -0.225.
    const float leg = Width / Max(StressSpeed, 0.1f), phase = std::fmod(stressSeconds, 2 * leg);
    RopeHandle& handle = Handles[0];
    handle.LiftTarget = Settings().DragLift;
    handle.PendingMove = true;
    handle.Desired = {Left + Width * Clamp01((phase < leg ? phase : 2 * leg - phase) / leg), HandleHeight(),
                      handle.Pin.z};
}

void RopeWorld::ResetStress() {
    StressTest = false;
    stressSeconds = 0;
}

}  // namespace DadaZARA
