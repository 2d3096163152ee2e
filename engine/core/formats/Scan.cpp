// A fraction of few digits and a small power of ten is two exact numbers, and their product or quotient is rounded
// once: that is right by itself, and nearly all that we read. The C library takes the rest.
#include "core/formats/Scan.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <string>

namespace engine {
namespace {

struct Written {
    const char* end = nullptr;  // none: it is no number
    bool negative = false;
    uint64_t digits = 0;
    int power = 0;  // of ten
    bool isComplete = true;
};

// Takes a row of digits, which count `each` powers of ten less behind the point.
bool TakeDigits(const char*& at, const char* last, int each, Written& number) {
    const char* const begin = at;
    for (; at != last && IsDigit(*at); ++at) {
        constexpr uint64_t Most = 100'000'000'000'000'000;
        if (number.digits < Most) {
            number.digits = number.digits * 10 + (*at - '0');
            number.power += each;
        } else {
            number.isComplete = false;
        }
    }
    return at != begin;
}

Written Read(const char* first, const char* last) {
    Written number;
    const char* at = first;
    number.negative = at != last && *at == '-';
    at += number.negative;
    bool any = TakeDigits(at, last, 0, number);
    if (at != last && *at == '.') {
        const char* behind = at + 1;
        const bool more = TakeDigits(behind, last, -1, number);
        if (any || more) at = behind;
        any |= more;
    }
    if (!any) return number;
    number.end = at;
    if (at == last || (*at | 0x20) != 'e') return number;
    ++at;
    const bool isSmall = at != last && *at == '-';
    if (at != last && (*at == '-' || *at == '+')) ++at;
    int exponent = 0;
    if (at == last || !IsDigit(*at)) return number;  // the "e" belongs to what follows
    for (; at != last && IsDigit(*at); ++at) exponent = exponent < 10000 ? exponent * 10 + (*at - '0') : exponent;
    number.power += isSmall ? -exponent : exponent;
    number.end = at;
    return number;
}

// Nobody changes the program's locale, so a point is a point.
double FromLibrary(const char* text, double) {
    return std::strtod(text, nullptr);
}
float FromLibrary(const char* text, float) {
    return std::strtof(text, nullptr);
}

template <class Real>
std::from_chars_result ReadAs(const char* first, const char* last, Real& value) {
    constexpr int ExactPower = std::same_as<Real, float> ? 10 : 22;
    constexpr uint64_t ExactDigits = uint64_t(1) << std::numeric_limits<Real>::digits;
    const Written number = Read(first, last);
    if (!number.end) return {first, std::errc::invalid_argument};
    Real read = 0;
    if (number.isComplete && number.digits <= ExactDigits && std::abs(number.power) <= ExactPower) {
        Real scale = 1;
        for (int i = std::abs(number.power); i > 0; --i) scale *= 10;
        read = static_cast<Real>(number.digits);
        read = number.power < 0 ? read / scale : read * scale;
        if (number.negative) read = -read;
    } else {
        read = FromLibrary(std::string(first, number.end).c_str(), read);
        if (std::isinf(read) || (read == 0 && number.digits != 0)) return {number.end, std::errc::result_out_of_range};
    }
    value = read;
    return {number.end, std::errc()};
}

}  // namespace

std::from_chars_result ReadReal(const char* first, const char* last, double& value) {
    return ReadAs(first, last, value);
}
std::from_chars_result ReadReal(const char* first, const char* last, float& value) {
    return ReadAs(first, last, value);
}

}  // namespace engine
