/*
 * Plays a minimal mini-game through the real panels against a local server that can be told to
 * delay, refuse or lose its answers, and checks both what the player sees and what the server has
 * recorded. Install puts the game's scene under the cafe's name, and the Venue fixture logs a
 * player in and arranges his level and energy before a test begins. A test then starts a round,
 * ends it by calling Win or Lose on the Game, and compares the panels with the list of matches and
 * the energy kept by the server. Troubles stay in force until they are used up or forgotten, so
 * the order of trouble, tap and recovery is the substance of most tests here. The last tests need
 * no server and check single parts of a scene by their numbers.
 */
#include "GameStage/Senses.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Rounds.test.h"
#include "MiniGames/Scene/BoardFrame.h"
#include "MiniGames/Scene/PictureEffects.h"
#include "MiniGames/Scene/SceneSettings.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazerove/Contracts/Energy.h"
#include "core/Inventory.h"
#include "device/TestDevice.h"
#include "graphics/LatePicture.test.h"
#include "localserver/World.h"
#include "ui/widgets/Image.h"
#include "uitesting/InterfaceStage.h"

namespace MiniGames {
namespace {
using namespace Road;

// Enter opens a match and Settle reports how it ended. Tests aim their troubles at one of the two,
// so that a start can fail while a result still arrives, and the other way round.
constexpr const char *Cafe = "咖啡厅", *Enter = "/game/scene/{id}/enter", *Settle = "/game/scene/minigame-cleared";
// Tests compare the amount owned under this code with the coin balance that UserDataService holds,
// to see that both sides agree after a reward.
constexpr const char* Coin = "03302";

// The least that is a game: it is won and lost when the test says so.
class Game : public Round {
public:
    using Round::Lose, Round::Win;
    // While set, Load throws before it touches anything else. The thrown text is the complaint
    // that the RoundTroubles row below expects.
    bool isSpoilt = false;
    // The level of each load that succeeded, in order. A restart or a next level adds an entry; a
    // revival goes through GoOn and adds none, which is how tests tell the two apart.
    std::vector<int32_t> played;
    DESCRIBE(Game, Round)

protected:
    // The level is noted only after the check for a spoilt game, so a failed load leaves no trace
    // in played. The time-up handler is set before the clock starts, so the clock never runs
    // without one.
    Task Load() override {
        if (isSpoilt) throw std::runtime_error("spoilt");
        played.push_back(level);
        clock.onTimeUp = {this, [this] { Lose(Loss::Time); }};
        clock.Start(90);
        return {};
    }
    // Going on keeps the board and the running clock and only adds 30 to it. Nothing is loaded
    // again.
    void GoOn() override { clock.Add(30); }
};

// The venue given here must be the string under which Install serves the scene, since tests also
// use it to travel and to arrange the level.
class GameSessionController : public MiniGameSessionController {
public:
    GameSessionController() : MiniGameSessionController({.venue = Cafe, .playsFirstMeets = false}) {}
    DESCRIBE(GameSessionController, MiniGameSessionController)
};

// The names in this markup are what the tests look up, as in GamePanel/back, items/Num or warning.
// The one item, 金币, is also the key by which its use is signalled and counted.
constexpr const char* Scene = R"(<Node>
  <Use screen="MiniGames/Venue" hue="sun" backdropSprite="places/diner-inside"/>
  <MiniGamePanelBase name="GamePanel" active="false" anchor="fill" pauseButton="pause" backToStartButton="back" homeButton="home" itemButtons="items">
    <Use screen="MiniGames/Backdrop"/>
    <Use screen="MiniGames/TopBar"/>
    <Use screen="MiniGames/Countdown" screenWarningTip="warning"/>
    <ItemButtons name="items" style="item-bar" enableIdleHint="true" idleHintKey="道具">
      <entries><item titleKey="金币" descriptionKey="小镇上通用的货币。" icon="icons/coin"/></entries>
    </ItemButtons>
    <Use screen="MiniGames/ScreenWarning"/>
  </MiniGamePanelBase>
  <CollectionPanelBase name="CollectionPanel" active="false" anchor="fill">
    <animationConfig style="as-steady-window"/>
    <Use screen="MiniGames/Collection"/>
    <entries><item title="金币" icon="icons/coin"/></entries>
  </CollectionPanelBase>
  <Game with="GameSessionController"/>
</Node>)";

// The types are registered before the markup is parsed, because the markup mentions them by name.
// This has to be done again for an application that has been restarted.
void Install(GameStage& stage) {
    Application& app = stage.App();
    app.types.Add<Game, GameSessionController>("Test");
    const TemplateRef scene = app.Service<Templates>().Parse(Scene, "test", "Test");
    // The former source is copied into the lambda before the assignment replaces it, so names
    // other than the cafe's still reach it.
    app.scenes.source = [scene, others = app.scenes.source](const std::string& name) -> Scenes::Builder {
        return name == Cafe ? [scene](Node& root) { scene->Instantiate(root); } : others(name);
    };
}
// Needs a venue that has been loaded, since the Game comes with the scene. A new visit brings a
// new Game with an empty played list, so the reference must not be kept across a change of scene.
Game& GameOf(const GameStage& stage) {
    return *stage.App().world.First<Game>();
}

// Runs the shared suite of troubles with this smallest game. The complaint must stay equal to the
// text that Load throws.
INSTANTIATE_TEST_SUITE_P(Smallest, RoundTroubles,
                         testing::Values(RoundRow{.venue = Cafe,
                                                  .win = [](GameStage& stage) { GameOf(stage).Win(); },
                                                  .spoil = [](GameStage& stage) { GameOf(stage).isSpoilt = true; },
                                                  .mend = [](GameStage& stage) { GameOf(stage).isSpoilt = false; },
                                                  .complaint = "spoilt",
                                                  .install = Install}));

// Begins each test in a fresh stage, logged in as Rich and with the game installed, but not yet in
// the venue. Tests call Start, or GoToVenue first when something must happen before the round.
struct Venue : testing::Test {
    void SetUp() override {
        stage.frameSeconds = 0.05;
        stage.LogInAs(Rich);
        InstallGame();
        // Level 5 and 28 energy. A round costs 5, so the first start leaves 23, and a fourth one
        // leaves 8.
        Arrange(stage, Cafe, 5, 28);
    }
    void InstallGame() { Install(stage); }
    void Start() { GoToVenue(stage, Cafe), StartRound(stage); }
    Game& TheGame() { return GameOf(stage); }
    // Refuses whatever is asked, so many times that it lasts until ForgetTroubles is called.
    void BreakTheLine() { stage.server.Refuse("*", "", {.status = 503, .times = 100'000}); }
    // Leaves the player with a used ticket whose effect the game cannot yet learn. The 5 energy
    // pay for exactly one round, so restarting after the loss must open the StaminaWindow.
    void UseATicketWhoseEnergyIsNotHeardOf() {
        stage.server.Change(Rich, R"({"bag":{"09001":3}})");
        Arrange(stage, Cafe, 5, 5);
        Start();
        TheGame().Lose(Round::Loss::Time);
        stage.Tap("FailPanel/restart").See("StaminaWindow/useTicket");
        // Requests already under way must finish first. Otherwise the refusal that follows could
        // hit them and not the question that comes after the ticket.
        stage.Settle();
        stage.server.Refuse("/game/energy/settle", "", {.status = 503, .times = 1000});
        stage.Tap("useTicket").SeeToast("使用成功");
    }
    // The server's own figure. EnergyState holds what the client believes, and several tests
    // depend on the two differing for a while.
    int64_t Energy() { return *stage.Account()["energy"]["value"].To<int64_t>(); }
    // Writes each match as its level and result with a space after it. A match still open has an
    // empty result, so "5win 6 " means level 5 won and level 6 being played.
    std::string Results() {
        std::string all;
        for (const Json& match : Matches(stage)) all += match["level"].Print() + *match["result"].AsText() + " ";
        return all;
    }
    GameStage stage;
};

TEST_F(Venue, ARoundStartsOnlyWhenItIsPaidForAndAtTheServersLevel) {
    // The answer about the level takes longer than the whole start, so the round has to take its
    // level from the answer to Enter.
    stage.server.Delay("/game/scene/{id}/progress", 8s);
    stage.server.Delay(Enter, 2s);
    GoToVenue(stage, Cafe);
    // The second tap on start and the tap on home fall while the first is being paid for, and
    // neither may have an effect.
    stage.Tap("start").TapNow("start").TapNow("StartPanel/home").Run(1);
    EXPECT_TRUE(TheGame().played.empty());
    EXPECT_TRUE(stage["waiting"].Visible());
    // Checked in each frame, because a button that comes alive for a single frame would allow a
    // second payment.
    for (; stage.Has("StartPanel"); stage.Frame()) ASSERT_FALSE(stage["start"].As<Button>().interactable);
    Win(stage, [&] { TheGame().Win(); });
    // Eight more seconds carry the test past the delayed progress answer, which by now speaks of a
    // level already won and must not set him back.
    stage.Picture("win").Run(8);  // the level that was asked for first comes last
    EXPECT_EQ(stage["WinPanel/preview"].As<RewardItemElement>().ItemCode(), "01201");
    EXPECT_EQ(Energy(), 23);
    EXPECT_EQ(EnergyState::TryGet()->Energy, 23);
    EXPECT_EQ(stage["GamePanel/level"].Text(), "第5关") << "that of the board which he still sees";
    stage.Tap("WinPanel/close").See("StartPanel/第6关");
    StartRound(stage);
    EXPECT_EQ(stage["GamePanel/level"].Text(), "第6关");
    EXPECT_EQ(TheGame().played, (std::vector{5, 6}));

    // With a slow settlement the start panel first offers the level just won, then moves to the
    // next without a tap once the answer is there.
    stage.server.Delay(Settle, 6s);
    TheGame().Win();
    stage.Tap("WinPanel/close").See("StartPanel/第6关");
    stage.See("StartPanel/第7关");
}

TEST_F(Venue, OnACutLineHisLevelIsUnknownAndNotTheFirst) {
    stage.server.Refuse("/game/scene/{id}/progress", "", {.status = 503, .times = 100'000});
    GoToVenue(stage, Cafe);
    // The panel shows a placeholder and no number, since a guessed level 1 would look like lost
    // progress.
    EXPECT_EQ(stage["StartPanel/level"].Text(), "第--关");
    stage.server.ForgetTroubles();
    stage.See("第5关", 20);
}

TEST_F(Venue, HasADoorOfItsOwn) {
    // Reads the door in the middle of the journey, then waits for the scene, so that the next call
    // starts with no loading under way. The place is empty when the door carries no label.
    const auto doorOnTheWayTo = [&](const std::string& scene) {
        SceneTransitionManager::Instance()->LoadSceneAsync(scene, SceneTransitionAnimations::Fade);
        stage.Run(0.2);
        const std::string place = stage.Has("ShopDoor/place") ? stage["ShopDoor/place"].Text() : "";
        const std::string door = stage["ShopDoor/door"].As<Image>().Own()->name + " " + place;
        stage.Await("the scene", [] { return !SceneTransitionManager::Instance()->IsLoading(); });
        return door;
    };
    EXPECT_EQ(doorOnTheWayTo(Cafe), "doors/cafe 咖啡厅");
    EXPECT_EQ(doorOnTheWayTo("MainScene"), "doors/town 小镇");
    EXPECT_EQ(doorOnTheWayTo("LoadingScene"), "doors/town ") << "he does not enter the town, but logs in";
}

// It comes while the last move is still to be seen.
TEST_F(Venue, AWonRoundWaitsForTheQuestionToLogInAgain) {
    Start();
    // The last move takes a second, which gives the refusal with 401 time to arrive before the win
    // panel is due.
    TheGame().lastMove = []() -> Task { co_await Seconds(1); };
    stage.server.Refuse("*", "", {.status = 401, .times = 100'000});
    TheGame().Win();
    stage.See("SelectionsWindow");
    // Twice as long as the last move, so the panel would have shown by now if it did not wait for
    // the login.
    stage.Run(2);
    EXPECT_FALSE(stage.Has("WinPanel"));
}

TEST_F(Venue, NobodyWaitsForThePictureOfWhatAWinBrings) {
    Start();
    const auto pictures = [this] {
        std::vector<std::string> names = stage.App().Service<Inventory>().Names();
        std::erase_if(names, [](const std::string& name) { return !name.starts_with("textures/"); });
        return names;
    };
    // Taken after the round has started and before the win. An equal list afterwards means that
    // the win panel had to load no texture of its own.
    const std::vector<std::string> before = pictures();
    TheGame().Win();
    stage.See("WinPanel/preview");
    EXPECT_EQ(pictures(), before);
}

TEST_F(Venue, AWinAndALossHaveJinglesOfTheirOwn) {
    GoToVenue(stage, Cafe);
    stage.Tap("start").Await("the round", [this] { return !TheGame().played.empty(); });
    const auto alpha = [this](const char* part) { return stage[part].As<CanvasGroup>().Alpha(); };
    // The offer must be gone while the panel around it is still more than half visible, which
    // proves that the two fade one after the other.
    stage.Await("the cover has faded", [&] { return alpha("StartPanel/offer") == 0; });
    EXPECT_GT(alpha("StartPanel"), 0.5f) << "the room fades after it";
    stage.Gone("StartPanel", 0.5);
    const Senses loss(stage);
    TheGame().Lose(Round::Loss::Time);
    stage.See("FailPanel");
    // The jingle takes the place of the common sound and does not come on top of it, hence one of
    // the first and none of the second.
    EXPECT_TRUE(loss.Times("lost") == 1 && loss.Times("refuse") == 0);
    Revive(stage);
    const Senses win(stage);
    Win(stage, [&] { TheGame().Win(); });
    EXPECT_TRUE(win.Times("won") == 1 && win.Times("success") == 0);
}

TEST_F(Venue, AStartThatComesTooLateBeginsNoRoundAndTheNextOnePlaysIt) {
    // Energy for exactly two rounds, one for each pass of the loop. Any double payment would leave
    // the second pass without enough.
    Arrange(stage, Cafe, 5, 10);
    GoToVenue(stage, Cafe);
    for (const bool goesHome : {false, true}) {
        SCOPED_TRACE(goesHome);
        const double began = stage.Now();
        const std::string before = Results();
        // Only the answer is lost: the server opens the match and takes its price. The 0.3 seconds
        // let that one request through before the whole line breaks and the repeats fail too.
        stage.server.Cut(Enter);
        stage.Tap("start").Run(0.3);
        BreakTheLine();
        stage.SeeToast("网络异常，开局失败，请重试", 15).See("StartPanel");
        EXPECT_NEAR(stage.Now() - began, 10, 1);
        if (goesHome) GoHome(stage, "StartPanel");
        stage.server.ForgetTroubles();
        // Long enough for a late answer or a repeat to arrive. The match is on the server's list
        // by then, yet no round may begin by itself.
        stage.Run(20);
        EXPECT_EQ(Results(), before + "5 ");
        // After a visit home there is a new Game, whose list of played levels starts at zero.
        const size_t rounds = goesHome ? 0 : TheGame().played.size();
        if (goesHome) GoToVenue(stage, Cafe);
        EXPECT_EQ(TheGame().played.size(), rounds);
        stage.Tap("start").Gone("StartPanel");
        EXPECT_EQ(TheGame().played.size(), rounds + 1);
        // The tap takes up the match that is already open, so the list has not grown. The energy
        // agrees: 10 falls to 5 in the first pass and to 0 in the second, once per pass.
        EXPECT_EQ(Results(), before + "5 ");
        EXPECT_EQ(Energy(), goesHome ? 0 : 5);
        stage.Tap("GamePanel/back").See("StartPanel");
        stage.Run(0.5);  // the server hears of it
    }
}

// The energy that he sees falls by that price as soon as the server is heard again.
TEST_F(Venue, ARoundThatWasAskedForInVainIsPaidOnce) {
    // In the first case the server never accepts the request, in the second it accepts it and the
    // answer is lost. The player must not be able to tell the difference: both cost 5 once.
    const std::function<void()> troubles[] = {[&] { BreakTheLine(); },
                                              [&] { stage.server.Cut("*", 100'000); }};  // it is charged unheard
    Start();
    // What is left of 28 after Start. The loop then expects 18 after the first trouble and 13
    // after the second.
    int32_t energy = 23;
    for (const auto& trouble : troubles) {
        Win(stage, [&] { TheGame().Win(); });
        trouble();
        stage.Tap("WinPanel/next").SeeToast("网络异常，开局失败，请重试", 15).See("StartPanel");
        EXPECT_EQ(EnergyState::TryGet()->Energy, energy);
        stage.server.ForgetTroubles();
        energy -= 5;
        stage.Await("it is paid", [&] { return EnergyState::TryGet()->Energy == energy; }, 20);
        stage.Tap("start").Gone("StartPanel");
        // The price was already taken when the line came back, so tapping start must leave the
        // server's figure as it is.
        EXPECT_EQ(Energy(), energy);
    }
}

TEST_F(Venue, AWinOnACutLineArrivesBeforeTheNextRoundIsAskedFor) {
    Start();
    // Here the line breaks before the win and not after it. The result is still unsent when the
    // next level is tapped, so no new round has been asked for and none may be charged on
    // recovery.
    BreakTheLine();
    TheGame().Win();
    stage.Tap("WinPanel/next").SeeToast("网络异常，开局失败，请重试", 15).See("StartPanel");
    stage.server.ForgetTroubles();
    stage.Await("it arrives", [&] { return Results() == "5win "; }).Run(20);
    EXPECT_EQ(Energy(), 23) << "nothing is taken without a tap";
    stage.Tap("start").Gone("StartPanel");
    EXPECT_EQ(TheGame().played, (std::vector{5, 6}));
    EXPECT_EQ(Results(), "5win 6 ");
    // 23 less 5: the charge comes with the tap on start and not before.
    EXPECT_EQ(Energy(), 18);
}

TEST_F(Venue, AnOlderViewOfTheEnergyDoesNotHideWhatARoundHasCost) {
    UserDataService::Current().UpdateEnergy(23);  // as much as the round costs has come back since
    // Keeps the client on its outdated figure until after the round has begun.
    stage.server.Delay("/game/energy/settle", 3s);
    Start();
    stage.Run(4);
    EXPECT_EQ(Energy(), 23);
    // The server went from 28 to 23. The client must arrive there too, and not at 18, which is
    // what taking 5 from its old 23 would give.
    EXPECT_EQ(EnergyState::TryGet()->Energy, 23);
    EXPECT_EQ(EnergyServiceAccessor::TryGetView()->Energy, 23);
}

// It stood at zero for a whole visit.
TEST_F(Venue, TheTimeToTheNextEnergyBeginsAnew) {
    GoToVenue(stage, Cafe);
    // Larger steps, because the wait for a new point of energy is long.
    stage.frameSeconds = 0.5;
    const std::string before = stage["energy/value"].Text();
    // Runs until the energy shown changes. The moment is renewed in each frame in which the timer
    // is not at zero, so the assertion fails only when it has stood at zero for 5 seconds on end.
    for (double moved = stage.Now(); stage["energy/value"].Text() == before; stage.Frame()) {
        if (stage["energy/next"].Text() != "00:00:00") moved = stage.Now();
        ASSERT_LT(stage.Now() - moved, 5) << "nothing comes";
    }
    EXPECT_NE(stage["energy/next"].Text(), "00:00:00");
}

TEST_F(Venue, WhoHasTooLittleEnergyReadsWhatIsLeftOfItAlsoOnABadLine) {
    // 8 energy pay for one round and leave 3, too little for the next. The window has to show that
    // 3 although its question to the server is refused.
    Arrange(stage, Cafe, 5, 8);
    Start();
    stage.server.Refuse("/game/energy/settle", "", {.status = 503, .times = 99});
    TheGame().Win();
    stage.Tap("WinPanel/next");
    EXPECT_EQ(stage.See("StaminaWindow/value").Text(), "3");
}

// The server keeps a match for an hour.
TEST_F(Venue, ARoundIsNeverBegunInAMatchThatHasLapsed) {
    Start();
    Pause(stage);
    stage.Suspend(2h);
    // A restart from the pause normally keeps the match. After two hours that match has lapsed, so
    // this one must open another, which is why the list reads "5 5win ".
    stage.Tap("PausePanel/restart").Gone("PausePanel");
    const auto readIncome = [&] { stage.See("离线收益"), stage.Tap("SelectionsWindow/关闭").Gone("SelectionsWindow"); };
    Win(stage, [&] { TheGame().Win(); });
    readIncome();
    EXPECT_EQ(Results(), "5 5win ");

    // The same for a match that the player never saw: the server opens level 6, the answer is
    // lost, and two hours pass. Starting then must not take up the old match as it would within
    // the hour, so level 6 stands twice in the list.
    stage.server.Cut(Enter);
    stage.Tap("WinPanel/next").Run(0.3);
    BreakTheLine();
    stage.SeeToast("网络异常，开局失败，请重试", 15);
    stage.server.ForgetTroubles();
    stage.Suspend(2h);
    readIncome();
    StartRound(stage);
    Win(stage, [&] { TheGame().Win(); });
    EXPECT_EQ(Results(), "5 5win 6 6win ");
}

TEST_F(Venue, APhoneThatSleepsDuringAStartMakesNoBadLine) {
    GoToVenue(stage, Cafe);
    const size_t toasts = stage.Toasts().size();
    stage.server.Delay(Enter, 2s);
    stage.Tap("start").Run(0.5);
    // The answer was due after 2 seconds and the phone sleeps through that moment. The time asleep
    // must not count towards giving up, or he would read of a bad network on waking.
    stage.Suspend(1min);
    stage.Gone("StartPanel");
    EXPECT_EQ(stage.Toasts().size(), toasts);
    EXPECT_EQ(Results(), "5 ");
}

TEST_F(Venue, TheNextLevelWaitsForASlowCutOrRepeatedSettlement) {
    Start();
    // In turn: the result is answered late; answers to the result and to the start are lost after
    // the server has acted; both requests reach the server twice. None of this may skip a level,
    // play it twice or charge it twice.
    const std::function<void()> troubles[] = {
        [&] { stage.server.Delay(Settle, 4s); },
        [&] { stage.server.Cut(Settle, 2), stage.server.Cut(Enter); },
        [&] { stage.server.Repeat(Settle), stage.server.Repeat(Enter); },
    };
    for (const auto& trouble : troubles) {
        trouble();
        TheGame().Win();
        EXPECT_FALSE(stage.Has("WinPanel/preview")) << "the reward of the round before";
        stage.Tap("WinPanel/next").Gone("WinPanel");
    }
    EXPECT_EQ(TheGame().played, (std::vector{5, 6, 7, 8}));
    EXPECT_EQ(Results(), "5win 6win 7win 8 ");
    // 28 less four rounds at 5. A repeated or lost start that was charged again would show here.
    EXPECT_EQ(Energy(), 8);
}

TEST_F(Venue, TheWinWindowHasRoomForItsRewardsBeforeTheyComeAndForMany) {
    Start();
    // Opens the window well before its rewards, so that the place of its buttons can be measured
    // without them.
    stage.server.Delay(Settle, 4s);
    TheGame().Win();
    stage.See("WinPanel");
    stage.Run(1);
    const glm::vec2 next = stage.Middle("WinPanel/next");
    stage.See("WinPanel/preview");
    EXPECT_EQ(stage.Middle("WinPanel/next"), next) << "it moved under his finger";

    // Nine equal rewards fill more than an ordinary win would. Their label x12 must be found nine
    // times and not ten, so the large preview may not carry a count of its own.
    WinPanel::DeliverRewards(std::vector<RewardItem>(9, {"02101", 12, "items/latte"}));
    stage.Run(1);
    EXPECT_EQ(stage.All("x12").size(), 9u) << "the large one is no further prize";
    for (Node* cell : stage["WinPanel/rewards"].node.Children()) {
        EXPECT_TRUE(stage.Ui().Contains(stage["WinPanel/board"].node, stage.Middle(*cell)));
        // Middles are compared, so the margin of 100 has to cover half the button and half the
        // cell.
        EXPECT_GT(stage.Middle(*cell).y, stage.Middle("WinPanel/next").y + 100);
    }
    stage.Tap("WinPanel/next").Gone("WinPanel");
}

TEST_F(Venue, AWinIsDeliveredAfterHeHasLeftAndTheServerWasAway) {
    Start();
    const int64_t coins = stage.Owned(Coin);
    // Two kinds of refusal, a server that is down and one that is too busy. Both have to be taken
    // as a reason to try again and not as the end of the win.
    stage.server.Refuse(Settle, "down", {.status = 503, .times = 5});
    stage.server.Refuse(Settle, "busy", {.code = 429, .status = 429});
    TheGame().Win();
    stage.Tap("WinPanel/home");
    stage.AwaitScene("MainScene");
    stage.SeeToast("本局奖励稍后补发").SeeToast("上一局的奖励已到账", 60).Run(1);
    EXPECT_EQ(Results(), "5win ");
    EXPECT_GT(stage.Owned(Coin), coins);
    // The reward is credited on the server while he is in the town, so the client's balance has to
    // follow without a visit to the venue.
    EXPECT_EQ(UserDataService::Current().TryGetCoin(), stage.Owned(Coin));
}

TEST_F(Venue, WhoLeavesTheWinPanelBeforeHisRewardIsCountedHearsOfItStill) {
    // Three ways out before the answer comes. In the last it arrives after half a second, while
    // the scene is still changing, and its message must not be lost behind the door.
    const std::pair<const char*, std::chrono::milliseconds> cases[] = {
        {"WinPanel/close", 3s}, {"WinPanel/home", 3s}, {"WinPanel/home", 500ms}};  // at last behind the falling door
    for (const auto& [way, delay] : cases) {
        SCOPED_TRACE(way);
        // Closing the panel leads back to the start panel, whereas home leaves the venue, so only
        // then is a new journey needed.
        if (!stage.Has("StartPanel")) GoToVenue(stage, Cafe);
        StartRound(stage);
        stage.server.Delay(Settle, delay);
        TheGame().Win();
        stage.Tap(way).SeeToast("上一局的奖励已到账", 8);
    }
}

TEST_F(Venue, AWinThatWasPaidIsNeverCalledLostHoweverLongTheLineIsAway) {
    Start();
    // The server pays and the answer is lost. The broken line afterwards keeps the client from
    // learning this.
    stage.server.Cut(Settle);
    TheGame().Win();
    stage.Run(0.3);
    BreakTheLine();
    stage.SeeToast("网络不稳，本局奖励稍后补发", 20).Run(3);
    const size_t toasts = stage.Toasts().size();
    // After two hours the match has lapsed on the server. Asking again must still bring the reward
    // that was paid, and not a message that the win is void.
    stage.Suspend(2h);
    stage.server.ForgetTroubles();
    stage.See("WinPanel/preview", 30);
    stage.Run(3);
    EXPECT_EQ(stage.Toasts().size(), toasts) << "the window says it all";
    EXPECT_EQ(Results(), "5win ");
}

TEST_F(Venue, AWinOutlivesTheGameAndIsPaidOnce) {
    // The server has not heard of the first win. It has paid for the second, but its answer was lost.
    const std::function<void()> troubles[] = {
        [&] { stage.server.Refuse(Settle, "down", {.status = 503, .times = 99}); },
        [&] { stage.server.Cut(Settle, 99); },
    };
    for (const auto& trouble : troubles) {
        Start();
        trouble();
        TheGame().Win();
        // Just long enough for the result to be sent before the application dies.
        stage.Run(0.1);
        stage.Kill();
        stage.server.ForgetTroubles();
        stage.Restart();
        stage.SeeToast("上一局的奖励已到账").Arrive().Run(1);
        EXPECT_EQ(UserDataService::Current().TryGetCoin(), stage.Owned(Coin));
        // The restarted application knows nothing of the test's types and scene, and the next pass
        // needs both.
        InstallGame();
    }
    EXPECT_EQ(Results(), "5win 6win ");
    const int sent = stage.server.Requests(Settle);
    stage.Restart();
    stage.Arrive().Run(1);
    // Compares the count of requests across another restart. If the stored win were not removed
    // after payment, it would be sent again at each start.
    EXPECT_EQ(stage.server.Requests(Settle), sent) << "nothing is owed any more";
}

TEST_F(Venue, AWinWaitsThroughALogoutForItsOwnPlayer) {
    Start();
    stage.server.Refuse(Settle, "down", {.status = 503, .times = 99});
    TheGame().Win();
    GoHome(stage, "WinPanel");
    stage.Tap("settings").Tap("logout").See("LoginPanel/phone");
    stage.server.ForgetTroubles();
    // Counted after the logout and with the server well again, so a request sent during the other
    // player's visit could only be the win of the first.
    const int sent = stage.server.Requests(Settle);
    stage.LogInAs(Returning).Run(1);
    EXPECT_EQ(stage.server.Requests(Settle), sent) << "it is not the next player's";
    stage.Tap("settings").Tap("logout").See("LoginPanel/phone");
    stage.LogInAs(Rich).Run(1);
    EXPECT_EQ(Results(), "5win ");
}

TEST_F(Venue, APopUpWaitsUntilTheRoundIsOver) {
    // Pushes an income that would open a window at once outside a round, then waits 3 seconds to
    // see that it does not. Used for a round that runs and for one that is paused.
    const auto earnIncome = [&] {
        stage.server.Push(Rich, "MANAGEMENT_INCOME",
                          fmt::format(R"({{"balanceAfter":{},"coin":11,"isOffline":true}})", stage.Owned(Coin)));
        stage.Run(3);
        EXPECT_FALSE(stage.Has("离线收益"));
    };
    const auto readIncome = [&] { stage.See("离线收益"), stage.Tap("SelectionsWindow/关闭").Gone("SelectionsWindow"); };
    Start();
    earnIncome();
    stage.Tap("GamePanel/back");
    readIncome();

    StartRound(stage);
    // The pause does not count as the end of the round. Only leaving it for the town lets the
    // window come.
    Pause(stage);
    earnIncome();
    stage.Tap("PausePanel/home");
    stage.AwaitScene("MainScene");
    readIncome();
}

TEST_F(Venue, APopUpWhosePicturesComeWithTheRoundWaitsUntilThatIsOver) {
    GoToVenue(stage, Cafe);
    LatePicture picture;
    // The window is built in advance so that a picture still loading can be hung into it. It is
    // then asked for before the round and becomes ready during it, so the check for a running
    // round must be made when it opens and not only when it is requested.
    Panels::Preload(PanelType::SelectionsWindow);
    Node& window = Panels::Get(PanelType::SelectionsWindow)->node;
    window.AddChild("late", Node::Shape::Rectangle).Add<RawImage>().SetTexture(picture.texture);
    stage.server.Push(Rich, "MANAGEMENT_INCOME",
                      fmt::format(R"({{"balanceAfter":{},"coin":11,"isOffline":true}})", stage.Owned(Coin)));
    stage.Run(0.5);
    StartRound(stage);
    picture.Arrive();
    stage.Run(2);
    EXPECT_FALSE(stage.Has("离线收益"));
    stage.Tap("GamePanel/back").See("离线收益");
}

// Also one that falls due while the round is being paid for.
TEST_F(Venue, AStoryWaitsUntilTheRoundIsOver) {
    GoToVenue(stage, Cafe);
    // Leaves 3 seconds between the tap and the round. The story is requested half a second in,
    // when the start panel is still up but the round is already being paid for.
    stage.server.Delay(Enter, 3s);
    stage.Tap("start").Run(0.5);
    StoryTriggerQueue::Current().Request({.storyId = "初遇陆肖", .evaluateGate = StoryTriggerQueue::AlwaysTrue});
    stage.Gone("StartPanel").Run(2);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    stage.Tap("GamePanel/back").See("StoryDialogPanel");
}

TEST_F(Venue, WhoPlaysOnAtOnceReadsTheStoryOfHisRewardAfterTheNextRound) {
    // Removes the record of this story, so that the reward can set it off again. The logout and
    // login that follow make the client read the changed account.
    stage.server.Edit(Rich, [](auto&, auto& player) {
        std::erase_if(player.chains, [](const auto& chain) { return chain.id == "首次获得SR碎片"; });
    });
    stage.Tap("settings").Tap("logout").See("LoginPanel/phone");
    stage.LogInAs(Rich);
    Start();
    // The reward comes only after the next level has been tapped, so its story falls due when that
    // round is beginning or running.
    stage.server.Delay(Settle, 2s);
    TheGame().Win();
    stage.Tap("WinPanel/next").Gone("WinPanel").Run(2);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    stage.Tap("GamePanel/back").See("StoryDialogPanel");
}

// It can be neither won nor lost behind the page that covers the way.
TEST_F(Venue, ARoundStandsStillOnTheWayHome) {
    Start();
    stage.Tap("GamePanel/home").Run(0.1);
    // Checked in each frame up to the change of scene, since one free frame would be enough for
    // the clock to run out.
    for (; stage.App().scenes.Active() == Cafe; stage.Frame()) ASSERT_TRUE(TheGame().IsHeld());
    stage.See("ZonePanel");
}

TEST_F(Venue, HomeAndNextLevelTappedTogetherChargeNothing) {
    Start();
    Win(stage, [&] { TheGame().Win(); });
    // Both taps come with no wait in between. The first decides, so the list must show no second
    // match.
    stage.TapNow("WinPanel/home").TapNow("WinPanel/next");
    stage.AwaitScene("MainScene");
    EXPECT_EQ(Results(), "5win ");
}

// The win goes on being sent, and the panel of the next one speaks only of its own round.
TEST_F(Venue, AWinThatCannotBeSettledKeepsNobodyWaitingForLong) {
    Start();
    stage.server.Refuse(Settle, "down", {.status = 503, .times = 999});
    TheGame().Win();
    const double began = stage.Now();
    stage.Tap("WinPanel/next").Gone("WinPanel", 8);
    // He waits more than 4 and at most 8 seconds for the settlement, and is then let go on without
    // it.
    EXPECT_GT(stage.Now() - began, 4);
    // The unsettled win has not raised his level, so level 5 is played again in a second match.
    EXPECT_EQ(Results(), "5 5 ");
    TheGame().Win();
    stage.SeeToast("网络不稳，本局奖励稍后补发", 20).Run(15);
    stage.server.ForgetTroubles();
    stage.server.Delay(Settle, 3s);  // the older one, which is due first
    stage.See("WinPanel/preview", 60);
    // Read at the moment when the preview appears. The newest match must be won by then, or the
    // panel would be showing the reward of the older round, whose settlement comes first.
    const std::string shown = *Matches(stage).back()["result"].AsText();
    EXPECT_EQ(shown, "win");
    stage.SeeToast("上一局的奖励已到账", 30).Run(20);
    EXPECT_EQ(Results(), "5win 5win ");
    EXPECT_EQ(stage["WinPanel/preview"].As<RewardItemElement>().ItemCode(), "01201");
    NextLevel(stage);
    EXPECT_EQ(TheGame().played, (std::vector{5, 5, 6}));
}

TEST_F(Venue, AnOldWinThatIsSettledInTheNextRoundChangesNothingOfIt) {
    Start();
    // The server acts on the result after 9 seconds, which is later than he is kept waiting, so
    // the win is counted in the middle of the next round.
    stage.server.ActLate(Settle, 9s);
    TheGame().Win();
    stage.Tap("WinPanel/next").Gone("WinPanel", 8);
    stage.Await("it is settled", [&] { return Results() == "5win 5 "; }).Run(3);
    // The settlement has raised the level on the server, but the round on the board keeps the one
    // it was begun with.
    EXPECT_EQ(TheGame().CurrentLevel(), 5);
    stage.server.Delay(Settle, 3s);
    TheGame().Win();
    stage.See("WinPanel");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("WinPanel/preview")) << "the reward of the round before";
    stage.See("WinPanel/preview");
}

TEST_F(Venue, ARevivalAndAPauseKeepTheMatchAndGivingUpEndsIt) {
    Start();
    // A loss by time opens FailPanel and a loss of lives FailPanel2. Reviving has to work from
    // both.
    for (const std::string panel : {"FailPanel", "FailPanel2"}) {
        TheGame().Lose(panel == "FailPanel" ? Round::Loss::Time : Round::Loss::Lives);
        stage.Picture(panel);
        Revive(stage, panel);
    }
    Pause(stage);
    stage.Tap("PausePanel/restart").Gone("PausePanel");
    // Two revivals and a restart from the pause, and still one open match: none of them costs
    // energy or opens another.
    EXPECT_EQ(Results(), "5 ");
    TheGame().Lose(Round::Loss::Time);
    // The loss is recorded after the new match has been opened. It must end the first match and
    // not the one now being played.
    stage.server.Delay(Settle, 3s);  // it ends after the next match has begun
    stage.Tap("FailPanel/restart").Gone("FailPanel").Run(4);
    Win(stage, [&] { TheGame().Win(); });
    NextLevel(stage);
    stage.Tap("GamePanel/back").See("StartPanel");
    stage.Run(0.5);
    EXPECT_EQ(Results(), "5fail 5win 6fail ");
    // One load each for the start, the restart from the pause, the restart after the loss and the
    // next level. The two revivals add none.
    EXPECT_EQ(TheGame().played, (std::vector{5, 5, 5, 6}));
}

TEST_F(Venue, WithoutEnergyHeTopsUpAndGoesOn) {
    // 5 energy pay for the first round and leave nothing, so the next level has to be topped up.
    Arrange(stage, Cafe, 5, 5);
    Start();
    Win(stage, [&] { TheGame().Win(); });
    stage.Tap("WinPanel/next").See("StaminaWindow");
    stage.Picture("stamina");
    stage.Tap("StaminaWindow/close").Gone("StaminaWindow");
    stage.Tap("WinPanel/next").Tap("watch");
    WatchFilm(stage);
    // The film's energy closes both windows and begins the next round without a further tap.
    stage.SeeToast("领取成功").Gone("StaminaWindow").Gone("WinPanel");
    EXPECT_EQ(Results(), "5win 6 ");
}

TEST_F(Venue, AnUnlimitedHourThatIsOverPaysForNoFurtherRound) {
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        // 2 is less than the price of a round, so only the unlimited time can pay for the first
        // one, and nothing can once its 60 seconds are over.
        account.energy.value = 2;
        account.energy.unlimitedUntil = world.Now() + 60;
    });
    Start();
    Win(stage, [&] { TheGame().Win(); });
    stage.Run(60);
    stage.Tap("WinPanel/next").See("StaminaWindow");
}

TEST_F(Venue, TheEnergysWindowSeesAnUnlimitedHourEndAlsoOnACutLine) {
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        account.energy.value = 99;  // so he waits for no point, which would have the server asked
        account.energy.unlimitedUntil = world.Now() + 60;
    });
    GoToVenue(stage, Cafe);
    EnergyPanelOpener::Open({}, "");
    stage.See("StaminaWindow/unlimited");
    BreakTheLine();
    // The end has to be found by the client's own clock, as no answer gets through. 70 seconds
    // leave ten beyond the minute set above.
    stage.Gone("StaminaWindow/unlimited", 70);
}

TEST_F(Venue, WithoutEnergyOrVideosATicketRestartsTheLostRound) {
    Arrange(stage, Cafe, 5, 5);
    Start();
    TheGame().Lose(Round::Loss::Time);
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        // The count of films goes together with the day it was made on, so both are set to make
        // today's five used up.
        account.energy.videoDay = localserver::Day(world.Now());
        account.energy.videos = 5;
    });
    stage.Tap("FailPanel/restart").Tap("watch").See("maxTip");
    stage.Gone("maxTip", 1.5).Tap("useTicket").SeeToast("使用成功").Gone("StaminaWindow").Gone("FailPanel");
    EXPECT_EQ(Results(), "5fail 5 ");
}

TEST_F(Venue, ADoubleTapUsesOneTicket) {
    stage.server.Change(Rich, R"({"bag":{"09001":5}})");
    GoToVenue(stage, Cafe);
    stage.frameSeconds = 0.15;
    EnergyPanelOpener::Open({}, "");
    stage.Tap("useTicket").Run(0.1);
    // The second tap comes while the first ticket is still being used, so 5 fall to 4 and not to
    // 3.
    stage.TapNow("useTicket").Run(2);
    EXPECT_EQ(stage.Owned("09001"), 4);
    stage.frameSeconds = 0.25;  // the second tap is heard of late
    stage.SeeToast("使用成功").Tap("useTicket").SeeToast("使用成功").TapNow("useTicket").Run(2);
    // Three more taps have been made since the first ticket was used up, and one of them counts:
    // the one made after the success was told.
    EXPECT_EQ(stage.Owned("09001"), 3);
}

// The window still waits for the energy from before the ticket.
TEST_F(Venue, ATicketStartsTheNextRoundAlsoOnASlowLine) {
    stage.server.Change(Rich, R"({"bag":{"09001":1}})");
    Arrange(stage, Cafe, 5, 5);
    Start();
    TheGame().Lose(Round::Loss::Time);
    stage.server.Delay("/game/energy/settle", 4s, 99);
    // The ticket works at once but the energy answer takes 4 seconds. Both windows must still
    // close by themselves once it is known.
    stage.Tap("FailPanel/restart").Tap("useTicket").SeeToast("使用成功").Gone("StaminaWindow").Gone("FailPanel");
}

TEST_F(Venue, AButtonForEnergyWaitsUntilThatIsThere) {
    stage.server.Change(Rich, R"({"bag":{"09001":5},"energy":{"value":2}})");
    GoToVenue(stage, Cafe);
    EnergyPanelOpener::Open({}, "");
    const std::string energy = stage.See("StaminaWindow/value").Text();
    // Lets the window's own questions finish before answers become slow, so that the waiting seen
    // below belongs to the film and the ticket.
    stage.Settle();
    stage.server.Delay("/game/energy/settle", 4s, 99);
    stage.Tap("watch");
    WatchFilm(stage);
    stage.SeeToast("领取成功");
    EXPECT_TRUE(stage.Has("watch/waiting")) << "what it has brought is told at once";
    stage.Gone("watch/waiting");
    // The button may come back only together with the new figure. Coming back earlier would let
    // him act on energy from before the film.
    EXPECT_NE(stage["StaminaWindow/value"].Text(), energy);
    stage.Tap("watch").See("MiniGameAdPopupWindow");
    WatchFilm(stage);
    stage.Tap("useTicket").See("useTicket/waiting");
    stage.Gone("useTicket/waiting");
    EXPECT_TRUE(stage.Has("StaminaWindow/unlimited"));
}

TEST_F(Venue, AFilmIsOfferedInTheTownAfterOneInAVenue) {
    stage.server.Change(Rich, R"({"energy":{"value":2}})");
    GoToVenue(stage, Cafe);
    EnergyPanelOpener::Open({}, "");
    stage.See("StaminaWindow/value");
    stage.Settle();
    // The first film is reported but its answer takes 12 seconds, during which he closes the
    // window and goes to the town.
    stage.server.Delay("/game/energy/video/complete", 12s, 1);
    stage.Tap("watch");
    WatchFilm(stage);
    stage.Tap("StaminaWindow/close").Gone("StaminaWindow");
    stage.Tap("StartPanel/home").See("ZonePanel", 8);
    stage.Run(0.5);
    stage.Open("StaminaWindow");
    // The outcome of the first film is still open, so the button has to wait even though this
    // window was opened anew in another scene.
    EXPECT_FALSE(stage["StaminaWindow/watch"].Interactable());
    stage.Await("it is known", [&] { return stage["StaminaWindow/watch"].Interactable(); }, 30);
    stage.Run(3);
    stage.Tap("StaminaWindow/watch").Run(1);
    EXPECT_TRUE(stage.Has("MiniGameAdPopupWindow"));
}

TEST_F(Venue, ATicketStartsTheNextRoundAlsoWhenItsEnergyIsKnownLate) {
    UseATicketWhoseEnergyIsNotHeardOf();
    stage.Run(3);
    stage.server.ForgetTroubles();
    stage.Run(35);
    // Nobody taps anything here. The game has to ask again by itself after the refusals and then
    // go on with the restart that the ticket was used for.
    EXPECT_FALSE(stage.Has("StaminaWindow"));
}

TEST_F(Venue, NoRoundStartsBehindAFilm) {
    UseATicketWhoseEnergyIsNotHeardOf();
    stage.Tap("StaminaWindow/watch").See("MiniGameAdPopupWindow");
    stage.server.ForgetTroubles();
    // Asks for the energy now, so the test does not depend on when the next attempt would fall
    // due.
    EnergyServiceAccessor::Settle({});
    stage.Run(2);
    ASSERT_TRUE(stage.Has("MiniGameAdPopupWindow"));
    // The energy is known and would start the round, but the film is still in front. The restart
    // is kept and carried out when the film closes, as the second entry below shows.
    EXPECT_EQ(TheGame().played.size(), 1u);
    stage.Tap("MiniGameAdPopupWindow/btn_close").Gone("StaminaWindow").Gone("FailPanel");
    EXPECT_EQ(TheGame().played.size(), 2u);
}

TEST_F(Venue, AFilmCountsAlthoughItsPanelHasClosed) {
    Arrange(stage, Cafe, 5, 5);
    Start();
    stage.server.Delay("/files/{bundle}", 8s, 9);
    for (const std::string panel : {"UseItemPanel", "StaminaWindow"}) {
        panel == "UseItemPanel" ? stage.Tap("金币").Tap("get") : stage.Open(panel).Tap("watch");
        stage.See("MiniGameAdPopupWindow");
        // Closes the panel that asked for the film while the film is on. The reward may therefore
        // not depend on that panel being open.
        Panels::Close(panel);
        WatchFilm(stage);
    }
    stage.Run(0.5);
    EXPECT_EQ(UseItemPanel::GetUseCount("金币"), 1);
    // Start used up all 5 energy, so anything above zero comes from the film.
    EXPECT_GT(Energy(), 0);
}

TEST_F(Venue, AnItemComesOnceARoundAndIsPointedAtWhenHeIdles) {
    Start();
    std::vector<std::string> items;
    // Bound to the Game, which lives as long as the scene in which the signals are awaited.
    SignalBus::Subscribe<MiniGameItemUsedSignal>({&TheGame(), [&](auto& used) { items.push_back(used.ItemKey); }});
    // The hint is due at about 30 seconds of idling: absent after 29 and seen within the next 2.
    // The later wait of 32 seconds passes that mark again, now with the item spent.
    stage.Run(29);
    EXPECT_FALSE(stage.Has("GuidanceTipPanel"));
    stage.See("GuidanceTipPanel", 2);
    EXPECT_EQ(&HandTarget(), &stage["金币"].node) << "not at the whole bar";
    GetItem(stage, "金币");
    EXPECT_EQ(stage["items/Num"].Text(), "1");
    stage.Tap("金币").Gone("GuidanceTipPanel", 1).Run(32);
    EXPECT_FALSE(stage.Has("GuidanceTipPanel")) << "there is nothing left to try";
    // The button looks disabled but can still be tapped, since the tap has to explain that the
    // limit for this round is reached.
    EXPECT_TRUE(stage.Tap("金币").See("UseItemPanel/get").As<UIGrayscale>().Enabled());
    stage.Tap("获得(1/1)").SeeToast("该道具本局获取已达上限").Tap("noThanks");
    EXPECT_EQ(items, std::vector<std::string>{"金币"});
    Pause(stage);
    stage.Tap("PausePanel/restart").Gone("PausePanel");
    // A restart begins the count for the items anew, so the sign for getting one is back.
    EXPECT_TRUE(stage["items/+"].Visible());
}

TEST(MiniGameFeedback, ClosesByItsButton) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MiniGameFeedbackPanel").Tap("关闭").Gone("MiniGameFeedbackPanel");
}

TEST_F(Venue, TheCountdownWarnsUntilTimeIsAdded) {
    Start();
    auto& countdown = stage["countdown"].As<MiniGameCountdownView>();
    const auto& warning = stage["warning"].As<ScreenWarningTipView>();
    EXPECT_EQ(countdown.node.Size(), glm::vec2(230, 64)) << "a screen that is used keeps its place";
    const Color normal = countdown.TimeText()->color;
    // Seconds are rounded up: 75.2 counts as 76 and reads 01:16. Below zero the text stays at
    // 00:00, and 6000 seconds read as 100 minutes and not as hours. The warning is on at 30, and
    // the last step shows that added time takes it back.
    const struct {
        float seconds;
        const char* text;
        bool warns;
    } steps[] = {{75.2f, "01:16", false}, {30, "00:30", true}, {-3, "00:00", true}, {6000, "100:00", false}};
    for (const auto& [seconds, text, warns] : steps) {
        countdown.SetRemainingSeconds(seconds);
        stage.Run(0.15);
        if (seconds < 0) stage.Picture("warning");
        EXPECT_EQ(stage["countdown"].Text(), text);
        EXPECT_EQ(countdown.TimeText()->color != normal, warns) << text;
        EXPECT_EQ(warning.IsPlaying(), warns) << text;
    }
}

TEST(SceneParts, AFilterBlendsAndTheGuardPutsBackWhatItChanged) {
    InterfaceStage stage;
    Node& node = stage.application.world.Scene().AddChild("picture", Node::Shape::Rectangle);
    Image& image = node.Add<Image>();
    auto& filter = node.Add<UIFilterController>();
    filter.ApplyPreset(UIFilterPreset::Blur);
    stage.Frame();
    // After one frame the blur is on its way, above 0 but below 1. It ends at exactly 3, so the
    // preset blends in and does not overshoot.
    const float first = image.OwnMaterial()->GetFloat(PropertyId("_BlurRadius"));
    EXPECT_TRUE(first > 0 && first < 1);
    stage.Run(4);
    EXPECT_EQ(image.OwnMaterial()->GetFloat(PropertyId("_BlurRadius")), 3);

    const char* guard =
        R"(<SystemSettingsGuard targetGravity="0 -2 0" overrideFrameRate="true" targetFrameRate="30"/>)";
    // Installed before the guard is created, so that the change of orientation reaches the device
    // that is read below.
    const TestDevice& device = TestDevice::Install();
    Node& guarded = stage.application.Service<Templates>().Parse(guard, "test")->Instantiate(node);
    EXPECT_EQ(stage.application.targetFrameRate, 30);
    EXPECT_EQ(SystemSettingsGuard::Gravity().y, -2);
    EXPECT_EQ(device.orientation, ScreenOrientation::LandscapeLeft);
    Destroy(guarded);
    // What the guard puts back is read only after another frame, when the destroyed node has been
    // dealt with.
    stage.Frame();
    EXPECT_EQ(stage.application.targetFrameRate, 60);
    EXPECT_EQ(SystemSettingsGuard::Gravity().y, -9.81f);
    EXPECT_EQ(device.orientation, ScreenOrientation::Portrait);
}

TEST(SceneParts, ABoardStaysInItsFrameWhateverBecomesOfTheScreen) {
    InterfaceStage stage;
    const char* screen = R"(<BoardFrame board="board" tray="tray" border="10" enlarges="true" width="200" height="400">
        <Node name="tray" width="1" height="1"/><Node name="board" width="1" height="1"/></BoardFrame>)";
    Node& frame = stage.ShowText(screen);
    // The scale is the smaller side of the room, less the border of 10 on both sides, over 300.
    // For 200 by 400 that is 180 / 300 = 0.6, and for 500 by 140 it is 120 / 300 = 0.4. The tray
    // is the scaled board plus both borders: 180 + 20 = 200. The last case, 1800 / 300 = 6, needs
    // enlarges.
    frame.Get<BoardFrame>()->SetBoardSize({300, 300});
    const std::tuple<glm::vec2, float, glm::vec2> cases[] = {
        {{200, 400}, 0.6f, {200, 200}}, {{500, 140}, 0.4f, {140, 140}}, {{1820, 2000}, 6, {1820, 1820}}};
    for (const auto& [room, scale, tray] : cases) {
        frame.SetSize(room);
        stage.Frame();
        EXPECT_EQ(frame.Find("board")->Scale().x, scale);
        EXPECT_EQ(frame.Find("tray")->Size(), tray);
    }
}

TEST(SceneParts, APictureFitsInsideByItsTighterSide) {
    InterfaceStage stage;
    Node& room = stage.application.world.Scene().AddChild("room", Node::Shape::Rectangle);
    Node& picture = room.AddChild("picture", Node::Shape::Rectangle);
    room.SetSize({200, 100});
    const std::tuple<glm::vec2, bool, glm::vec2> cases[] = {{{400, 400}, false, {100, 100}},
                                                            {{50, 10}, false, {50, 10}},
                                                            {{50, 10}, true, {200, 40}},
                                                            {{0, 10}, true, {0, 10}}};
    // The tighter side sets one factor for both. 400 by 400 in 200 by 100 takes 0.25 and becomes
    // 100 by 100; 50 by 10 may grow by 4, not by 10, and becomes 200 by 40. Without leave to grow
    // it stays as it is, and a picture with no width is left alone, since no factor can be had
    // from zero.
    for (const auto& [size, mayGrow, fitted] : cases) {
        picture.SetSize(size);
        RectTransformExtensions::FitInside(picture, room, mayGrow);
        EXPECT_EQ(picture.Size(), fitted);
    }
}

}  // namespace
}  // namespace MiniGames
