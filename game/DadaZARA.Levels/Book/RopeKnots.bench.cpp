#include "DadaZARA.Levels/Book/RopeKnots.h"

#include <fmt/core.h>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Book/TestPlay.h"
#include "DadaZARA/World/RopeStats.h"
#include "testing/Bench.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

using engine::bench::Report;

// What the game waits for before its first level: the whole catalog is read and checked.
void ReportCatalog() {
    std::ostringstream text;
    text << std::ifstream("build/content-workshop/ropes/catalog.xml").rdbuf();
    const Stopwatch watch;
    std::string error;
    Demand(engine::ReadData<RopeContentCatalog>(text.str(), "catalog").Validate(error), "{0}", error);
    Report("rope.catalog_ms", watch.Milliseconds(), "ms");
}

// Twelve moves without a plan on each of these levels, with six seconds after each for the ropes to come to rest.
void ReportRandomPlay() {
    int restless = 0, crossings = 0, particles = 0;
    for (const int number : {20, 40, 60, 80, 91, 100}) {
        RandomPlay play(BookLevel(number), number);
        for (int move = 0; move < 12; ++move) {
            play.Move();
            restless += play.Rest(6) >= 6;
        }
        crossings += play.Crossings;
        particles = std::max(play.MostParticles, particles);
    }
    Report("rope.restless", restless, "rests");
    Report("rope.crossings_at_random", crossings, "segments");
    Report("rope.particles", particles, "most");
}

// A level counts when it is won at every pace.
BENCH(rope) {
    engine::Stage stage;
    int solved = 0, crossings = 0;
    for (int number = 1; number <= RopeBookLevel::Count; ++number) {
        const RopeBookLevel level = BookLevel(number);
        bool won = true;
        for (const RopeKnots::Pace& pace : RopeKnots::Paces) {
            const RopeSolutionReplayStats stats = RopeKnots::RunToEnd(RopeKnots::Solve(level, pace.options));
            won &= stats.Success;
            crossings += stats.Crossings;
            if (!stats.Success || stats.Crossings > 0)
                fmt::print(stderr, "level {} at {}: {}, {} crossings\n", number, pace.name, stats.Failure,
                           stats.Crossings);
        }
        solved += won;
    }
    Report("rope.levels_solved", solved, "of_100");
    Report("rope.crossings", crossings, "segments");
    ReportRandomPlay();
    ReportCatalog();
}

}  // namespace
}  // namespace DadaZARA
