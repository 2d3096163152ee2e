/*
 * Tests the piano game at two levels: the row generator by itself over thousands of rows, and
 * whole games played by taps on a stage with simulated time. The game tests share a fixture that
 * logs in, starts a mode and leaves a Pianist ready to play the next tile. Most of them then
 * compare row heights and scores before and after some awkward input, such as double taps, long
 * frames or a suspended phone.
 */
#include "PianoTiles/PianoTiles.road.h"

#include "GameStage/GameStage.h"

namespace PianoTiles {
namespace {
using namespace Road;

TEST(PianoRows, AlwaysHaveSomethingToPlayAndOneLongTileAtATime) {
    for (const GameMode mode : {GameMode::Classic, GameMode::Endless}) {
        RowGenerator generator({}, mode, 5);
        std::set<int> lengths;
        size_t most = 0;
        PianoTileData under;  // the long tile of the row below
        for (int line = 0; line < 5000; ++line) {
            std::vector<PianoTileData> dark, longs;
            for (const PianoTileData& tile : generator.GenerateRowData()) {
                if (tile.kind != TileKind::White) dark.push_back(tile);
                if (tile.kind == TileKind::LongBlack) longs.push_back(tile);
            }
            ASSERT_TRUE(!dark.empty() && longs.size() <= 1 && dark[0].line == line);
            const PianoTileData now = longs.empty() ? PianoTileData() : longs[0];
            // A long tile must go on in the next row, in the same column. One of length 3 at index
            // 0 asks for index 1 and then 2; after that 2 + 1 is no longer below 3, and the next
            // row has to start at index 0.
            if (under.index + 1 < under.totalLength)
                ASSERT_EQ(std::tuple(now.indexInLine, now.index, now.totalLength),
                          std::tuple(under.indexInLine, under.index + 1, under.totalLength));
            else
                ASSERT_EQ(now.index, 0);
            // Also hands this row on as the one below the next. A row without a long tile enters a
            // default one, which counts as length 1.
            lengths.insert((under = now).totalLength);
            most = std::max(most, dark.size());
        }
        EXPECT_EQ(lengths, mode == GameMode::Classic ? std::set({1}) : std::set({1, 2, 3, 4}));
        // Endless must reach two dark tiles in a row at least once, and never more.
        EXPECT_EQ(most, mode == GameMode::Classic ? 1u : 2u);
    }
}

struct PianoGame : testing::Test {
    void Begin(const char* mode) {
        // This also fixes the seed, so the tiles are the same in each run.
        GoToBandstand(stage.LogInAs(Rich));
        const glm::vec2 button = stage.Middle(mode);
        stage.Tap(button).Run(0.1);
        stage.Tap(button).Settle();  // in his eagerness
        ASSERT_TRUE(TheGame().IsPlaying());
    }
    // Plays up to a long tile that has its rows to itself.
    Tile& ReachLongTile(int length) {
        const auto isWanted = [&] {
            const std::vector<Tile*> tiles = Waiting();
            return tiles.size() > 1 && tiles[0]->Data().totalLength == length &&
                   tiles[1]->Data().line >= tiles[0]->Data().line + length;
        };
        while (!isWanted()) pianist.PlayNext();
        // Frees the Pianist's fingers, so that none still holds an earlier tile while the test
        // measures this one.
        pianist.LiftAll();
        AwaitInReach(stage, *Waiting().front());
        return *Waiting().front();
    }
    GameStage stage;
    // Declared after the stage, because it keeps a reference to it and members are built in this
    // order.
    Pianist pianist{stage};
};

TEST_F(PianoGame, QuickTapsQueueUpAndATileOutOfTurnEndsTheGame) {
    Begin("classic");
    const float start = RowOf(*Waiting().front()).Y();
    for (int taps = 0; taps < 4; ++taps) stage.Tap(Head(*Waiting().front()));
    // The taps come faster than the rows glide, so the board still lags behind; a second later it
    // has caught up.
    EXPECT_GT(RowOf(*Waiting().front()).Y(), start + 100);
    stage.Run(1);
    EXPECT_NEAR(RowOf(*Waiting().front()).Y(), start, 0.1);
    const glm::vec2 first = Head(*Waiting()[0]);
    // The upper tile is tapped first and ends the game. The lower one, tapped after it, must not
    // score any more, so the score stays at 4.
    stage.Tap(Head(*Waiting()[1])).Tap(first).See("PianoTilesGameOverPanel");
    EXPECT_EQ(TheGame().Score(), 4);
    EXPECT_FALSE(stage.Has("PianoTilesHUDPanel"));
}

TEST_F(PianoGame, AKeyThatIsHitGoesAsItWasAndATouchedBlankTurnsRed) {
    Begin("classic");
    const auto picture = [](const Tile& tile) { return tile.node.InSubtree<Image>()->sprite; };
    const Tile& hit = *Waiting().front();
    const std::string before = picture(hit);
    pianist.PlayNext();
    EXPECT_EQ(picture(hit), before);
    // Lets the board move down before a blank is picked beside the next tile.
    stage.Run(0.3);
    const Tile& blank = WhiteBeside(*Waiting().front());
    stage.Tap(Head(blank));
    EXPECT_EQ(picture(blank), "piano/wrong");
}

TEST_F(PianoGame, ALongTileCountsTheRowsForWhichItsOwnFingerHoldsIt) {
    Begin("endless");
    Tile& held = ReachLongTile(3);
    int before = TheGame().Score();
    // Finger 5 holds while another taps the same tile; that second finger must neither score nor
    // end the hold.
    stage.Press(Head(held), 5).Tap(Head(held));
    stage.Await("the line takes it", [&] { return !held.IsHolding(); }).Lift(5);
    // One point for the press and two for the rows held after it.
    EXPECT_EQ(TheGame().Score(), before + 3);

    Tile& brief = ReachLongTile(2);
    before = TheGame().Score();
    stage.Tap(Head(brief)).Await("it has passed", [&] { return RowOf(brief).HasPassed(); });
    // Letting go early costs the remaining rows but is not a miss.
    EXPECT_EQ(TheGame().Score(), before + 1);
    EXPECT_TRUE(TheGame().IsPlaying());
}

TEST_F(PianoGame, WhoFirstLooksAtTheBoardHasLostNothing) {
    Begin("endless");
    stage.Run(1);
    pianist.PlayNext();
    EXPECT_EQ(TheGame().Score(), 1);
    EXPECT_TRUE(TheGame().IsPlaying());
}

TEST_F(PianoGame, QuickFingersSoonHaveTheirHandsFull) {
    Begin("endless");
    const double start = stage.Now();
    while (TheGame().Score() < 20) pianist.PlayNext();
    EXPECT_LT(stage.Now() - start, 20);
}

TEST_F(PianoGame, AMissedRowComesBackToTheLineAlsoAfterALongFrame) {
    Begin("endless");
    while (TheGame().Score() < 500) pianist.PlayNext();
    EXPECT_EQ(stage["countDown"].Text(), "7.250");
    pianist.LiftAll();
    const TileRow& missed = RowOf(*Waiting().front());
    // At 7.25 rows a second, a frame of 0.33 s moves the board by about 2.4 rows, so the missed
    // row lands well below the line and has to glide back up.
    stage.frameSeconds = 0.33;
    stage.See("PianoTilesGameOverPanel");
    EXPECT_NEAR(missed.Y(), TheGame().GetDisappearLineLocalY(), 0.1);
    // Rows have to be reused; after 500 points the board would otherwise be full of them.
    EXPECT_LE(missed.node.Parent()->Children().size(), 16u);
}

TEST_F(PianoGame, APauseTakesNoTapsAndLeavingThePhoneIsOne) {
    Begin("endless");
    stage.Suspend(5s);
    const Tile& next = *Waiting().front();
    const glm::vec2 place = Head(next);
    stage.Run(3);
    stage.Tap(place);
    EXPECT_EQ(Head(next), place);
    EXPECT_FALSE(next.IsHit());
    // The second suspension falls into the fade and has to bring the full pause back.
    stage.Tap("resume").Suspend(5s);  // while the veil lifts
    stage.Run(1);
    EXPECT_EQ(Head(next), place);

    const glm::vec2 button = stage.Middle("resume");
    // The second tap comes 0.15 s later, while the veil still fades and covers the board.
    stage.Tap(button).Run(0.15);
    stage.Tap(button).Gone("resume");
    ASSERT_TRUE(TheGame().IsPlaying()) << "the second of a double tap meets no tile";
    pianist.PlayNext();
    EXPECT_EQ(TheGame().Score(), 1);
}

TEST_F(PianoGame, AQuestionOverTheBoardIsAPauseToo) {
    Begin("endless");
    const Tile& next = *Waiting().front();
    stage.Open("MiniGameFeedbackPanel");
    const glm::vec2 place = Head(next);
    stage.Run(5);
    stage.Tap("关闭").Gone("MiniGameFeedbackPanel").Run(3);
    // Closing the question does not resume the game; that takes a tap on the button.
    EXPECT_EQ(Head(next), place);
    stage.Tap("resume").Gone("resume");
    pianist.PlayNext();
    EXPECT_EQ(TheGame().Score(), 1);
}

TEST_F(PianoGame, TheResultOutlastsFingersThatGoOnWhenTheTimeIsUp) {
    Begin("classic");
    stage.frameSeconds = 0.1;
    stage.See("PianoTilesGameOverPanel", 70);
    stage.frameSeconds = 1 / 60.0;
    // Taps in the first moments of the result page must not start a new game, though the same
    // button works right after.
    for (int taps = 0; taps < 4; ++taps) stage.TapNow("replay").Run(0.15);
    EXPECT_FALSE(TheGame().IsPlaying());
    stage.Tap("replay");
    EXPECT_TRUE(TheGame().IsPlaying());
}

TEST_F(PianoGame, ADoubleTapOnTheWayToTheModesStartsNone) {
    Begin("classic");
    stage.frameSeconds = 0.1;
    stage.See("PianoTilesGameOverPanel", 70);
    stage.frameSeconds = 1 / 60.0;
    stage.Settle();
    const glm::vec2 place = stage.Middle("modes") - glm::vec2(0, stage["modes"].node.Size().y / 4);
    stage.Tap(place).Run(0.3);
    // By now another page may lie under the same spot, and this tap must not choose a mode there.
    stage.Tap(place).Run(1);
    EXPECT_FALSE(TheGame().IsPlaying());
    stage.Tap("classic");
    EXPECT_TRUE(TheGame().IsPlaying());
}

TEST_F(PianoGame, APopUpWaitsForTheTown) {
    Begin("classic");
    stage.server.Push(Rich, "MANAGEMENT_INCOME", R"({"balanceAfter":500,"coin":11,"isOffline":true})");
    stage.Run(2);
    EXPECT_FALSE(stage.Has("离线收益"));
    stage.Tap("pause");
    MiniGames::ReturnHome();
    stage.See("离线收益");
    // He left during a pause, so time has to run again in the town.
    EXPECT_EQ(stage.App().clocks.TimeScale(), 1);
}

TEST(InGameScreen, OpensWithoutABandstandAroundIt) {
    // There is no game manager here; the test passes if the screen opens and runs without one.
    GameStage stage;
    stage.Open("PianoTilesHUDPanel").Run(0.5);
}

}  // namespace
}  // namespace PianoTiles
