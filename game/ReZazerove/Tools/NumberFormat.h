#pragma once
#include <cstdint>
#include <string>

#include "ReZazerove/Engine.h"

namespace ReZazerove {

enum class NumberAbbreviation : int32_t { None, Short };

// Numbers as players read them: 12,345 and 2.5.
std::string ToDisplayString(int64_t value);
std::string ToDisplayString(double value, int maxDecimals = 2);
// Short: 1.5K, 2M, 3.25B.
std::string ToDisplayString(double value, NumberAbbreviation abbreviation, int maxDecimals = 2);
inline std::string ToDisplayString(int value) {
    return ToDisplayString(static_cast<int64_t>(value));
}

// Times as a clock shows them: "03:25" and "100:03:25". The first part grows as it must.
std::string MinutesAndSeconds(int64_t seconds);
std::string HoursMinutesAndSeconds(int64_t seconds);

}  // namespace ReZazerove
