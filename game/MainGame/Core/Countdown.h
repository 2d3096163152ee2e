#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

#include "core/Application.h"

// The server says how many seconds are left as it answers. They are counted down against a deadline in UTC
// milliseconds. The phone is asked for the time of day only once, and real time is added from there: so a countdown
// runs on while the phone sleeps, and does not leap when its clock is set.
namespace MainGame {

inline int64_t DeadlineIn(int32_t seconds) {
    struct SteadyUtc {
        const engine::Clocks& clocks = engine::Application::Current().clocks;
        int64_t SinceStart() const { return std::llround(clocks.RealNow() * 1000); }
        const int64_t start = clocks.UtcMilliseconds() - SinceStart();
    };
    const auto& utc = engine::Application::Current().Service<SteadyUtc>();
    return utc.start + utc.SinceStart() + int64_t{1000} * std::max(0, seconds);
}

// Whole seconds, never below 0. Without a deadline, what the server said.
inline int32_t SecondsUntil(std::optional<int64_t> deadlineUtc, int32_t serverSeconds = 0) {
    const int64_t seconds = deadlineUtc ? (*deadlineUtc - DeadlineIn(0)) / 1000 : serverSeconds;
    return static_cast<int32_t>(std::clamp<int64_t>(seconds, 0, INT32_MAX));
}

}  // namespace MainGame
