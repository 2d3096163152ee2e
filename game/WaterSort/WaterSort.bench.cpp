/*
 * Times the rules and one quiet frame of a running round: the slowest board over all level
 * entries, the solver's speed on the last entry, then the allocations of a single idle frame. The
 * first two call the generator and solver directly; only the third needs a venue and a started
 * round.
 */
#include "WaterSort/WaterSort.road.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

using namespace WaterSort;
using namespace WaterSort::Road;
using engine::bench::MicrosecondsPer;
using engine::bench::Report;

BENCH(liquid) {
    Tour::Player player;
    player.LogInAs(Rich);
    const auto levels = ConfigRegistry::Get<WaterSortLevelConfigSO>("WaterSort/Levels");
    double worst = 0;
    // Level 7 tries seeds 7000 to 7099, so different levels never share a seed.
    for (const WaterSortLevelEntry& entry : levels->levelConfigs)
        for (int32_t seed = entry.level * 1000; seed < entry.level * 1000 + 100; ++seed)
            worst = std::max(worst,
                             MicrosecondsPer(1, [&] { WaterSortBoardGenerator::Generate(entry.levelConfig, seed); }));
    Report("liquid.generate_worst_ms", worst / 1000, "ms");

    // Unproved shuffles of the largest level, those without a way included.
    WaterSortLevelConfig largest = levels->levelConfigs.back().levelConfig;
    largest.enableDeadlockCheck = false;
    double positions = 0, microseconds = 0;
    for (int32_t seed = 1; seed <= 300; ++seed) {
        const WaterSortBoardState board = WaterSortBoardGenerator::Generate(largest, seed).board;
        // This solve only counts positions; the timed one below repeats the work on the same
        // board.
        positions += WaterSortSolver().Solve(board).VisitedStateCount;
        microseconds += MicrosecondsPer(1, [&] { WaterSortSolver().Solve(board); });
    }
    Report("liquid.solver_positions_per_ms", positions / microseconds * 1000, "positions");

    Arrange(player, Cafe, 60);
    GoToVenue(player, Cafe);
    StartRound(player);
    AwaitBottles(player, 2.5);
    // The round has settled for 2.5 seconds, so no pour adds to the count.
    const auto before = engine::AllocationCount();
    player.App().Frame();
    Report("liquid.idle_allocations", static_cast<double>(engine::AllocationCount() - before), "a frame");
}
