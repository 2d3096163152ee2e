/*
 * Runs the tapping ritual as a state machine that the caller feeds with input and its own clock.
 * Clicks fill the bar, a hold charges, and another click releases; EnterState is the one place
 * where the state moves on and the counters of the old one are cleared. Advance has to be called
 * each frame, since draining, charging and vibration depend on it.
 */
#include "MainGame/Promotion/PromoteBattle.h"

#include <algorithm>

#include "core/maths/Random.h"

namespace MainGame {

int BattleTuning::ClickCountOfPhase(int phase) const {
    const int counts[] = {phase1ClickCount, phase2ClickCount, phase3ClickCount};
    // Any phase outside 1 to 3 gets the values of the fourth, so the array is not read out of
    // bounds.
    return phase >= 1 && phase <= 3 ? counts[phase - 1] : phase4ClickCount;
}

float BattleTuning::TargetProgressOfPhase(int phase) const {
    const float targets[] = {phase1TargetProgress, phase2TargetProgress, phase3TargetProgress};
    return phase >= 1 && phase <= 3 ? targets[phase - 1] : phase4TargetProgress;
}

void PromoteBattle::EnterState(BattleState next) {
    currentState = next;
    moment = Moment::Resting;
    pressAccumulate = 0;
    clickCount = 0;
    const int phase = PhaseOf(next);
    // Taps start from the level the previous phase reached, while hold and release stand at the
    // phase's target. With the defaults, phase 2 climbs from 0.2 to 0.5.
    progress = IsClickState(next) ? tuning.ClickBaseProgressOfPhase(phase) : tuning.TargetProgressOfPhase(phase);
}

PromoteBattle::Frame PromoteBattle::Advance(double now, float seconds) {
    if (IsClickState(currentState)) return {.beganToDrain = UpdateClickCombo(now, seconds)};
    return {.vibration = Pressing() ? UpdateLongPress(now, seconds) : Vibration::None};
}

// ---- Tapping

PromoteBattle::ClickResult PromoteBattle::Click(double now) {
    // Lifting early from a hold also arrives as a click, and must not count as a tap.
    if (Releasing() || IsChargeState(currentState)) return ClickResult::Ignored;
    if (IsReleaseState(currentState)) {
        moment = Moment::Releasing;
        return ClickResult::Released;
    }
    battleStarted = true;
    RegisterClick(now);
    return ClickResult::Counted;
}

void PromoteBattle::RegisterClick(double now) {
    // At least one tap is needed, which also keeps the division below from dividing by zero.
    const int phase = PhaseOf(currentState), needed = std::max(tuning.ClickCountOfPhase(phase), 1);
    if (++clickCount >= needed) return EnterState(NextState(currentState));
    lastClickTime = now;
    moment = Moment::Resting;
    const float base = tuning.ClickBaseProgressOfPhase(phase), span = tuning.TargetProgressOfPhase(phase) - base;
    // By default the fourth tap of phase 2 gives 0.2 + 0.3 * 4 / 10 = 0.32.
    progress = base + span * static_cast<float>(clickCount) / static_cast<float>(needed);
}

bool PromoteBattle::UpdateClickCombo(double now, float seconds) {
    if (moment == Moment::Draining) {
        const float floor = tuning.ClickBaseProgressOfPhase(PhaseOf(currentState));
        // The minimum speed makes the drain end even if the tuning has zero or less.
        progress = std::max(floor, progress - seconds * std::max(tuning.clickComboDrainSpeed, 0.0001f));
        if (progress <= floor) moment = Moment::Resting;
        return false;
    }
    if (clickCount < 1 || now - lastClickTime <= std::max(tuning.clickComboInterval, 0.01f)) return false;
    // The combo restarts from nothing, and the zero count keeps the pause from being reported
    // again. The bar itself starts to sink in the next frame.
    clickCount = 0;
    moment = Moment::Draining;
    return true;
}

// ---- Holding

bool PromoteBattle::Press() {
    if (!IsChargeState(currentState)) return false;
    pressAccumulate = 0;
    moment = Moment::Pressing;
    return true;
}

void PromoteBattle::Lift() {
    // After a full charge the moment is no longer Pressing, so a late lift does not disturb the
    // release.
    if (Pressing()) moment = Moment::Resting;
    pressAccumulate = 0;
}

float PromoteBattle::Charge() const {
    if (IsReleaseState(currentState)) return Releasing() ? 0 : 1;
    return std::min(1.f, pressAccumulate / std::max(tuning.longPressDuration, 0.01f));
}

PromoteBattle::Vibration PromoteBattle::UpdateLongPress(double now, float seconds) {
    const float threshold = std::max(tuning.longPressVibrateThreshold, 0.01f);
    const bool wasShort = pressAccumulate < threshold;
    pressAccumulate += seconds;
    // Felt once per hold, in the frame that crosses the threshold. If a single long frame also
    // completes the hold, the minimum interval can suppress the long vibration, and the short one
    // is reported.
    const bool isFelt = wasShort && pressAccumulate >= threshold && TryVibrate(now);
    const Vibration vibration = isFelt ? Vibration::Short : Vibration::None;
    if (pressAccumulate < tuning.longPressDuration) return vibration;
    EnterState(NextState(currentState));
    return TryVibrate(now) ? Vibration::Long : vibration;
}

bool PromoteBattle::TryVibrate(double now) {
    if (now - lastVibrationTime < std::max(tuning.vibrationMinInterval, 0.f)) return false;
    lastVibrationTime = now;
    return true;
}

// ---- Releasing

void PromoteBattle::FinishRelease() {
    // The last release stays in Releasing, so further clicks are ignored.
    if (Releasing() && currentState != BattleState::Release4) EnterState(NextState(currentState));
}

int PickRandomEffectIndex(int count, int lastEffectIndex, Random& random) {
    if (count <= 1) return count == 1 ? 0 : -1;
    const int index = random.Range(count);
    // A repeat is shifted by 1 to count - 1 places, which cannot lead back to itself: with 4
    // skills, index 2 and a shift of 3 give 5 % 4 = 1.
    return index == lastEffectIndex ? (index + random.Range(1, count)) % count : index;
}

}  // namespace MainGame
