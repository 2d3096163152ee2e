/*
 * Measures how long boards take to generate, then the cost of opening, animating and idling with a
 * large one on the screen.
 */
#include "MatchArrow/MatchArrow.road.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

using namespace MatchArrow;
using engine::bench::MicrosecondsPer;
using engine::bench::Report;

BENCH(arrows) {
    Tour::Player player;
    player.LogInAs(Rich);
    double worst = 0;
    for (const auto& level : ConfigRegistry::Get<ArrowMatchLevelConfigSO>("MatchArrow/Levels")->levelConfigs) {
        ArrowBoardConfig config = level.difficulty->boardConfig;
        // A level with random seeds is tried with 100 in a row from its configured one; a fixed
        // board is made once.
        const int seeds = std::exchange(config.useRandomSeed, false) ? 100 : 1;
        for (int seed = 0; seed < seeds; ++seed, ++config.seed)
            worst = std::max(worst, MicrosecondsPer(1, [&] { ArrowBoardGenerator::Generate(config); }));
    }
    Report("arrows.generate_worst_ms", worst / 1000, "ms");

    // The largest board as it opens, when every line gets a new mesh in every frame.
    MatchArrow::Road::BeginAt(player, 60);
    MatchArrowBoardView& view = MatchArrow::Road::TheView(player);
    const BoardRef board = MatchArrow::Road::TheMatch(player).CurrentBoard();
    const auto frame = [&] {
        view.Tick(1.0f / 600);
        player.App().Frame();
    };
    Report("arrows.open_ms", MicrosecondsPer(1, [&] { view.OpenBoard(board); }) / 1000, "ms");
    view.Tick(0.15f);
    Report("arrows.frame_us", MicrosecondsPer(10, frame), "us");
    Report("arrows.meshes", player.Ui().Statistics().meshes, "a frame");

    // Lets the opening finish, so that the count is for a frame at rest.
    player.Run(4.5);
    const auto before = engine::AllocationCount();
    player.App().Frame();
    Report("arrows.idle_allocations", static_cast<double>(engine::AllocationCount() - before), "a frame");
}
