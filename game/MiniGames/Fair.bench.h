#pragma once
#include <fmt/format.h>

#include <algorithm>
#include <future>
#include <vector>

#include "testing/Bench.h"

namespace MiniGames {

// Lets a careful player, who sees only what the screen shows, play each level many times, and reports how often he wins
// the worst one, and every other that he wins less than `Goal` percent of. `wins` gets a row of the level table and a
// seed; rounds run side by side.
template <class Levels, class Wins>
void ReportFairness(std::string_view game, const Levels& levels, int rounds, const Wins& wins) {
    constexpr double Goal = 80;
    double worst = 100;
    for (const auto& level : levels) {
        std::vector<std::future<bool>> played;
        for (int seed = 1; seed <= rounds; ++seed)
            played.push_back(std::async(std::launch::async, wins, std::cref(level), static_cast<uint32_t>(seed)));
        const auto won = std::ranges::count_if(played, [](std::future<bool>& round) { return round.get(); });
        const double percent = 100.0 * static_cast<double>(won) / rounds;
        if (percent < Goal)
            engine::bench::Report(fmt::format("fair.{}_level_{}", game, &level - &*levels.begin() + 1), percent, "%");
        worst = std::min(worst, percent);
    }
    engine::bench::Report(fmt::format("fair.{}_worst", game), worst, "%");
}

}  // namespace MiniGames
