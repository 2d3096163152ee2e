#pragma once
#include <string_view>

// How the game's log lines write values that have no text of their own.
namespace ReZazerove {

constexpr const char* TrueOrFalse(bool value) {
    return value ? "True" : "False";
}

constexpr std::string_view OrEmptyMark(std::string_view text) {
    return text.empty() ? "<空>" : text;
}

}  // namespace ReZazerove
