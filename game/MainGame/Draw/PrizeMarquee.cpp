/*
 * Moves a light round a ring of cells by counting time, and tells the caller which sound belongs
 * to each step. BeginSpin starts an open-ended run, StopMarqueeAt turns it into a fixed number of
 * steps, and Advance uses them up until the state becomes Hold.
 */
#include "MainGame/Draw/PrizeMarquee.h"

#include <algorithm>
#include <cmath>

namespace MainGame {

std::string_view PrizeMarquee::PickSpinTickSfx(float interval) {
    struct Tier {
        std::string_view sound;
        float seconds;
    };
    static constexpr Tier SpinTickTiers[] = {
        {"activity.gate_of_opportunity.spin_tick_016", 0.016f}, {"activity.gate_of_opportunity.spin_tick_035", 0.035f},
        {"activity.gate_of_opportunity.spin_tick_055", 0.055f}, {"activity.gate_of_opportunity.spin_tick_105", 0.105f},
        {"activity.gate_of_opportunity.spin_tick_165", 0.165f}, {"activity.gate_of_opportunity.spin_tick_245", 0.245f}};
    constexpr float SpinTickDuty = 0.48f;
    const auto distance = [interval](const Tier& tier) {
        // A clip longer than the step is ruled out, so that ticks do not overlap. A step of 0.07
        // aims at 0.0336 and takes the 0.035 clip; if none fits, the first one is taken.
        return tier.seconds > interval ? INFINITY : std::abs(tier.seconds - interval * SpinTickDuty);
    };
    return std::ranges::min_element(SpinTickTiers, {}, distance)->sound;
}

void PrizeMarquee::StartIdleMarquee() {
    if (cells < 2) return;
    highlightIndex = std::max(highlightIndex, 0);
    state = MarqueeState::Idle;
}

void PrizeMarquee::BeginSpin() {
    if (cells < 2) return;
    // Lifts a highlight of -1 to 0, which the distance in StopMarqueeAt relies on.
    StartIdleMarquee();
    state = MarqueeState::Spinning;
    spinCompleted = 0;
    spinRemaining.reset();
}

void PrizeMarquee::StopMarqueeAt(int32_t target) {
    if (cells == 0) return;
    // Brings any target into the ring, negative ones too: -1 of 8 cells becomes 7.
    target = (target % cells + cells) % cells;
    if (state != MarqueeState::Spinning) {
        highlightIndex = target;
        state = MarqueeState::Hold;
        return;
    }
    const int32_t distance = (cells + target - highlightIndex) % cells;
    const int32_t least = std::max(pace.spinMinimumLoops * cells - spinCompleted, cells);
    // The smallest step count that ends on the target and is not below least. With 8 cells, light
    // on 5, target 2, 4 steps done and 2 loops: distance 5, least 12, so 5 + 8 = 13.
    spinRemaining = distance + cells * ((cells - distance - 1 + least) / cells);
}

void PrizeMarquee::StopMarqueeImmediate(bool resetHighlight) {
    state = MarqueeState::Hold;
    if (resetHighlight) highlightIndex = -1;
}

float PrizeMarquee::SpinInterval() const {
    if (!spinRemaining) return pace.spinStepFast;
    // Stays 0 until less than a lap remains; squaring keeps the first slowing gentle. With 4 of 8
    // steps left it is 0.5, so a quarter of the way to slow.
    const float ofLastLap = 1 - std::min(static_cast<float>(*spinRemaining) / static_cast<float>(cells), 1.0f);
    return std::lerp(pace.spinStepFast, pace.spinStepSlow, ofLastLap * ofLastLap);
}

std::optional<std::string_view> PrizeMarquee::Advance(float seconds) {
    waited = state == MarqueeState::Hold ? 0 : waited + seconds;
    const float stepSeconds = state == MarqueeState::Spinning ? SpinInterval() : pace.idleStepSeconds;
    if (state == MarqueeState::Hold || waited < stepSeconds) return std::nullopt;
    waited = 0;
    // Only reached outside Hold, which takes at least two cells, so the remainder never divides by
    // zero.
    highlightIndex = (highlightIndex + 1) % cells;
    if (state == MarqueeState::Idle) return "";

    ++spinCompleted;
    if (!spinRemaining || --*spinRemaining > 0) return PickSpinTickSfx(stepSeconds);
    state = MarqueeState::Hold;
    return SpinLandingSfxId;
}

}  // namespace MainGame
