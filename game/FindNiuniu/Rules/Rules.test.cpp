/*
 * Tests the puzzle from its tables to its hints. Short texts such as "0011|2233" become fields,
 * and boards are built from a field and its cows. The table tests run the shipped levels and
 * deliberately broken rows through the config service. The rule tests compare deductions with
 * worked positions and with an exhaustive count on random fields, while the hint tests follow
 * steps on a board and check their order. Fixed seeds make the random cases repeatable.
 */
#include <gmock/gmock.h>

#include <pugixml.hpp>

#include "FindNiuniu/FindNiuniuManager.h"
#include "FindNiuniu/Rules/CowGenerator.h"

namespace FindNiuniu {
namespace {
using testing::ElementsAre;
using namespace CowRuleSolver;
using namespace CowHintSolver;

// "0011|2233"
CowField FieldOf(std::string_view text) {
    // One bar in "0011|2233" means 2 rows, and its position, 4, is the width. The text therefore
    // needs at least one bar, even for a small field.
    const int rows = static_cast<int>(std::ranges::count(text, '|')) + 1, cols = static_cast<int>(text.find('|'));
    const auto regionOf = FindNiuniuXmlParser::ParseCells(text, rows, cols);
    return {rows, cols, FindNiuniuXmlParser::RegionCountOf(regionOf), regionOf};
}

CowBoard BoardOf(const CowField& field, const Cells& cows) {
    // Init takes the answer as one flag per cell, so the list of cow cells is spread out first.
    std::vector<bool> answer(field.CellCount());
    for (const int cow : cows) answer[cow] = true;
    CowBoard board;
    board.Init(field, answer);
    return board;
}

bool Follow(CowBoard& board, const CowHintStep& step) {
    for (const int cell : step.excluded) EXPECT_TRUE(board.TrySetCross(cell, true));
    // ForceCow stands on the left so that it runs even when the step has crosses. A step that
    // brings neither gives false, which ends the loop in the level test.
    return board.ForceCow(step.cow) || !step.excluded.empty();
}

// The documents are members because pugixml nodes are mere handles into them. The application is
// declared first, so it is built before the other members and destroyed after them.
struct CowTables : testing::Test {
    void Read(const char* config, const char* levels) {
        first.load_string(config), second.load_string(levels);
        tables.Apply({first.document_element(), second.document_element()});
    }
    Application application;
    LogCapture log;
    pugi::xml_document first, second;
    FindNiuniuConfigService tables;
};

TEST_F(CowTables, EveryLevelHasOneSolutionThatHintsAloneFindAndTheyGrowHarder) {
    // The paths are relative, so the test has to run from the folder that holds content.
    first.load_file("content/tables/FindNiuNiu/FindNiuNiuConfig.xml");
    second.load_file("content/tables/FindNiuNiu/Normal/FindNiuNiuNormal_0001.xml");
    tables.Apply({first.document_element(), second.document_element()});
    EXPECT_EQ(log.Count(Severity::Warning), 0u);
    // Without a minimum, an empty table would pass, as the loop would have nothing to check.
    ASSERT_GE(tables.GetPlayableMaxLevel(), 50);
    std::pair<int, int> last;  // size and effort
    for (int level = 1; level <= tables.GetPlayableMaxLevel(); ++level) {
        SCOPED_TRACE(level);
        const FindNiuniuLevelData& data = *tables.TryGetLevel(level);
        // A limit of 2 is enough to tell a single solution from several.
        EXPECT_EQ(CowSolver::CountSolutions(data.field, 2), 1);
        EXPECT_TRUE(CowRules::AreRegionsConnected(data.field));
        EXPECT_LE(data.field.RegionCount, std::ssize(tables.Config()->cellColors));
        CowBoard board;
        board.Init(data.field, data.cows, data.initCows);
        int effort = 0;
        // Plays the level by hints alone. The step is assigned before Follow runs, so the body
        // rates the step just taken; rules up to Single add no effort.
        for (CowHintStep step; TryFindNext(board) && Follow(board, step = ResolveStep(board));)
            if (step.rule > CowRule::Single) effort += static_cast<int>(step.rule);
        EXPECT_TRUE(CowRules::IsValidSolution(board.CellsMarked(CellMark::Cow), board));
        EXPECT_EQ(FindMarkConflict(board), -1);
        const std::pair now(board.Rows, effort);
        // Pairs compare size first: (7, 5) may follow (6, 40), but (6, 30) may not. Equal pairs
        // pass, and exchange hands back the previous level while storing this one.
        EXPECT_GE(now, std::exchange(last, now));
    }
}

TEST_F(CowTables, TakeWhatTheyUnderstandAndRefuseRowsThatWouldBreakARound) {
    Read(R"(<a><FindNiuNiuConfig><info NormalLevelCount="20" NormalLife="0" NormalTimeLimit="2e1" NormalHintCount="x"
                                       CellColorList="#FF0000| #0F0 |bad|#00F8|"/></FindNiuNiuConfig></a>)",
         R"(<a><b><info Level="3" Size="5"/><info Level="x" Size="5"/>
                  <info Level="3" Size=" 2 × 4" Cells="01|12 AB|ab7" Cows="0,1 ; 1,3 ;; 1,0,1 ; -1,2 ; 9,9"/></b>
               <c><info Level="4" Size="x8"/><info Level="5" Size="6x"/><info Level="6" Size="65536*65536"/>
                  <info Level="7" Size="1" Cows="" InitCows="0,0"/><info Level="9" Size="3" Cells="12121"/></c></a>)");
    // "#0F0" doubles its digits to 00FF00, and the fourth digit of "#00F8" becomes the alpha 88.
    // The entry "bad" and the empty one at the end are dropped.
    EXPECT_THAT(tables.Config()->cellColors,
                ElementsAre(Color::Hex(0xFF0000), Color::Hex(0xFF00), Color::Hex(0xFF, 0x88)));
    const FindNiuniuLevelData& third = *tables.TryGetLevel(3);
    // Bars and blanks are skipped, letters count on from 10 in either case, and the final 7 is a
    // ninth value for eight cells, so it is dropped.
    EXPECT_THAT(third.field.RegionOf, ElementsAre(0, 1, 1, 2, 10, 11, 10, 11));
    // With 4 columns, "0,1" is cell 1 and "1,3" is cell 7. The empty entry, the triple and the
    // positions off the board add nothing.
    EXPECT_EQ(third.cows, std::vector<bool>({0, 1, 0, 0, 0, 0, 0, 1}));
    // Five characters fill five of the nine cells; the rest fall to region 0.
    EXPECT_THAT(tables.TryGetLevel(9)->field.RegionOf, ElementsAre(1, 2, 1, 2, 1, 0, 0, 0, 0));
    // Levels 4 to 6 have sizes that cannot be used, and level 7 starts with a cow that its answer
    // lacks.
    for (const int level : {4, 5, 6, 7}) EXPECT_FALSE(tables.TryGetLevel(level)) << level;
    // The highest level found counts, despite the gaps below it.
    EXPECT_EQ(tables.GetPlayableMaxLevel(), 9);
    for (const char* line :
         {"共跳过 3 关", "星级门槛倒置（star3=100 star2=150 timeLimit=20）", "第 9 关牛数 0 与短边 3"})
        EXPECT_EQ(log.Count(Severity::Warning, line), 1u) << line;
    const auto round = FindNiuniuManager::BuildRoundConfig(third, *tables.Config());
    // The table's life of 0, limit of 20 and unreadable hint count come out as 1, 30 and 3.
    EXPECT_EQ(std::tuple(round.life, round.timeLimit, round.hintCount), std::tuple(1, 30.0f, 3));
}

TEST(CowRuleState, ClosesACowsShadowInOrderAndDiesOnlyOfRequiredUnits) {
    CowRuleState quadrants(FieldOf("0011|0011|2233|2233")), visible = quadrants;
    Cells closed;
    EXPECT_TRUE(quadrants.PlaceCow(5, &closed));
    // Row first (4, 6, 7), then column (1, 9, 13), then what is left of the region (0) and of the
    // neighbours (2, 8, 10). Cell 5 itself is not listed.
    EXPECT_THAT(closed, ElementsAre(4, 6, 7, 1, 9, 13, 0, 2, 8, 10));
    EXPECT_FALSE(quadrants.PlaceCow(10));
    // The copy was made before the first cow, so it is still open, and cell 10 is accepted
    // although it touches 5.
    EXPECT_TRUE(visible.PlaceCowVisible(5) && visible.PlaceCowVisible(10));

    CowRuleState wide(FieldOf("0011|2233"));
    // The target is 2, so of the units just the two rows are required. Closing 0, 4 and 1 empties
    // column 0 and region 0 without harm; closing 2 and 3 as well empties row 0.
    for (const int cell : {0, 4, 1}) wide.Exclude(cell);  // a column and a region
    EXPECT_FALSE(wide.Dead());
    for (const int cell : {2, 3}) wide.Exclude(cell);
    EXPECT_TRUE(wide.Dead());
    // No cell belongs to region 1, so the position is dead from the start.
    EXPECT_TRUE(CowRuleState(FieldOf("00|22")).Dead());
    // Two region values for four cells: SolveLogic reports the constructor's message as its error.
    EXPECT_EQ(SolveLogic({2, 2, 2, {0, 1}}, {}, CowRule::CommonBasic).Error, "regionOf 长度必须等于 rows*cols");
}

TEST(CowRules, EachClosesWhatItsReasonAllows) {
    const struct {
        void (*apply)(CowRuleState&, CowRound&, Reach);
        const char* field;
        Cells closed;
    } cases[] = {
        {ApplyColorLineLock, "11122|11122|10032|44433|44433", {10, 13, 14}},
        {ApplyLineColorLock, "00000|01122|11122|33344|33344", {5}},
        {ApplyMatching, "00112|00112|33422|33442|33444", {4}},
        {ApplyCommonBasic, "11122|11122|10032|44433|44433", {6, 7, 10, 13, 14, 16, 17}},
    };
    // In the first field region 0 lies wholly in row 2, on cells 11 and 12, so 10, 13 and 14
    // close. The last case has the same field and closes whatever both of these cells would rule
    // out, hence also 6, 7, 16 and 17. In the second, row 0 is all region 0, which costs that
    // region its cell 5.
    for (const auto& [apply, field, closed] : cases) {
        CowRuleState state(FieldOf(field));
        CowRound round;
        apply(state, round, Reach::FirstOnly);
        EXPECT_EQ(round.Excluded, closed) << field;
    }
    CowRuleState crowded(FieldOf("00122|00122|33333|33444|33444"));  // three regions in two rows
    CowRound round;
    ApplyMatching(crowded, round);
    EXPECT_TRUE(crowded.Dead());
}

// Against the search that tries everything, on fields with one solution or many.
TEST(CowRules, NeverCloseACellOfAnySolution) {
    Random rng(7);
    int onlyEnhanced = 0;
    for (int i = 0; i < 600; ++i) {
        // Sizes run through 5, 6 and 7, and one field in four is grown the uniform way.
        const Cells cows = *CowGenerator::TryPlaceCows(5 + i % 3, rng);
        const auto field = i % 4 ? CowGenerator::GrowRegions(cows, rng) : CowGenerator::GrowRegionsUniform(cows, rng);
        if (!field) continue;
        ASSERT_TRUE(CowRules::AreRegionsConnected(*field) && CowRules::IsValidSolution(cows, *field)) << i;
        const int solutions = CowSolver::CountSolutions(*field, 9);
        ASSERT_EQ(CountSolutions(*field, {}, 9), solutions) << i;
        CowBudget budget;
        ASSERT_TRUE(CowRules::IsValidSolution(*TryFill(*field, {}, budget), *field)) << i;
        const CowLogicReport report = SolveLogic(*field, {}, CowRule::CommonEnhanced);
        // The planted cows are a solution, so a dead end would prove a wrong exclusion. So would
        // solving a field that has several solutions.
        ASSERT_TRUE(!report.DeadEnd && (!report.Solved || (solutions == 1 && report.Answer == cows))) << i;
        for (const CowRuleStep& step : report.Steps)
            ASSERT_EQ(std::ranges::find_first_of(step.excluded, cows), step.excluded.end()) << i;
        // Counts the fields on which the enhanced rule adds steps; the check after the loop makes
        // sure that it came into play.
        onlyEnhanced += report.Steps.size() > SolveLogic(*field, {}, CowRule::CommonBasic).Steps.size();
    }
    EXPECT_GT(onlyEnhanced, 0);
    // A search that runs out of budget reports -1, not a partial count.
    EXPECT_EQ(CountSolutions(FieldOf("0000|1111|2222|3333"), {}, 9, {.left = 1}), -1);
}

TEST(CowHints, ComeInTheirOrder) {
    CowBoard board = BoardOf(FieldOf("00011|00111|22113|22333|44433"), {0, 8, 11, 19, 22});
    board.ForceCow(11);
    // The cow on 11 rules out its row and column first, then cell 15 as the rest of its region,
    // then the neighbours still open.
    for (const Cells& group : {Cells{10, 12, 13, 14, 1, 6, 16, 21}, {15}, {5, 7, 17}}) {
        const CowHintStep step = ResolveStep(board);
        EXPECT_EQ(std::pair(step.rule, step.excluded), std::pair(CowRule::Direct, group));
        Follow(board, step);
    }
    EXPECT_EQ(ResolveStep(board).rule, CowRule::ColorLineLock);
    for (const int cell : {20, 2}) board.TrySetCross(cell, true);  // two are forced: the lower region comes first
    // Region 0 is down to cell 0 and region 4 to cell 22.
    EXPECT_EQ(ResolveStep(board).cow, 0);
    EXPECT_THAT(TryNextRound(board).cows, ElementsAre(0));
    // Where the regions are the rows themselves, they add no knowledge, and an untouched board
    // offers no first step.
    EXPECT_EQ(ResolveStep(BoardOf(FieldOf("00000|11111|22222|33333|44444"), {0, 7, 14, 16, 23})).kind,
              CowHintStepKind::None);
}

TEST(CowHints, NeverBuildOnACrossThatHidesACow) {
    CowBoard board = BoardOf(FieldOf("0000|1111|2222|3333"), {1, 7, 8, 14});
    for (const int cell : {0, 1, 3}) board.TrySetCross(cell, true);  // by the rules alone, cell 2 is forced now
    EXPECT_FALSE(TryFindNext(board));
    EXPECT_FALSE(CollectDeterminableCrosses(board));
    // The conflict is the cross on cell 1, where the answer has its cow.
    EXPECT_EQ(std::pair(ResolveStep(board).conflictCell, ResolveStep(board).conclusionConflict), std::pair(1, false));

    // Here the answer itself breaks the rules, with two cows in row 0.
    CowBoard faulty = BoardOf(board, {0, 2});
    faulty.ForceCow(0), faulty.ForceCow(2);
    EXPECT_TRUE(ResolveStep(faulty).conclusionConflict);
}

TEST(CowGenerator, MakesAndRatesFieldsThatTheSimplestLogicSolves) {
    Random rng(1);
    // On 3x3, a cow in column 0 forces the next row to column 2 and the third back to column 0,
    // which is taken.
    EXPECT_FALSE(CowGenerator::TryPlaceCows(3, rng));
    const auto puzzle = CowGenerator::TryGenerate(6, rng, 5000);
    ASSERT_TRUE(puzzle);
    EXPECT_EQ(CowSolver::TrySolve(puzzle->field), puzzle->cows);
    EXPECT_EQ(SolveLogic(puzzle->field, {}, CowRule::Matching).Answer, puzzle->cows);
    EXPECT_GT(puzzle->rating.irregularity, 0);
    EXPECT_EQ(CowRating::Irregularity(FieldOf("0011|0011|2233|2233")), 0);
    EXPECT_DOUBLE_EQ(CowRating::SizeVariance(FieldOf("00|01")), 0.5);
    EXPECT_EQ(CowRating::Score(6, 0, 0.5, 0), 32);
    // Regions that meet at corners alone are not connected.
    EXPECT_FALSE(CowRules::AreRegionsConnected(FieldOf("01|10")));
}

}  // namespace
}  // namespace FindNiuniu
