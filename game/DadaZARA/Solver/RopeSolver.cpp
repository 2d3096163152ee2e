/*
 * Advances all ropes by one frame. SimulateResponsive merges what can be merged, cuts the frame
 * into equal substeps and runs ResponsiveStep until they are done or the world sleeps. The parts
 * of a substep share `step`, which Begin fills and which gathers the residual of the contacts, and
 * `pass`, which tells the strand solver how to go about one pass. The residual, together with how
 * far ropes have moved from the positions in passStart, decides whether passes end early and
 * whether extra rounds of contacts follow.
 */
#include "DadaZARA/Solver/RopeSolver.h"

#include <algorithm>

#include "DadaZARA/World/RopeWorld.h"

// One substep:
//
//     predict → drive the handles → sweep them against the ropes
//     main passes       each rope's own constraints, then rope against rope, then handle against rope
//                       (the first also turns the reels and finds the contacts)
//     clean-up passes   the same without long-range constraints, until nothing much is left
//     hold back ropes that should come to rest → up to four more rounds of contacts alone → velocities
//
// Every correction sees those before it. This order and these numbers are what the stored levels were proved with.
namespace DadaZARA {
namespace {

constexpr float FixedPassTolerance = 0.0006f;  // takes the place of the usual one without adaptive passes

}  // namespace

RopeSolver::RopeSolver(RopeWorld& world)
    : activity(world), sampling(world), pairs(step, activity), world(world), handleContacts(step, activity) {}

void RopeSolver::SimulateResponsive(float dt) {
    // Written this way round, the test also turns away a dt that is no number.
    if (!(dt > 0)) return;
    // Time beyond the longest frame is dropped, not caught up later.
    dt = Min(dt, LongestFrame);
    sampling.UpdateAdaptiveMerging(dt);
    if (MeasureResponsiveCrossings) pairs.ResponsiveCrossedSegments.clear();

    const int planned = SubstepsFor(dt);
    int done = 0;
    usesJobs = world.jobs.UseContactJobs;
    // The first substep runs even if the world is asleep, since the test comes after it.
    do ResponsiveStep(dt / static_cast<float>(planned));
    while (++done < planned && !world.Sleeping);
    usesJobs = false;
    world.stats.ActualSubsteps = done;
}

// With a cap of 8 a frame of 0.02 s gives 8 substeps while a handle moves (7.2 rounded up) and 5
// at rest (4.8). With a cap of 4 both give 4. The lower bound for moving follows the cap down to
// 3, because clamp needs its bounds in order.
int RopeSolver::SubstepsFor(float dt) const {
    const int cap = world.Settings().SubstepCap();
    const bool moving = std::ranges::any_of(world.Handles, [&](const RopeHandle& handle) {
        const XpbdRope& rope = world.Ropes[handle.RopeIndex];
        // Either the handle is more than 0.1 from where it should go, or the rope's end is more
        // than 0.1 from the handle.
        return !handle.Hidden && (Squared(handle.Desired - handle.Pin) > 0.01f ||
                                  Squared(handle.Pin - rope.P[rope.EndParticle(handle.IsStart)]) > 0.01f);
    });
    // Products of floats: a sixtieth times 360 is a little more than 6.
    return moving ? std::clamp(static_cast<int>(std::ceil(dt * 360)), std::min(cap, 4), cap)
                  : std::clamp(static_cast<int>(std::ceil(dt * 240)), 3, cap);
}

void RopeSolver::ResponsiveStep(float h) {
    if (!(h > 0)) return;
    if (!world.IsWarming()) world.Handles.PrepareHandleMoves();
    // Splitting shifts particle indices, so it has to come before Begin stores that of the driven
    // end.
    sampling.RefineApproachingSampling(h);
    if (!activity.BeginResponsiveActivity(h)) return;

    Begin(h);
    RunMainPasses();
    RunCleanupPasses();
    HoldBack();
    const float tolerance =
        world.Settings().AdaptiveSolverIterations ? ResponsiveIterationContactTolerance : FixedPassTolerance;
    // The residual is cleared first so that it measures the round just made, not those before it.
    for (int round = 0; round < 4 && step.residual > tolerance; ++round) {
        step.residual = 0;
        SolveContacts();
    }
    Finish();
}

void RopeSolver::Begin(float h) {
    const RopeSettings& settings = world.Settings();
    step.ropes = world.Ropes;
    step.h = h;
    step.floorY = world.FloorY();
    // The counter skips 0 when it wraps around.
    if (++step.serial == 0) step.serial = 1;
    RopeHandle* driven = step.drivenHandle = world.Handles.DrivenHandle();
    // Without a driven handle both are -1, which matches no rope index in later comparisons.
    step.drivenRope = driven ? driven->RopeIndex : -1;
    step.drivenEnd = driven ? step.ropes[step.drivenRope].EndParticle(driven->IsStart) : -1;
    step.contactLimited = step.skipsSettled = false;

    for (XpbdRope& rope : step.ropes) {
        if (!rope.Awake()) continue;
        rope.PreventContactFold = false;
        rope.TensionOnly = true;
        // Prediction comes first, so that pins and floor have the last word on where particles
        // start.
        rope.Predict(h, settings.Gravity);
        rope.ApplyPins();
        RopeConstraints::SolveFloor(rope, step.floorY);
    }
    step.lengthLimited = world.Handles.Drive(h);

    Stopwatch watch;
    const RopeContacts* bounds = pairs.cache.CachedHandleBounds(step.ropes, settings.CacheResponsiveContacts);
    world.stats.ProbeBroadphaseMs += watch.Milliseconds();
    handleContacts.BuildDrivenHandleContacts(world.Handles, bounds);
    world.stats.ProbeContactBuildMs += watch.Milliseconds();
    handleContacts.SolveDrivenHandleContacts(RopeHandleContacts::Along::Path);

    // LongRange, AllStrides and Reverse are set by the passes; the rest holds for the whole
    // substep. Driven points into the ropes, so none may be added or removed until it ends.
    pass = {.h = h,
            .Floor = step.floorY,
            .Tighten = settings.KeepTaut,
            .ReelStep = Max(settings.ReelTightenSpeed, 0) * h,
            .Driven = driven ? &step.ropes[step.drivenRope] : nullptr,
            .DrivenEnd = step.drivenEnd,
            .DrivenLimit = driven ? world.reels.GetMoveLengthLimit(step.drivenRope) : 0};
    ++world.stats.ResponsiveSubstepCount;
}

void RopeSolver::RunMainPasses() {
    const int count = std::clamp(world.Settings().ResponsiveMainPasses, 2, 6);
    const bool adaptive = world.Settings().AdaptiveSolverIterations;
    // Reels turn once, before the first pass, so that all passes of a substep work towards the
    // same rest lengths.
    for (int i = 0; i < std::ssize(step.ropes); ++i)
        if (step.ropes[i].Awake()) world.reels.UpdateResponsiveReel(i, step);

    pass.LongRange = true;
    for (int i = 0; i < count; ++i) {
        ++world.stats.ResponsiveMainPassCount;
        // The first two passes and the last are never cut short. With 3 passes there is thus no
        // early end; with 6 it is possible after the third, fourth and fifth.
        const bool mayEnd = adaptive && i >= 2 && i < count - 1;
        if (mayEnd) CaptureResponsiveIteration();
        pass.AllStrides = i == 0 || i == count - 1;
        pass.Reverse = i % 2 == 1;
        SolveRopes();
        // Contacts are sought after the ropes' own constraints have moved the particles, and are
        // kept for the passes that follow.
        if (i == 0) BuildContacts(RopePairContacts::Keep::Contacts);
        if (adaptive) step.residual = 0;
        SolveContacts();
        if (mayEnd && Converged()) {
            ++world.stats.ResponsiveEarlyMainCount;
            return;
        }
    }
}

void RopeSolver::RunCleanupPasses() {
    const int count = std::min(world.Settings().ResponsiveCleanupPasses, 6);
    const bool adaptive = world.Settings().AdaptiveSolverIterations;
    // Skipping needs at least three passes: one to find settled ropes, one to leave them out, and
    // the last, which takes them in again.
    step.skipsSettled = adaptive && count >= 3 && !world.IsWarming();
    step.settled.assign(step.ropes.size(), false);

    pass.LongRange = false;
    for (int i = 0; i < count; ++i) {
        ++world.stats.ResponsiveCleanupPassCount;
        const bool last = i == count - 1;
        if (last) step.skipsSettled = false;
        if (adaptive) CaptureResponsiveIteration();
        // Three main passes end with a forward one, so starting in reverse here keeps the
        // directions alternating.
        pass.Reverse = i % 2 == 0;
        SolveRopes();
        // The last pass looks for contacts afresh, as the ropes have moved since they were last
        // sought.
        if (last) BuildContacts(RopePairContacts::Keep::Neighbors);
        step.residual = 0;
        SolveContacts();
        // Without adaptive passes at least two are run, and both the contacts and the lengths must
        // be good enough to stop.
        if (adaptive ? Converged() : i >= 1 && step.residual <= FixedPassTolerance && ResponsiveLengthsConverged())
            break;
        // Marks are useful only if a pass before the last is still to come. With 3 passes they are
        // made after the first and used in the second.
        if (step.skipsSettled && i < count - 2) MarkSettledCleanupRopes();
    }
    step.skipsSettled = false;
}

// Ropes that nobody disturbs move less and less, until they stand; see RopeActivity. Beyond that, only what may not
// stay so is mended, uneven stretch and deep contacts: a whole constraint that pulled here, without those that hold it
// in balance, would drag ropes that lie still out of their places, and they would slip once they wake.
void RopeSolver::HoldBack() {
    bool any = false;
    for (int i = 0; i < std::ssize(step.ropes); ++i) {
        XpbdRope& rope = step.ropes[i];
        const float share = activity.MotionShare(i);
        // A share of 1 leaves the rope its whole motion.
        if (!rope.Awake() || share == 1) continue;
        // With a share of 0.25 a particle that moved 0.004 keeps 0.001 of it. Particles without
        // inverse mass stay where they were put.
        for (size_t k = 0; k < rope.P.size(); ++k)
            if (rope.W[k] > 0) rope.P[k] = Lerp(rope.PPrev[k], rope.P[k], share);
        RopeConstraints::LimitStretch(rope, 1.04f);
        RopeConstraints::SolveFloor(rope, step.floorY);
        any = true;
    }
    // The residual of the last pass belongs to positions that no longer hold. It is measured again
    // because ResponsiveStep decides by it whether more rounds are needed.
    if (any) step.residual = Max(pairs.ResponsiveContactResidual(), handleContacts.Residual());
}

void RopeSolver::Finish() {
    for (XpbdRope& rope : step.ropes) {
        if (!rope.Awake()) continue;
        // The rounds of contacts may have pushed particles down, so the floor is solved once more
        // before velocities are taken.
        RopeConstraints::SolveFloor(rope, step.floorY);
        rope.FinishResponsive(step.h, world.Settings().InternalDamping, step.floorY);
    }
    // The handle is placed where the rope's end actually got to, which may be short of where it
    // was driven.
    if (step.drivenHandle)
        world.Handles.SetDrivenHandlePose(*step.drivenHandle, step.ropes[step.drivenRope].P[step.drivenEnd]);
    if (MeasureResponsiveCrossings) pairs.MeasureCrossings();
    world.Handles.SyncHandlesToRope();
    activity.EndResponsiveActivity(step.h, step.residual);
    world.Handles.EndArrivedMoves();
    ++world.stats.AcceptedSteps;
    // If both limits applied, the contact is reported.
    world.stats.LastLimitReason = step.contactLimited ? "Contact" : step.lengthLimited ? "Length" : "None";
}

// ---- The parts of a pass

void RopeSolver::SolveRopes() {
    const Stopwatch watch;
    const int count = static_cast<int>(step.ropes.size());
    int particles = 0;
    for (int i = 0; i < count; ++i) {
        // Particles of the ropes to be solved are counted first, because sharing the work among
        // threads pays off only from a certain amount on.
        if (step.Solves(i))
            particles += step.ropes[i].Count();
        else if (step.ropes[i].Awake())
            ++world.stats.ResponsiveSkippedCleanupRopePasses;
    }
    // There is one driven rope, so no two threads write the flag.
    const auto solve = [this](int begin, int end) {
        for (int i = begin; i < end; ++i)
            if (step.Solves(i) && RopeConstraints::SolveStrandPass(step.ropes[i], pass)) step.lengthLimited = true;
    };
    if (usesJobs && particles >= world.jobs.strandParticles) {
        world.jobs.Share(count, 1, solve);
        ++world.stats.StrandJobBatches;
    } else {
        solve(0, count);
    }
    world.stats.ProbeConstraintMs += watch.Milliseconds();
}

void RopeSolver::BuildContacts(RopePairContacts::Keep keep) {
    const Stopwatch watch;
    const RopeContacts& candidates = pairs.cache.Get(step.ropes, world.Settings().CacheResponsiveContacts);
    world.stats.ProbeBroadphaseMs += watch.Milliseconds();
    // Handle contacts are renewed only for the last clean-up pass; Begin has already built them
    // for the others.
    if (keep == RopePairContacts::Keep::Neighbors) handleContacts.BuildDrivenHandleContacts(world.Handles, &candidates);

    // A contact wakes a sleeping rope and moves it, which workers must not meet.
    const bool allAwake = activity.SleepingParticles == 0;
    // Three conditions must hold together: the frame allows jobs, no particle sleeps, and there
    // are enough candidate pairs.
    const bool shared = usesJobs && allAwake && std::ssize(candidates.Pairs()) >= world.jobs.contactPairs;
    pairs.BuildResponsiveContacts(candidates.Pairs(), allAwake ? keep : RopePairContacts::Keep::Contacts,
                                  shared ? &world.jobs : nullptr);
    world.stats.ContactJobBatches += shared;
    world.stats.ProbeContactBuildMs += watch.Milliseconds();
}

void RopeSolver::SolveContacts() {
    const Stopwatch watch;
    pairs.SolveResponsivePairs();
    world.stats.ProbeContactSolveMs += watch.Milliseconds();
    handleContacts.SolveDrivenHandleContacts(RopeHandleContacts::Along::End);
}

// ---- Ending early

void RopeSolver::CaptureResponsiveIteration() {
    passStart.resize(step.ropes.size());
    for (int i = 0; i < std::ssize(step.ropes); ++i) {
        // An empty entry marks a rope that this pass does not solve. Reserving the rope's own
        // capacity spares new allocations when it is split later.
        passStart[i].clear();
        passStart[i].reserve(step.ropes[i].P.capacity());
        if (step.Solves(i)) passStart[i] = step.ropes[i].P;
    }
}

bool RopeSolver::ResponsiveRopeSettled(int index, float toleranceRadii) const {
    const XpbdRope& rope = step.ropes[index];
    const std::vector<Vec3>& before = passStart[index];
    // Nothing was captured for this rope, so nothing can be said about how far it moved.
    if (before.empty()) return false;
    // For a radius of 0.1 a tolerance of 0.05 radii is 0.005, and one of 0.01 radii is 0.001; it
    // never falls below 0.0001. A free particle more than 0.0015 below its resting height on the
    // floor also keeps the rope unsettled.
    const float tolerance = Max(1e-4f, toleranceRadii * rope.Radius), sunk = step.floorY + rope.Radius - 0.0015f;
    for (size_t i = 0; i < before.size(); ++i)
        if ((rope.W[i] > 0 && rope.P[i].y < sunk) || Squared(rope.P[i] - before[i]) > tolerance * tolerance)
            return false;
    return rope.HasSettledLength();
}

// The last pass hardly moved a rope, and contacts found afresh are all shallow.
bool RopeSolver::Converged() {
    // The cheap tests come first, and contacts are built anew only if they pass.
    if (step.residual > ResponsiveIterationContactTolerance) return false;
    for (int i = 0; i < std::ssize(step.ropes); ++i)
        if (step.Solves(i) && !ResponsiveRopeSettled(i, 0.05f)) return false;
    // The old contacts cannot show pairs that met during the pass. If the new ones turn out too
    // deep, the next pass goes on with them.
    BuildContacts(RopePairContacts::Keep::Contacts);
    const float residual = Max(pairs.ResponsiveContactResidual(), handleContacts.Residual());
    if (residual > ResponsiveIterationContactTolerance) return false;
    step.residual = residual;
    return true;
}

// Driven ropes and those whose reel takes in slack are left out, since they are meant to keep
// changing. The tolerance is a fifth of that in Converged, because a marked rope is not tested
// again and stays marked until the clean-up ends.
void RopeSolver::MarkSettledCleanupRopes() {
    for (int i = 0; i < std::ssize(step.ropes); ++i)
        if (!step.settled[i] && !activity.IsDriven(i) && !world.reels.IsTakingUp(i))
            step.settled[i] = ResponsiveRopeSettled(i, 0.01f);
}

bool RopeSolver::ResponsiveLengthsConverged() const {
    for (const XpbdRope& rope : step.ropes) {
        if (!rope.Awake()) continue;
        // A segment with a rest length of 0.1 may measure up to 0.101.
        for (int i = 0; i < rope.SegCount(); ++i)
            if (Length(rope.P[i + 1] - rope.P[i]) > 1.005f * rope.rest[i] + 0.0005f) return false;
        // Many small stretches, each within its own limit, can add up, so the whole path is
        // checked as well.
        if (RopeGeo::PolylineLength(rope.P) > rope.MaterialPathLimit()) return false;
    }
    return true;
}

}  // namespace DadaZARA
