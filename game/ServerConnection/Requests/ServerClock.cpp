#include "ServerConnection/Requests/ServerClock.h"

#include <cstdlib>
#include <optional>

#include "core/Now.h"
#include "core/formats/Time.h"

namespace ReZazerove {
namespace {

std::optional<int64_t> InstantOf(const Json& time) {
    constexpr int64_t FirstMilliseconds = 100'000'000'000;  // as seconds, that is in the year 5138
    if (const std::string* text = time.AsText()) return ParseInstant(*text, TimeZone::Utc);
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

// An answer is some time on its way, and mostly dated in whole seconds: a countdown must not leap with each of them.
void ServerClock::Hear(const Json& time) {
    constexpr int64_t Tolerance = 5000;
    const std::optional<int64_t> told = InstantOf(time);
    if (told && std::abs(*told - UtcNow()) > Tolerance) ahead = *told - engine::UtcNow();
}

}  // namespace ReZazerove
