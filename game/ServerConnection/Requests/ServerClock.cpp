#include "ServerConnection/Requests/ServerClock.h"

#include <algorithm>
#include <optional>

#include "core/Now.h"
#include "core/formats/Time.h"

namespace ReZazerove {
namespace {

std::optional<int64_t> InstantOf(const Json& time) {
    constexpr int64_t FirstMilliseconds = 100'000'000'000;  // as seconds, that is in the year 5138
    if (const std::string* text = time.AsText()) {
        const std::optional<DateTime> date = ParseDateTime(*text);
        return date && date->offsetMinutes ? std::optional(date->UtcMilliseconds(TimeZone::Utc)) : std::nullopt;
    }
    const int64_t* number = time.AsInteger();
    if (!number || *number <= 0) return std::nullopt;
    return *number < FirstMilliseconds ? *number * 1000 : *number;
}

}  // namespace

ServerClock& ServerClock::Current() {
    return Application::Current().Service<ServerClock>();
}

int64_t ServerClock::UtcNow() const {
    return engine::UtcNow() + ahead;
}

int64_t ServerClock::MillisecondsUntil(int64_t utcMilliseconds) const {
    return std::max<int64_t>(0, utcMilliseconds - UtcNow());
}

// An answer may be dated at any moment since it was asked for, and mostly in whole seconds. Countdowns must not leap
// with each of them on a slow line, so only what cannot be explained by that moves the clock.
void ServerClock::Hear(const Json& time, int64_t askedAt) {
    constexpr int64_t Tolerance = 5000;
    const std::optional<int64_t> told = InstantOf(time);
    if (!told) return;
    const int64_t age = UtcNow() - *told, oldest = engine::UtcNow() - askedAt;
    if (age < -Tolerance || age > oldest + Tolerance) ahead = *told - engine::UtcNow();
}

}  // namespace ReZazerove
