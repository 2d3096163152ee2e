#pragma once
#include <charconv>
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

// Whether the whole text is a number of this type: no blanks, no plus sign. Format.h has the lenient ones.
template <class Number>
bool ParseExactly(std::string_view text, Number& number) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

}  // namespace engine
