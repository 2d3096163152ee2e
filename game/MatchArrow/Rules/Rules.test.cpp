/*
 * Checks the rules without any view: editing lines on a board, covering empty regions, drawing
 * random numbers, generating whole boards and resolving start options. Expected numbers pin the
 * exact random sequence, so a change in the generator or in how seeds are combined fails here.
 * Generated boards are played through in the order their report gives, and each line must be able
 * to leave at its turn. The level test reads its configurations from the content folder.
 */
#include <gtest/gtest.h>

#include "MatchArrow/Rules/Generator.h"
#include "MatchArrow/Rules/Regions.h"
#include "core/Application.h"
#include "core/reflection/Template.h"
#include "storage/Files.h"

namespace MatchArrow {
namespace {
using namespace ArrowBoardRules;

ArrowMatchLevelConfigSO ShippedLevels() {
    Application application;
    auto levels = ReadData<ArrowMatchLevelConfigSO>(*Files("content").Read("data/MatchArrow/Levels.xml"), "Levels.xml");
    levels.OnLoaded();
    return levels;
}

// Cells only, in the board's order of lines; ids and directions are not compared.
std::vector<Cells> LinesOf(const BoarderData& board) {
    std::vector<Cells> all;
    for (const ArrowLineData& line : board.Lines()) all.push_back(line.cells);
    return all;
}

// By the rule of play, which looks at the cells and not at the graph.
bool Clears(GeneratedBoard generated) {
    for (const int32_t lineId : generated.report.SolveOrder)
        if (!CanLineExit(generated.board, *generated.board.TryGetLine(lineId)) || !generated.board.RemoveLine(lineId))
            return false;
    // Catches an order that leaves lines out, which the loop alone would accept.
    return generated.board.IsCleared();
}

TEST(Board, CountsTheCellsInALinesWayThroughEveryEdit) {
    BoarderData board(7, 2);
    ASSERT_TRUE(board.TryAddLineForGeneration({1, {{1, 0}, {0, 0}}}));
    ASSERT_TRUE(board.TryAddLineForGeneration({2, {{6, 1}, {6, 0}}}));
    ASSERT_TRUE(board.TryAddLineForGeneration({3, {{3, 1}, {3, 0}}}));
    for (const Cells& unfit : {Cells{{0, 1}}, {{0, 1}, {2, 1}}, {{0, 1}, {0, 0}}, {{0, 1}, {1, 1}, {0, 1}}})
        EXPECT_FALSE(board.TryAddLineForGeneration({4, unfit}));
    EXPECT_EQ(FindBlocker(board, *board.TryGetLine(1)), 3);

    ASSERT_TRUE(board.TryAppendCellToTailForGeneration(3, {4, 0}));
    EXPECT_EQ(board.DependencyGraph.CellsInTheWay(1, 3), 2);
    EXPECT_TRUE(board.TryRemoveTailCellForGeneration(3));
    // Two cells are left, and a line may not become shorter.
    EXPECT_FALSE(board.TryRemoveTailCellForGeneration(3));
    EXPECT_EQ(board.DependencyGraph.TryBuildSolveOrder(board.GetActiveLineIds(), 9), (std::vector{2, 3, 1}));
    EXPECT_FALSE(board.DependencyGraph.TryBuildSolveOrder(board.GetActiveLineIds(), 2));

    board.TryRemoveLineForGeneration(3);
    ASSERT_TRUE(board.TryAddLineForGeneration({3, {{4, 0}, {5, 0}}}));
    EXPECT_TRUE(HasMutualFacingConflict(board, *board.TryGetLine(3)));
    EXPECT_TRUE(board.DependencyGraph.HasCycleThrough(3));
    EXPECT_FALSE(board.DependencyGraph.TryBuildSolveOrder(board.GetActiveLineIds(), 9));
}

TEST(Regions, AreCoveredOnlyByPathsThatDoNotTouchThemselves) {
    const Cells block{{0, 0}, {1, 0}, {0, 1}, {1, 1}}, tee{{0, 0}, {1, 0}, {2, 0}, {1, 1}};
    EXPECT_TRUE(CanTileSmallEmptyRegion(block, 2));
    // A path of three leaves one cell over, and all four together touch themselves.
    EXPECT_FALSE(CanTileSmallEmptyRegion(block, 3));
    // A path through the middle takes two of the three arms and leaves the last one alone.
    EXPECT_FALSE(CanTileSmallEmptyRegion(tee, 2));
    // Mask 3, the first two cells, comes before mask 15, the whole row, so two short paths win.
    EXPECT_EQ(TryBuildSmallEmptyRegionPathCover({{0, 0}, {1, 0}, {2, 0}, {3, 0}}, 2),
              (std::vector<Cells>{{{0, 0}, {1, 0}}, {{2, 0}, {3, 0}}}));
    // (1, 0) is first in the list but has two neighbours; (2, 0) is the first that is an end.
    EXPECT_EQ(TryBuildSmallEmptyRegionPathCover({{1, 0}, {2, 0}, {0, 0}}, 3),
              (std::vector<Cells>{{{2, 0}, {1, 0}, {0, 0}}}));

    BoarderData board(6, 6);
    board.TryAddLineForGeneration({1, {{0, 1}, {1, 1}}});
    EmptyRegions regions(board);
    EXPECT_FALSE(regions.HasUnfillableEmptyRegionNearCells(board.Lines()[0].cells, 2));
    // This shuts in (0, 0), whose way out was (1, 0). The same EmptyRegions sees the edit, as it
    // refers to the board.
    board.TryAppendCellToTailForGeneration(1, {1, 0});
    EXPECT_TRUE(regions.HasUnfillableEmptyRegionNearCells(board.Lines()[0].cells, 2));
}

TEST(Generator, DrawsTheSameNumbersForEverAlsoFromSeedsThatWrapAround) {
    EXPECT_EQ(SubtractiveRandom(0).Raw(), 1559595546);
    EXPECT_EQ(SubtractiveRandom(-42).Raw(), 1434747710);
    EXPECT_EQ(ArrowBoardGenerator::CombineSeed(20260528, 0), 1577221999);
    EXPECT_EQ(SubtractiveRandom(1577221999).Raw(), 214384474);
    // The magnitude of INT32_MIN does not fit into an int32_t, so it needs a case of its own.
    EXPECT_EQ(SubtractiveRandom(INT32_MIN).Raw(), SubtractiveRandom(INT32_MAX).Raw());
}

TEST(Generator, EveryLevelClearsWithItsOwnSeedAndWithOthers) {
    const ArrowMatchLevelConfigSO levels = ShippedLevels();
    std::vector<int> lines;
    for (int level = 1; level <= 62; ++level) {
        SCOPED_TRACE(level);
        ArrowBoardConfig config = levels.GetDifficultyByLevel(level)->boardConfig;
        const GeneratedBoard shipped = ArrowBoardGenerator::Generate(config);
        // Turns the random seed off as well, so that the seeds set below are used.
        EXPECT_EQ(std::exchange(config.useRandomSeed, false), level > 60);
        EXPECT_TRUE(level >= 60 || shipped.board.IsFull());
        EXPECT_TRUE(Clears(shipped));
        config.seed = shipped.report.Seed;
        EXPECT_EQ(LinesOf(ArrowBoardGenerator::Generate(config).board), LinesOf(shipped.board));
        lines.push_back(shipped.board.ActiveLineCount());
        // Index level - 21 is the level twenty earlier: level 21 is compared with level 1, at
        // index 0.
        EXPECT_TRUE(level <= 20 || lines.back() > lines[level - 21]);
        for (uint32_t other = 1; other <= 12; ++other) {
            // The unsigned product wraps around, which spreads the seeds over the whole range,
            // negative ones included.
            config.seed = static_cast<int32_t>((other + 100 * level) * 2654435761u);
            EXPECT_TRUE(Clears(ArrowBoardGenerator::Generate(config))) << config.seed;
        }
    }
}

TEST(Generator, MakesTheBestOfAnImpossibleBoardOrSaysSo) {
    EXPECT_EQ(ArrowBoardGenerator::Generate({.width = 1, .height = -1, .minLineLength = 9}).board.TotalCellCount(), 4);
    EXPECT_THROW(ArrowBoardGenerator::Generate({.width = 2, .height = 5, .minLineLength = 7}), std::runtime_error);
}

TEST(StartOptions, FallBackFieldByField) {
    const auto options = ArrowMatchStartOptions::Resolve(
        {.initialLife = 0, .initialGameDurationSeconds = 45.0f, .autoStart = false}, {.initialLife = 5});
    // A life of 0 counts as not set, so the second argument supplies it, while 45 seconds and the
    // false of autoStart are kept.
    EXPECT_EQ(options.InitialLife, 5);
    EXPECT_EQ(options.InitialGameDurationSeconds, 45);
    EXPECT_EQ(options.FreezeCountdownDurationSeconds, 30);
    EXPECT_FALSE(options.AutoStart);
}

}  // namespace
}  // namespace MatchArrow
