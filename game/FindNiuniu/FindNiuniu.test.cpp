/*
 * Checks the rounds of the puzzle from the outside: gestures, revivals, restarts, help, energy and
 * starts that are broken off. The shared RoundTroubles suite gets a row that tells it how to win
 * here and how to spoil and mend the tables. The CowRounds tests drive a GameStage by taps or by
 * events, then compare the manager's board, lives, clock and level.
 */
#include "FindNiuniu/FindNiuniu.road.h"

#include <pugixml.hpp>

#include "MiniGames/Rounds.test.h"

namespace FindNiuniu {
namespace {
using namespace Road;

void PublishLevels(bool areThere) {
    // Without the second file its document stays empty, so Apply reads no level at all and a start
    // fails with the complaint named below.
    pugi::xml_document config, levels;
    config.load_file("content/tables/FindNiuNiu/FindNiuNiuConfig.xml");
    if (areThere) levels.load_file("content/tables/FindNiuNiu/Normal/FindNiuNiuNormal_0001.xml");
    FindNiuniuConfigService::Current().Apply({config.document_element(), levels.document_element()});
}

INSTANTIATE_TEST_SUITE_P(Pasture, RoundTroubles,
                         testing::Values(RoundRow{.venue = Pasture,
                                                  .win = [](GameStage& stage) { FindCows(stage); },
                                                  .spoil = [](GameStage&) { PublishLevels(false); },
                                                  .mend = [](GameStage&) { PublishLevels(true); },
                                                  .complaint = "第 1 关配置缺失",
                                                  .board = [](GameStage& stage) -> BoardPlace {
                                                      const Node& field = stage["field"].node;
                                                      return {OnScreen(stage, field),
                                                              OnScreen(stage, *field.Parent()->Parent())};
                                                  }}));

struct CowRounds : testing::Test {
    void Begin(int level) {
        GoToVenue(stage.LogInAs(Rich), Pasture);
        // The level comes before the start, because loading a round looks it up once and builds
        // the board from it.
        TheGame().SetCurrentLevel(level);
        StartRound(stage);
        stage.Run(0.6);
    }
    Cells Crosses() const { return TheGame().Board()->CellsMarked(CellMark::Cross); }
    GameStage stage;
};

TEST_F(CowRounds, TapsDragsAndDoubleTapsAreToldApart) {
    Begin(2);
    // The pause keeps the next tap on cell 0 from making a double tap, so that one takes the cross
    // back. Taps on 0 and 1 in a row are no pair either, which leaves a cross on 1 alone.
    stage.Tap(Cell(stage, 0)).Run(0.4);
    stage.Tap(Cell(stage, 0)).Tap(Cell(stage, 1));
    EXPECT_EQ(Crosses(), Cells({1}));

    // Cells 6 to 8 must be crossed too, though the pointer is never reported there.
    stage.Drag(Cell(stage, 5), Cell(stage, 9), 0.01).Tap(Cell(stage, 24));  // in one leap; the next tap counts
    EXPECT_EQ(Crosses(), Cells({1, 5, 6, 7, 8, 9, 24}));
    // The stroke begins on a cross, so it erases as a whole: 6, 7 and 8 go, and coming back to 6
    // does not set it again.
    stage.Press(Cell(stage, 6)).Slide(Cell(stage, 8)).Slide(Cell(stage, 6)).Lift();  // erases, and is no tap
    EXPECT_EQ(Crosses(), Cells({1, 5, 9, 24}));
    // Each finger crosses its own cell, 10 and 13, while 11 and 12 between them stay free.
    stage.Press(Cell(stage, 10)).Press(Cell(stage, 13), 1).Lift(1).Lift();  // two fingers are no drag
    EXPECT_EQ(Crosses(), Cells({1, 5, 9, 10, 13, 24}));
    EXPECT_EQ(TheGame().LifeLeft(), 5);

    const int wrong = Hidden(false).front();
    Reveal(stage, wrong);
    // Opening the same wrong cell again is free: five lives become four, not three.
    Reveal(stage, wrong);
    EXPECT_EQ(TheGame().LifeLeft(), 4);

    stage.frameSeconds = 0.2;  // a quick double tap on a slow phone
    const int cow = Hidden(true).front();
    const glm::vec2 place = Cell(stage, cow);
    // Both taps are handed over before a frame runs, so the game gets them all at once and must
    // still see a double tap.
    for (int taps = 0; taps < 2; ++taps) stage.Ui().pointers.Down(1, place), stage.Ui().pointers.Up(1, place);
    stage.Run(1);
    EXPECT_TRUE(TheGame().Board()->IsRevealed(cow));
    stage.frameSeconds = 0.2;  // the picture stutters: a cross, taken back after 0.4 s, costs nothing
    Reveal(stage, Hidden(false).front());
    EXPECT_EQ(TheGame().LifeLeft(), 4);
}

TEST_F(CowRounds, OnlyTheRevivalThatFitsTheLossGoesOn) {
    Begin(2);
    LoseAllLives(stage);
    const float time = TheGame().TimeLeft();
    // The revival for lost time must not help someone who has run out of lives; further down the
    // same is tried the other way round.
    EventCenter::Trigger(RoundEvents::Revive);
    EXPECT_FALSE(TheGame().IsPlaying());
    Revive(stage, "FailPanel2");
    EXPECT_EQ(TheGame().LifeLeft(), 2);
    // A revival of lives leaves the clock as it was, apart from the moment spent in the windows.
    EXPECT_NEAR(TheGame().TimeLeft(), time, 1);
    LetTimeRunOut(stage);
    EventCenter::Trigger(RoundEvents::ReviveLife);
    EXPECT_FALSE(TheGame().IsPlaying());

    Revive(stage);
    FindCows(stage);
    stage.See("WinPanel");
    // The win has already moved the manager's level on to 3, so the label has to come from the
    // round's own config.
    EXPECT_EQ(stage["GamePanel/level"].Text(), "第2关") << "that of the board which he still sees";
}

TEST_F(CowRounds, TheClockRunsAfterARestartFromAnyWindow) {
    const auto expectRunning = [&](const char* panel) {
        GiveUpAndRestart(stage, panel);
        stage.Run(2);
        // A clock still held by the pause or the loss would show the full limit here instead of
        // two seconds less.
        EXPECT_NEAR(TheGame().TimeLeft(), TheGame().TimeLimit() - 2, 0.5) << panel;
    };
    Begin(2);
    Pause(stage);
    expectRunning("PausePanel");
    LoseAllLives(stage);
    expectRunning("FailPanel2");
}

TEST_F(CowRounds, ShownCowsAreCountedAndTheLastLevelStays) {
    // Loading clamps 999 to the last playable level.
    Begin(999);
    // One tap more than the three shown cows that a round allows, so the fourth gets the notice
    // and places nothing.
    for (int taps = 0; taps < 4; ++taps) stage.Tap("show");
    stage.See("提示次数已用完");
    EXPECT_EQ(TheGame().Board()->FoundCowCount(), 3);
    FindCows(stage);
    NextLevel(stage);
    // Holds as long as the general config does not set a level count below the highest level in
    // the table.
    EXPECT_EQ(TheGame().CurrentLevel(), FindNiuniuConfigService::Current().MaxLevel());
    EXPECT_EQ(TheGame().Board()->FoundCowCount(), 0);
}

TEST_F(CowRounds, AskForEnergy) {
    // The energy is taken away before the login, so the game starts out with none.
    stage.server.Change(Rich, R"({"energy":{"value":0}})");
    GoToVenue(stage.LogInAs(Rich), Pasture);
    stage.Tap("StartPanel/start").See("StaminaWindow");
    EXPECT_FALSE(TheGame().IsPlaying());
}

TEST_F(CowRounds, NoWinPanelFollowsHimToTheStart) {
    Begin(1);
    FindCows(stage);
    // Comes within the half second between the last cow and the win panel; the second that follows
    // would be long enough for the panel to appear.
    EventCenter::Trigger(RoundEvents::ReturnStart);
    stage.Run(1);
    EXPECT_FALSE(stage.Has("WinPanel"));
    StartRound(stage);
    stage.Tap("hint");
    // The win on level 1 counts although its panel was never shown, so the new round is level 2.
    EXPECT_EQ(TheGame().CurrentConfig().level, 2);
}

TEST_F(CowRounds, AStartThatWaitsForItsTablesEndsWhenHeGoesBack) {
    MapRoad::TapHouse(stage.LogInAs(Rich), Pasture);
    stage.Await("the tables are on their way", [] { return FindNiuniuConfigService::Current().IsLoading(); });
    // The start hangs on the tables that are still loading. Going back must end it, so that no
    // board appears once they have arrived.
    EventCenter::Trigger(MyEventType::GameStart);
    EventCenter::Trigger(RoundEvents::ReturnStart);
    stage.Run(2);
    EXPECT_TRUE(FindNiuniuConfigService::Current().IsLoaded());
    EXPECT_FALSE(TheGame().Board());
}

}  // namespace
}  // namespace FindNiuniu
