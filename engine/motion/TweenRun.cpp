/*
 * Walks a run along its delay and laps. Advance turns frame time into a place, Travel goes there
 * through the virtual Play and ToStart, and End closes the run once. Sequences call Travel
 * directly, so members report completion there, while free runs do so through End.
 */
#include "motion/TweenRun.h"
#include "core/Changes.h"

#include <cmath>

namespace engine {

namespace {

constexpr double Tolerance = 1e-6;  // frames add up to a duration only nearly

}  // namespace

void TweenRun::Report(const Delegate<void()>& call) {
    // A copy, since the call may put another one in its place.
    const Delegate<void()> kept = call;
    Guarded(kept);
}

double TweenRun::Duration() const {
    const double length = Length();
    if (length <= 0) return delay;
    return loops < 0 ? std::numeric_limits<double>::infinity() : delay + length * loops;
}

void TweenRun::Advance(double seconds) {
    if (!Alive()) return End(false);
    const double duration = Duration();
    double to = delayed + time + seconds;
    if (to >= duration - Tolerance) to = duration;
    Travel(to, false);
    if (!over && to >= duration) End(true);
}

void TweenRun::Travel(double to, bool silent) {
    to = std::clamp(to, 0.0, Duration());
    delayed = std::min<double>(to, delay);
    // Nothing begins during the delay, so the start value is read only after it.
    if (to < delay && !begun) return;
    const double goal = std::max(to - delay, 0.0), length = Length();
    if (First(begun)) Begin();
    // Each round stops at a lap's edge: from 0.75 to 1.25 with laps of 1 it plays to 1, turns,
    // then plays to 0.25.
    while (!over) {
        const double lapStart = lap * length;
        const double next = std::clamp(goal, lapStart, lapStart + length);
        Play(Place(time - lapStart), Place(next - lapStart), silent);
        time = next;
        if (time == goal || length <= 0) break;
        const bool forwards = goal > time;
        lap += forwards ? 1 : -1;
        if (loop == Tween::Loop::BackAndForth) continue;
        if (forwards)
            ToStart();
        else
            Play(0, length, true);
    }
    const bool wasThere = std::exchange(arrived, to >= Duration());
    if (inSequence && arrived && !wasThere && !silent && !over) Report(completed);
}

void TweenRun::Rewind() {
    if (begun) ToStart();
    delayed = time = 0;
    lap = 0;
    arrived = false;
}

void TweenRun::End(bool hasCompleted) {
    if (!First(over)) return;
    // Callbacks may drop the last other pointer to this run, so it holds itself until the waits
    // are woken.
    const auto keep = shared_from_this();
    if (hasCompleted) Report(completed);
    EndMembers();
    Report(ended);
    for (const Wait& wait : waits) wait.Wake();
    waits.clear();
}

}  // namespace engine
