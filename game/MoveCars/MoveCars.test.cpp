/*
 * Checks the rules on bare lots, then the shipped levels over many seeds, then the running game.
 * The lot tests pack with PackCars, free the result with ClearDeadLock and prove it by playing the
 * solver's answer. The CarPark tests begin in a started round on level 6 with a fixed seed, act
 * through taps, items and events, and compare the board's Lot with what is seen on the stage.
 */
#include "MoveCars/MoveCars.road.h"

#include "MiniGames/Rounds.test.h"
#include "core/reflection/Template.h"
#include "storage/Files.h"
#include "ui/Interface.h"

namespace MoveCars {
namespace {
using namespace Road;
using enum Direction;

// Cars get their indices in the order of the list, which the expected rings and lots below rely
// on.
Lot LotOf(glm::ivec2 size, std::initializer_list<SolveCarState> cars) {
    Lot lot(size.x, size.y);
    for (const SolveCarState& car : cars) lot.Add(car);
    return lot;
}

LevelConfig_SO ShippedLevels() {
    auto levels = ReadData<LevelConfig_SO>(*Files("content").Read("data/MoveCars/Levels.xml"), "Levels.xml");
    // The file draws its shapes as text, and this reads them into cells; before it such a preset
    // has no bays to pack.
    levels.OnLoaded();
    return levels;
}

// Works on its own copy. A search that fails hands back no taps, so a lot with cars on it then
// counts as not cleared.
bool TapsClear(Lot lot) {
    for (const int car : TrySolveBoard(lot).taps) lot.Drive(car);
    return lot.Left() == 0;
}

TEST(Solver, TurnsOneOfTwoThatFaceEachOther) {
    Lot lot = LotOf({4, 1}, {{{0, 0}, Right}, {{3, 0}, Left}});
    EXPECT_EQ(lot.FindBlockingCycle(0), (std::vector{0, 1}));
    EXPECT_TRUE(IsBoardDeadLocked(lot));
    EXPECT_TRUE(ClearDeadLock(lot));
    // Car 0 covered cells 0 and 1 with its tail at 0. Turned, it covers the same two with its tail
    // at 1 and drives out on the left, which leaves the way free for car 1.
    EXPECT_EQ(lot, LotOf({4, 1}, {{{1, 0}, Left}, {{3, 0}, Left}}));
}

// With no gap each car stands nose to side with the next and nothing can move. A gap of 1 widens
// the lot to four: car 0 drives up one cell and frees the corner (0, 0), so car 3 leaves upwards,
// then car 2, car 1 and car 0. The third car grows with the gap to keep the lower side closed.
TEST(Solver, OpensARingByDrivingUpAndKnowsWhenItHasNotLookedFarEnough) {
    const auto ring = [](int gap) {
        return LotOf({3 + gap, 3},
                     {{{0, 0}, Right}, {{2 + gap, 0}, Down}, {{2 + gap, 2}, Left, 2 + gap}, {{0, 2}, Up}});
    };
    EXPECT_TRUE(IsBoardDeadLocked(ring(0)));
    EXPECT_FALSE(IsBoardDeadLocked(ring(1)));
    EXPECT_TRUE(TapsClear(ring(1)));
    // No car can leave at once, so the first ring already costs more than a budget of 0. The
    // verdict must then not claim that there is no answer.
    EXPECT_EQ(TrySolveBoard(ring(1), {.budget = 0}).verdict, Solution::Verdict::OutOfBudget);
}

TEST(Levels, AThousandSeedsGiveFullLotsThatTapsClearAlsoAfterCarsWereTurned) {
    Application application;
    const LevelConfig_SO levels = ShippedLevels();
    int plainWays = 0;
    for (int seed = 1; seed <= 2000; ++seed) {
        // The first thousand seeds go round levels 1 to 40 (seed 39 gives 40, seed 40 gives 1),
        // the others all play level 101.
        const int level = seed <= 1000 ? 1 + seed % 40 : 101;
        Random random(static_cast<uint64_t>(seed));
        const BoardPreset& preset = levels.SelectBoardPreset(level, random);
        Lot lot = PackCars(preset, {.carLength = {3, 2}}, random);
        int covered = 0;
        for (const int car : lot.Present())
            for (int k = 0; k < lot[car].length; ++k, ++covered) {
                const glm::ivec2 cell = lot[car].Cell(k);
                ASSERT_TRUE(preset.GetCell(cell.y, cell.x) == 1 && lot.CarAt(cell) == car) << seed;
            }
        // At least half of the bays have to be under a car.
        EXPECT_GE(covered * 2, preset.GetTotalGridCount()) << preset.name << seed;
        for (int turn = 0; turn < 2; ++turn) {
            // ClearDeadLock returns false when it fell back on turning cars that have a way out
            // behind them. The lot must be solvable after that too, and the count shows that some
            // seed got there.
            plainWays += !ClearDeadLock(lot);
            ASSERT_TRUE(TapsClear(lot)) << preset.name << seed;
            // Single turns without regard to who stands ahead may lock the lot again, which gives
            // the second pass something to free.
            for (int i = 0; i < 6; ++i) lot.TurnRound(random.Range(lot.Total()));
        }
    }
    EXPECT_GT(plainWays, 0) << "the plain way has not been tried";
}

TEST(Levels, GrowAndASeedRepeatsItsLot) {
    Application application;
    const LevelConfig_SO levels = ShippedLevels();
    Random random(1);
    const auto bays = [&](int level) { return levels.SelectBoardPreset(level, random).GetTotalGridCount(); };
    for (int level = 2; level <= 37; ++level) EXPECT_GE(bays(level), bays(level - 1)) << level;
    // Assigning a fresh Random starts the draws anew, so that nothing is carried over from the
    // pack before.
    const auto pack = [&](uint64_t seed) { return PackCars(levels.默认预设, {}, random = Random(seed)); };
    EXPECT_EQ(pack(12345), pack(12345));
    EXPECT_NE(pack(12345), pack(12346));
    // One cell is listed where 2 × 2 are due, so GetCell reads holes throughout and no car finds a
    // place.
    EXPECT_EQ(PackCars({.rows = 2, .cols = 2, .flatData = {1}}, {}, random).Total(), 0);
}

TEST(Levels, MostlyLeaveHalfOfTheCarsBlockedAtFirstFromTheThirdOn) {
    Application application;
    constexpr int Rounds = 100, Most = 85;
    const LevelConfig_SO levels = ShippedLevels();
    for (int level = 3; level <= 37; ++level)
        for (const BoardPreset& preset : levels.关卡配置[static_cast<size_t>(level - 1)].棋盘预设) {
            int withHalfBlocked = 0;
            for (uint64_t seed = 1; seed <= Rounds; ++seed) {
                Random random(seed);
                Lot lot = PackCars(preset, {.carLength = {2, 3}}, random);
                ClearDeadLock(lot);
                // Counts a lot where at most half can leave at once: 10 of 20 does, 11 of 20 does
                // not. It is taken after ClearDeadLock, whose turns change who is blocked.
                withHalfBlocked += 2 * std::ssize(lot.FindDirectlyExitableCars()) <= lot.Total();
            }
            EXPECT_GE(withHalfBlocked, Most) << preset.name;
        }
}

TEST(Levels, ALotThatAPlayerCouldLockIsDrawnAnew) {
    Application application;
    const LevelConfig_SO levels = ShippedLevels();
    constexpr PackingRules Rules{.carLength = {2, 3}};
    int draws = 0;
    for (int round = 0; round < 100; ++round) {
        // Repeats what DrawSeed did with the seed it accepted: the preset, the packing and the
        // freeing must come in the same order to give the same lot.
        Random random(static_cast<uint64_t>(DrawSeed(levels, 35, Rules, [&] { return ++draws; })));
        Lot lot = PackCars(levels.SelectBoardPreset(35, random), Rules, random);
        ClearDeadLock(lot);
        // As many taps as cars means that each one left with its first tap and none had to drive
        // up before.
        EXPECT_EQ(TrySolveBoard(lot).taps.size(), static_cast<size_t>(lot.Total())) << draws;
    }
    EXPECT_GT(draws, 100) << "none would have been locked";
}

// A single bay has no room for a car of two cells, and without level entries any level falls back
// on this preset.
LevelConfig_SO otherLots{.默认预设 = {.rows = 1, .cols = 1, .flatData = {1}}};
// A swap undoes itself, so the same function spoils and mends. The calls must come in pairs, or
// later tests get the tiny lot.
void SwapLots(GameStage&) {
    std::swap(Authored<LevelConfig_SO>("MoveCars/Levels"), otherLots);
}

INSTANTIATE_TEST_SUITE_P(Station, RoundTroubles,
                         testing::Values(RoundRow{.venue = Station,
                                                  .level = 6,
                                                  .win = [](GameStage& stage) { DriveOut(stage); },
                                                  .spoil = SwapLots,
                                                  .mend = SwapLots,
                                                  .complaint = "排不下车",
                                                  .board = InItsFrame("cars"),
                                                  .canBeLost = false}));

struct CarPark : testing::Test {
    void SetUp() override {
        stage.frameSeconds = 0.04;
        Arrange(stage.LogInAs(Rich), Station, 6);
        GoToVenue(stage, Station);
        // Set before the round starts, so that each of these tests meets the same cars.
        TheBoard(stage).seed = 7;
        StartRound(stage);
    }
    // Each car that is left stands on its cells, whole, and no other is seen.
    void ExpectPicturesOnTheirCells() {
        stage.Run(2);
        const DrawBoard& board = TheBoard(stage);
        const Lot& lot = board.Cars();
        EXPECT_EQ(std::ssize(stage.All("CarObj")), lot.Left());
        for (const int index : lot.Present()) {
            Node& car = board.GetCar(index)->node;
            // In units of half a cell, from the middle of the lot, with y turned upwards. On 8 × 6
            // a car on (0, 0) and (1, 0) gives (1 - 8 + 1, 0 - 6 + 1) = (-6, -5), hence (-300,
            // 250): three cells to the left and two and a half up.
            const glm::vec2 middle =
                glm::vec2(lot[index].Cell(0) + lot[index].Cell(lot[index].length - 1) - lot.Size() + 1) *
                glm::vec2(50, -50);
            EXPECT_LT(glm::distance(stage.Middle(*car.FindDeep("skin")), stage.Ui().ToScreen(*car.Parent(), middle)), 1)
                << index;
            EXPECT_EQ(car.Get<CanvasGroup>()->Alpha(), 1);
            EXPECT_TRUE(car.Get<CanvasGroup>()->takesHits);
        }
    }
    // Finds a car with some free cells ahead but no way out. While there is none it taps a car off
    // the lot and looks again; `lot` refers to the board's own, so the change shows at once. With
    // nobody able to leave, at(0) throws.
    int CarThatMovesUp() {
        const Lot& lot = TheBoard(stage).Cars();
        while (lot.Left() > 0) {
            for (const int car : lot.Present())
                if (lot.MoveLength(car) > 0 && lot.MoveLength(car) != Lot::WayOut) return car;
            TapCar(stage, lot.FindDirectlyExitableCars().at(0));
        }
        throw std::logic_error("none moves up");
    }
    GameStage stage;
};

TEST_F(CarPark, CarsThatAreOnTheirWayDoNotSpoilANewBoardOrAnItem) {
    DrawBoard& board = TheBoard(stage);
    stage.TapNow(board.GetCar(board.CachedExitableCarIndices().at(0))->node);
    EXPECT_EQ(board.CurrentCarCount(), board.TotalCarCount()) << "while they appear";
    AwaitCars(stage);
    TapCar(stage, CarThatMovesUp());
    board.ReleaseCar(2);
    // Follows without a frame in between, so the tapped car and the released one are still under
    // way when the board is laid anew.
    EventCenter::Trigger(MyEventType::GameStart);
    ExpectPicturesOnTheirCells();

    const int moving = CarThatMovesUp();
    // The same car is first sent driving and then turned, both in one frame, and the shuffle comes
    // on top of it.
    for (const bool turns : {false, true}) {
        if (turns) board.BeginReverseSelection(1);
        EventCenter::Trigger(SelectGrid, DrawBoard::CAR_MARK_START + moving);
    }
    board.ShuffleCars();
    EXPECT_EQ(board.CachedExitableCarIndices(), board.Cars().FindDirectlyExitableCars());
    ExpectPicturesOnTheirCells();
}

TEST_F(CarPark, AnItemThatCanDoNothingSaysSoAndRemovedCarsMayWin) {
    DriveOut(stage, 2);
    const Lot before = TheBoard(stage).Cars();
    GetItem(stage, "刷新赛车");
    stage.Tap("刷新赛车").SeeToast("当前无法使用该道具");
    EXPECT_EQ(TheBoard(stage).Cars(), before);
    UseItem(stage, "翻转赛车");
    // The item gives three turns on a full lot, but just two cars are left to turn.
    EXPECT_EQ(TheBoard(stage).ReverseRemaining(), 2);
    Win(stage, [&] {
        UseItem(stage, "删除赛车");
        // Pressed right after the last cars went, when the round is already won: no pause panel
        // may come up over it.
        stage.TapNow("pause");
    });
    EXPECT_FALSE(stage.Has("PausePanel") || stage.Has("reverseMask"));
}

TEST(FirstLot, ItsHandFollowsTurnedCarsAndIsSilentWhileATapWouldTurnOne) {
    GameStage stage;
    stage.frameSeconds = 0.04;
    Arrange(stage.LogInAs(Rich), Station, 1);
    GoToVenue(stage, Station);
    StartRound(stage);
    AwaitHand(stage, "a car");
    DrawBoard& board = TheBoard(stage);
    for (int shuffles = 0; shuffles < 10; ++shuffles) {
        board.ShuffleCars();
        stage.Run(0.1);
        ASSERT_TRUE(MiniGameGuide::IsShowing()) << shuffles;
        // Seven characters stand before the number in the anchor's id, and that number is the
        // car's index plus CAR_MARK_START.
        const int shown = std::stoi(MiniGameGuide::CurrentAnchorId().substr(7)) - DrawBoard::CAR_MARK_START;
        EXPECT_EQ(std::ranges::count(board.CachedExitableCarIndices(), shown), 1) << shuffles;
    }
    UseItem(stage, "翻转赛车");
    stage.Run(0.5);
    EXPECT_FALSE(MiniGameGuide::IsShowing());
    stage.Run(25);
    EXPECT_FALSE(MiniGameGuide::IsShowing()) << "nor is he sent to another item while he chooses";
    while (TheBoard(stage).ReverseRemaining() > 0) TapCar(stage, TheBoard(stage).Cars().Present().at(0));
    AwaitHand(stage, "a car");
}

// Resuming lays all cars out again, yet the item stays used. Leaving and starting once more still
// has to end in a single match.
TEST_F(CarPark, ARoundThatIsLeftOrPausedIsPlayedAnewOnTheSameMatch) {
    DriveOut(stage, 5);
    UseItem(stage, "删除赛车");
    Pause(stage);
    Resume(stage);
    EXPECT_EQ(TheBoard(stage).CurrentCarCount(), TheBoard(stage).TotalCarCount());
    EXPECT_TRUE(UseItemPanel::IsUsed("删除赛车"));
    Arrange(stage, Station, 6, 0);
    LeaveRound(stage);
    stage.Run(1);
    stage.Tap("start").Gone("StartPanel");
    Win(stage, [&] { DriveOut(stage); });
    EXPECT_EQ(Matches(stage).size(), 1u);
}

TEST_F(CarPark, WatchingTheSearchLeavesTheLotAsItWas) {
    AwaitCars(stage);
    DrawBoard& board = TheBoard(stage);
    const Lot before = board.Cars();
    board.StartObserveSolveProcess();
    // Goes on until the board takes taps again; the limit of 200 keeps a search that does not end
    // from hanging the test.
    for (int press = 0; press < 200 && !board.TakesTaps(); ++press) stage.TapNow(board.GetCar(0)->node).Run(0.1);
    EXPECT_EQ(stage.log.Count(Severity::Info, "当前布局可解"), 1u);
    EXPECT_EQ(board.Cars(), before);
    ExpectPicturesOnTheirCells();
}

}  // namespace
}  // namespace MoveCars
