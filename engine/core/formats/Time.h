#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Dates on the wall. Instants are UTC milliseconds since 1970, as the application's clocks give them.
namespace engine {

enum class TimeZone : uint8_t { Utc, Local };

struct DateTime {
    int year = 1970, month = 1, day = 1;
    int hour = 0, minute = 0, second = 0;
    int fraction = 0;                  // of a second, in 100 ns: seven digits
    std::optional<int> offsetMinutes;  // ahead of UTC; none when the text that it came from did not say

    static DateTime At(int64_t utcMilliseconds, TimeZone zone);

    // `unnamed` is the zone of a date that names none.
    int64_t UtcMilliseconds(TimeZone unnamed) const;

    // yyyy MM dd HH mm ss and their one-digit forms, fff (any number of digits), 'quoted' text; anything else
    // stands for itself: "yyyy-MM-dd HH:mm".
    std::string Format(std::string_view pattern) const;
    // "2026-03-01T09:05:00.0000000+08:00", "…Z" for UTC, nothing behind for no zone.
    std::string RoundTrip() const;

    bool operator==(const DateTime&) const = default;
};

// ISO-8601 as servers write it: "2026-03-01", "2026-03-01 9:05", "2026-03-01T09:05:00.123456Z", "…+0800".
// Nothing for impossible dates.
std::optional<DateTime> ParseDateTime(std::string_view text);
// The instant in UTC milliseconds.
std::optional<int64_t> ParseInstant(std::string_view text, TimeZone unnamed);

}  // namespace engine
