#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>

#include "core/Application.h"

// The server says how many seconds are left as it answers. They are counted down against a deadline in UTC
// milliseconds, because that clock runs on while the phone sleeps.
namespace MainGame {

inline int64_t DeadlineIn(int32_t seconds) {
    return engine::Application::Current().clocks.UtcMilliseconds() + int64_t{1000} * std::max(0, seconds);
}

// Whole seconds, never below 0. Without a deadline, what the server said.
inline int32_t SecondsUntil(std::optional<int64_t> deadlineUtc, int32_t serverSeconds = 0) {
    const int64_t seconds = deadlineUtc ? (*deadlineUtc - DeadlineIn(0)) / 1000 : serverSeconds;
    return static_cast<int32_t>(std::clamp<int64_t>(seconds, 0, INT32_MAX));
}

}  // namespace MainGame
