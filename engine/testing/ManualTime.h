#pragma once
#include "core/Clocks.h"

namespace engine {

// Time that passes only when a test says so.
class ManualTime final : public TimeSource {
public:
    double seconds = 0;
    int64_t utcMilliseconds = 1'767'225'600'000;  // 1 January 2026, midnight UTC
    double Seconds() override { return seconds; }
    int64_t UtcMilliseconds() override { return utcMilliseconds + static_cast<int64_t>(seconds * 1000); }
};

}  // namespace engine
