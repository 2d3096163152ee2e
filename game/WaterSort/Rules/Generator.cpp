// Shuffle and prove: the units are dealt at random until the solver finds a way. The order of the draws is part of what
// a seed means: the free layers, the hidden bottles, then for each attempt the shuffle and the swaps that follow it.
#include "WaterSort/Rules/Generator.h"

#include <numeric>

#include "WaterSort/Rules/Solver.h"
#include "core/Log.h"
#include "core/maths/Random.h"

namespace WaterSort {

namespace {

// Holds the state of a single generation: settings, random numbers and the report that fills up on
// the way. Deal is meant to run once per object, since it uses up random numbers and counts
// attempts in the report.
class Dealer {
public:
    Dealer(const WaterSortLevelConfig& level, int32_t seed)
        : config(level.CloneNormalized()), random(static_cast<uint32_t>(seed)) {
        report = {.Seed = seed, .DeadlockCheckEnabled = config.enableDeadlockCheck};
    }

    GeneratedBoard Deal() {
        // Free layers and hidden bottles are drawn once, so later attempts deal into bottles
        // filled to the same heights. The empty bottles must be appended after this step, because
        // it starts the list of free layers anew.
        AllocateBaseBottleEmptySlots();
        PickHiddenBottleIndexes();
        AppendEmptyBottles();
        Log::Info(
            "WaterSort.Generator: "
            "开始生成，seed={}，初始瓶t={}，液体折算满瓶m={}，额外空瓶={}，隐匿瓶={}，容量={}，颜色数={}，死局校验={}",
            report.Seed, config.totalBottleCount, config.filledBottleCount, config.emptyBottleCount,
            config.hiddenBottleCount, config.bottleCapacity, config.drinkTypeCount,
            config.enableDeadlockCheck ? "开启" : "关闭");
        // CloneNormalized raises the limit to at least 1, so one shuffle is always tried.
        while (report.ShuffleAttemptCount < config.deadlockRetryLimit) {
            ++report.ShuffleAttemptCount;
            // Each attempt starts from the same ordered list instead of shuffling the last one
            // further.
            std::vector<int32_t> units = BuildDrinkUnits();
            random.Shuffle(units);
            ScatterImmediateCompletedBottles(units);
            WaterSortBoardState board = BuildBoard(units);
            // Without the check Prove is not called: the first shuffle is accepted and the visited
            // count stays 0.
            report.IsSolvable = !config.enableDeadlockCheck || Prove(board);
            if (report.IsSolvable) return {std::move(board), report};
        }
        Log::Warning("WaterSort.Generator: 在 seed={} 下连续 {} 次洗牌仍未找到可解局，将抛出异常阻止进入无解局。",
                     report.Seed, config.deadlockRetryLimit);
        throw WaterSortGenerationError(fmt::format("倒水关卡生成失败：seed={} 在 {} 次重试后仍无可解布局。",
                                                   report.Seed, config.deadlockRetryLimit),
                                       report);
    }

private:
    // The candidates must not be empty; both callers test that before they draw.
    size_t Draw(const std::vector<size_t>& candidates) {
        return candidates[static_cast<size_t>(random.Range(static_cast<int>(candidates.size())))];
    }

    // Every bottle keeps a unit at least.
    void AllocateBaseBottleEmptySlots() {
        std::vector<int32_t>& free = report.EmptySlotDistribution;
        free.assign(static_cast<size_t>(config.totalBottleCount), 0);
        // Free layers are handed out one by one, and the candidates are gathered anew each time
        // because a bottle drops out once a single unit is left to it. Three bottles of capacity 4
        // can take 9 free layers; a tenth would throw.
        for (int32_t left = config.InitialDistributionEmptySlotCount(); left > 0; --left) {
            std::vector<size_t> candidates;
            for (size_t bottle = 0; bottle < free.size(); ++bottle)
                if (free[bottle] < config.bottleCapacity - 1) candidates.push_back(bottle);
            if (candidates.empty())
                throw WaterSortGenerationError(
                    "无法继续分配初始空位，请检查 totalBottleCount / filledBottleCount / bottleCapacity "
                    "的组合是否可行。",
                    report);
            ++free[Draw(candidates)];
        }
    }

    void PickHiddenBottleIndexes() {
        std::vector<int32_t>& pool = report.HiddenBottleIndexes;
        pool.resize(static_cast<size_t>(config.totalBottleCount));
        std::iota(pool.begin(), pool.end(), 0);
        // Each pick swaps in an index from those not yet picked, so none comes twice. Normalizing
        // keeps hiddenBottleCount within totalBottleCount, and so the swaps within the pool.
        for (int32_t pick = 0; pick < config.hiddenBottleCount; ++pick)
            std::iter_swap(pool.begin() + pick, pool.begin() + random.Range(pick, config.totalBottleCount));
        // The picks stand at the front, and the rest is cut off. The pool held only bottles that
        // start with liquid, so the extra empty ones are never hidden.
        pool.resize(static_cast<size_t>(config.hiddenBottleCount));
        std::ranges::sort(pool);
    }

    void AppendEmptyBottles() {
        for (int32_t index = config.totalBottleCount; index < config.BoardBottleCount(); ++index) {
            report.EmptyBottleIndexes.push_back(index);
            // As many free layers as the capacity make BuildBoard put nothing into this bottle.
            report.EmptySlotDistribution.push_back(config.bottleCapacity);
        }
    }

    std::vector<int32_t> BuildDrinkUnits() const {
        std::vector<int32_t> units;
        // Drinks come in blocks of one full bottle and start over when the types run out. With
        // capacity 4 and 3 types, units 0 to 3 are drink 1, 8 to 11 drink 3, and 12 to 15 drink 1
        // again.
        for (int32_t unit = 0; unit < config.TotalDrinkUnits(); ++unit)
            units.push_back(unit / config.bottleCapacity % config.drinkTypeCount + 1);
        return units;
    }

    // No bottle shall be finished before the first pour: one of its units changes places with another drink.
    void ScatterImmediateCompletedBottles(std::vector<int32_t>& units) {
        // A swap may finish another bottle, so the search starts over after each one; the limit
        // keeps this from going on forever.
        const int32_t roundLimit = 2 * config.totalBottleCount;
        for (int32_t round = 0; round < roundLimit; ++round) {
            const WaterSortBoardState board = BuildBoard(units);
            int32_t bottle = 0, start = 0;
            // Units lie in the list bottle by bottle, so the counts of the bottles passed add up
            // to the place where the found one begins.
            for (; board.Has(bottle) && !board.GetBottle(bottle).IsSolved(); ++bottle)
                start += board.GetBottle(bottle).Count();
            if (!board.Has(bottle)) return;

            // A solved bottle is full, so any offset below the capacity falls inside it: with
            // start 3 and capacity 4, one of units 3 to 6.
            const auto source = static_cast<size_t>(start + random.Range(config.bottleCapacity));
            const int32_t drinkId = units[source];
            std::vector<size_t> others;
            for (size_t index = 0; index < units.size(); ++index)
                if (units[index] != drinkId) others.push_back(index);
            // With one drink on the whole board no swap could help, so the units stay as they are.
            if (others.empty())
                return Log::Warning(
                    "WaterSort.Generator: 打散开局满瓶单色失败，bottleIndex={}，drinkId={}，原因=未找到可交换液体",
                    bottle, drinkId);
            const size_t target = Draw(others);
            std::swap(units[source], units[target]);
            Log::Verbose(
                "WaterSort.Generator: 打散开局满瓶单色，bottleIndex={}，drinkId={}，sourceIndex={}，targetIndex={}",
                bottle, drinkId, source, target);
        }
        // This is not a failure: the units go on to the check even if a bottle is still finished.
        Log::Warning("WaterSort.Generator: 开局满瓶单色打散达到轮次上限，roundLimit={}", roundLimit);
    }

    WaterSortBoardState BuildBoard(const std::vector<int32_t>& units) const {
        std::vector<WaterBottleState> bottles;
        auto next = units.begin();
        // Each bottle is filled from its bottom until just its free layers remain: capacity 4 with
        // 1 free takes 3 units. The filled layers must add up to the number of units, as next is
        // not compared with the end. ScatterImmediateCompletedBottles counts on this order.
        for (const int32_t free : report.EmptySlotDistribution)
            for (auto& bottle = bottles.emplace_back(config.bottleCapacity); bottle.RemainingCapacity() > free;)
                bottle.Push(*next++);
        return WaterSortBoardState(std::move(bottles), report.HiddenBottleIndexes);
    }

    bool Prove(const WaterSortBoardState& board) {
        const WaterSortSolveResult result = WaterSortSolver().Solve(board);
        report.SolverVisitedStateCount = result.VisitedStateCount;
        Log::Verbose("WaterSort.Generator: 第 {} 次洗牌校验完成，visited={}，solvable={}，预算中止={}",
                     report.ShuffleAttemptCount, result.VisitedStateCount, result.IsSolvable, result.AbortedByBudget);
        // Only this answer decides whether to deal again; AbortedByBudget goes no further than the
        // log.
        return result.IsSolvable;
    }

    const WaterSortLevelConfig config;
    Random random;
    WaterSortGenerationReport report;
};

}  // namespace

GeneratedBoard WaterSortBoardGenerator::Generate(const WaterSortLevelConfig& config, int32_t seed) {
    // Each call has its own Dealer, so no random state carries over from one board to the next.
    return Dealer(config, seed).Deal();
}

}  // namespace WaterSort
