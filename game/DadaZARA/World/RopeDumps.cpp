/*
 * Turns a world's ropes, handles, timings and contact measures into text, and its particle
 * positions into one number. The functions read what the solver and judge have stored and move
 * nothing themselves. Handles are written by AppendHandles wherever they appear, so their lines
 * look the same in each dump.
 */
#include "DadaZARA/World/RopeDumps.h"

#include <fmt/format.h>

#include <bit>
#include <iterator>

#include "DadaZARA/World/RopeWorld.h"
#include "core/maths/Random.h"

namespace DadaZARA {
namespace {

// Capitalised, where fmt would print a bool as "true" or "false".
const char* Truth(bool value) {
    return value ? "True" : "False";
}

// Every entry starts with its own line break, so it can follow a heading directly. DumpHandles has
// no heading and so begins with an empty line, or is empty without handles.
void AppendHandles(std::string& text, const RopeWorld& world) {
    int place = 0;
    for (const RopeHandle& handle : world.Handles)
        fmt::format_to(std::back_inserter(text),
                       "\n  h{} rope={} {} cell=({}, {}) pin=({:.2f},{:.2f},{:.2f}) des=({:.2f},{:.2f},{:.2f}) "
                       "lift={:.2f} hidden={}",
                       place++, handle.RopeIndex, handle.IsStart ? 'A' : 'B', handle.Cell.x, handle.Cell.y,
                       handle.Pin.x, handle.Pin.y, handle.Pin.z, handle.Desired.x, handle.Desired.y, handle.Desired.z,
                       handle.LiftTarget, Truth(handle.Hidden));
}

}  // namespace

std::string DumpState(RopeWorld& world) {
    const RopeStats& stats = world.stats;
    RopeJudge& judge = world.judge;
    std::string text = fmt::format(
        "frame={} ropes={} penetration={:.5f} maxPen={:.5f} maxVisualOverlap={:.5f} frameMs={:.2f} solveMs={:.2f} "
        "simMs={:.2f} meshMs={:.2f} judgeMs={:.2f} prepMs={:.2f} probe[broad={:.2f} cbuild={:.2f} constr={:.2f} "
        "csolve={:.2f}] substeps={} mainPasses={} cleanupPasses={} pairs={} allFree={}",
        world.FrameCount, world.Ropes.size(), judge.FramePenetration, judge.MaxPenetrationEver,
        judge.MaxVisualOverlapEver, stats.FrameMs, stats.SolveMs, stats.SimulateMs, stats.MeshMs, stats.JudgeMs,
        stats.PrepareMs, stats.ProbeBroadphaseMs, stats.ProbeContactBuildMs, stats.ProbeConstraintMs,
        stats.ProbeContactSolveMs, stats.ResponsiveSubstepCount, stats.ResponsiveMainPassCount,
        stats.ResponsiveCleanupPassCount, world.solver.pairs.Count(), Truth(judge.AllFree));
    for (int i = 0; i < std::ssize(world.Ropes); ++i) {
        const XpbdRope& rope = world.Ropes[i];
        // The judge may not have caught up with the ropes yet. With three ropes and two timers,
        // the third gets a default neighbour and "-" as its timer instead of a read past the end.
        const bool judged = i < std::ssize(judge.freeTimers);
        const auto nearest = judged ? judge.Measures().nearest[i] : RopeMeasures::Neighbor{};
        // `len` is measured along the particles and `deployed` is the rest length, so a larger
        // `len` means a stretched rope.
        text += fmt::format(
            "\n  rope{} minDist3D={:.4f} other={} xzBlocked={} len={:.3f} deployed={:.3f} freeTimer={} retracted={}", i,
            nearest.JudgeMin, nearest.JudgeOther, Truth(judge.HasProjectedIntersection(i)),
            RopeGeo::PolylineLength(rope.P), rope.RestLength, judged ? fmt::format("{:.2f}", judge.freeTimers[i]) : "-",
            Truth(rope.Retracted));
    }
    return text;
}

std::string DumpHandles(const RopeWorld& world) {
    std::string text;
    AppendHandles(text, world);
    return text;
}

void DescribePenetration(std::string& text, const RopeWorld& world) {
    const auto& [kind, pair, a, b] = world.judge.Measures().deepest;
    // Clearing and then appending reuses the memory the string already has, so repeated calls
    // seldom need to allocate.
    text.clear();
    fmt::format_to(std::back_inserter(text),
                   "frame={} kind={} ropes=({},{}) segments=({},{}) nearA=({:.4f}, {:.4f}, {:.4f}) "
                   "nearB=({:.4f}, {:.4f}, {:.4f})",
                   world.FrameCount, kind, pair.RopeA, pair.RopeB, pair.I, pair.J, a.x, a.y, a.z, b.x, b.y, b.z);
    AppendHandles(text, world);
}

// The handle's RopeIndex must be valid and its rope must have particles, as the chord joins the
// first and the last.
std::string DragReport(const RopeWorld& world, const RopeHandle& handle) {
    const XpbdRope& rope = world.Ropes[handle.RopeIndex];
    const RopeStats& stats = world.stats;
    const RopeJudge& judge = world.judge;
    const float chord = Length(rope.P.back() - rope.P.front());
    const float limit = world.reels.GetMoveLengthLimit(handle.RopeIndex);
    // `spare` is rest length minus chord and turns negative when the ends are further apart than
    // the rope is long. `used` compares rest length with the limit: 3 of 4 gives 75%. The lower
    // bound of 0.001 avoids dividing by zero. Depths are scaled by 1000 to millimetres.
    return fmt::format(
        "[DadaZARA] drag rope{} chord={:.3f} rest={:.3f} limit={:.3f} spare={:.3f} used={:.0f}% pen={:.2f}mm "
        "maxPen={:.2f}mm partial={} rejected={} limited={} refined={} frame={:.1f}ms solve={:.1f}ms reason={} pairs={} "
        "floor={:.2f}mm inter={:.2f}mm self={:.2f}mm path={:.3f} maxSeg={:.2f}x",
        handle.RopeIndex, chord, rope.RestLength, limit, rope.RestLength - chord,
        100 * rope.RestLength / Max(limit, 0.001f), judge.FramePenetration * 1000, judge.MaxPenetrationEver * 1000,
        stats.PartialSteps, stats.RejectedSteps, stats.LimitedSteps, stats.RefinedSteps, stats.FrameMs, stats.SolveMs,
        stats.LastLimitReason, judge.ContactPairs(), judge.FrameFloorPenetration * 1000,
        judge.FrameInterPenetration * 1000, judge.FrameSelfPenetration * 1000, RopeGeo::PolylineLength(rope.P),
        judge.FrameMaxSegmentStretch);
}

// Each value is mixed into the result so far, so order counts as well as content. Comparing bits
// makes 0.0 and -0.0 differ, although they are equal as floats. Velocities and rest lengths are
// not included, and a world without particles gives 0.
uint64_t HashPositions(const RopeWorld& world) {
    uint64_t hash = 0;
    for (const XpbdRope& rope : world.Ropes)
        for (const Vec3 point : rope.P)
            for (const float value : {point.x, point.y, point.z})
                hash = engine::Random::Mix(hash ^ std::bit_cast<uint32_t>(value));
    return hash;
}

}  // namespace DadaZARA
