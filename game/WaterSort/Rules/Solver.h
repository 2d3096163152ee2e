#pragma once
#include "WaterSort/Rules/Board.h"

namespace WaterSort {

struct WaterSortPourAction {
    int32_t SourceBottleIndex = 0, TargetBottleIndex = 0, MovedUnitCount = 0;
    bool operator==(const WaterSortPourAction&) const = default;
};

struct WaterSortSolveResult {
    bool IsSolvable = false, AbortedByBudget = false;
    int32_t VisitedStateCount = 0;  // with the first; the order of the bottles makes no difference
    std::vector<WaterSortPourAction> Actions;
};

// Finds a way to sort a board, not the shortest. For any thread.
class WaterSortSolver {
public:
    static constexpr int32_t DefaultMaxExpansion = 200'000;
    // How many positions a search may enter beyond the first.
    explicit WaterSortSolver(int32_t maxExpansion = 0)
        : maxExpansion(maxExpansion < 1 ? DefaultMaxExpansion : maxExpansion) {}
    WaterSortSolveResult Solve(const WaterSortBoardState& initialBoard) const;

private:
    int32_t maxExpansion;
};

}  // namespace WaterSort
