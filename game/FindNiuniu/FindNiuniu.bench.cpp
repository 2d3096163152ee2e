/*
 * Times the solver behind the hints over each level from 1 to the last, then a restart, then
 * counts the allocations of one frame. WorstHelp plays a level on a bare CowBoard with the
 * solver's own steps, while the restart and the frame are measured in a running round of the app.
 */
#include "FindNiuniu/FindNiuniu.road.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

using namespace FindNiuniu;
using engine::bench::MicrosecondsPer;
using engine::bench::Report;

// The slowest of the three kinds of help, at every step of every level.
static double WorstHelp(const FindNiuniuLevelData& level) {
    // The loop's condition takes the solver's step and puts its cow, the body sets its crosses and
    // measures. It ends at a step that neither places a cow nor excludes a cell.
    CowBoard board;
    board.Init(level.field, level.cows, level.initCows);
    double worst = 0;
    for (CowHintStep step;
         step = CowHintSolver::ResolveStep(board), board.ForceCow(step.cow) || !step.excluded.empty();) {
        for (const int cell : step.excluded) board.TrySetCross(cell, true);
        worst = std::max({worst, MicrosecondsPer(1, [&] { CowHintSolver::ResolveStep(board); }),
                          MicrosecondsPer(1, [&] { CowHintSolver::TryFindNext(board); }),
                          MicrosecondsPer(1, [&] { CowHintSolver::CollectDeterminableCrosses(board); })});
    }
    return worst;
}

BENCH(regions) {
    using namespace FindNiuniu::Road;
    Tour::Player player;
    GoToVenue(player.LogInAs(Rich), Pasture);
    const auto& tables = FindNiuniuConfigService::Current();
    TheGame().SetCurrentLevel(tables.MaxLevel());
    StartRound(player);
    double worst = 0;
    for (int level = 1; level <= tables.MaxLevel(); ++level)
        worst = std::max(worst, WorstHelp(*tables.TryGetLevel(level)));
    Report("regions.hint_worst_ms", worst / 1000, "ms");
    Report("regions.restart_ms", MicrosecondsPer(3, [] { EventCenter::Trigger(MyEventType::GameStart); }) / 1000, "ms");
    player.Run(2.5);
    // The restart above has had 2.5 seconds to settle, so the count is that of a single frame
    // without input.
    const auto before = engine::AllocationCount();
    player.App().Frame();
    Report("regions.idle_allocations", static_cast<double>(engine::AllocationCount() - before), "a frame");
}
