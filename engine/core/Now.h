#pragma once
#include <cstdint>

#include "core/Application.h"

// What the clocks of the running application say.
namespace engine {

// In seconds. It stays the same through a frame.
inline double Now(Clock clock) {
    return Application::Current().clocks.Now(clock);
}

// How long the last frame took.
inline float FrameSeconds(Clock clock) {
    return static_cast<float>(Application::Current().clocks.Delta(clock));
}

inline uint64_t FrameNumber() {
    return Application::Current().clocks.Frame();
}

// Milliseconds since 1970.
inline int64_t UtcNow() {
    return Application::Current().clocks.UtcMilliseconds();
}

}  // namespace engine
