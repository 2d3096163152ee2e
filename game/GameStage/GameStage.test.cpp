/*
 * Tries out the test stage itself: its clock, its server, its storage across restarts, and the
 * steps and checks of the player who drives the game. Every test builds a stage or player of its
 * own. Stages with boots = false come up without LoginPanel, and Show can then put a few known
 * widgets into the scene for touches and text checks.
 */
#include "GameStage/GameStage.h"

#include <gmock/gmock.h>

#include <thread>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/WorkerPool.h"
#include "core/reflection/Template.h"
#include "net/Network.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

namespace {

using namespace ReZazerove;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

void Show(Tour::Player& player, const std::string& xml) {
    player.App()
        .Service<Templates>()
        .Parse("<Canvas>" + xml + "</Canvas>", "test")
        ->Instantiate(player.App().world.Scene());
    player.Frame();
}

// The game's seconds until the server's page has come, or its time is up.
double SecondsToAsk(GameStage& stage, double limit) {
    const double start = stage.Now();
    // The request runs as a task of the game, so the wait is counted on the stage's clock and not
    // on that of the machine.
    const TaskHandle asking = stage.App().Start(Fetch({.url = stage.server.Url() + "/approve", .totalSeconds = limit}));
    stage.RunUntil([&] { return !asking.Running(); });
    return stage.Now() - start;
}

TEST(GameStage, HoldsTheClockForAllButWhatTheServerDelays) {
    GameStage stage({.boots = false});
    EXPECT_NEAR(SecondsToAsk(stage, 10), stage.frameSeconds, 1e-3);
    // A delay of 3 s within a limit of 10 takes 3, and one of an hour within a limit of 2 takes 2.
    // Each delay serves one request: the fourth is asked without a new one and takes a single
    // frame again.
    stage.server.Delay("/approve", 3s);
    EXPECT_NEAR(SecondsToAsk(stage, 10), 3, 0.05);
    stage.server.Delay("/approve", 1h);
    EXPECT_NEAR(SecondsToAsk(stage, 2), 2, 0.05);
    EXPECT_NEAR(SecondsToAsk(stage, 10), stage.frameSeconds, 1e-3) << "who has given up holds nothing";
    EXPECT_EQ(stage.server.Requests("/approve"), 4);

    // Fifty real milliseconds on a worker must be over within one frame of the game. The comma
    // gives the job a result, as sleep_for has none.
    const auto slow = [] { return std::this_thread::sleep_for(50ms), 0; };
    const TaskHandle job = stage.App().Start(stage.App().Service<WorkerPool>().Compute(slow));
    stage.Frame();
    EXPECT_FALSE(job.Running());
}

TEST(GameStage, HasAPushThereWithTheNextFrame) {
    GameStage stage;
    stage.LogInAs(Rich);
    const std::string token = ServiceContainer::Find<ServerBridgeRoot>()->session.AccessToken();
    // A socket of the test's own, opened with the session's token, lets it read the events
    // directly.
    const auto channel = stage.App().Service<Network>().sockets.Open(
        {.url = fmt::format("ws://127.0.0.1:{}/ws/1-1", stage.server.Port()), .headers = {{"Authorization", token}}});
    stage.Frame();
    ASSERT_TRUE(channel->IsOpen());
    // The channel is emptied before each push, so the event read afterwards cannot be an older
    // one. Twenty rounds show a push that is late only now and then.
    for (int push = 0; push < 20; ++push) {
        while (channel->Next()) continue;
        stage.server.Push(Rich, "KNOCK", "{}");
        stage.Frame();
        ASSERT_THAT(channel->Next().value_or(WebSocketEvent()).text, HasSubstr("KNOCK"));
    }
    stage.server.Disconnect(Rich);
    stage.Frame();
    EXPECT_FALSE(channel->IsOpen());
}

TEST(GameStage, LosesWhatIsUnsavedToAKillOnly) {
    GameStage stage;
    // Looked up afresh at each use, and only once LoginPanel shows, because the game is restarted
    // in between.
    const auto storage = [&] { return stage.See("LoginPanel"), ServiceContainer::Find<ILocalStorage>(); };
    const auto note = [&](const char* key) {
        storage()->SaveToMemory(key, std::make_shared<std::string>("bread"), StorageSpace::LocalData);
    };
    // SaveToMemory alone does not write the value out. Restart ends the game in good order and
    // keeps it; Kill loses it, and the lost key then reads as an empty string.
    note("closed");
    stage.Restart();
    note("killed");
    stage.Kill();
    stage.Restart();
    EXPECT_EQ(*storage()->GetLocalData<std::string>("closed"), "bread");
    EXPECT_EQ(*storage()->GetLocalData<std::string>("killed"), "");
}

TEST(GameStage, KeepsPhoneAndServerOnOneClock) {
    GameStage stage({.boots = false});
    const Clocks& clocks = stage.App().clocks;
    // The finger is still down when the game is suspended, so the empty list of pointers below
    // shows that the touch was dropped.
    stage.Press(glm::vec2(500, 500)).Suspend(90s);
    EXPECT_LT(clocks.Now(Clock::Unscaled), 1) << "a suspended game stands still";
    EXPECT_TRUE(stage.Ui().pointers.All().empty());
    stage.Skip(2h);
    stage.Run(2.5);
    // Suspended, skipped and played time add up on the real clock: 90 + 7200 + 2.5 = 7292.5 s.
    EXPECT_NEAR(clocks.Now(Clock::Real), 90 + 7200 + 2.5, 0.2);
    stage.server.AddAccount("13900000000", Newcomer);
    EXPECT_THAT(stage.server.Account("13900000000"),
                HasSubstr(fmt::format("\"since\":{}", clocks.UtcMilliseconds() / 1000)));
}

TEST(GameStage, ReadsAndArrangesTheAccountInAnyLanguage) {
    GameStage stage({.language = "en-US"});
    stage.server.Change(Returning, R"({"nickname":"Ann","bag":{"03302":7}})");
    // The step names the Chinese text although the game runs in English; the next check makes sure
    // that the toast itself was translated.
    stage.Type("phone", Returning).Tap("登录").SeeToast("请先阅读并同意");
    EXPECT_THAT(stage.Toast(), testing::Not(HasSubstr("请")));
    stage.LogInAs(Returning);
    EXPECT_THAT(stage.Toasts(), testing::IsEmpty());
    EXPECT_FALSE(stage.Has("加载完成，即将进入游戏…")) << "it would be in the first picture of every road";
    EXPECT_EQ(stage.Account()["nickname"], Json("Ann"));
    // Change merges: the item that was named gets its new count, and the others keep theirs.
    EXPECT_EQ(stage.Owned("03302"), 7);
    EXPECT_GT(stage.Owned("03301"), 0) << "the rest of the bag stays";
    EXPECT_THROW(stage.server.Change(Returning, R"({"coins":1})"), std::invalid_argument);
}

TEST(Player, TapsWhatAFingerWouldMeetAndSaysWhyNot) {
    GameStage stage({.boots = false});
    // The veil lies over A, the first of two buttons named ok. The three gifts differ only by the
    // label in their row, and the column is 900 high in a view of 400, so the last row has to be
    // scrolled to.
    Show(stage, R"(
        <Button name="ok" style="primary" text="A" anchor="top" width="300"/>
        <Image name="veil" sprite="ui/wire" anchor="topFill" height="400" hit="true"/>
        <Button name="off" style="primary" text="B" anchor="left" width="300" interactable="false"/>
        <ScrollView anchor="bottomFill" height="400"><Column name="content" anchor="topFill" height="900">
          <Row height="300" anchor="topFill"><Label text="阿午"/><Button name="gift" style="primary" text="C"/></Row>
          <Row height="300" anchor="topFill"><Label text="阿封"/><Button name="gift" style="primary" text="D"/></Row>
          <Row height="300" anchor="topFill"><Label text="小等"/><Button name="gift" style="primary" text="E"/></Row>
        </Column></ScrollView>
        <Button name="ok" style="primary" text="F" anchor="right" width="300"/>)");
    std::string tapped;
    stage.App().world.Scene().EachInSubtree<Button>(
        [&](Button& button) { button.clicked.Add({&button, [&] { tapped += Seen(button.node).Text(); }}); });
    // The name ok leads to F, as A is covered; the row's label leads to E, and the text to C.
    // TapNow on the covered A and on the disabled button adds no letter.
    stage.Tap("ok").Tap("小等/gift").Tap("C").TapNow("A").TapNow("off");
    EXPECT_EQ(tapped, "FEC");
    // Line is the line of the tap in tapCovered, and logInWithoutGame has to stay three lines
    // below it. Anything inserted between these statements breaks the expected messages.
    constexpr int Line = __LINE__ + 1;
    const auto tapCovered = [&] { stage.Tap("A"); };
    const std::string complaint = fmt::format("GameStage.test.cpp:{}: A lies under veil", Line);
    EXPECT_THAT(tapCovered, ThrowsMessage<std::runtime_error>(HasSubstr(complaint))) << "a failed step names its line";
    const auto logInWithoutGame = [&] { stage.LogInAs(Returning); };
    const std::string within = fmt::format("GameStage.test.cpp:{}: LoginPanel is not there", Line + 3);
    EXPECT_THAT(logInWithoutGame, ThrowsMessage<std::runtime_error>(HasSubstr(within))) << "also one of many steps";
    EXPECT_THAT([&] { stage.Tap("off"); }, ThrowsMessage<std::runtime_error>(HasSubstr("is disabled")));
    EXPECT_THAT([&] { stage.See("none", 1); }, ThrowsMessage<std::runtime_error>(HasSubstr("is not there")));

    const float before = stage.Middle("阿午").y;
    stage.DragBy("阿午", {0, 150});
    EXPECT_GT(stage.Middle("阿午").y, before + 100);

    // Counted in the layout phase of each frame while the drag is under way; it reaches 2 only if
    // both fingers are down in the same frame.
    size_t most = 0;
    stage.App().phases.layout.Add({&stage.App(), [&] { most = std::max(most, stage.Ui().pointers.All().size()); }});
    stage.DragTogether({{glm::vec2(400, 900), glm::vec2(200, 900)}, {glm::vec2(500, 900), glm::vec2(700, 900)}});
    EXPECT_EQ(most, 2u);
}

TEST(Player, NoticesTextsThatDoNotFitAndLinesThatNobodyExpected) {
    // A plain player, because GameStage would turn the errors provoked here into failures when it
    // is destroyed.
    Tour::Player player({.language = "en-US"});
    player.See("LoginPanel");
    // The second label is too narrow as well but is not reported; unlike the third it has markup
    // off. The last one fits, but is Chinese in an English game.
    Show(player, R"(
        <Label width="400" height="80" text="fits"/>
        <Label width="100" height="60" text="a player's long name" wrap="false" overflow="Ellipsis" markup="false"/>
        <Label width="100" height="60" text="far too long" wrap="false" overflow="Ellipsis"/>
        <Label width="100" height="60" text="far too wide" wrap="false"/>
        <Label width="150" height="60" text="one line after the other"/>
        <Label width="600" height="80" anchor="left" left="-100" text="far out"/>
        <Label width="600" height="80" text="没人翻译过"/>)");
    EXPECT_THAT(Tour::TextsThatDoNotFit(), ElementsAre(HasSubstr("long\" is cut"), HasSubstr("wide\" is wider"),
                                                       HasSubstr("other\" is higher"), HasSubstr("out\" leaves")));
    Log::Error("the oven is cold");
    Log::Error("the oven is hot");
    // Expect takes out the line with "cold", so the untranslated label and the other error remain,
    // in this order.
    EXPECT_THAT(player.Expect("cold").Surprises(), ElementsAre(HasSubstr("没人翻译过"), "the oven is hot"));
}

}  // namespace
