/*
 * Tests the game through a simulated stage, mostly by tapping as a player would and then comparing
 * the bottle views with the manager's board. The Counter tests begin in the venue at level 14 with
 * a fixed seed, and each starts its own round. ExpectBottlesAtRest is the common check that views
 * and board agree once all movement is over. Where a test needs a special board, the level table
 * is taken away so that the manager falls back to a given configuration.
 */
#include "WaterSort/WaterSort.road.h"

#include "MiniGames/Rounds.test.h"
#include "WaterSort/View/TempView.h"

namespace WaterSort {
namespace {
using namespace Road;

TEST(BottleRows, TheLastRowTakesTheRestAndANewBottleJoinsTheMiddle) {
    using enum BottleRows::Newcomer;
    // The count includes the newcomer: nine dealt bottles stand as 2, 2, 5, but as 2, 3, 4 when
    // one of the nine has just been added.
    const std::tuple<int, BottleRows::Newcomer, std::vector<size_t>> cases[] = {
        {3, None, {3}},        {7, None, {3, 4}},           {9, None, {2, 2, 5}},
        {11, None, {3, 3, 5}}, {6, ToTheMiddleRow, {3, 3}}, {9, ToTheMiddleRow, {2, 3, 4}}};
    for (const auto& [count, newcomer, wanted] : cases) {
        std::vector<size_t> lengths;
        for (const auto& row : BottleRows::AssignRows(count, newcomer)) lengths.push_back(row.size());
        EXPECT_EQ(lengths, wanted) << count;
    }
}

// Without a table ApplyLevelConfig finds no entry, so the fallback configuration that Load has
// just resolved stays in force. It takes effect at the next start, not in a round under way.
void InsteadOfTheLevels(GameStage& stage, const WaterSortLevelConfig& config) {
    TheManager(stage).levelConfig = {};
    TheManager(stage).fallbackStartConfig.levelConfig = config;
}

BoardPlace PlaceOfBottles(GameStage& stage) {
    // Starts inside out, with the low corner above the high one, so that joining the first bottle
    // yields just that bottle's box.
    Box all{glm::vec2(1e9f), glm::vec2(-1e9f)};
    for (int32_t index = 0; index < TheManager(stage).CurrentBoard()->BottleCount(); ++index) {
        const Box bottle = OnScreen(stage, Bottle(index).node);
        all = all.Joined(bottle);
    }
    return {.board = all, .room = OnScreen(stage, stage["gameArea"].node), .fills = false};
}

// Runs the shared round tests for this venue. To spoil a start, nine bottles with only two filled
// are asked for, which the generator refuses; the default configuration mends it. The complaint is
// part of the text that Load throws.
INSTANTIATE_TEST_SUITE_P(
    Cafe, RoundTroubles,
    testing::Values(RoundRow{
        .venue = Cafe,
        .win = [](GameStage& stage) { SortAll(stage); },
        .spoil = [](GameStage& stage) { InsteadOfTheLevels(stage, {.totalBottleCount = 9, .filledBottleCount = 2}); },
        .mend = [](GameStage& stage) { InsteadOfTheLevels(stage, {}); },
        .complaint = "StartGame 失败",
        .board = PlaceOfBottles}));

struct Counter : testing::Test {
    void SetUp() override {
        stage.frameSeconds = 0.04;
        Arrange(stage.LogInAs(Rich), Cafe, 14);
        GoToVenue(stage, Cafe);
        // Set after the venue is entered, because the new manager's OnCreated replaces the fixed
        // seed. The solver's first pour is thus the same in each test that keeps the level's
        // board.
        MiniGameSeed::DebugFixedSeed() = 5;
    }
    WaterSortManager& Manager() { return TheManager(stage); }
    void Start() {
        StartRound(stage);
        AwaitBottles(stage);
    }
    // Every bottle stands upright in its place, shows what the board holds, and takes taps unless it is finished.
    void ExpectBottlesAtRest() {
        // A bottle in hand is raised above its base position and would fail the check below.
        Manager().ClearSelection();
        // Gives pours, caps and reveals time to finish before anything is compared.
        stage.Run(3);
        const WaterSortBoardState& board = *Manager().CurrentBoard();
        // One past the last index must be empty, so no view of a removed bottle lingers after an
        // undo.
        EXPECT_EQ(ThePanel().GetBottleView(board.BottleCount()), nullptr);
        for (int32_t index = 0; index < board.BottleCount(); ++index) {
            SCOPED_TRACE(index);
            const BottoleView& view = Bottle(index);
            const WaterBottleState& bottle = board.GetBottle(index);
            EXPECT_LT(glm::distance(view.node.Layout().position, view.BasePosition()), 0.01f);
            EXPECT_NEAR(view.node.Find("root")->Rotation().z, 0, 1e-5);
            EXPECT_EQ(view.Liquid().FillAmount(), BottoleView::CalculateFill(bottle));
            // The playing state is part of the expectation, so this check can also be used after a
            // win.
            EXPECT_EQ(view.IsInteractable(), Manager().IsPlaying() && !bottle.IsSolved());
            EXPECT_EQ(view.node.Find("root/lid")->Active(), bottle.IsSolved());
            EXPECT_FALSE(view.node.Find("root/stream")->Active());
            for (int32_t layer = 0; layer < bottle.Count(); ++layer) {
                EXPECT_EQ(view.Liquid().SegmentColors().at(static_cast<size_t>(layer)),
                          Manager().GetDrinkColor(bottle.GetUnitAt(layer)));
                // With hidden layers, at least the whole top segment must be revealed. In a bottle
                // of four units whose top two match, these are layers 2 and 3.
                if (view.Liquid().HideLiquid() && layer >= bottle.Count() - bottle.GetTopSegmentLength()) {
                    EXPECT_TRUE(view.Liquid().RevealedMask() >> layer & 1);
                }
            }
        }
    }
    GameStage stage;
};

TEST_F(Counter, AdviceLiesOnNoBottle) {
    for (const int level : {1, 14}) {
        Arrange(stage, Cafe, level);
        Start();
        // On the higher level a pour is made before the advice is looked for.
        if (level > 1) Pour(stage, Solution(stage).front());
        const Box advice = OnScreen(stage, stage.See("GuidanceTipPanel/hint", 65).node);
        for (int32_t index = 0; index < Manager().CurrentBoard()->BottleCount(); ++index) {
            // Each glass is shrunk by 24 on its sides, so advice that only grazes the edge of a
            // bottle's box is accepted.
            const Box glass = OnScreen(stage, Bottle(index).node).Grown(-24);
            EXPECT_TRUE(advice.Intersection(glass).Empty()) << level << ": " << index;
        }
        LeaveRound(stage);
    }
}

TEST_F(Counter, RandomTapsAndItemsInMidAirLeaveNothingTiltedOrLocked) {
    Start();
    Random random(1);
    // Counts the items used while a pour was in the air. The check at the end makes sure that the
    // random run really met this case.
    int interrupted = 0;
    for (int round = 0; round < 8; ++round) {
        for (int step = 0; step < 60 && Manager().IsPlaying(); ++step) {
            const int32_t count = Manager().CurrentBoard()->BottleCount();
            // Six steps in seven are taps on a random layer; the rest use an item.
            if (random.Range(7) > 0) {
                const int32_t index = random.Range(count);
                stage.TapNow(Layer(index, random.Range(4)));
                continue;
            }
            // The third item can be drawn only while the board has fewer than ten bottles.
            const char* key = GamePanel::ItemKeys[random.Range(count < 10 ? 3 : 2)];
            interrupted += ThePanel().IsPouring();
            // Resetting before each claim lets the same item be used again and again within one
            // round.
            UseItemPanel::ResetRoundState();
            UseItemPanel::TryClaim(key);
            UseItemPanel::ConsumeItem(key);
        }
        if (round == 3) stage.Resize({768, 1024});
        // Rounds 1, 4 and 7 are restarted while pours may still be under way. After a win a
        // restart is needed too, since the inner loop runs only while playing.
        if (round % 3 == 1 || (Manager().CurrentPhase() == Round::Phase::Won))
            EventCenter::Trigger(MyEventType::GameStart);
        ExpectBottlesAtRest();
    }
    EXPECT_GT(interrupted, 5);
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

TEST_F(Counter, TheHandOfTheFirstLevelIsSilentWhileAnotherBottleIsHeld) {
    Arrange(stage, Cafe, 1);
    Start();
    AwaitHand(stage, "a bottle");
    const WaterSortBoardState& board = *Manager().CurrentBoard();
    int32_t other = Solution(stage).front().SourceBottleIndex;
    // Steps on, past the last bottle to the first, until it meets a bottle with something in it,
    // as the test needs one that can be held.
    do other = (other + 1) % board.BottleCount();
    while (board.GetBottle(other).IsEmpty());
    stage.Tap(Bottle(other).node).Run(0.5);
    EXPECT_FALSE(MiniGameGuide::IsShowing());
    stage.Tap(Bottle(other).node);  // and back
    AwaitHand(stage, "a bottle");
}

TEST_F(Counter, ALayerShowsOnlyOnceItHasBeenOnTop) {
    Start();
    const WaterSortPourAction pour = Solution(stage).front();
    const WaterBottleLiquidController& liquid = Bottle(pour.SourceBottleIndex).Liquid();
    // Bits count from the bottom of a full bottle of four. If one unit moves, 0b1111 >> 1 is
    // 0b0111 and the mask is 0b1000; if two move, it is 0b1100.
    const int32_t top = 0b1111 & ~(0b1111 >> pour.MovedUnitCount);
    EXPECT_EQ(liquid.RevealedMask(), top);
    Pour(stage, pour);
    // Catches the moment when the reveal has begun: pouring is already over, yet the mask still
    // holds only the old top.
    ASSERT_TRUE(stage.RunUntil([&] { return liquid.IsRevealing(); }));
    EXPECT_FALSE(ThePanel().IsPouring());
    EXPECT_EQ(liquid.RevealedMask(), top);
    ExpectBottlesAtRest();
    // At least one deeper layer must still be veiled, or the checks that follow would prove
    // little.
    EXPECT_NE(liquid.RevealedMask(), 0b1111);

    const int32_t seen = liquid.RevealedMask();
    for (const char* item : {"撤回", "增加酒瓶"}) {
        UseItem(stage, item);
        stage.Run(1);
        EXPECT_EQ(liquid.RevealedMask(), seen) << item << " veils nothing again";
    }

    // The fixed seed deals the same board again, so the mask can be compared with the first one.
    EventCenter::Trigger(MyEventType::GameStart);
    AwaitBottles(stage);
    EXPECT_EQ(liquid.RevealedMask(), top) << "the same board is veiled again in a new round";
}

TEST_F(Counter, ABottleWithoutABurstThrowsPlainSparklesAndLeavesNoneBehind) {
    Start();
    BottoleView& bottle = Bottle(0);
    // With the burst gone, the bottle has to make its own sparkles, which are looked up by name
    // below.
    Destroy(bottle.node.Find("revealBurst"));
    stage.Run(0.1);
    bottle.RevealAllLayers();
    ASSERT_TRUE(stage.RunUntil([&] { return bottle.node.Find("RevealSparkle") != nullptr; }));
    stage.Run(0.3);
    const Node* sparkle = bottle.node.Find("RevealSparkle");
    ASSERT_TRUE(sparkle);
    // A sparkle must have moved away from the mouth of the bottle by now, and be removed a moment
    // later.
    EXPECT_GT(glm::distance(sparkle->WorldPosition(), bottle.GetPourInWorldPoint()), 0.0f);
    stage.Run(0.3);
    EXPECT_EQ(bottle.node.Find("RevealSparkle"), nullptr);
}

TEST_F(Counter, TallBottlesAreSortedAndTheWinCannotBeLeftOrLost) {
    // Seven layers instead of the usual four, to show that nothing depends on the usual height.
    InsteadOfTheLevels(stage, {.totalBottleCount = 2, .filledBottleCount = 2, .bottleCapacity = 7});
    Start();
    Win(stage, [&] {
        SortAll(stage);
        // The win is already decided but its window is not open yet; a tap on pause in this gap
        // must open nothing.
        stage.TapNow("pause").Run(0.5);
        EXPECT_FALSE(stage.Has("WinPanel") || stage.Has("PausePanel") || stage.Has("StartPanel"));
        // The level has already advanced, while the label keeps the number of the round just won
        // until the next start.
        EXPECT_EQ(Manager().CurrentLevel(), 15);
        EXPECT_EQ(stage["GamePanel/level"].Text(), "第14关");
    });
    ExpectBottlesAtRest();
    stage.Tap("WinPanel/close").See("StartPanel");
    Start();
    EXPECT_EQ(stage["GamePanel/level"].Text(), "第15关");
    ExpectBottlesAtRest();
}

TEST_F(Counter, TheWinWaitsForTheLastCapAlsoOnASlowPhone) {
    InsteadOfTheLevels(stage, {.totalBottleCount = 2, .filledBottleCount = 2});
    Start();
    SortAll(stage);
    // SortAll returns after its last taps, so the final pour and cap play in frames ten times as
    // long as before.
    stage.frameSeconds = 0.4;
    stage.Await("the window opens", [&] { return Panels::IsPresent(PanelType::WinPanel); });
    EXPECT_FALSE(ThePanel().IsPouring());
    // No lid may still be moving once the window is there.
    for (int32_t index = 0; index < Manager().CurrentBoard()->BottleCount(); ++index)
        EXPECT_FALSE(Tweens::Current().AnyOf(*Bottle(index).node.Find("root/lid"))) << index;
}

TEST_F(Counter, AnUndoGivesBackTheBottleThatItTakesAway) {
    Start();
    Pour(stage, Solution(stage).front());
    AwaitBottles(stage);
    const int32_t dealt = Manager().CurrentBoard()->BottleCount();
    UseItem(stage, "增加酒瓶");
    EXPECT_EQ(Manager().CurrentBoard()->BottleCount(), dealt + 1);
    UseItem(stage, "撤回");
    EXPECT_EQ(Manager().CurrentBoard()->BottleCount(), dealt);
    // A plain tap instead of UseItem: the undo returned the item along with taking the bottle
    // away, so it is ready to use.
    stage.Tap("增加酒瓶").Run(1);
    EXPECT_EQ(Manager().CurrentBoard()->BottleCount(), dealt + 1);
}

TEST_F(Counter, TheBottleInHandStaysThereWhenAnotherComes) {
    Start();
    stage.Tap(Bottle(Solution(stage).front().SourceBottleIndex).node).Run(0.5);
    UseItem(stage, "增加酒瓶");
    // The selected index and the base position are both read after the newcomer arrives, since the
    // rows may have been laid out anew.
    const BottoleView& held = Bottle(Manager().SelectedBottleIndex());
    EXPECT_GT(held.node.Layout().position.y, held.BasePosition().y + 50);
}

TEST_F(Counter, TheClockStandsWhileSuspendedOrLeftOrWon) {
    Start();
    stage.Suspend(20s);  // too short for the dessert shop to report its takings over the board
    stage.Run(0.2);
    EXPECT_GT(Manager().RemainingGameDurationSeconds(), 290);

    Pour(stage, Solution(stage).front());
    LeaveRound(stage);
    const float left = Manager().RemainingGameDurationSeconds();
    stage.Run(1);
    EXPECT_EQ(Manager().RemainingGameDurationSeconds(), left);
    // Leaving in the middle of a round is recorded as a failed match.
    EXPECT_EQ(Matches(stage).back()["result"].To<std::string>(), "fail");

    Start();
    ExpectBottlesAtRest();
    Manager().ForceWin();
    const float won = Manager().RemainingGameDurationSeconds();
    // Proves that the clock ran before the win; otherwise the equality below would also hold for a
    // clock that never started.
    EXPECT_LT(won, 298);
    stage.Run(0.5);
    EXPECT_EQ(Manager().RemainingGameDurationSeconds(), won);
}

TEST_F(Counter, AnItemInHandOutlastsATimeOutButNotItsRound) {
    Start();
    UseItem(stage, "置顶");
    LetTimeRunOut(stage);
    Revive(stage);
    const WaterSortBoardState dealt = *Manager().CurrentBoard();
    // The chosen item still waits for its layer after the revival, so this one tap completes it
    // and changes the board.
    stage.Tap(Layer(0, 0)).Gone("overlay");
    EXPECT_NE(*Manager().CurrentBoard(), dealt);

    EventCenter::Trigger(MyEventType::GameStart);
    AwaitBottles(stage);
    UseItem(stage, "置顶");
    LeaveRound(stage);
    Start();
    // The item was left unused when the round was abandoned; neither its overlay nor its claim may
    // reach the new round.
    EXPECT_FALSE(stage.Has("overlay") || stage.Has("cancel") || UseItemPanel::IsClaimed("置顶"));
    ThePanel().RevealAllLiquids();
    ExpectBottlesAtRest();
    EXPECT_EQ(Bottle(0).Liquid().RevealedMask(), 0b1111);
}

TEST_F(Counter, ASceneParameterStartsARoundAtOnceWhichCanBeLeftInMidPour) {
    // The scene has to be entered anew, because the manager reads the parameter only when it is
    // created.
    GoHome(stage, "StartPanel");
    SceneTransitionManager::Instance()->LoadScene(
        Cafe, {{WaterSortSceneParamKeys::WaterSortParam, WaterSortParam{.autoStart = true}}});
    stage.AwaitScene(Cafe);
    AwaitBottles(stage);
    Pour(stage, Solution(stage).front());
    Pause(stage);
    GoHome(stage, "PausePanel");
    // Runs on after the scene is left, so that anything still tied to the unfinished pour would
    // show up as an error.
    stage.Run(2);
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

TEST_F(Counter, TheStatusSaysInThePlayersLanguageWhyThereIsNoBoard) {
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    // The exception keeps its fixed prefix, while the status passes its message through the text
    // table. That is why the two expectations below are in different languages.
    InsteadOfTheLevels(stage, {.totalBottleCount = 9, .filledBottleCount = 2});
    stage.Expect("StartGame 失败").Tap("StartPanel/start");
    stage.Await("an explanation", [&] { return Manager().CurrentStatusMessage().starts_with("The free layers"); });
}

TEST_F(Counter, ThePlainViewPlaysTheSameGame) {
    InsteadOfTheLevels(stage, {});
    Manager().node.Add<WaterSortTempView>();
    stage.Tap("WaterSortTempCanvas/Start").See("BottleList");
    stage.Picture("plain-view");
    // The boxes are found by their index in the name, so this pours by plain taps on the view's
    // own buttons.
    for (const auto& [source, target, moved] : Solution(stage))
        stage.Tap(fmt::format("BottleList/Bottle_{}", source)).Tap(fmt::format("BottleList/Bottle_{}", target));
    stage.See("倒水 - 已完成");
}

}  // namespace
}  // namespace WaterSort
