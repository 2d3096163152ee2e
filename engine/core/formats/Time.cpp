/*
 * Turns text into calendar dates, dates into UTC milliseconds and back, and dates into text.
 * ParseDateTime and ReadTime pass one Scanner along, so each step starts where the last one
 * stopped, and ranges are checked before a date is handed out. Between calendar fields and
 * instants stands a count of days since 1970; DaysSince1970 and SetDate are inverses and have to
 * change together. Local time comes from the system through LocalOffsetMinutes.
 */
#include "core/formats/Time.h"

#include <algorithm>
#include <ctime>

#include "core/formats/Unicode.h"

namespace engine {

namespace {

constexpr int64_t DayMilliseconds = 86'400'000;

// Rounds down where C++ rounds towards zero, for a positive `b`: -1 by 1000 gives -1, not 0.
// Instants before 1970 would otherwise land on the wrong day.
int64_t FloorDivide(int64_t a, int64_t b) {
    return a / b - (a % b < 0);
}

// Counted in years that begin in March, so that the leap day is the last one.
int64_t DaysSince1970(int64_t year, int month, int day) {
    // January and February close the year before. 1970-01-01 is thus day 306 of year 369 in era 4:
    // 584388 + 134685 + 92 - 3 + 306 - 719468 = 0.
    if (month < 3) --year;
    int64_t era = FloorDivide(year, 400), yearOfEra = year - era * 400;
    // The days before the month: 0, 31, 61 and 92 for March to June.
    int64_t dayOfYear = (153 * ((month + 9) % 12) + 2) / 5 + day - 1;
    return era * 146097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - 719468;
}

void SetDate(DateTime& date, int64_t days) {
    days += 719468;
    int64_t era = FloorDivide(days, 146097), dayOfEra = days - era * 146097;
    // Takes the leap days out before dividing by 365. The last term is for the final day of an
    // era, 146096, which would otherwise open a year 400.
    int64_t yearOfEra = (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
    int64_t dayOfYear = dayOfEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100);
    int month = static_cast<int>((5 * dayOfYear + 2) / 153);
    date.day = static_cast<int>(dayOfYear - (153 * month + 2) / 5 + 1);
    // Months 0 to 9 are March to December; 10 and 11 are January and February of the next calendar
    // year, hence the one added below.
    date.month = month < 10 ? month + 3 : month - 9;
    date.year = static_cast<int>(yearOfEra + era * 400 + (date.month < 3));
}

// The distance from the first of this month to the first of the next; December goes on to January
// of year + 1. `month` must be 1 to 12.
int DaysInMonth(int year, int month) {
    return static_cast<int>(DaysSince1970(year + month / 12, month % 12 + 1, 1) - DaysSince1970(year, month, 1));
}

// Depends on the instant, since daylight saving moves it. Zero if the system cannot convert the
// time.
int LocalOffsetMinutes(int64_t utcMilliseconds) {
    std::time_t seconds = FloorDivide(utcMilliseconds, 1000);
    std::tm local{};
    if (!localtime_r(&seconds, &local)) return 0;
    return static_cast<int>(local.tm_gmtoff / 60);
}

// Reads a text from left to right; a step that does not fit leaves it where it was.
class Scanner {
public:
    explicit Scanner(std::string_view rest) : rest(rest) {}
    bool AtEnd() const { return rest.empty(); }

    bool One(std::string_view characters) {
        if (rest.empty() || characters.find(rest[0]) == std::string_view::npos) return false;
        last = rest[0];
        rest.remove_prefix(1);
        return true;
    }
    char Last() const { return last; }
    // Digits beyond `most` stay for the next step: "1772327100" gives the year 1772, and then the
    // missing separator ends the parse. `value` changes only on success.
    bool Number(int& value, size_t least, size_t most) {
        size_t digits = 0;
        int read = 0;
        while (digits < most && digits < rest.size() && rest[digits] >= '0' && rest[digits] <= '9')
            read = read * 10 + (rest[digits++] - '0');
        if (digits < least) return false;
        rest.remove_prefix(digits);
        value = read;
        return true;
    }
    // Seven digits count, more are accepted.
    bool Fraction(int& value) {
        size_t digits = 0;
        for (value = 0; digits < rest.size() && rest[digits] >= '0' && rest[digits] <= '9'; ++digits)
            if (digits < 7) value = value * 10 + (rest[digits] - '0');
        // Fills up to seven digits, so that ".5" becomes 5,000,000 units of 100 ns.
        for (size_t i = digits; i < 7; ++i) value *= 10;
        rest.remove_prefix(digits);
        return digits > 0;
    }

private:
    std::string_view rest;
    char last = 0;
};

// Seconds, fraction and zone may be missing; without a zone `offsetMinutes` stays empty. On
// failure `date` may be half filled, so the caller has to drop it.
bool ReadTime(Scanner& scan, DateTime& date) {
    if (!scan.Number(date.hour, 1, 2) || !scan.One(":") || !scan.Number(date.minute, 2, 2)) return false;
    if (scan.One(":")) {
        if (!scan.Number(date.second, 2, 2)) return false;
        if (scan.One(".,") && !scan.Fraction(date.fraction)) return false;
    }
    while (scan.One(" ")) {
    }
    if (scan.One("Zz")) {
        date.offsetMinutes = 0;
    } else if (scan.One("+-")) {
        int sign = scan.Last() == '-' ? -1 : 1, hours, minutes = 0;
        if (!scan.Number(hours, 2, 2)) return false;
        bool colon = scan.One(":");
        // "+08", "+0800" and "+08:00" all pass, but a colon demands its minutes.
        if (!scan.Number(minutes, 2, 2) && colon) return false;
        if (hours > 14 || minutes > 59) return false;
        date.offsetMinutes = sign * (hours * 60 + minutes);
    }
    return date.hour < 24 && date.minute < 60 && date.second < 60;
}

// Pads with zeros and never cuts: 12 at width 1 is still "12".
void AppendNumber(std::string& text, int value, size_t width) {
    std::string digits = std::to_string(value);
    if (digits.size() < width) text.append(width - digits.size(), '0');
    text += digits;
}

}  // namespace

// Sets an offset in either zone, 0 for UTC, so that RoundTrip can name it. One millisecond before
// 1970 is day -1 with 86,399,999 left over: 23:59:59.999.
DateTime DateTime::At(int64_t utcMilliseconds, TimeZone zone) {
    // Some 270,000 years either way: beyond any calendar, and far from where the sums below would overflow.
    constexpr int64_t Farthest = 100'000'000 * DayMilliseconds;
    utcMilliseconds = std::clamp(utcMilliseconds, -Farthest, Farthest);
    DateTime date;
    date.offsetMinutes = zone == TimeZone::Local ? LocalOffsetMinutes(utcMilliseconds) : 0;
    int64_t wall = utcMilliseconds + *date.offsetMinutes * int64_t(60'000), days = FloorDivide(wall, DayMilliseconds);
    SetDate(date, days);
    int rest = static_cast<int>(wall - days * DayMilliseconds);
    date.hour = rest / 3'600'000;
    date.minute = rest / 60'000 % 60;
    date.second = rest / 1000 % 60;
    date.fraction = rest % 1000 * 10'000;
    return date;
}

int64_t DateTime::UtcMilliseconds(TimeZone unnamed) const {
    int64_t wall = DaysSince1970(year, month, day) * DayMilliseconds +
                   ((hour * 60 + minute) * 60 + second) * int64_t(1000) + fraction / 10'000;
    if (offsetMinutes) return wall - *offsetMinutes * int64_t(60'000);
    if (unnamed == TimeZone::Utc) return wall;
    // The offset belongs to the instant that we look for. The second guess is right but for the hour that a
    // change of clocks skips or repeats, where either is.
    int64_t guess = wall - LocalOffsetMinutes(wall) * int64_t(60'000);
    return wall - LocalOffsetMinutes(guess) * int64_t(60'000);
}

std::string DateTime::Format(std::string_view pattern) const {
    std::string text;
    for (size_t i = 0; i < pattern.size();) {
        char letter = pattern[i];
        if (letter == '\'') {
            // A quote that is never closed runs to the end of the pattern.
            size_t end = std::min(pattern.find('\'', i + 1), pattern.size());
            text += pattern.substr(i + 1, end - i - 1);
            i = end + 1;
            continue;
        }
        size_t run = std::min(pattern.find_first_not_of(letter, i), pattern.size()) - i;
        switch (letter) {
            case 'y':
                AppendNumber(text, run <= 2 ? year % 100 : year, run);
                break;
            case 'M':
                AppendNumber(text, month, run);
                break;
            case 'd':
                AppendNumber(text, day, run);
                break;
            case 'H':
                AppendNumber(text, hour, run);
                break;
            case 'h':
                // Twelve-hour clock: 0 and 12 give 12, 13 gives 1.
                AppendNumber(text, (hour + 11) % 12 + 1, run);
                break;
            case 'm':
                AppendNumber(text, minute, run);
                break;
            case 's':
                AppendNumber(text, second, run);
                break;
            case 'f': {
                std::string digits;
                AppendNumber(digits, fraction, 7);
                // Cuts without rounding, or adds zeros beyond seven: 0123456 with "fff" is "012".
                digits.resize(run, '0');
                text += digits;
                break;
            }
            default:
                // Works on bytes, so a UTF-8 character in the pattern passes through piece by
                // piece.
                text.append(run, letter);
        }
        i += run;
    }
    return text;
}

std::string DateTime::RoundTrip() const {
    std::string text = Format("yyyy-MM-dd'T'HH:mm:ss.fffffff");
    if (!offsetMinutes) return text;
    if (*offsetMinutes == 0) return text + "Z";
    int distance = std::abs(*offsetMinutes);
    text += *offsetMinutes < 0 ? '-' : '+';
    AppendNumber(text, distance / 60, 2);
    text += ':';
    AppendNumber(text, distance % 60, 2);
    return text;
}

std::optional<DateTime> ParseDateTime(std::string_view text) {
    Scanner scan(Trim(text));
    DateTime date;
    if (!scan.Number(date.year, 4, 4) || !scan.One("-/")) return {};
    char separator = scan.Last();
    // The second separator must equal the first: "2026-03/01" is refused.
    if (!scan.Number(date.month, 1, 2) || !scan.One({&separator, 1}) || !scan.Number(date.day, 1, 2)) return {};
    if (date.year < 1 || date.month < 1 || date.month > 12) return {};
    // Comes after the month check, which DaysInMonth relies on.
    if (date.day < 1 || date.day > DaysInMonth(date.year, date.month)) return {};
    if (!scan.AtEnd() && !(scan.One("Tt ") && ReadTime(scan, date) && scan.AtEnd())) return {};
    return date;
}

// An offset in the text wins; `unnamed` counts only when there is none.
std::optional<int64_t> ParseInstant(std::string_view text, TimeZone unnamed) {
    auto date = ParseDateTime(text);
    if (!date) return {};
    return date->UtcMilliseconds(unnamed);
}

}  // namespace engine
