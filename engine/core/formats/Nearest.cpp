#include "core/formats/Nearest.h"

#include <algorithm>
#include <cctype>
#include <numeric>

namespace engine {

// How many letters have to be changed, added or left out to get from one to the other, row by row of the usual table.
static size_t Difference(std::string_view from, std::string_view to) {
    std::vector<size_t> row(to.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char letter : from) {
        size_t before = row[0]++;
        for (size_t i = 1; i <= to.size(); ++i) {
            const size_t change = before + (letter != to[i - 1]);
            before = row[i];
            row[i] = std::min({change, row[i] + 1, row[i - 1] + 1});
        }
    }
    return row.back();
}

std::string Nearest(std::string_view wrong, const std::vector<std::string>& names) {
    const auto small = [](unsigned char letter) { return std::tolower(letter); };
    for (const std::string& name : names)
        if (std::ranges::equal(wrong, name, {}, small, small)) return name;
    std::string best;
    size_t least = wrong.size() < 3 ? 0 : wrong.size() / 3 + 2;  // short codes are all alike
    for (const std::string& name : names)
        if (const size_t difference = Difference(wrong, name); difference < least) least = difference, best = name;
    return best;
}

std::string Suggest(std::string_view wrong, const std::vector<std::string>& names) {
    const std::string meant = Nearest(wrong, names);
    return meant.empty() ? "" : "; did you mean \"" + meant + "\"?";
}

}  // namespace engine
