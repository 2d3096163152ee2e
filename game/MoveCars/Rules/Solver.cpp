#include "MoveCars/Rules/Solver.h"

#include <algorithm>
#include <unordered_set>

// A car that can leave never helps by staying, so all of those go first, without branching. Then every car has one
// ahead of it, and following them leads into a ring:
//
//     → → ↓        The search branches over the members of that one ring only: each may drive up, and where that is
//     ↑   ↓        allowed, turn round. Positions that it has met, also on its present path, are not entered again.
//     ↑ ← ←        The depth alone bounds nothing, so positions are counted too.
namespace MoveCars {

namespace {
class Search {
public:
    explicit Search(const SolveOptions& options) : options(options), budget(options.budget) {}

    Solution Run(const Lot& lot) {
        using Verdict = Solution::Verdict;
        found.verdict = Solve(lot, 0) ? Verdict::Solved : budget < 0 ? Verdict::OutOfBudget : Verdict::Unsolvable;
        return std::move(found);
    }

private:
    using Kind = SolveStep::Kind;

    bool Solve(Lot lot, int depth) {
        const size_t tapsBefore = found.taps.size();
        LetCarsLeave(lot);
        if (lot.Left() == 0) return true;
        if (depth < options.maxDepth && --budget >= 0 && met.insert(lot.Key()).second && Branch(lot, depth))
            return true;
        found.taps.resize(tapsBefore);
        return false;
    }

    void LetCarsLeave(Lot& lot) {
        for (std::vector<int> free; !(free = lot.FindDirectlyExitableCars()).empty();)
            for (const int car : free) {
                lot.Remove(car);
                found.taps.push_back(car);
                Observe(Kind::Left, lot, {}, car);
            }
    }

    bool Branch(const Lot& lot, int depth) {
        const std::vector<int> cycle = lot.FindBlockingCycle(lot.Present().front());
        Observe(Kind::FoundCycle, lot, cycle, Lot::Free);
        const auto attempt = [&](Kind kind, int car, std::vector<int>& log) {
            if (budget < 0) return false;
            Observe(kind, lot, cycle, car);
            Lot next = lot;
            kind == Kind::Moves ? void(next.Drive(car)) : next.ReverseCarAndHeadOnCars(car);
            log.push_back(car);
            if (Solve(std::move(next), depth + 1)) return true;
            log.pop_back();
            Observe(Kind::Failed, lot, cycle, car);
            return false;
        };
        for (const int car : cycle)
            if (lot.MoveLength(car) > 0 && attempt(Kind::Moves, car, found.taps)) return true;
        for (const int car : cycle)
            if (options.allowReverse && attempt(Kind::Reverses, car, found.reversals)) return true;
        return false;
    }

    void Observe(Kind kind, const Lot& lot, const std::vector<int>& cycle, int car) const {
        if (options.observer) options.observer({kind, lot, cycle, car});
    }

    const SolveOptions& options;
    int budget;
    std::unordered_set<std::u16string> met;
    Solution found;
};

// Wherever all are stuck, one has a free way behind it: in the topmost row that has cars, either one stands upright, or
// the leftmost has nothing on its left.
void TurnCarsWithAWayBehind(Lot& lot) {
    for (Lot rest = lot; rest.Left() > 0;) {
        const std::vector<int> free = rest.FindDirectlyExitableCars();
        for (const int car : free) rest.Remove(car);
        if (!free.empty()) continue;
        for (const int car : rest.Present()) {
            rest.TurnRound(car);
            if (rest.MoveLength(car) == Lot::WayOut) {
                lot.TurnRound(car);
                break;
            }
            rest.TurnRound(car);
        }
    }
}
}  // namespace

Solution TrySolveBoard(const Lot& lot, const SolveOptions& options) {
    return Search(options).Run(lot);
}

bool IsBoardDeadLocked(const Lot& lot) {
    return lot.FindDirectlyExitableCars().empty() && TrySolveBoard(lot).verdict == Solution::Verdict::Unsolvable;
}

// The search turns cars between its moves, and here they are turned where they start: so the result is proved again.
bool ClearDeadLock(Lot& lot) {
    constexpr int Passes = 4;
    for (int pass = 0; pass < Passes; ++pass) {
        const Solution solution = TrySolveBoard(lot, {.allowReverse = true});
        if (!solution) break;
        for (const int car : solution.reversals) lot.ReverseCarAndHeadOnCars(car);
        if (solution.reversals.empty() || TrySolveBoard(lot)) return true;
    }
    TurnCarsWithAWayBehind(lot);
    return false;
}

int32_t DrawSeed(const LevelConfig_SO& levels, int32_t level, const PackingRules& rules,
                 const std::function<int32_t()>& draw) {
    for (int triesLeft = 7;; --triesLeft) {
        const int32_t seed = draw();
        Random random(static_cast<uint64_t>(seed));
        Lot lot = PackCars(levels.SelectBoardPreset(level, random), rules, random);
        ClearDeadLock(lot);
        if (triesLeft == 0 || std::ssize(TrySolveBoard(lot).taps) <= lot.Total()) return seed;
    }
}

}  // namespace MoveCars
