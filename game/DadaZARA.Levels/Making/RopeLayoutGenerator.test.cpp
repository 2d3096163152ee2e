/*
 * Checks the rope generator, the solution replay and the levels of the book by running them to
 * their end inside an engine stage. Puzzles are made on small matrix boards, and their failures
 * are compared as short codes, whole or by their beginning, so the wording of a code is part of
 * what is pinned. Levels of the book are compared by shape, solved from their kept solutions,
 * played at random, and one is made anew. A test that runs the simulation needs its Stage first,
 * before any task is run.
 */
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"

#include <gmock/gmock.h>

#include "DadaZARA.Levels/Book/RopeKnots.h"
#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Book/TestPlay.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

using RopeKnots::RunToEnd;
using enum RopeGenerationDifficulty;
using testing::StartsWith;

// The name and the 1 come back in an attempt's evidence as board=test@1.
std::shared_ptr<const IBoard> Matrix(int columns, int rows) {
    std::string error;
    return RopeMatrixBoard::TryCreate("test", 1, columns, rows, 0.13f, error);
}

TEST(RopeLayoutGenerator, ProvesEachTemplateAndRefusesTheSameRopesTwice) {
    engine::Stage stage;
    for (const auto& [difficulty, steps] : {std::pair(Easy, 0), {Medium, 3}, {Hard, 6}}) {
        // Each difficulty has a set of its own, so only attempts within one turn of the loop can
        // be duplicates of each other.
        RopeLayoutGeneratorConfig config{.Difficulty = difficulty,
                                         .SeenFingerprints = std::make_shared<std::set<std::string>>()};
        const auto outcome = RunToEnd(RopeLayoutGenerator::TryAttempt(config, Matrix(5, 7), 0));
        ASSERT_TRUE(outcome.Ok) << outcome.Failure;
        EXPECT_EQ(outcome.Replay30.CompletedSteps, steps);
        // The settling rule asks for 72 quiet ticks, and 72 at 1/60 of a second are 1.20 seconds.
        EXPECT_THAT(RopeLayoutGenerator::BuildEvidence(outcome), testing::HasSubstr("board=test@1; stable=1.20s"));
        if (difficulty != Easy) continue;
        // The same seed and attempt draw the same ropes, whose fingerprint is in the set by now.
        // Attempt 1 has another stream, so it passes with that same set.
        EXPECT_EQ(RunToEnd(RopeLayoutGenerator::TryAttempt(config, Matrix(5, 7), 0)).Failure,
                  "duplicate-geometry:" + outcome.Fingerprint.substr(0, 12));
        EXPECT_TRUE(RunToEnd(RopeLayoutGenerator::TryAttempt(config, Matrix(5, 7), 1)).Ok);
    }
    // Whatever the attempts put into the world has to be gone after one more frame.
    stage.Frame();
    EXPECT_TRUE(stage.application.world.Persistent().Children().empty());
}

TEST(RopeLayoutGenerator, NamesTheStageThatFailed) {
    engine::Stage stage;
    // The config is a copy with a name because TryAttempt takes it by a reference that is not
    // const. It outlives the task, as RunToEnd finishes before the lambda returns.
    const auto failure = [](RopeLayoutGeneratorConfig config, std::shared_ptr<const IBoard> board = Matrix(5, 7)) {
        return RunToEnd(RopeLayoutGenerator::TryAttempt(config, board, 0)).Failure;
    };
    // The first pair is centred two spacings down, at -1.25, so the spacing is 0.625. Its lower
    // socket would lie at -1.875, a row that seven rows have and five do not.
    EXPECT_EQ(failure({.Difficulty = Hard}, Matrix(5, 5)), "candidate:cross-pair-missing-sockets:zc=-1.250");
    EXPECT_EQ(failure({.RequestedRopeCount = 3}), "candidate:rope-count-mismatch:requested=3 template=1");
    // 30 ticks at 1/60 are 0.50 seconds, too few for the 72 quiet ticks.
    EXPECT_EQ(failure({.SettleMaxTicks = 30}), "initial-not-stable:0.50s");
    EXPECT_EQ(failure({.IsCancelled = [] { return true; }}), "cancelled");
    EXPECT_THAT(failure({.ReplayWidth = 64, .ReplayHeight = 128}), StartsWith("framing:socket-outside:"));
    EXPECT_THAT(failure({.Difficulty = Medium}, Matrix(11, 11)), StartsWith("quality60:hotzone-overlap:"));
}

TEST(RopeSolutionReplay, SaysWhyASolutionDoesNotWin) {
    engine::Stage stage;
    // The level has two ropes. Its layout stays as it is, and each case below swaps in other
    // steps.
    RopeBookLevel level = BookLevel(1);
    const std::string own = level.Layout.Ropes[0].StartSocketId, taken = level.Layout.Ropes[1].StartSocketId;
    const std::pair<std::vector<RopeSolutionStep>, std::string> cases[] = {
        {{}, "retract-timeout:retracted=0/2"},
        {{{"r9", true, taken}}, "rope-not-found:r9"},
        {{{"r0", true, "m:99:0"}}, "target-not-found:m:99:0"},
        {{{"r0", true, own}}, "step-noop:" + own},
        {{{"r0", true, taken, {{NAN, 0}}}}, "waypoint-non-finite:0"},
        {{{"r0", true, taken, {{0, 0}, {30, 0}}}}, "waypoint-timeout:1"},
        {{{"r0", true, taken}}, "landed-elsewhere:" + own + "<-" + taken + ":invalid:occupied"},
    };
    // An occupied target passes the checks before the move and is refused when the handle is let
    // go, hence the long code of the last case. In the case before it the first waypoint is
    // reached, so the code names index 1.
    for (const auto& [steps, failure] : cases) {
        level.Solution.Steps = steps;
        EXPECT_EQ(RunToEnd(RopeKnots::Solve(level, {.StepTimeoutSeconds = 1, .RetractTimeoutSeconds = 1})).Failure,
                  failure);
    }
}

TEST(RopeKnots, AllLevelsAreAsPinnedDifferAndGrowHarder) {
    std::set<std::string> shapes;
    size_t ropes = 0;
    for (int number = 1; number <= 2 * RopeBookLevel::Count; ++number) {
        const RopeLayoutV2 layout = BookLevel(number).Layout;
        // The numbers run through the book twice, and the count of ropes may start low again at
        // each first place.
        if (RopeBookLevel::PlaceOf(number) == 1) ropes = 0;
        EXPECT_TRUE(shapes.insert(RopeLayoutGenerator::ComputeGeometryFingerprint(layout)).second) << number;
        // The exchange gives the count of the level before and keeps this one for the next turn.
        // Equal counts pass.
        EXPECT_GE(layout.Ropes.size(), std::exchange(ropes, layout.Ropes.size())) << number;
        EXPECT_GE(RopeKnots::CountCrossings(layout), RopeKnots::RecipeOf(number).crossings) << number;
    }
    EXPECT_EQ(ropes, 10u);
}

// All of them: ./bench rope.
TEST(RopeKnots, SomeLevelsAreWonAtEveryPaceAndNoRopePassesThroughAnother) {
    engine::Stage stage;
    const auto expectWon = [](int number, const RopeKnots::Pace& pace) {
        const RopeBookLevel level = BookLevel(number);
        const RopeSolutionReplayStats stats = RunToEnd(RopeKnots::Solve(level, pace.options));
        EXPECT_TRUE(stats.Success) << number << " at " << pace.name << ": " << stats.Failure;
        // Success says only that the steps worked and the ropes left, so passing through another
        // rope has to be checked apart.
        EXPECT_EQ(stats.Crossings, 0) << number << " at " << pace.name;
    };
    for (const RopeKnots::Pace& pace : RopeKnots::Paces)
        for (const int number : {1, 114}) expectWon(number, pace);
    expectWon(160, RopeKnots::Paces[0]);
}

TEST(RopeKnots, RopesComeToRestHoweverTheyWereTangled) {
    engine::Stage stage;
    RandomPlay play(BookLevel(20), 1);
    for (int move = 0; move < 8; ++move) {
        play.Move();
        EXPECT_LT(play.Rest(4), 4) << move;
        // Tighter than the generator's own AbsolutePenetrationLimit of 0.002.
        EXPECT_LT(play.World().judge.FramePenetration, 0.0015f) << move;
    }
    EXPECT_EQ(play.Crossings, 0);
}

TEST(RopeKnots, NoRopeSleepsBeforeItHasComeApartFromTheOthers) {
    struct Game {
        int level, seed, moves;
    };
    // Both games are fixed by level and seed, and each gets a fresh stage, so the second cannot
    // depend on what the first left behind.
    for (const Game game : {Game{2, 26, 1}, Game{16, 34, 7}}) {
        engine::Stage stage;
        RandomPlay play(BookLevel(game.level), game.seed);
        for (int move = 0; move < game.moves; ++move) {
            play.Move();
            play.Rest(6);
            const RandomPlay::Loss loss = play.RunOn();
            EXPECT_EQ(loss.ropes, 0) << game.level << ": " << move;
            EXPECT_LT(loss.slack, 0.1f) << game.level << ": " << move;
        }
    }
}

TEST(RopeKnots, TheMakerStillMakesTheLevelThatIsKept) {
    engine::Stage stage;
    // The kept attempt number is fed back to the maker, and the text must match to the letter. A
    // change in the maker's output shows here even if the new level could be won just as well.
    EXPECT_EQ(RunToEnd(RopeKnots::Make(104, BookLevel(104).Attempt)).ToXml(), BookText(104));
}

}  // namespace
}  // namespace DadaZARA
