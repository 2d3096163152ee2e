#include "core/Clocks.h"

#include <algorithm>
#include <utility>

namespace engine {

// A frame that took longer (a breakpoint, a slow load) must not throw pieces across a board.
constexpr double LongestPlayStep = 1.0 / 3;
// Frames are never quite even, and every fourth one is meant.
constexpr double EarlyBeat = 0.005;

Clocks::Clocks(TimeSource& source) : source(source), start(source.Seconds()) {}

double Clocks::Now(Clock clock) const {
    return clock == Clock::Scaled ? scaled : clock == Clock::Unscaled ? unscaled : real;
}

double Clocks::Delta(Clock clock) const {
    return clock == Clock::Scaled ? scaledDelta : clock == Clock::Unscaled ? unscaledDelta : realDelta;
}

void Clocks::Suspend() {
    suspended = true;
}

void Clocks::Resume() {
    resumed = suspended;
    suspended = false;
}

void Clocks::NextFrame() {
    const double now = RealNow();
    realDelta = std::max(0.0, now - real);
    real += realDelta;
    unscaledDelta = suspended || resumed ? 0 : realDelta;
    resumed = false;
    unscaled += unscaledDelta;
    scaledDelta = std::min(unscaledDelta, LongestPlayStep) * scale;
    scaled += scaledDelta;
    sinceBeat += unscaledDelta;
    beat = sinceBeat >= BeatSeconds - EarlyBeat ? std::exchange(sinceBeat, 0) : 0;
    ++frame;
}

}  // namespace engine
