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

// Twelve moves without a plan in each of these games, with six seconds after each for the ropes to come to rest.
void ReportRandomPlay() {
    std::vector<int> games{20, 40, 60, 80, 91, 100};  // levels
    for (int number = 2; number <= 31; ++number) games.insert(games.end(), 2, number);
    int rests = 0, restless = 0, kept = 0, slack = 0, crossings = 0, particles = 0;
    for (size_t seed = 0; seed < games.size(); ++seed) {
        RandomPlay play(BookLevel(games[seed]), seed);
        for (int move = 0; move < 12 && !play.World().AllRopesRetracted(); ++move) {
            play.Move();
            ++rests;
            restless += play.Rest(6) >= 6;
            const RandomPlay::Loss loss = play.RunOn();
            kept += loss.ropes > 0;
            slack += loss.slack > 0.1f;
            if (loss.ropes > 0 || loss.slack > 0.1f)
                fmt::print(stderr, "level {}, seed {}, move {}: {} ropes kept, {:.2f} m of slack\n", games[seed], seed,
                           move, loss.ropes, loss.slack);
        }
        crossings += play.Crossings;
        particles = std::max(play.MostParticles, particles);
    }
    const std::string of = fmt::format("of_{}_rests", rests);
    Report("rope.kept", kept, of);
    Report("rope.slack", slack, of);
    Report("rope.restless", restless, of);
    Report("rope.crossings_at_random", crossings, "segments");
    Report("rope.particles", particles, "most");
}

// A level counts when it is won at every pace. The segments that went through another rope meanwhile.
int ReportLevels(int first, const char* solvedName, const char* unsettledName) {
    int solved = 0, unsettled = 0, crossings = 0;
    for (int number = first; number < first + RopeBookLevel::Count; ++number) {
        const RopeBookLevel level = BookLevel(number);
        const std::string fault = RopeKnots::RunToEnd(RopeKnots::FaultAtRest(level));
        if (!fault.empty()) fmt::print(stderr, "level {} at first: {}\n", number, fault);
        unsettled += !fault.empty();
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
    Report(solvedName, solved, "of_100");
    Report(unsettledName, unsettled, "levels");
    return crossings;
}

BENCH(rope) {
    engine::Stage stage;
    const int crossings = ReportLevels(1, "rope.pier_levels_solved", "rope.pier_levels_unsettled") +
                          ReportLevels(RopeBookLevel::Count + 1, "rope.levels_solved", "rope.levels_unsettled");
    Report("rope.crossings", crossings, "segments");
    ReportRandomPlay();
    ReportCatalog();
}

}  // namespace
}  // namespace DadaZARA
