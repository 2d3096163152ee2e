/*
 * Plays the rules through: pours on a bare board, the solver against a plain search, generated
 * levels tapped to their end, taps, items and undo on the game service, and the geometry of a
 * tilted glass. Boards are written as lists of drink ids, the bottom unit first. The fixture turns
 * the service's events into lines of text, so that a test compares what was announced and in which
 * order. Messages are compared word for word, so a new wording in the rules needs the same change
 * here.
 */
#include <gmock/gmock.h>

#include <set>

#include "WaterSort/Rules/GameService.h"
#include "WaterSort/Rules/Solver.h"
#include "WaterSort/Rules/Vessel.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "storage/Files.h"

namespace WaterSort {
namespace {
using enum WaterSortMoveState;
using testing::ElementsAre;

WaterSortBoardState BoardOf(std::initializer_list<std::vector<int32_t>> contents, int32_t capacity = 4) {
    std::vector<WaterBottleState> bottles;
    for (const auto& units : contents) bottles.emplace_back(capacity, units);
    return WaterSortBoardState(bottles);
}

// The search at its plainest: on copies, by the board's own rules and keys.
bool SearchPlainly(const WaterSortBoardState& board, std::set<std::string>& seen,
                   std::vector<WaterSortPourAction>& way) {
    // A position seen before is given up even if it is still open further up the path: the call
    // that opened it goes on trying its other pours, so nothing is lost.
    if (!seen.insert(board.GetCanonicalStateKey()).second) return false;
    if (board.IsCompleted()) return true;
    for (int32_t source = 0; source < board.BottleCount(); ++source) {
        // Must mirror `Position::Advance`: a source of a single drink goes to no empty bottle, any
        // other only to the first. Otherwise the ways and the counts of the two searches would
        // differ.
        bool skipsEmpty = board.GetBottle(source).IsUniform();
        for (int32_t target = 0; target < board.BottleCount() && board.GetBottle(source).CanBeSource(); ++target) {
            if (board.GetBottle(target).IsEmpty() && !First(skipsEmpty)) continue;
            WaterSortBoardState next = board;
            const Movable pour = next.TryApplyPour(source, target);
            if (!pour) continue;
            way.push_back({source, target, pour.unitCount});
            if (SearchPlainly(next, seen, way)) return true;
            // After a failure `way` is as it was on entry, so an unsolvable board ends with an
            // empty way, like the solver's `Actions`.
            way.pop_back();
        }
    }
    return false;
}

struct Rules : testing::Test, Object {
    Rules() {
        service.SelectionChanged.Add({this, [this](int32_t index) { Hear("selection " + std::to_string(index)); }});
        service.BoardChanged.Add({this, [this](const SharedBoard&) { Hear("board"); }});
        service.MoveResolved.Add({this, [this](const WaterSortMoveResult& result) { Hear(result.Message); }});
        service.BringSegmentToTopModeChanged.Add({this, [this](bool isOn) { Hear(isOn ? "mode on" : "mode off"); }});
        service.DeadlockDetected.Add({this, [this] { Hear("stuck"); }});
        service.GameCompleted.Add({this, [this] { Hear("completed"); }});
    }
    void Hear(std::string event) { heard.push_back(std::move(event)); }
    // Hands over the lines and empties the list, so each call returns only what came since the
    // last.
    std::vector<std::string> Heard() { return std::exchange(heard, {}); }
    void Begin(WaterSortBoardState board) {
        service.StartNewGame({}, {std::move(board), {}});
        // Starting a round may raise events too; they are dropped so that a test hears only its
        // own steps.
        heard.clear();
    }
    // Expects that no bottle is selected, or else the first tap would already be taken as a
    // target. Only the events of the second tap are left in `heard`.
    WaterSortMoveResult Pour(int32_t source, int32_t target) {
        service.ClickBottle(source);
        heard.clear();
        return service.ClickBottle(target);
    }

    LogCapture log;
    Application application;
    WaterSortGameService service;
    std::vector<std::string> heard;
};

TEST_F(Rules, APourTakesWhatFitsOrSaysWhyNot) {
    // Bottle 3 is full but has the same drink on top as bottle 0, and bottle 4 has room but
    // another drink, so each of those refusals has a single cause. Bottle 0 is itself full, so
    // pouring it into itself also shows that this is checked before fullness.
    WaterSortBoardState board = BoardOf({{2, 1, 1, 1}, {2, 1}, {}, {2, 2, 2, 1}, {2}});
    const std::tuple<int, int, const char*> refused[] = {
        {-1, 0, "源瓶索引越界"},      {0, 5, "目标瓶索引越界"},           {0, 0, "不能向同一个瓶子倒水"},
        {2, 1, "源瓶为空，无法倒水"}, {0, 3, "目标瓶已满，无法继续倒入"}, {0, 4, "目标瓶顶层颜色不同，无法倒入"}};
    for (const auto& [source, target, reason] : refused) EXPECT_EQ(board.TryApplyPour(source, target).reason, reason);
    // Bottle 0 has three 1s on top and bottle 1 has room for two, so two move. The key that
    // follows also proves that the refused pours changed nothing.
    EXPECT_EQ(board.TryApplyPour(0, 1).unitCount, 2);
    EXPECT_EQ(board.GetStateKey(), "2,1,0,0|2,1,1,1|0,0,0,0|2,2,2,1|2,0,0,0");
    // Of the hidden indexes, the repeated 3 counts once, and -1 and 9 name no bottle of the five.
    EXPECT_THAT(WaterSortBoardState(board.GetBottles(), {3, -1, 3, 9}).HiddenBottleIndexes(), ElementsAre(3));
}

TEST_F(Rules, ThePackedSearchGoesTheWayOfThePlainOne) {
    int solvable = 0;
    for (int32_t seed = 1; seed <= 200; ++seed) {
        // The remainders mix the shapes: seed 7 gives 5 full bottles' worth of liquid, 1 empty
        // bottle, a capacity of 5 and 3 drinks. The deadlock check is off so that unsolvable
        // boards come through as well.
        const WaterSortLevelConfig config{.totalBottleCount = 5,
                                          .filledBottleCount = 4 + seed % 2,
                                          .emptyBottleCount = seed % 3,
                                          .bottleCapacity = 3 + seed % 5 % 3,
                                          .drinkTypeCount = 3 + seed % 7,
                                          .enableDeadlockCheck = false};
        const WaterSortBoardState board = WaterSortBoardGenerator::Generate(config, seed).board;
        std::set<std::string> seen;
        std::vector<WaterSortPourAction> way;
        const WaterSortSolveResult result = WaterSortSolver().Solve(board);
        ASSERT_EQ(result.IsSolvable, SearchPlainly(board, seen, way)) << seed;
        ASSERT_EQ(result.Actions, way) << seed;
        ASSERT_EQ(result.VisitedStateCount, std::ssize(seen)) << seed;
        solvable += result.IsSolvable;
    }
    // Agreement means little if nearly all boards end the same way, so both outcomes must be
    // common.
    EXPECT_TRUE(solvable > 20 && solvable < 180) << solvable;

    // With a budget of 1 the second position is still allowed (2 - 1 = 1), and the third breaks it
    // (3 - 1 > 1), hence a count of 3.
    const WaterSortSolveResult cut = WaterSortSolver(1).Solve(BoardOf({{1, 2, 1, 2}, {2, 1, 2, 1}, {}}));
    EXPECT_TRUE(cut.AbortedByBudget && !cut.IsSolvable);
    EXPECT_EQ(cut.VisitedStateCount, 3);
}

TEST_F(Rules, EveryShippedLevelIsSortedByTapsAndASeedRepeatsItsBoard) {
    const auto levels =
        ReadData<WaterSortLevelConfigSO>(*Files("content").Read("data/WaterSort/Levels.xml"), "Levels.xml");
    ASSERT_GE(levels.levelConfigs.size(), 50u);
    EXPECT_EQ(levels.GetLevelConfigByLevel(999), &levels.levelConfigs.back());
    const Severity threshold = Log::Threshold();
    // The threshold is not part of the fixture, so it is put back after the loop. An ASSERT in
    // between would return early and leave it raised.
    Log::SetThreshold(Severity::Error);
    for (const auto& [level, config] : levels.levelConfigs)
        for (int32_t draw = 1; draw <= 40; ++draw) {
            // Odd draws count down from the largest seed and even ones from -1, so nothing
            // overflows: level 1 gives 2147483546, then -103. With 40 draws a level, the steps of
            // 100 keep levels from sharing seeds.
            const int32_t seed = (draw % 2 ? INT32_MAX : -1) - level * 100 - draw;
            const auto [board, report] = WaterSortBoardGenerator::Generate(config, seed);
            EXPECT_EQ(WaterSortBoardGenerator::Generate(config, seed).board, board);
            EXPECT_EQ(std::ssize(board.HiddenBottleIndexes()), config.hiddenBottleCount);
            // Keeps a wide margin to the limit at which generation fails: with a limit of 32, at
            // most 9 shuffles.
            EXPECT_LT(report.ShuffleAttemptCount, config.deadlockRetryLimit / 3) << "too few can be solved: " << level;
            // No bottle that got liquid may be empty, or full of one drink, at the start; the ones
            // behind them must be empty.
            for (int32_t index = 0; index < board.BottleCount(); ++index)
                EXPECT_EQ(board.GetBottle(index).CanBeSource(), index < config.totalBottleCount) << seed;
            Begin(board);
            for (const auto& [source, target, moved] : WaterSortSolver().Solve(board).Actions)
                EXPECT_EQ(Pour(source, target).PouredUnitCount, moved);
            EXPECT_TRUE(service.IsCompleted()) << level << ' ' << seed;
        }
    Log::SetThreshold(threshold);
}

TEST_F(Rules, ConfigurationsAreMendedOrRefused) {
    // One bottle of capacity 2 is the least there can be, so 9 hidden bottles become 1. Of the two
    // definitions one is left, which keeps its colour but is renumbered from 7 to 1.
    const WaterSortLevelConfig least =
        WaterSortLevelConfig{-1, 0, -1, 0, 0, 9, 0, true, {{7, Color::Hex(5)}, {}}}.CloneNormalized();
    EXPECT_EQ(std::tuple(least.BoardBottleCount(), least.TotalDrinkUnits(), least.hiddenBottleCount),
              std::tuple(1, 2, 1));
    ASSERT_EQ(least.drinkDefinitions.size(), 1u);
    EXPECT_TRUE(least.drinkDefinitions[0].id == 1 && least.drinkDefinitions[0].displayColor == Color::Hex(5));

    const auto failure = [](WaterSortLevelConfig config) -> std::string {
        try {
            return WaterSortBoardGenerator::Generate(config, 7).board.GetStateKey();
        } catch (const WaterSortGenerationError& error) {
            return error.what();
        }
    };
    // 2 bottles' worth is 8 units, too few to put one into each of 9 bottles.
    EXPECT_THAT(failure({.totalBottleCount = 9, .filledBottleCount = 2}), testing::StartsWith("无法继续分配初始空位"));
    // 16 units fill all 16 places and no empty bottle stands by, so no pour is ever possible and
    // each of the 3 shuffles fails.
    EXPECT_EQ(failure({.filledBottleCount = 4, .emptyBottleCount = 0, .deadlockRetryLimit = 3}),
              "倒水关卡生成失败：seed=7 在 3 次重试后仍无可解布局。");
}

TEST_F(Rules, TapsSelectReselectPourAndWinInOrder) {
    Begin(BoardOf({{1, 1, 1, 2}, {2, 2, 2}, {1}, {3, 3, 3, 3}, {}}));
    EXPECT_EQ(service.ClickBottle(4).Message, "空瓶不能作为倒水源");
    EXPECT_EQ(service.ClickBottle(3).Message, "满且单色的瓶子不可再被选中");
    EXPECT_EQ(Pour(0, 3).State, InvalidOperation);
    // The refused pour into bottle 3 left bottle 0 selected. Bottle 2 has another drink on top, so
    // the tap moves the selection there, and both bottles are reported, the new one first.
    EXPECT_THAT(service.ClickBottle(2).AffectedBottleIndices, ElementsAre(2, 0));
    EXPECT_EQ(service.ClickBottle(2).State, SourceCleared);
    const SharedBoard board = service.CurrentBoard();
    Pour(0, 1);
    EXPECT_EQ(Pour(2, 0).State, Completed);
    EXPECT_THAT(Heard(),
                ElementsAre("selection -1", "board", "瓶子 3 向瓶子 1 倒入 1 层液体，已达成整理完成", "completed"));
    // A handle taken before the two pours still equals the current one, so whoever holds it sees
    // later pours as well.
    EXPECT_EQ(service.CurrentBoard(), board);
    EXPECT_EQ(service.ClickBottle(0).Message, "本局已完成，不再接受输入");
}

TEST_F(Rules, ItemsLiftADeadlockAndUndoRestoresTheWholeBoard) {
    const WaterSortBoardState start = BoardOf({{1, 2, 2, 3}, {1, 2, 3}});
    Begin(start);
    Pour(0, 1);
    service.ClickBottle(0);
    // After the pour bottle 0 shows a 2 and bottle 1 is full, so no pour is left. Selecting a
    // bottle does not announce that again.
    EXPECT_EQ(std::ranges::count(Heard(), "stuck"), 1);

    service.EnterBringSegmentToTopMode();
    // Layer 2 is already the top of bottle 0. The refusal leaves the mode on, so the next call
    // works without entering it again.
    service.BringSegmentToTop(0, 2);
    EXPECT_THAT(Heard(), ElementsAre("selection -1", "已取消当前选中瓶子", "mode on", "该连续段已经位于顶部"));
    service.BringSegmentToTop(1, 1);
    EXPECT_THAT(Heard(), ElementsAre("mode off", "board", "瓶子 2 置顶颜色段成功（颜色ID=2，1 层）"));
    EXPECT_EQ(service.CurrentBoard()->GetStateKey(), "1,2,2,0|1,3,3,2");

    EXPECT_FALSE(service.AddEmptyBottle(0));
    EXPECT_TRUE(service.AddSingleEmptyBottle());
    // Three changes come off in two undos: the first leads back to the stuck board, the second
    // takes back the pour. The added bottle goes too, or the board would not equal `start`.
    service.UndoLastMove();
    EXPECT_EQ(Heard().back(), "stuck");
    EXPECT_EQ(service.UndoLastMove().Message, "已回退：瓶子 1 -> 2（1 层）");
    EXPECT_EQ(*service.CurrentBoard(), start);
    EXPECT_EQ(service.UndoLastMove().Message, "当前没有可回退的操作");
}

TEST(Vessel, ATiltedDrinkKeepsItsAmountAndSpillsAtTheLip) {
    // A square of 100 by 100 about the origin. Tilted by 45 degrees it stands on a corner 50√2
    // below the middle, where a depth of h holds h² of area: 2500 is 50 deep. Half of it, 5000,
    // reaches the middle, which is where the left lip comes down to at 45 degrees.
    const Vessel glass(std::vector<glm::vec2>{{50, -50}, {50, 50}});
    EXPECT_NEAR(glass.LevelOf(2500, 0), -25, 0.1);
    EXPECT_NEAR(glass.LevelOf(2500, -90), -25, 0.1);
    EXPECT_NEAR(glass.LevelOf(2500, 45), 50 - 50 * std::sqrt(2), 0.1);
    EXPECT_NEAR(glass.Chord(0, 45).y, 50 * std::sqrt(2), 0.1);
    EXPECT_NEAR(glass.SpillAngle(5000, {-50, 50}), 45, 0.1);
}

}  // namespace
}  // namespace WaterSort
