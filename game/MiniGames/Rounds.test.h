#pragma once
#include "GameStage/GameStage.h"
#include "MiniGames/MiniGames.road.h"
#include "MiniGames/Scene/Round.h"
#include "ReZazerove/ConfigRegistry.h"
#include "graphics/Rect.h"
#include "ui/Interface.h"

// What can go wrong in a round, tried in every game. A game adds itself by a row:
//
//     INSTANTIATE_TEST_SUITE_P(Diner, RoundTroubles, testing::Values(RoundRow{.venue = Diner, .win = …}));
namespace MiniGames::Road {

// Where a board lies on the screen, and the room that its screen leaves it.
struct BoardPlace {
    engine::Box board, room;
    bool fills = true;  // it would be larger if it could
};

inline engine::Box OnScreen(GameStage& stage, const engine::Node& node, const engine::Box& area) {
    return {stage.Ui().ToScreen(node, area.min), stage.Ui().ToScreen(node, area.max)};
}
inline engine::Box OnScreen(GameStage& stage, const engine::Node& node) {
    return OnScreen(stage, node, node.Area());
}
// For a board that its parent holds: the node that is as large as it.
inline std::function<BoardPlace(GameStage&)> InItsFrame(const char* board) {
    return [board](GameStage& stage) -> BoardPlace {
        const engine::Node& node = stage[board].node;
        return {OnScreen(stage, node), OnScreen(stage, *node.Parent())};
    };
}

struct RoundRow {
    const char* venue;
    int level = 1;
    std::function<void(GameStage&)> win;                    // from the start of a round, up to the last tap
    std::function<void(GameStage&)> spoil = {}, mend = {};  // from here on no board can be made; and again
    const char* complaint = "";                             // of the log about such a board
    std::function<BoardPlace(GameStage&)> board = {};       // none: there is nothing to see
    bool canBeLost = true;
    std::function<void(GameStage&)> install = {};  // for a scene that only a test has

    friend void PrintTo(const RoundRow& row, std::ostream* out) { *out << row.venue; }
};

// What a data file says, for a test to change.
template <class T>
T& Authored(const char* path) {
    return const_cast<T&>(*ConfigRegistry::Get<T>(path));
}

struct RoundTroubles : testing::TestWithParam<RoundRow> {
    void SetUp() override {
        stage.frameSeconds = 0.04;
        stage.LogInAs(Rich);
        Arrive();
    }
    void Arrive() {
        if (GetParam().install) GetParam().install(stage);
        if (HasMatches()) Arrange(stage, GetParam().venue, GetParam().level);
        GoToVenue(stage, GetParam().venue);
    }
    void Play() {
        StartRound(stage);
        AwaitTaps();
    }
    void AwaitTaps() {
        stage.Await("taps count", [this] { return TheRound().TakesTaps(); });
    }
    bool HasMatches() const { return SceneDataService::Current().GetSceneIdByName(GetParam().venue) > 0; }
    Round& TheRound() { return *Round::Instance(); }
    std::string Results() {
        std::string all;
        for (const Json& match : Matches(stage)) all += *match["result"].AsText() + " ";
        return all;
    }
    int64_t Energy() { return *stage.Account()["energy"]["value"].To<int64_t>(); }
    GameStage stage;
};

TEST_P(RoundTroubles, AWinIsKeptFromTheLastTapOn) {
    if (!HasMatches()) GTEST_SKIP() << "nothing of it leaves the scene";
    std::string results;
    for (const double later : {0.0, 0.4, 1.5}) {
        Play();
        GetParam().win(stage);
        stage.Run(later);
        stage.Kill();
        stage.Restart();
        stage.Arrive().Run(1);
        EXPECT_EQ(Results(), results += "win ") << "killed " << later << " s after the last tap";
        if (later < 1) Arrive();
    }
}

TEST_P(RoundTroubles, ABoardThatCannotBeMadeCostsNothing) {
    if (!GetParam().spoil) GTEST_SKIP() << "no way to spoil a board";
    Play();
    Pause(stage);
    GetParam().spoil(stage);
    stage.Expect(GetParam().complaint);
    const int64_t energy = Energy();
    stage.Tap("PausePanel/restart").SeeToast("这一局没能摆好，请再试一次").See("StartPanel");
    stage.Settle();
    EXPECT_EQ(TheRound().CurrentPhase(), Round::Phase::Idle);
    GetParam().mend(stage);
    stage.Tap("start").Gone("StartPanel");
    AwaitTaps();
    EXPECT_EQ(Results(), HasMatches() ? " " : "");
    EXPECT_EQ(Energy(), energy);
}

// The window takes none while it comes up.
TEST_P(RoundTroubles, ATapThatWasMeantForTheBoardAnswersNoOffer) {
    if (!GetParam().canBeLost) GTEST_SKIP() << "it cannot be lost";
    Play();
    stage.frameSeconds = 0.25;
    stage.RunUntil([this] { return TheRound().CurrentPhase() == Round::Phase::Lost; }, 600);
    stage.frameSeconds = 0.02;
    for (const char* button : {"revive", "restart", "revive", "restart"})
        stage.TapNow("FailPanel/" + std::string(button)).Run(0.12);
    EXPECT_TRUE(stage.Has("FailPanel") && !stage.Has("MiniGameAdPopupWindow"));
    EXPECT_EQ(Results(), HasMatches() ? " " : "");
    Revive(stage);
    AwaitTaps();
}

TEST_P(RoundTroubles, TheBoardFollowsTheScreen) {
    if (!GetParam().board) GTEST_SKIP() << "no board is seen";
    Play();
    const auto expectInItsRoom = [this](const char* when) {
        stage.Run(0.1);
        const auto [board, room, fills] = GetParam().board(stage);
        const glm::vec2 low = board.min - room.min, high = room.max - board.max, free = low + high;
        EXPECT_GT(std::min({low.x, low.y, high.x, high.y}), -3) << "it is too large " << when;
        EXPECT_TRUE(!fills || std::min(free.x, free.y) < 5) << "it could be larger " << when;
        EXPECT_TRUE(TheRound().TakesTaps()) << when;
    };
    expectInItsRoom("at first");
    stage.Resize({1080, 2400});
    expectInItsRoom("on a tall phone");
    stage.Resize({768, 1024});
    expectInItsRoom("on a tablet");
    stage.Ui().SetScreen({768, 1024}, {.top = 60, .bottom = 40});  // there the height limits every board
    expectInItsRoom("below a notch");
    GetParam().win(stage);
    stage.See("WinPanel");
}

// Covered and put away in every phase; the hand never points where no tap counts.
TEST_P(RoundTroubles, ARoundThatWasHeldAllAlongCanBeWon) {
    const auto interrupt = [this] {
        if (TheRound().CurrentPhase() == Round::Phase::Idle) return;
        stage.Open("MiniGameFeedbackPanel");
        stage.Suspend(20s);
        EXPECT_TRUE(TheRound().IsHeld());
        EXPECT_FALSE(TheRound().TakesTaps() || MiniGameGuide::IsShowing());
        Panels::Close("MiniGameFeedbackPanel");
        stage.Gone("MiniGameFeedbackPanel");
    };
    if (HasMatches()) Arrange(stage, GetParam().venue, 1);  // where the hand points
    stage.Tap("start");
    interrupt();
    stage.Run(0.3);
    interrupt();
    AwaitTaps();
    interrupt();
    AwaitTaps();
    stage.Run(3);
    Pause(stage);
    stage.Tap("PausePanel/resume");
    for (int frame = 0, early = 0; frame < 60; ++frame, stage.Frame()) {
        early = MiniGameGuide::IsShowing() && !TheRound().TakesTaps() ? early + 1 : 0;
        ASSERT_LT(early, 3) << "the hand points while no tap counts";
        ASSERT_TRUE(TheRound().IsHeld() || !stage.Has("PausePanel")) << "the game runs behind the pause window";
    }
    GetParam().win(stage);
    stage.See("WinPanel");
    stage.Run(1);
    EXPECT_EQ(Results(), HasMatches() ? "win " : "");
}

}  // namespace MiniGames::Road
