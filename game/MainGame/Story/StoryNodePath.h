#pragma once
#include <string>
#include <string_view>

namespace MainGame {

inline bool IsAllDigits(std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

// A place in a story as the server is told it, without the numbers at its end: "intro.meet.0.3" is "intro.meet". A
// path of nothing but numbers stays as it is.
inline std::string NormalizeNodePath(std::string_view raw) {
    std::string_view named = raw;
    for (size_t dot; (dot = named.rfind('.')) != named.npos && IsAllDigits(named.substr(dot + 1));)
        named = named.substr(0, dot);
    return std::string(IsAllDigits(named) ? raw : named);
}

}  // namespace MainGame
