#pragma once
#include <stdexcept>

#include "WaterSort/Rules/Board.h"
#include "WaterSort/Rules/Levels.h"

namespace WaterSort {

struct WaterSortGenerationReport {
    int32_t Seed = 0;
    bool DeadlockCheckEnabled = false;
    int32_t ShuffleAttemptCount = 0;
    int32_t SolverVisitedStateCount = 0;  // of the last shuffle
    bool IsSolvable = false;              // taken on trust without the check
    std::vector<int32_t> EmptyBottleIndexes, HiddenBottleIndexes;
    std::vector<int32_t> EmptySlotDistribution;  // the free layers of each bottle
    bool operator==(const WaterSortGenerationReport&) const = default;
};

struct GeneratedBoard {
    WaterSortBoardState board;
    WaterSortGenerationReport report;
};

struct WaterSortGenerationError : std::runtime_error {
    WaterSortGenerationError(const std::string& message, WaterSortGenerationReport report)
        : std::runtime_error(message), report(std::move(report)) {}
    WaterSortGenerationReport report;  // as far as it got
};

struct WaterSortBoardGenerator {
    // One seed and one configuration always give one board, on any thread. Throws WaterSortGenerationError when the
    // liquid does not reach into every bottle, or when no shuffle could be solved.
    static GeneratedBoard Generate(const WaterSortLevelConfig& config, int32_t seed);
};

}  // namespace WaterSort
