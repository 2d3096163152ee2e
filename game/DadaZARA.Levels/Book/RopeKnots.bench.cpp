/*
 * Reports how well the rope simulation holds up on the game's own levels: whether their solutions
 * still work, what random play does to the ropes, and how long the catalog takes to check. Prove
 * and PlayAtRandom each handle one job on a stage of their own and return plain counts. SideBySide
 * gathers these, and the reporting functions add them up. Details of single failures go to stderr,
 * apart from the reported figures.
 */
#include "DadaZARA.Levels/Book/RopeKnots.h"

#include <fmt/core.h>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Book/TestPlay.h"
#include "DadaZARA/World/RopeStats.h"
#include "testing/Bench.h"
#include "testing/SideBySide.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

using engine::bench::Report;

// What the game waits for before its first level: the whole catalog is read and checked.
void ReportCatalog() {
    engine::Stage stage;
    std::ostringstream text;
    text << std::ifstream("build/content-workshop/ropes/catalog.xml").rdbuf();
    // Started after the file is in memory, so the time covers parsing and validating but not the
    // disk.
    const Stopwatch watch;
    std::string error;
    Demand(engine::ReadData<RopeContentCatalog>(text.str(), "catalog").Validate(error), "{0}", error);
    Report("rope.catalog_ms", watch.Milliseconds(), "ms");
}

// The first four count rests, one after each move: a rest adds at most one to each of them,
// however many ropes or metres are concerned. The last two belong to the whole game.
struct Rests {
    int all = 0, restless = 0, kept = 0, slack = 0, crossings = 0, particles = 0;
};

// Twelve moves without a plan, with six seconds after each for the ropes to come to rest.
Rests PlayAtRandom(int number, int seed) {
    engine::Stage stage;
    RandomPlay play(BookLevel(number), seed);
    Rests rests;
    for (int move = 0; move < 12 && !play.World().AllRopesRetracted(); ++move) {
        play.Move();
        ++rests.all;
        // Using up all six seconds means that the ropes did not come to rest.
        rests.restless += play.Rest(6) >= 6;
        const RandomPlay::Loss loss = play.RunOn();
        rests.kept += loss.ropes > 0;
        rests.slack += loss.slack > 0.1f;
        if (loss.ropes > 0 || loss.slack > 0.1f)
            fmt::print(stderr, "level {}, seed {}, move {}: {} ropes kept, {:.2f} m of slack\n", number, seed, move,
                       loss.ropes, loss.slack);
    }
    rests.crossings = play.Crossings;
    rests.particles = play.MostParticles;
    return rests;
}

void ReportRandomPlay() {
    std::vector<int> levels{20, 40, 60, 80, 91, 100};
    // Levels 2 to 31 are each played twice, which makes 67 games with the six above and the one
    // below.
    for (int number = 2; number <= 31; ++number) levels.insert(levels.end(), 2, number);
    std::vector<std::pair<int, int>> games{{2, 26}};  // levels and seeds; in this one the ropes come apart late
    // The seed is the position in the list, from 0, so the two games of a level differ: level 2
    // gets 6 and 7. Inserting a level shifts the seeds of all after it.
    for (const int level : levels) games.emplace_back(level, std::ssize(games) - 1);
    Rests sum;
    for (const Rests& rests : engine::SideBySide<Rests>(
             std::ssize(games), [&](int game) { return PlayAtRandom(games[game].first, games[game].second); })) {
        sum.all += rests.all;
        sum.restless += rests.restless;
        sum.kept += rests.kept;
        sum.slack += rests.slack;
        sum.crossings += rests.crossings;
        // The largest of any game, while the others are sums.
        sum.particles = std::max(rests.particles, sum.particles);
    }
    // A game ends early once all ropes are retracted, so the number of rests varies, up to 67 * 12
    // = 804, and is given along with the counts.
    const std::string of = fmt::format("of_{}_rests", sum.all);
    Report("rope.kept", sum.kept, of);
    Report("rope.slack", sum.slack, of);
    Report("rope.restless", sum.restless, of);
    Report("rope.crossings_at_random", sum.crossings, "segments");
    Report("rope.particles", sum.particles, "most");
}

struct Proof {
    bool settled = false, won = true;  // won at every pace
    int crossings = 0;                 // segments that went through another rope meanwhile
};

Proof Prove(int number) {
    engine::Stage stage;
    const RopeBookLevel level = BookLevel(number);
    // An empty text means no fault. A level with one is still solved below, so settled and won are
    // independent.
    const std::string fault = RopeKnots::RunToEnd(RopeKnots::FaultAtRest(level));
    if (!fault.empty()) fmt::print(stderr, "level {} at first: {}\n", number, fault);
    Proof proof{.settled = fault.empty()};
    for (const RopeKnots::Pace& pace : RopeKnots::Paces) {
        const RopeSolutionReplayStats stats = RopeKnots::RunToEnd(RopeKnots::Solve(level, pace.options));
        // One lost pace is enough to clear this, but the remaining ones still run and add their
        // crossings.
        proof.won &= stats.Success;
        proof.crossings += stats.Crossings;
        if (!stats.Success || stats.Crossings > 0)
            fmt::print(stderr, "level {} at {}: {}, {} crossings\n", number, pace.name, stats.Failure, stats.Crossings);
    }
    return proof;
}

void ReportLevels() {
    constexpr int Count = RopeBookLevel::Count;
    const std::vector<Proof> proofs = engine::SideBySide<Proof>(2 * Count, [](int i) { return Prove(i + 1); });
    // Results lie in the order of the level numbers: index 0 is level 1, and the store starts at
    // index 100 with level 101.
    const std::span pier(proofs.data(), Count), store(proofs.data() + Count, Count);
    Report("rope.pier_levels_solved", std::ranges::count(pier, true, &Proof::won), "of_100");
    Report("rope.pier_levels_unsettled", std::ranges::count(pier, false, &Proof::settled), "levels");
    Report("rope.levels_solved", std::ranges::count(store, true, &Proof::won), "of_100");
    Report("rope.levels_unsettled", std::ranges::count(store, false, &Proof::settled), "levels");
    int crossings = 0;
    // Taken over both venues and all paces, unlike the counts above.
    for (const Proof& proof : proofs) crossings += proof.crossings;
    Report("rope.crossings", crossings, "segments");
}

BENCH(rope) {
    ReportLevels();
    ReportRandomPlay();
    ReportCatalog();
}

}  // namespace
}  // namespace DadaZARA
