/*
 * Reports three figures: the slowest drawing of a lot over many levels and seeds, the time a
 * resumed round takes, and the allocations of one quiet frame.
 */
#include "MoveCars/MoveCars.road.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

using namespace MoveCars;
using engine::bench::MicrosecondsPer;
using engine::bench::Report;

BENCH(cars) {
    Tour::Player player;
    player.LogInAs(Rich);
    const auto levels = ConfigRegistry::Get<LevelConfig_SO>("MoveCars/Levels");
    double worst = 0;
    for (int level = 1; level <= 101; ++level)
        for (uint64_t seed = 1; seed <= 40; ++seed)
            worst = std::max(worst, MicrosecondsPer(1, [&] {
                                 // Redraws count on from the first number: seed 2 on level 5
                                 // starts at 2005 and goes on to 2006 if DrawSeed turns that lot
                                 // down.
                                 auto next = static_cast<int32_t>(seed * 1000) + level;
                                 DrawSeed(*levels, level, {.carLength = {2, 3}}, [&] { return next++; });
                             }));
    Report("cars.generate_worst_ms", worst / 1000, "ms");

    MoveCars::Road::Arrange(player, MoveCars::Road::Station, 100);
    MoveCars::Road::GoToVenue(player, MoveCars::Road::Station);
    MoveCars::Road::StartRound(player);
    Report("cars.restart_ms", MicrosecondsPer(3, [] { EventCenter::Trigger(MyEventType::GameResume); }) / 1000, "ms");
    // Lets whatever the restarts set off settle, so that the next frame is an idle one.
    player.Run(3);
    const auto before = engine::AllocationCount();
    player.App().Frame();
    Report("cars.idle_allocations", static_cast<double>(engine::AllocationCount() - before), "a frame");
}
