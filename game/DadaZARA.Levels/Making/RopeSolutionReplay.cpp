/*
 * Carries out a solution's moves in a rope world by sending pointer events at projected screen
 * places and ticking the simulation between engine frames. Control goes down from the whole run to
 * a step, its checks, its gesture and the carrying, and a failure comes back up as a short code,
 * with an empty string for success. Each tick also folds the world's measurements into Stats,
 * which the callers read after the run. World and layout must list their ropes in the same order,
 * because an index found in one is used in the other.
 */
#include "DadaZARA.Levels/Making/RopeSolutionReplay.h"

#include <algorithm>

#include "DadaZARA/World/RopeWorld.h"
#include "core/formats/Format.h"

namespace DadaZARA {

using engine::Format;
using engine::NextFrame;
using engine::Task;
using engine::TaskOf;

namespace {

float XzDistance(Vec3 point, BoardPoint place) {
    return Length({point.x - place.X, 0, point.z - place.Z});
}

// A NaN distance is not greater than ArriveRadius, so without this check such a waypoint would
// count as reached in Carry.
bool IsFinitePoint(BoardPoint point) {
    return std::isfinite(point.X) && std::isfinite(point.Z);
}

}  // namespace

Task RopeSolutionReplay::Run() {
    Stats = {};
    Stats.Failure = co_await RunSteps();
    if (!Stats.Failure.empty()) co_return;

    // The wait ends either way, by retraction or by time, so the question is asked again
    // afterwards to tell which it was.
    co_await WaitForRetraction(options.RetractTimeoutSeconds);
    if (!world.AllRopesRetracted()) {
        Stats.Failure =
            Format("retract-timeout:retracted={0}/{1}", world.retraction.RetractedCount(), world.Ropes.size());
        co_return;
    }
    Stats.Success = Stats.AllRetracted = true;
    Stats.RopeCountAtEnd = static_cast<int>(world.Ropes.size());
}

TaskOf<std::string> RopeSolutionReplay::RunSteps() {
    if (world.Ropes.empty()) co_return "no-ropes";
    // Every pointer event needs a camera to turn a place into a pixel.
    if (!world.screen.ActiveCamera()) co_return "camera-null";
    for (size_t i = 0; i < solution.Steps.size(); ++i) {
        const RopeSolutionStep& step = solution.Steps[i];
        const int rope = IndexOfRope(step.RopeId);
        // With a pause, ropes may leave before their turn; such steps are passed over and not
        // counted as completed. HasRope stands before the indexing because an unknown id gives -1,
        // which is then left for Play to report.
        if (options.PauseSeconds > 0 && world.HasRope(rope) && world.Ropes[rope].Retracted) continue;
        // Steps that remain when all ropes have left are a failure, so a solution may not be
        // longer than it needs to be.
        if (world.AllRopesRetracted()) co_return Format("early-terminal-before-step:{0}", i);
        if (!std::ranges::all_of(step.WaypointsXZ, IsFinitePoint)) co_return Format("waypoint-non-finite:{0}", i);
        if (std::string failure = co_await Play(step); !failure.empty()) co_return failure;
        ++Stats.CompletedSteps;
        // With a pause of 0 this runs no tick and the next step follows at once.
        co_await WaitForRetraction(options.PauseSeconds);
    }
    co_return "";
}

// The step is taken by value because the move lasts many frames and RunStep keeps a reference to
// it. All refusals here come before the first pointer event, so they leave no gesture to cancel.
TaskOf<std::string> RopeSolutionReplay::Play(RopeSolutionStep step) {
    const int rope = IndexOfRope(step.RopeId);
    if (rope < 0) co_return "rope-not-found:" + step.RopeId;
    RopeHandle* handle = world.Handles.FindHandle(rope, step.IsStart);
    if (!handle) co_return "handle-not-found:" + step.RopeId;
    if (world.Handles.IsLockedHandle(*handle)) co_return "locked:" + step.RopeId;
    const BoardSocket* target = world.binding.FindSocket(step.TargetSocketId);
    if (!target) co_return "target-not-found:" + step.TargetSocketId;
    if (!target->IsPlacementCandidate()) co_return "target-not-normal:" + step.TargetSocketId;
    // Verdict looks at the socket the handle ends in, so a move to its own socket would pass
    // without having moved anything.
    if (handle->SocketId == target->Id) co_return "step-noop:" + step.TargetSocketId;
    co_return co_await RunStep(step, *handle, *target);
}

TaskOf<std::string> RopeSolutionReplay::RunStep(const RopeSolutionStep& step, RopeHandle& handle,
                                                const BoardSocket& target) {
    if (!Inject(RopePointerPhase::Down, handle.Pin)) co_return "behind-camera";
    co_await NextFrame();
    // The pointer goes down on a pixel, where another handle may lie nearer. In that case the
    // press is cancelled, so that the wrong rope is not carried along.
    if (!world.gestures.IsDragging(handle)) {
        Inject(RopePointerPhase::Cancel, handle.Pin);
        co_return "down-picked-other";
    }

    if (std::string failure = co_await Carry(step, handle, {target.X, target.Z}); !failure.empty())
        co_return Abort(failure);
    // The finger lifts over the handle and not over the target, from which it may still be up to
    // ArriveRadius away.
    if (!Inject(RopePointerPhase::Up, {handle.Pin.x, world.HandleHeight(), handle.Pin.z}))
        co_return Abort("up-behind-camera");

    co_await NextFrame();
    // One tick runs after the release before the gesture is first asked about, and its time is not
    // counted in the wait.
    Tick();
    for (float waited = 0; world.IsGestureActive(); waited += Tick()) {
        if (waited >= options.StepTimeoutSeconds) co_return Abort("return-timeout");
        co_await NextFrame();
    }
    co_return Verdict(handle, target);
}

// Waypoints and target share one budget of time.
TaskOf<std::string> RopeSolutionReplay::Carry(const RopeSolutionStep& step, RopeHandle& handle, BoardPoint target) {
    // With a limit of 4 seconds, waypoints that took 3 leave 1 for the target.
    float elapsed = 0;
    for (size_t next = 0; next < step.WaypointsXZ.size();) {
        if (elapsed >= options.StepTimeoutSeconds) co_return Format("waypoint-timeout:{0}", next);
        co_await NextFrame();
        const BoardPoint waypoint = step.WaypointsXZ[next];
        // The place is taken at the handle's present height, as one pixel stands for other x and z
        // at another height. A drag lost here sends no more moves and shows up later, by time or
        // at the target.
        if (world.gestures.IsDragging(handle)) Inject(RopePointerPhase::Move, {waypoint.X, handle.Pin.y, waypoint.Z});
        elapsed += Tick();
        if (XzDistance(handle.Pin, waypoint) > options.ArriveRadius) continue;
        ++Stats.Transits;
        ++next;
    }
    // If the waypoints used up the time, the loop is not entered and the answer is arrive-timeout.
    while (elapsed < options.StepTimeoutSeconds) {
        Inject(RopePointerPhase::Move, {target.X, handle.Pin.y, target.Z});
        co_await NextFrame();
        elapsed += Tick();
        // Asked before the distance, so a handle that was dropped close to the target does not
        // count as carried there.
        if (!world.gestures.IsDragging(handle)) co_return "gesture-lost";
        if (XzDistance(handle.Pin, target) <= options.ArriveRadius) co_return "";
    }
    co_return "arrive-timeout";
}

Task RopeSolutionReplay::WaitForRetraction(float seconds) {
    for (float waited = 0; waited < seconds && !world.AllRopesRetracted(); waited += Tick()) co_await NextFrame();
}

std::string RopeSolutionReplay::Verdict(const RopeHandle& handle, const BoardSocket& target) const {
    const std::string &fallback = world.gestures.LastReturnFallback, &reason = world.gestures.LastCancelReason;
    // The right socket is not enough: a handle that got there by a fallback fails too.
    if (handle.SocketId == target.Id) return fallback.empty() ? "" : "return-fallback:" + fallback;
    // A start handle that was refused by a taken socket reads
    // landed-elsewhere:own<-taken:invalid:occupied.
    return Format("landed-elsewhere:{0}<-{1}:{2}", handle.SocketId.empty() ? "null" : handle.SocketId, target.Id,
                  reason.empty() ? "no-reason" : reason);
}

int RopeSolutionReplay::IndexOfRope(std::string_view ropeId) const {
    const auto found = std::ranges::find(layout.Ropes, ropeId, &RopeLayoutStrandV2::RopeId);
    return found == layout.Ropes.end() ? -1 : static_cast<int>(found - layout.Ropes.begin());
}

// False for a place behind the camera.
bool RopeSolutionReplay::Inject(RopePointerPhase phase, Vec3 place) {
    const auto camera = world.screen.ActiveCamera();
    const auto pixel = camera ? camera->ToScreen(place) : std::nullopt;
    if (pixel) world.gestures.InjectPointerEvent({options.PointerId, phase, *pixel});
    if (world.IsContentSandbox) world.HideSandboxRenderers();
    return pixel.has_value();
}

std::string RopeSolutionReplay::Abort(std::string reason) {
    // Cancels only while the pointer still drags; after a release there may be nothing left to
    // cancel. The reason is handed back so that callers can return it in one line.
    if (world.gestures.IsPointerDragging()) world.gestures.CancelActiveGesture("replay:" + reason);
    if (world.IsContentSandbox) world.HideSandboxRenderers();
    return reason;
}

// Gives the seconds that were simulated.
float RopeSolutionReplay::Tick() {
    // The uneven part comes from a generator with a fixed seed, one for each replay, so a fresh
    // replay meets the same frames again.
    world.TickContentReplay(options.Dt + frames.Real(0, options.DtSpread));
    Accumulate();
    // Time limits count what the world simulated, which need not be what was asked for.
    return world.SimulationDeltaTime;
}

void RopeSolutionReplay::Accumulate() {
    const RopeFrameMetrics& frame = world.judge;
    ++Stats.Frames;
    Stats.SimulatedSeconds += world.SimulationDeltaTime;
    Stats.MaxPenetration = Max(Stats.MaxPenetration, frame.FramePenetration);
    Stats.MaxLengthError = std::max({Stats.MaxLengthError, frame.FramePathExcess, frame.FrameLengthViolation});
    Stats.MaxCrowding = Max(Stats.MaxCrowding, frame.FrameVisualOverlap);
    // A sum over ticks, unlike the maxima above: a segment listed in ten ticks adds ten.
    Stats.Crossings += static_cast<int>(world.solver.pairs.ResponsiveCrossedSegments.size());

    int particles = 0;
    for (const XpbdRope& rope : world.Ropes) particles += rope.Retracted ? 0 : rope.Count();
    // The greatest total of any one tick, not the total of each rope's greatest.
    Stats.MostParticles = std::max(particles, Stats.MostParticles);

    const auto camera = world.screen.ActiveCamera();
    std::vector<Vec2> seen;
    for (const RopeHandle& handle : world.Handles) {
        if (handle.Hidden) continue;
        Stats.MaxLiftY = Max(Stats.MaxLiftY, handle.Pin.y);
        const auto pixel = camera && handle.Tr ? camera->ToScreen(handle.Pin) : std::nullopt;
        if (!pixel) continue;
        // Only handles seen earlier in this tick are in the list, so each pair is measured once:
        // four handles give six distances. With fewer than two on screen the figure stays at
        // LargestFloat.
        for (const Vec2 other : seen) Stats.MinSocketPixels = Min(Stats.MinSocketPixels, Sqrt(Squared(*pixel - other)));
        seen.push_back(*pixel);
    }
}

}  // namespace DadaZARA
