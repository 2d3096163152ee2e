/*
 * Turns numbers and seconds into display text, with each richer form built on the simpler one.
 */
#include "ReZazerove/Tools/NumberFormat.h"

#include <cmath>

#include "core/formats/Format.h"

namespace ReZazerove {

std::string ToDisplayString(int64_t value) {
    return FormatNumber(value, "#,0");
}

std::string ToDisplayString(double value, int maxDecimals) {
    // Each '#' is an optional digit: 2 decimals give "#,0.##", which shows 3.0 as "3".
    return FormatNumber(value, maxDecimals < 1 ? "#,0" : "#,0." + std::string(static_cast<size_t>(maxDecimals), '#'));
}

std::string ToDisplayString(double value, NumberAbbreviation abbreviation, int maxDecimals) {
    // Tried from the largest size down, by magnitude, so -2500 becomes "-2.5K".
    if (abbreviation == NumberAbbreviation::Short)
        for (auto [size, letter] : {std::pair(1e9, "B"), {1e6, "M"}, {1e3, "K"}})
            if (std::fabs(value) >= size) return ToDisplayString(value / size, maxDecimals) + letter;
    return ToDisplayString(value, maxDecimals);
}

std::string MinutesAndSeconds(int64_t seconds) {
    // Minutes do not wrap into hours: 3725 gives "62:05" here and "01:02:05" below.
    return Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60);
}

std::string HoursMinutesAndSeconds(int64_t seconds) {
    return Format("{0:D2}:{1}", seconds / 3600, MinutesAndSeconds(seconds % 3600));
}

}  // namespace ReZazerove
