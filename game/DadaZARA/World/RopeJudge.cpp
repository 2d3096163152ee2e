/*
 * Measures the ropes, times how long each has been free and starts the retraction of those that
 * have been free long enough. UpdateJudge runs the steps in a fixed order: measuring, copying the
 * metrics, noting records, running the timers, then retracting if the settings ask for it.
 * Measuring marks the stored crossings as out of date; they are worked out again when
 * HasProjectedIntersection next asks for them. For rendered poses that have not changed, both
 * measures and crossings are reused, while the timers still advance.
 */
#include "DadaZARA/World/RopeJudge.h"

#include <algorithm>

#include "DadaZARA/World/RopeDumps.h"
#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {
namespace {

// A single NaN or infinite coordinate makes the rope unfit to retract.
bool IsWhole(const XpbdRope& rope) {
    return std::ranges::all_of(rope.P, IsFinite);
}

}  // namespace

RopeJudge::RopeJudge(RopeWorld& world) : world(world) {
    MaxPenSnapshot.reserve(4096);
}

void RopeJudge::UpdateJudge(float dt, On pose) {
    if (world.Ropes.empty()) return;
    // Timers of added ropes start at 0, and those already there keep their time.
    freeTimers.resize(world.Ropes.size());

    // A simulated pose leaves this empty, so it is measured on every call, and so is the first
    // rendered pose after it.
    std::optional<Seen> now;
    if (pose == On::RenderedPose) now = {world.poses.Revision(), world.FloorY(), world.retraction.ParticipantCount()};
    if (!now || now != seen) {
        Measure(pose);
        projectionPending = true;
    }
    seen = now;
    // NoteRecords reads the inherited figures, so they must be copied before it runs.
    static_cast<RopeFrameMetrics&>(*this) = measures.metrics;
    NoteRecords();
    RunFreeTimers(dt);
    DrawGauge();

    if (!world.Settings().AutoRetract) return;
    const RopeHandle* dragged = world.gestures.DraggingHandle();
    for (int i = 0; i < std::ssize(world.Ropes); ++i)
        if (IsReadyToRetract(i) && !(dragged && dragged->RopeIndex == i)) world.retraction.BeginRetract(i);
}

void RopeJudge::Measure(On pose) {
    const std::span<const XpbdRope> ropes = world.Ropes;
    measures.Begin(ropes);
    // Distances found for the rendered poses are reused when they reach as far as the judge needs.
    // Otherwise the pairs are collected and measured here.
    if (pose == On::RenderedPose && world.poses.CoversJudge()) {
        const SegmentPair* pair = world.poses.Pairs().data();
        for (const FrameDistance& found : world.poses.Distances()) {
            if (found.InJudgeRange) measures.AddPair(ropes, *pair, {found.S, found.T}, found.Distance);
            // Pairs and distances are parallel lists, so the pair advances even when its distance
            // is skipped.
            ++pair;
        }
    } else {
        contacts.Build(ropes, {.minimumPadding = world.poses.JudgePadding()});
        for (const SegmentPair& pair : contacts.Pairs()) {
            const SegmentGap gap = Pose::Now(ropes, pair).Measure();
            measures.AddPair(ropes, pair, {gap.S, gap.T}, gap.Distance);
        }
    }
    measures.AddFloor(ropes, world.FloorY());
}

void RopeJudge::NoteRecords() {
    MaxVisualOverlapEver = Max(FrameVisualOverlap, MaxVisualOverlapEver);
    // An equal depth does not replace the record, so the snapshot keeps the first frame that
    // reached it.
    if (FramePenetration <= MaxPenetrationEver) return;
    MaxPenetrationEver = FramePenetration;
    DescribePenetration(MaxPenSnapshot, world);
}

// Measures, timers and the snapshot text are kept. An unchanged rendered pose therefore brings the
// frame's figures back on the next update.
void RopeJudge::ResetMetrics() {
    static_cast<RopeFrameMetrics&>(*this) = {};
    MaxPenetrationEver = MaxVisualOverlapEver = 0;
}

void RopeJudge::DrawGauge() const {
    // LargestFloat means that no pair of different ropes was measured, so there is no line to
    // draw.
    if (!world.DebugToolsEnabled || !showGauge || measures.closestDistance == LargestFloat) return;
    const glm::vec4 red(1, 0, 0, 1), yellow(1, 0.92156863f, 0.015686275f, 1);
    // With radius 0.1 the colour is yellow from a distance of 0.2, halfway at 0.1 and red at 0.
    // The first rope's radius stands for all.
    const float apart = Clamp01(measures.closestDistance / (2 * world.Ropes[0].Radius));
    world.View().ShowGauge(measures.closest.nearA, measures.closest.nearB, glm::mix(red, yellow, apart));
}

// ---- Freedom

bool RopeJudge::IsBoardMoving() const {
    // One unsettled handle holds up the timers of the whole board, not just that of its own rope.
    return world.gestures.IsPointerDragging() || std::ranges::any_of(world.Handles, [](const RopeHandle& handle) {
               return !handle.Hidden && !handle.IsSettled();
           });
}

void RopeJudge::RunFreeTimers(float dt) {
    const bool moving = IsBoardMoving();
    AllFree = true;
    for (int i = 0; i < std::ssize(world.Ropes); ++i) {
        if (world.Ropes[i].Retracted) continue;
        // While something moves, the crossings are not asked for, which saves working them out.
        const bool free = !moving && !HasProjectedIntersection(i);
        // Any interruption starts the time again: with FreeHoldTime 0.5, a rope free for 0.4 and
        // then crossed has to wait the full 0.5.
        freeTimers[i] = free ? freeTimers[i] + dt : 0;
        // Checked only once the time is up, to spare a scan of every particle on each update. It
        // must come before AllFree is updated, so that a broken rope keeps that false.
        if (IsReadyToRetract(i) && !IsWhole(world.Ropes[i])) freeTimers[i] = 0;
        AllFree &= free && IsReadyToRetract(i);
    }
}

void RopeJudge::UpdateProjectedIntersections() {
    projectionPending = false;
    const auto& ropes = world.Ropes;
    projectedBlocked.assign(ropes.size(), false);
    for (int i = 0; i < std::ssize(ropes); ++i) {
        if (!world.retraction.ParticipatesInProjection(i)) continue;
        for (int j = i + 1; j < std::ssize(ropes); ++j) {
            // Two retracted ropes need no test, nor do two that are already blocked, as the result
            // could change nothing. A retracted rope that still takes part can block one that is
            // in play.
            const bool matters = world.retraction.ParticipatesInProjection(j) &&
                                 !(ropes[i].Retracted && ropes[j].Retracted) &&
                                 !(projectedBlocked[i] && projectedBlocked[j]);
            if (matters && RopeIntersection::IntersectsXZ(ropes[i].P, ropes[j].P))
                projectedBlocked[i] = projectedBlocked[j] = true;
        }
    }
}

bool RopeJudge::HasProjectedIntersection(int rope) {
    // The first question after a measurement pays for all ropes; later ones read the stored
    // answers.
    if (projectionPending) UpdateProjectedIntersections();
    return rope >= 0 && rope < std::ssize(projectedBlocked) && projectedBlocked[rope];
}

bool RopeJudge::IsReadyToRetract(int rope) const {
    return rope >= 0 && rope < std::ssize(freeTimers) && freeTimers[rope] >= world.Settings().FreeHoldTime;
}

bool RopeJudge::CanBeginRetract(int rope) const {
    if (!world.HasRope(rope) || !IsWhole(world.Ropes[rope])) return false;
    for (int other = 0; other < std::ssize(world.Ropes); ++other)
        if (world.retraction.ParticipatesInProjection(other) &&
            RopeIntersection::IntersectsXZ(world.Ropes[rope].P, world.Ropes[other].P))
            return false;
    return true;
}

}  // namespace DadaZARA
