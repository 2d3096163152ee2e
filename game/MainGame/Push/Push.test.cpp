/*
 * Tests the way of a push to the player, in two manners. The gate and the scene unlocks are tried
 * alone with a bare Application, and signals are published by hand. Income, control frames and
 * trainings run through a GameStage, a whole game beside a local server, and are judged by
 * windows, toasts and log lines. Many tests check that something does not appear, so they let the
 * game run on before they look.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/TrainingVideoFlow.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/Pushes/LongConnectionService.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// ---- The gate

class Gate : public testing::Test {
protected:
    // Counts how often the gate opens, which is not the same as how many actions it lets through.
    Gate() {
        gate.ModalBecameAllowed.Add({&application, [this] { ++openings; }});
    }
    void Ask(int number) {
        gate.CacheModalAction({&application, [=, this] { shown.push_back(number); }});
    }

    // The order matters: the gate's constructor writes to the log and enters itself in the
    // application's slot, so both must be there before it.
    LogCapture log;
    Application application;
    PushDeliveryGate gate;
    std::vector<int> shown;
    int openings = 0;
};

// Asks 0 to 50 are one too many, and 0 is dropped. The broken action pushes out 1, and ask 51
// pushes out 2. What remains is 3 to 50, the broken one and 51: fifty actions, of which 49 leave a
// number.
TEST_F(Gate, KeepsTheLastFiftyUntilTheFirstSceneIsReady) {
    for (int number = 0; number < 51; ++number) Ask(number);
    gate.CacheModalAction({&application, [] { throw std::runtime_error("broken"); }});
    Ask(51);
    ModalReadiness town("town");
    town.Register();
    EXPECT_TRUE(shown.empty());

    town.MarkReady();
    // The second call changes nothing, as readiness is reported only once; hence a single opening.
    town.MarkReady();
    ASSERT_EQ(shown.size(), 49u);
    EXPECT_EQ(shown.front(), 3);
    EXPECT_EQ(shown.back(), 51);
    EXPECT_EQ(openings, 1);
    // The broken action stood before 51, so 51 in the list shows that one failure does not stop
    // the rest.
    EXPECT_EQ(log.Count(Severity::Error, "broken"), 1u);
}

TEST_F(Gate, OpensAgainForEverySceneThatKeptItShut) {
    ModalReadiness cafe("cafe"), replaced("replaced"), town("town");
    // Ready before it registers, so the registration itself opens the gate. Taking it away leaves
    // the gate open, which is no second opening.
    cafe.MarkReady();
    cafe.Register();
    cafe.Unregister();
    EXPECT_EQ(openings, 1);

    // An unready scene shuts the open gate, and the next one takes its place. From then on the
    // replaced scene can neither open the gate by getting ready nor clear it by leaving.
    replaced.Register();
    town.Register();
    Ask(1);
    replaced.MarkReady();
    replaced.Unregister();
    EXPECT_FALSE(gate.CanShowModal());
    town.MarkReady();
    EXPECT_EQ(shown, std::vector{1});
    EXPECT_EQ(openings, 2);
}

TEST_F(Gate, OpensAtOnceOnThePlaza) {
    Ask(1);
    // No frame is run between this and the check: adding the component must be enough.
    application.world.Scene().AddChild("plaza").Add(*application.types.Find("MainGame", "PlazaSceneBootstrap"));
    EXPECT_EQ(shown, std::vector{1});
}

TEST_F(Gate, ShowsNothingOfOnePlayerToTheNextAndNothingOverTheLogin) {
    ModalReadiness first("town"), second("town");
    first.Register();
    Ask(1);
    // Ask 1 is thrown away here. The old scene gets ready only afterwards, and must not open the
    // gate for whoever comes next.
    gate.ResetForLogout();
    first.MarkReady();
    first.Unregister();
    Ask(2);
    // Ask 2 came after the logout and is kept, but with no scene registered even an update must
    // not show it over the login.
    gate.Update();
    EXPECT_TRUE(shown.empty());

    second.Register();
    second.MarkReady();
    EXPECT_EQ(shown, std::vector{2});
}

// ---- Pop-ups

void PushIncome(GameStage& stage, int coins) {
    // Doubled braces are literal ones in the format. 1200 coins give
    // {"balanceAfter":9000,"coin":1200,"isOffline":true}.
    stage.server.Push(stage.Number(), "MANAGEMENT_INCOME",
                      fmt::format(R"({{"balanceAfter":9000,"coin":{},"isOffline":true}})", coins));
}

TEST(OfflineIncome, WaitsForAnOpenQuestionAndForTheNextScene) {
    GameStage stage;
    stage.LogInAs(Returning);
    // Waits for the window with this sum and closes it, so that the next one can come up.
    const auto read = [&](const std::string& coins) {
        stage.Await(coins, [&] { return stage.Has("离线期间共产生 " + coins + " 金币收益"); });
        stage.Tap("SelectionsWindow/btn_option_0");
    };

    SelectionsWindow::OpenAtOnce({"提示", "问题", {{"好", {&stage.App(), [] {}}}}});
    stage.See("问题");
    // The three arrive while the question is open. The 0 must leave no window, and the others must
    // come in the order they were sent.
    for (int coins : {1200, 0, 30}) PushIncome(stage, coins);
    stage.Run(1);
    stage.Tap("好");
    read("1,200");
    read("30");
    stage.Gone("SelectionsWindow");

    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    // Pushed during the change of scene, when the gate is shut. A window opened now would vanish
    // with the old scene.
    PushIncome(stage, 77);
    stage.Await("the scene has changed", [] { return !SceneTransitionManager::Instance()->IsLoading(); });
    read("77");
    // Runs on after the window has gone, to show that the income was told once and not again.
    stage.Gone("SelectionsWindow").Run(1);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

TEST(OfflineIncome, IsNotToldToAnotherPlayer) {
    GameStage stage;
    stage.LogInAs(Returning);
    // The film keeps the income waiting, so that it is still untold when the player changes. Once
    // the film is over, nothing may be left to show.
    Attention::Turn film = Attention::Current().Seize("film");
    PushIncome(stage, 5);
    stage.Run(1);
    ServiceContainer::Find<ServerBridgeRoot>()->session.userChanged("somebody else");  // without a logout
    film.reset();
    stage.Run(1);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

TEST(ControlFrames, AreToldInTheBestWordsAtHand) {
    GameStage stage;
    stage.See("LoginPanel");
    // The codes are none of those that are renewed in silence, or no toast would come. The last
    // case has nothing to say, so the toast before it, "raw", must still be the latest; it has to
    // stay behind the third.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"ChatMessages.ALREADY_ANSWERED", "raw", "今天已经聊过了，明天再来吧"},
        {"Nobody.KNOWS", "raw", "Nobody.KNOWS"},
        {"", "raw", "raw"},
        {"", "", "raw"},
    };
    for (const auto& [code, raw, toast] : cases) {
        SignalBus::Publish(LongConnectionControlFrameSignal{"AUTH_ERROR", {.messageCode = code}, raw});
        EXPECT_EQ(stage.Toast(), toast);
    }
}

// A token that has run out overnight is no news, and neither is a renewal that is lost on the way.
TEST(ControlFrames, SayNothingOfALoginThatIsOnlyOld) {
    GameStage stage;
    stage.LogInAs(Returning);
    // The renewal fails throughout the first part, with the server merely unavailable. That must
    // not be taken for a login that has ended.
    stage.server.Refuse("/game/refresh", "", {.status = 503, .times = 20});
    stage.Suspend(12h);
    stage.Run(5);
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "登录已失效，请重新登录"), 0);
    stage.server.ForgetTroubles();
    stage.Await("the push channel is open", [&] { return stage.server.Connected(Returning); });

    stage.server.ExpireTokens();  // before their time, so the phone cannot know
    stage.Suspend(10min);
    stage.Await("it is open again", [&] { return stage.server.Connected(Returning); });
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "登录已失效，请重新登录"), 0);
}

TEST(SceneUnlocks, AreGuidedInTheirOrderAndOnceInASession) {
    LogCapture log;
    Application application;
    SceneUnlockPushHandler handler;
    // Two ways to publish the same fact: straight on the bus, as a push comes, and through
    // PublishFact, as the player's own action does. The handler treats them differently.
    const auto push = [](int32_t id) { SignalBus::Publish(SceneUnlockFact{.sceneId = id}); };
    const auto unlock = [](int32_t id) { PublishFact(SceneUnlockFact{.sceneId = id}); };  // the player's own doing
    unlock(9);
    // The second 4 adds nothing, so 4 and then 2 are waiting. Scene 7 joins them and leaves again
    // when the player unlocks it himself, while 2 stays because it was pushed.
    for (int32_t id : {4, 2, 4}) push(id);
    SignalBus::Publish(SceneUnlockableSignal{7});
    unlock(7);  // he was faster than the guide
    unlock(2);  // which the server had told him already

    // Only the first in line can be consumed, and that is 4.
    EXPECT_FALSE(handler.TryConsumePendingSceneId(2));
    EXPECT_TRUE(handler.TryConsumePendingSceneId(4));
    // Already guided in this session, so it does not line up again; after 2 nothing is pending.
    push(4);
    EXPECT_TRUE(handler.TryConsumePendingSceneId(2));
    EXPECT_FALSE(handler.HasPending());

    // Clearing also forgets what was guided, so 4 is accepted anew.
    handler.ClearPending();
    push(4);
    EXPECT_EQ(handler.TryPeekPendingSceneId(), 4);
}

TEST(SceneUnlocks, AVenueThatHeMayUnlockTakesNothingFromThePush) {
    LogCapture log;
    Application application;
    SceneUnlockPushHandler handler;
    const auto push = [](int32_t id) { SignalBus::Publish(SceneUnlockFact{.sceneId = id}); };
    SignalBus::Publish(SceneUnlockableSignal{3});
    EXPECT_TRUE(handler.TryConsumePendingSceneId(3));
    push(3);
    EXPECT_TRUE(handler.TryConsumePendingSceneId(3)) << "he was only shown that he may";

    SignalBus::Publish(SceneUnlockableSignal{5});
    // The push turns the mere possibility into news. The player's own unlock, which would have
    // removed the entry before, now leaves it, and a further push after the guide is ignored.
    push(5);
    PublishFact(SceneUnlockFact{.sceneId = 5});
    EXPECT_TRUE(handler.TryConsumePendingSceneId(5)) << "it was pushed while it waited";
    push(5);
    EXPECT_FALSE(handler.HasPending());
}

// ---- Trainings

constexpr const char* MarkPath = "/game/training/mark-video-watched";

// The player's own, with nothing left to do but watch.
int32_t TrainToTheVideo(GameStage& stage) {
    int32_t id = 0;
    stage.server.Edit(stage.Number(), [&](localserver::World& world, localserver::Player& player) {
        localserver::Training& training = player.trainings.emplace_back();
        training.id = id = ++world.state.lastId;
        training.type = TrainingType::Own;
        training.topicId = 1;
        training.videoId = 1;
        // Due at once, so that only the video is left. The wait below lasts until the client's
        // cache has learned of it too.
        training.finishesAt = world.Now();
    });
    stage.Await("the video waits",
                [] { return TrainingDataCache::Current().SelfPhase() == SelfTrainingPhase::VideoPending; });
    return id;
}

TEST(TrainingVideo, ASettlementThatTakesSeveralTriesEndsInOneTip) {
    GameStage stage;
    stage.LogInAs(Returning);
    const auto tips = [&] {
        return stage.log.Count(Severity::Info, "已入队培训完成提示窗（PanelShowQueue）: isSelf=True");
    };
    const int32_t id = TrainToTheVideo(stage);
    EXPECT_FALSE(TrainingVideoFlow::Current().TryStart());
    EXPECT_TRUE(stage.Has("trainTab/dot"));

    // Speaks of another training, id + 1, which the server has not settled. It must bring no tip
    // while the real one is being tried.
    stage.server.Push(Returning, "TRAINING_FINISHED", fmt::format(R"({{"trainingType":2,"trainingId":{}}})", id + 1));
    // Three refusals use up the three retries that the toast counts, and the last of them gets
    // through.
    stage.server.Refuse(MarkPath, "", {.status = 503, .times = 3});
    SignalBus::Publish(TrainingVideoWatchedSignal{id});
    stage.SeeToast("1 秒后重试（1/3）");
    EXPECT_EQ(tips(), 0u) << "the server has not confirmed what the push says";

    stage.Await("the tip", [&] { return tips() > 0; });
    // The push for the training just told comes late. Its settled key is in the ledger, so the
    // count stays at 1.
    stage.server.Push(Returning, "TRAINING_FINISHED", fmt::format(R"({{"trainingType":2,"trainingId":{}}})", id));
    stage.Run(1);
    EXPECT_EQ(tips(), 1u);
    // The server has counted the training once, however many tries it took.
    EXPECT_EQ(stage.Account()["starTrainings"], Json(1));
    EXPECT_FALSE(stage.Has("trainTab/dot"));
}

}  // namespace
}  // namespace MainGame
