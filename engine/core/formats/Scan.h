#pragma once
#include <charconv>
#include <concepts>
#include <string_view>

// For readers of our own small formats, which go through a text from left to right and forgive nothing.
namespace engine {

constexpr bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// Takes the text up to the next `mark`, or all of it, off `rest`; the mark goes too.
inline std::string_view TakeUntil(std::string_view& rest, char mark) {
    const size_t end = rest.find(mark);
    const std::string_view taken = rest.substr(0, end);
    rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
    return taken;
}

// std::from_chars for fractions, which the libraries of many phones lack. Rounded alike; "inf" and "nan" are no
// numbers.
std::from_chars_result ReadReal(const char* first, const char* last, double& value);
std::from_chars_result ReadReal(const char* first, const char* last, float& value);

template <class Number>
std::from_chars_result ReadNumber(const char* first, const char* last, Number& value) {
    if constexpr (std::floating_point<Number>)
        return ReadReal(first, last, value);
    else
        return std::from_chars(first, last, value);
}

// Whether the whole text is a number of this type: no blanks, no plus sign. Format.h has the lenient ones.
template <class Number>
bool ParseExactly(std::string_view text, Number& number) {
    const auto [end, error] = ReadNumber(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

}  // namespace engine
