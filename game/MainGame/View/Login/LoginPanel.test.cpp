/*
 * Plays the login from the phone number to the loaded game, with a local server that answers as
 * each test tells it. The fixture keeps phone and server while StartGame replaces the house, so a
 * second StartGame is a restart on a phone that remembers its tokens, consent and waiting login.
 * Tests act through the stage and then read the dialogs, the opened links and the signals gathered
 * in `ways` and `finished`. Time belongs to the stage, so long waits are simulated by running it.
 */
#include "MainGame/View/Login/LoginPanel.h"

#include "MainGame/Data/UserAgreementLocalStore.h"
#include "MainGame/LoginHouse.test.h"
#include "MainGame/Services/Preload/MainGamePreloadFlow.h"
#include "MainGame/View/Login/InAppWebView.h"

namespace MainGame {
namespace {

constexpr const char* NeverApproved = "13800000005";
constexpr const char* Banned = "13800000006";

// The house is declared last and so destroyed first, while the phone, the server and the lists
// that it uses still exist.
struct Login : testing::Test, Object {
    Phone phone;
    localserver::LocalServer server{{}};
    std::string url;
    std::vector<LoginEntryWay> ways;    // of the logins that were completed
    std::vector<std::string> finished;  // nicknames with which the game went on
    std::unique_ptr<LoginHouse> house;

    Login() {
        server.Start();
        url = server.Url();
    }
    void StartGame() {
        // The old game has to be gone before the new one is built. Assigning alone would construct
        // the second while the first still lived.
        house.reset();
        house = std::make_unique<LoginHouse>(phone, url);
        // Subscribed before Open, so that a login which needs no tap is recorded too.
        SignalBus::Subscribe<LoginCompletedSignal>(
            {this, [this](const LoginCompletedSignal& it) { ways.push_back(it.Way); }});
        SignalBus::Subscribe<LoadingFinishedSignal>(
            {this, [this](const LoadingFinishedSignal& it) { finished.push_back(it.Profile.nickname); }});
        house->Open();
    }
    InterfaceStage& Stage() { return house->stage; }
    void LogInAs(const std::string& number) {
        // The box is a toggle: a second tap would take back a consent that the phone remembers
        // from an earlier start.
        if (!UserAgreementLocalStore::IsAccepted()) Stage().Tap("agree");
        Stage()["phone"].As<TextField>().SetText("");
        Stage().Type("phone", number);
        Stage().Tap("login");
    }
    // Once it stands still; what moves takes no taps.
    void Press(const std::string& name) {
        // A failed assertion leaves only Press, not the test that called it.
        ASSERT_TRUE(house->WaitFor(name));
        Stage().Run(0.5);
        Stage().Tap(name);
        Stage().Run(0.5);
    }
    void TapFirstLink(const std::string& name) {
        auto& label = Stage()[name].As<Label>();
        const Box area = label.node.Area();
        // Walks along the middle of the label in steps of 8 until a point answers to touch, then
        // taps 8 further on, inside the link instead of on its edge.
        glm::vec2 point(area.min.x, area.Centre().y);
        while (!label.Touched(point) && point.x < area.max.x) point.x += 8;
        Stage().TapAt(Stage().ui.ToScreen(label.node, point + glm::vec2(8, 0)));
    }
    bool IsIn() {
        return house->Wait([&] { return !ways.empty(); }, 0.05);
    }
    // Gives the text back instead of asserting, so that a failed comparison can print what was
    // there.
    std::string Dialog() { return house->WaitFor("Selections") ? Stage()["SelectionsWindow"].Text() : "no dialog"; }
};

TEST_F(Login, LeadsANewcomerThroughConsentAndApprovalToTheGame) {
    StartGame();
    EXPECT_FALSE(Stage()["login"].Interactable()) << "there is no number yet";
    // The signs and blanks must not count: the digits are 13800000003, the number that is approved
    // below.
    Stage().Type("phone", "+138 0000-0003");
    Stage().Tap("login");
    ASSERT_EQ(house->toasts->shown, std::vector<std::string>{"请先阅读并同意《用户协议》和《隐私政策》"});

    Stage().Tap("agree").Tap("login");
    EXPECT_FALSE(Stage()["login"].Interactable());
    ASSERT_TRUE(house->WaitFor("bg_auth1"));
    ASSERT_TRUE(house->WaitFor("GoToAuth")) << "after some seconds it leads to the page";
    Stage().Tap("GoToAuth");
    EXPECT_EQ(house->device->links, std::vector<std::string>{url + "/approve"});
    server.AnswerLogin(localserver::Returning, true);
    ASSERT_TRUE(IsIn());
    EXPECT_EQ(ways, std::vector{LoginEntryWay::Manual});
    EXPECT_TRUE(house->Wait([&] { return !Stage().Has("AuthLoginWindow"); }, 0.05));
    EXPECT_FALSE(Stage().Has("phone"));

    // Published by hand, ahead of the real preload, to hold the bar at a known place: step 2 of 5
    // is 0.4.
    SignalBus::Publish(PreloadProgressSignal(0.4f, "正在整理背包…", 2, 5));
    Stage().Run(1);
    EXPECT_EQ(Stage()["status"].Text(), "正在整理背包…");
    EXPECT_NEAR(Stage()["progress"].As<ProgressBar>().value, 0.4, 0.01);
    MainGamePreloadFlow preload(*house->panels);
    preload.Run();
    EXPECT_TRUE(house->Wait([&] { return Stage()["greeting"].Text() == "欢迎回来，周以安"; }));
    // The bar is full after 0.6 seconds, yet the game goes on only within the 1.1 seconds that
    // follow.
    Stage().Run(0.6);
    EXPECT_EQ(Stage()["progress"].As<ProgressBar>().value, 1);
    EXPECT_TRUE(finished.empty()) << "the player first sees the bar full";
    Stage().Run(1.1);
    EXPECT_EQ(finished, std::vector<std::string>{"周以安"});
}

TEST_F(Login, LetsAReturningPlayerInByItself) {
    StartGame();
    server.ApproveLogins(true);
    LogInAs(localserver::Returning);
    ASSERT_TRUE(IsIn());
    // The second round succeeds only if the first stored the fresh token that it received. `ways`
    // is emptied each time, so that one entry proves one login.
    for (int start = 0; start < 2; ++start) {  // each refresh token is good for one start only
        ways.clear();
        StartGame();
        ASSERT_TRUE(IsIn());
        EXPECT_EQ(ways, std::vector{LoginEntryWay::AutoRefresh});
    }
    EXPECT_FALSE(house->bridge->session.AccessToken().empty());
}

TEST_F(Login, SaysWhyANumberIsRefusedAndGivesTheButtonBack) {
    StartGame();
    // A number without an account is offered the page for creating one, and taking the offer
    // closes the failure window.
    LogInAs("10086");
    Press("btn_create");
    EXPECT_EQ(house->device->links, std::vector<std::string>{url + "/accounts/new"});
    EXPECT_FALSE(Stage().Has("LoginFailedWindow"));

    LogInAs(Banned);
    EXPECT_NE(Dialog().find("封禁"), std::string::npos) << Dialog();
    Press("btn_option_0");
    EXPECT_FALSE(Stage().Has("SelectionsWindow"));

    LogInAs(localserver::Returning);
    ASSERT_TRUE(house->WaitFor("bg_auth1"));
    // Here the server knows the number, but the login is turned down while the approval window
    // waits. That window has to go and the button has to work again.
    server.AnswerLogin(localserver::Returning, false);
    EXPECT_NE(Dialog().find("登录被拒绝"), std::string::npos) << Dialog();
    EXPECT_FALSE(Stage().Has("AuthLoginWindow"));
    Press("btn_option_0");
    EXPECT_TRUE(Stage()["login"].Interactable());
    EXPECT_TRUE(ways.empty());
}

TEST_F(Login, GivesUpAfterAMinuteAlsoInAPausedGame) {
    StartGame();
    // At a time scale of 0 scaled waits never end, so the login must count its minute on another
    // clock.
    Stage().application.clocks.SetTimeScale(0);  // left behind by a game that was being played
    LogInAs(NeverApproved);
    ASSERT_TRUE(house->WaitFor("bg_auth1"));
    EXPECT_NE(Dialog().find("Quarn 登录仍未放行"), std::string::npos) << Dialog();
    // Guards against giving up too early, which the dialog alone would not show.
    EXPECT_GT(Stage().time.seconds, 59);
}

TEST_F(Login, StandsStillWhileTheApprovalPageIsOpen) {
    StartGame();
    house->device->showsPages = true;
    LogInAs(localserver::Returning);
    ASSERT_TRUE(house->WaitFor("GoToAuth"));
    Stage().Tap("GoToAuth");
    ASSERT_EQ(house->device->pages.size(), 1u);
    const std::string before = Stage()["countdown"].Text();
    // 100 seconds are more than the minute after which a login is given up, so a countdown that
    // kept running would have ended it.
    Stage().Run(100);
    EXPECT_EQ(Stage()["countdown"].Text(), before);
    // Approved while the page still covers the game; the login completes after the page is closed.
    server.AnswerLogin(localserver::Returning, true);
    Stage().Tap("btn_close_webview");
    EXPECT_TRUE(house->device->pages.empty());
    EXPECT_TRUE(IsIn());
}

TEST_F(Login, OffersToGoOnWithALoginThatStillWaits) {
    StartGame();
    LogInAs(localserver::Returning);
    ASSERT_TRUE(house->WaitFor("bg_auth1"));
    // Restarted without an answer, so the waiting login can only come from what the phone has
    // stored.
    StartGame();
    EXPECT_NE(Dialog().find("138****0003"), std::string::npos) << Dialog();
    server.AnswerLogin(localserver::Returning, true);
    Press("btn_option_0");
    ASSERT_TRUE(IsIn());
    EXPECT_EQ(ways, std::vector{LoginEntryWay::ResumePending});
}

TEST_F(Login, TellsThatALoginHasWaitedTooLong) {
    StartGame();
    LogInAs(localserver::Returning);
    ASSERT_TRUE(house->WaitFor("bg_auth1"));
    // StartGame is not used, because the clock has to be moved between building the house and
    // opening it. The shift is one day in milliseconds.
    house.reset();
    house = std::make_unique<LoginHouse>(phone, url);
    house->stage.time.utcMilliseconds += 24 * 3600 * 1000;
    house->Open();
    EXPECT_EQ(Stage()["status"].Text(), "上次登录申请已过期，请重新输入手机号");
    EXPECT_FALSE(Stage().Has("SelectionsWindow"));
}

// A preload that fails leaves its player's tokens in the connection; they must not open the game for the next one.
TEST_F(Login, KeepsPlayersApart) {
    StartGame();
    server.ApproveLogins(true);
    // As early as can be: inside of the login's own announcement.
    SignalBus::Subscribe<LoginCompletedSignal>({this, [](const LoginCompletedSignal&) {
                                                    SignalBus::Publish(PreloadFailedSignal{"读取玩家资料", "没有网络"});
                                                }});
    LogInAs(localserver::Returning);
    EXPECT_NE(Dialog().find("读取玩家资料失败：没有网络"), std::string::npos) << Dialog();
    Press("btn_option_0");
    // The first player's login was recorded before its preload failed. Without this, the check
    // that the banned number got in nowhere would fail.
    ways.clear();
    LogInAs(Banned);
    EXPECT_NE(Dialog().find("封禁"), std::string::npos) << Dialog();
    EXPECT_TRUE(ways.empty());
    StartGame();
    EXPECT_FALSE(LoginPanelService().HasLocalRefreshToken()) << "the next start would greet the first one";
}

TEST_F(Login, ComesBackWhenTheServerNoLongerKnowsThePlayer) {
    StartGame();
    server.ApproveLogins(true);
    LogInAs(localserver::Returning);
    ASSERT_TRUE(IsIn());
    house->panels->Close("LoginPanel");
    Stage().Run(1);
    // A year later the server no longer honours the refresh token.
    server.MoveClock(std::chrono::hours(24 * 365));
    // Two refreshes are started without waiting for the first, as when several calls find the
    // session expired together. One dialog is answered, and the token must be gone.
    for (int request = 0; request < 2; ++request) Stage().application.Start(house->bridge->session.RefreshToken());
    EXPECT_NE(Dialog().find("登录已失效"), std::string::npos) << Dialog();
    Press("btn_option_0");
    EXPECT_EQ(house->bridge->session.RefreshTokenValue(), "");
}

TEST_F(Login, SurvivesABadLine) {
    StartGame();
    server.Stop();
    LogInAs(localserver::Returning);
    EXPECT_NE(Dialog().find("网络连接不稳定"), std::string::npos) << Dialog();
    Press("btn_option_0");

    // A new server has a new address, so the running session is pointed at it. The number and the
    // consent are still in place, and a tap on the button is enough.
    localserver::LocalServer next({.approveLogins = true});
    next.Start();
    house->bridge->session.ServerUrlEndPoint().httpUrl = next.Url();
    // The status request meets two answers of 503 and a cut line, and the login itself is slow.
    // The login has to outlast them all.
    next.Refuse("/game/login/status/{sessionId}", "", {.code = 500, .status = 503, .times = 2});
    next.Cut("/game/login/status/{sessionId}");
    next.Delay("/game/login", std::chrono::milliseconds(40));
    Stage().Tap("login");
    EXPECT_TRUE(IsIn());
}

TEST_F(Login, ShowsTheAgreementAndRemembersConsent) {
    StartGame();
    TapFirstLink("consent");
    ASSERT_TRUE(house->Wait([&] {
        return Stage().Has("agreement") &&
               Stage()["agreement/scroll"].Text().find("午后小镇是一款") != std::string::npos;
    }));
    Stage().Tap("userAgreementButton");
    EXPECT_TRUE(UserAgreementLocalStore::IsAccepted());
    EXPECT_TRUE(Stage()["agree"].As<Toggle>().On());
    // The panel has to be gone before the toggle beneath it can be tapped.
    house->Wait([&] { return !Stage().Has("UserAgreementPanel"); }, 0.05);
    Stage().Tap("agree");
    EXPECT_FALSE(UserAgreementLocalStore::IsAccepted());
}

TEST(LoginPanelTexts, HideTheMiddleOfANumber) {
    // The last four digits stay, and the first three when there are more than seven: 11 digits
    // leave 4 stars, 8 leave 1. Seven digits show three stars and the last four; four digits are
    // shown whole, and blanks count as no number.
    const std::pair<const char*, const char*> cases[] = {{"13800000001", "138****0001"},
                                                         {"13800001", "138*0001"},
                                                         {"1380001", "***0001"},
                                                         {"1380", "1380"},
                                                         {"  ", "<unknown>"}};
    for (const auto& [phone, shown] : cases) EXPECT_EQ(LoginPanel::MaskPhoneForDisplay(phone), shown);
}

}  // namespace
}  // namespace MainGame
