#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "MoveCars/Rules/Levels.h"

namespace MoveCars {

// What the search is looking at, for a developer who watches it.
struct SolveStep {
    enum class Kind { Left, FoundCycle, Moves, Reverses, Failed };
    Kind kind;
    Lot lot;
    std::vector<int> cycle;
    int car;  // or Lot::Free
};

struct SolveOptions {
    bool allowReverse = false;
    int maxDepth = 64;
    int budget = 400;  // positions that it may look at
    std::function<void(SolveStep)> observer = {};
};

struct Solution {
    enum class Verdict { Solved, Unsolvable, OutOfBudget };
    Verdict verdict = Verdict::Unsolvable;
    std::vector<int> taps;       // that clear the lot, unless cars had to be turned
    std::vector<int> reversals;  // from the outermost level of the search to the innermost
    explicit operator bool() const { return verdict == Verdict::Solved; }
};

Solution TrySolveBoard(const Lot& lot, const SolveOptions& options = {});

// Cars are left, and it is certain that no taps get them out.
bool IsBoardDeadLocked(const Lot& lot);

// Turns cars round where they stand until taps alone clear the lot. That always works; false says that the search did
// not find how, and the plain way was taken.
bool ClearDeadLock(Lot& lot);

// Draws again, a few times at most, while in a seed's lot cars have to drive up before they can leave: a player could
// lock that one.
int32_t DrawSeed(const LevelConfig_SO& levels, int32_t level, const PackingRules& rules,
                 const std::function<int32_t()>& draw);

}  // namespace MoveCars
