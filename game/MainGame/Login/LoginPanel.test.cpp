/*
 * Plays whole logins on a GameStage with a test server and a test device, and checks what the
 * player sees from the typed number to the end of the preload. In the Login fixture a submitted
 * number waits until AnswerLogin or ApproveLogins(true) lets it in. Its subscriptions fill ways
 * when a login is completed and finished when the game may go on, and a restart has to renew them.
 * The tests without the fixture cover translated errors, the language switch, the feedback page
 * and the masking of numbers.
 */
#include "MainGame/Login/LoginPanel.h"

#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Login/UserAgreementLocalStore.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/PreloadSignals.h"
#include "MainGame/Settings/FeedbackPanel.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "device/TestDevice.h"
#include "ui/Interface.h"

namespace MainGame {
namespace {

struct Login : testing::Test, Object {
    std::vector<LoginEntryWay> ways;    // of the logins that were completed
    std::vector<std::string> finished;  // nicknames with which the game went on
    GameStage stage;

    Login() {
        // Logins wait unless a test says otherwise, so that it can look at the approval window
        // before it answers.
        stage.server.ApproveLogins(false);
        // Twenty frames to the second, fine enough for waits such as Run(0.5) around the
        // one-second finish.
        stage.frameSeconds = 0.05;
        Listen();
    }
    // Called again after each restart. Tests then find exactly one entry for one login, so the old
    // subscriptions do not live on beside the new ones. Nicknames in finished are kept.
    void Listen() {
        ways.clear();
        SignalBus::Subscribe<LoginCompletedSignal>({this, [this](const auto& it) { ways.push_back(it.Way); }});
        SignalBus::Subscribe<LoadingFinishedSignal>(
            {this, [this](const auto& it) { finished.push_back(it.Profile.nickname); }});
    }
    void Restart() {
        stage.Restart();
        Listen();
    }
    void Submit(const std::string& number) {
        stage.Type("phone", number);
        // The toggle is tapped just when no consent is stored, since a second tap would withdraw
        // it.
        if (!UserAgreementLocalStore::IsAccepted()) stage.Tap("agree");
        stage.Tap("login");
    }
    // Option 0 is the way back to the login in an error window, but "continue" in the question
    // about a waiting login.
    void Answer() { stage.Tap("btn_option_0").Gone("SelectionsWindow"); }
    void TapFirstLink(const std::string& name) {
        auto& label = stage.See(name).As<Label>();
        stage.Settle();
        const Box area = label.node.Area();
        // Walks from the left edge at half height in steps of 8 until the label reports a link,
        // then taps another 8 further in, clear of the link's edge.
        glm::vec2 point(area.min.x, area.Centre().y);
        while (!label.Touched(point) && point.x < area.max.x) point.x += 8;
        stage.Tap(stage.Ui().ToScreen(label.node, point + glm::vec2(8, 0)));
    }
    bool IsIn() {
        return stage.RunUntil([&] { return !ways.empty(); });
    }
    // The limit of 90 leaves room for a login that gives up only after a minute of polling.
    std::string Dialog() { return stage.See("SelectionsWindow", 90).Text(); }
    static ServerSessionService& Session() { return ServiceContainer::Find<ServerBridgeRoot>()->session; }
};

TEST_F(Login, LeadsANewcomerThroughConsentAndApprovalToTheGame) {
    EXPECT_FALSE(stage.See("login").Interactable()) << "there is no number yet";
    stage.Type("phone", "+138 0000-0003").Ui().keyboard.Press(EditKey::Enter);
    stage.Tap("login");
    ASSERT_EQ(stage.Toasts(), std::vector<std::string>{"请先阅读并同意《用户协议》和《隐私政策》"});

    stage.Tap("agree").Tap("login");
    EXPECT_FALSE(stage["login"].Interactable());
    stage.See("bg_auth1");
    stage.Tap("GoToAuth");  // after some seconds it leads to the page
    EXPECT_EQ(stage.Device().links, std::vector<std::string>{stage.server.Url() + "/approve"});
    // Holds the real preload back for 4 seconds, so that the signal published below can be seen on
    // the bar.
    stage.server.Delay("/game/user/profile", 4s);
    stage.server.AnswerLogin(Returning, true);
    ASSERT_TRUE(IsIn());
    EXPECT_EQ(ways, std::vector{LoginEntryWay::Manual});
    stage.Gone("AuthLoginWindow");
    EXPECT_FALSE(stage.Has("phone"));

    SignalBus::Publish(PreloadProgressSignal(0.4f, "正在整理背包…", 2, 5));
    // The shown value climbs towards 0.4 and does not jump, so it gets a second to arrive.
    stage.Run(1);
    EXPECT_EQ(stage["status"].Text(), "正在整理背包…");
    const auto& bar = stage["LoginPanel/progress"].As<ProgressBar>();
    EXPECT_NEAR(bar.value, 0.4, 0.01);
    ASSERT_TRUE(stage.RunUntil([&] { return bar.value == 1; }));
    stage.Run(0.5);
    EXPECT_EQ(stage["status"].Text(), "加载完成");
    EXPECT_TRUE(finished.empty()) << "the player first sees the bar full";
    // 0.5 seconds after the full bar nothing has gone out; 0.5 + 0.7 = 1.2 is past the one-second
    // delay, so now it has.
    stage.Run(0.7);
    EXPECT_EQ(finished, std::vector<std::string>{"周以安"});
}

TEST_F(Login, LetsAReturningPlayerInByItself) {
    stage.server.ApproveLogins(true);
    Submit(Returning);
    ASSERT_TRUE(IsIn());
    for (int start = 0; start < 2; ++start) {  // each refresh token is good for one start only
        // The refresh takes 2 seconds, so that after 1 second the form still stands there and its
        // card can be measured. The same height is expected once the login is through.
        stage.server.Delay("/game/refresh", 2s);
        Restart();
        stage.See("LoginPanel/phone");
        stage.Run(1);
        const float height = stage["card"].Size().y;
        ASSERT_TRUE(IsIn());
        EXPECT_EQ(ways, std::vector{LoginEntryWay::AutoRefresh});
        stage.Run(0.1);
        EXPECT_EQ(stage["card"].Size().y, height) << "whoever stands on the card would hop";
    }
    EXPECT_FALSE(Session().AccessToken().empty());
}

TEST_F(Login, SaysWhyANumberIsRefusedAndGivesTheButtonBack) {
    // No digit at all: the panel refuses this itself, before step changes. The numbers after it
    // get their refusal from the server, and each further Submit also needs the button to be
    // usable again.
    Submit("+");
    EXPECT_EQ(stage["status"].Text(), GetText("手机号格式不正确"));
    Submit("10086");
    stage.Tap("btn_create").Gone("LoginFailedWindow", 1);
    EXPECT_EQ(stage["status"].Text(), GetText("该账号不存在，请重新输入或通过QUARN Gateway 创建账号"));
    // The in-app browser is not switched on in this test, so the address goes out through the
    // system browser.
    EXPECT_EQ(stage.Device().links, std::vector<std::string>{stage.server.Url() + "/accounts/new"});

    Submit(Banned);
    EXPECT_NE(Dialog().find("封禁"), std::string::npos) << Dialog();
    Answer();

    Submit(Returning);
    stage.See("bg_auth1");
    // The same number is now turned down while the approval window is open, which must close with
    // it.
    stage.server.AnswerLogin(Returning, false);
    EXPECT_NE(Dialog().find("登录被拒绝"), std::string::npos) << Dialog();
    stage.Gone("AuthLoginWindow", 1);
    Answer();
    EXPECT_TRUE(stage["login"].Interactable());
    EXPECT_TRUE(ways.empty());
}

TEST_F(Login, GivesUpAfterAMinuteAlsoInAPausedGame) {
    // With a time scale of 0 anything that waits in game time would stand still, so the polling
    // has to count in real time.
    stage.App().clocks.SetTimeScale(0);  // left behind by a game that was being played
    Submit(NeverApproved);
    stage.See("bg_auth1");
    EXPECT_NE(Dialog().find("轮询达到上限"), std::string::npos) << Dialog();
    EXPECT_GT(stage.Now(), 59);
}

TEST_F(Login, StandsStillWhileTheApprovalPageIsOpen) {
    stage.Device().showsPages = true;
    Submit(Returning);
    stage.Tap("GoToAuth");
    ASSERT_EQ(stage.Device().pages.size(), 1u);
    for (const glm::ivec2 screen : {glm::ivec2(768, 1024), {1080, 1920}}) {
        stage.Resize(screen);
        const Node& bar = stage["InAppWebView/bar"].node;
        // The bar is 8 % of the screen's height but at least 96 pixels: 1024 gives 81.92 and so
        // 96, while 1920 gives 153.6.
        EXPECT_NEAR((stage.Ui().ToScreen(bar, bar.Area().max) - stage.Ui().ToScreen(bar, bar.Area().min)).y,
                    std::max(96.0f, 0.08f * static_cast<float>(screen.y)), 1);
    }
    stage.Device().pages[0]->refused("500");
    EXPECT_EQ(stage.log.Count(Severity::Warning, "[InAppWebView] 页面 HTTP 错误: 500"), 1u);
    const std::string before = stage["countdown"].Text();
    // 100 seconds are more than the polling would last, yet the countdown has not moved, because
    // polling rests while the page is open.
    stage.Run(100);
    EXPECT_EQ(stage["countdown"].Text(), before);
    stage.server.AnswerLogin(Returning, true);
    // Closing the page lets the polling go on, and it then finds the approval given before.
    stage.Tap("btn_close_webview");
    EXPECT_TRUE(stage.Device().pages.empty());
    EXPECT_TRUE(IsIn());
}

TEST_F(Login, OffersToGoOnWithALoginThatStillWaits) {
    Submit(Returning);
    stage.See("bg_auth1");
    Restart();
    EXPECT_NE(Dialog().find("138****0003"), std::string::npos) << Dialog();
    // Approved before the question is answered: ResumePendingRoutine reports a login that is not
    // yet let through as failed.
    stage.server.AnswerLogin(Returning, true);
    Answer();
    ASSERT_TRUE(IsIn());
    EXPECT_EQ(ways, std::vector{LoginEntryWay::ResumePending});
}

TEST_F(Login, TellsThatALoginHasWaitedTooLong) {
    Submit(Returning);
    stage.See("bg_auth1");
    // The day passes while the game is closed, so it is the next start that finds the login
    // expired.
    stage.Close();
    stage.Skip(24h);
    Restart();
    stage.See("上次登录申请已过期，请重新输入手机号");
    // An expired login is only told in the status line; there is nothing left to choose.
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

// A preload that fails leaves its player's tokens in the connection; they must not open the game for the next one.
TEST_F(Login, KeepsPlayersApart) {
    stage.server.ApproveLogins(true);
    // As early as can be: inside of the login's own announcement.
    const auto fail = [](const LoginCompletedSignal&) {
        SignalBus::Publish(PreloadFailedSignal{"拉取玩家资料", "没有网络"});
    };
    SignalBus::Subscribe<LoginCompletedSignal>({this, fail});
    // Longer than the test needs, so the real preload cannot complete before the failure published
    // above.
    stage.server.Delay("/game/user/profile", 10s);
    Submit(Returning);
    // That the dialog comes up shows the panel was already in Loading at the announcement, since
    // OnPreloadFailed drops anything earlier.
    EXPECT_NE(Dialog().find("拉取玩家资料失败：没有网络"), std::string::npos) << Dialog();
    // The way back runs SessionResetRegistry::ResetAll, as the panel had got as far as Loading.
    Answer();
    ways.clear();
    Submit(Banned);
    EXPECT_NE(Dialog().find("封禁"), std::string::npos) << Dialog();
    EXPECT_TRUE(ways.empty());
    Restart();
    stage.See("LoginPanel");
    EXPECT_FALSE(LoginPanelService().HasLocalRefreshToken()) << "the next start would greet the first one";
}

TEST_F(Login, LendsNobodyTheStoriesOfThePlayerBefore) {
    stage.server.ApproveLogins(true);
    stage.server.Refuse("/game/user/profile", "busy", {.status = 500});
    Submit(Rich);
    EXPECT_NE(Dialog().find("失败"), std::string::npos) << Dialog();
    // The profile failed but the stories had been loaded, so there is something that could be
    // passed on.
    ASSERT_TRUE(OnboardingProgressCache::Current().Progress);
    Answer();
    // With the story request refused for the next player, progress found in the cache could only
    // be the first one's.
    stage.server.Refuse("/game/story/progress", "busy", {.status = 500, .times = 100});
    Submit(Newcomer);
    // Both logins were completed, the first one too, whose preload failed afterwards; hence two
    // entries.
    ASSERT_TRUE(stage.RunUntil([&] { return ways.size() == 2; }));
    EXPECT_FALSE(OnboardingProgressCache::Current().Progress);
}

TEST_F(Login, ComesBackWhenTheServerNoLongerKnowsThePlayer) {
    stage.server.ApproveLogins(true);
    stage.LogInAs(Returning);
    UIManager::Instance()->Close("LoginPanel");
    stage.Run(1);
    // A year ahead the refresh token has lapsed, so each refresh below is turned down.
    stage.server.MoveClock(24h * 365);
    // Two refreshes are started without waiting for the first, as several requests at once might
    // do.
    for (int request = 0; request < 2; ++request) stage.App().Start(Session().RefreshToken());
    stage.See("SelectionsWindow");
    // The question goes away unanswered, so the refresh after it has to bring it up again.
    UIManager::Instance()->Close("SelectionsWindow");  // as a change of scene does
    stage.Gone("SelectionsWindow").App().Start(Session().RefreshToken());
    EXPECT_NE(Dialog().find("登录已失效"), std::string::npos) << Dialog();
    Answer();
    EXPECT_EQ(Session().RefreshTokenValue(), "");
}

TEST_F(Login, AsksAgainInTheNextSceneWhenTheLoginLapsesWhileTheSceneChanges) {
    stage.server.ApproveLogins(true);
    for (const char* scene : {"MainScene", "咖啡厅"}) {
        SCOPED_TRACE(scene);
        stage.LogInAs(Returning);
        stage.server.MoveClock(24h * 365);
        auto* scenes = SceneTransitionManager::Instance();
        scenes->LoadSceneAsync(scene, SceneTransitionAnimations::Fade);
        stage.App().Start(Session().RefreshToken());
        // The question waits in the queue while the scene changes and is shown once the next scene
        // stands.
        stage.Await("the question", [] { return PanelShowQueue::Instance()->Count() == 1; });
        stage.Await("the next scene", [scenes] { return !scenes->IsLoading(); });
        EXPECT_NE(Dialog().find("登录已失效"), std::string::npos) << Dialog();
        Answer();
        stage.See("LoginPanel");
    }
}

TEST_F(Login, SurvivesABadLine) {
    stage.See("LoginPanel");
    stage.server.Stop();
    Submit(Returning);
    EXPECT_NE(Dialog().find("网络连接不稳定"), std::string::npos) << Dialog();
    Answer();

    stage.server.Start();
    stage.server.ApproveLogins(true);
    // Four kinds of failed status requests are lined up: two error statuses, a maintenance message
    // under status 200, and a cut connection. The polling has to outlive them and not give the
    // login up.
    stage.server.Refuse("/game/login/status/{sessionId}", "", {.code = 500, .status = 503});
    stage.server.Refuse("/game/login/status/{sessionId}", "", {.code = 429, .status = 429});
    stage.server.Refuse("/game/login/status/{sessionId}", "SystemMessages.MAINTENANCE", {.code = 503, .status = 200});
    stage.server.Cut("/game/login/status/{sessionId}");
    stage.server.Delay("/game/login", 1s);
    // Number and consent are still there after the reset, so the button alone is enough.
    stage.Tap("login");
    EXPECT_TRUE(IsIn());
}

TEST(LoginErrors, AreTranslatedOnce) {
    GameStage stage({.language = "zh-HK"});
    stage.See("LoginPanel");
    stage.server.Stop();
    stage.Type("phone", Returning).Tap("agree").Tap("login").See("SelectionsWindow/網絡連線不穩定，請檢查網絡後重試");
    // Looking up an already translated sentence as a key would be logged as a missing entry.
    EXPECT_EQ(stage.log.Count(Severity::Warning, "缺词条"), 0u);
}

TEST_F(Login, RenewsItselfThoughAnswersAreLost) {
    stage.server.ApproveLogins(true);
    stage.LogInAs(Returning);
    // Two lost answers must neither end the session nor send the player back to the form.
    stage.server.Cut("/game/refresh", 2);
    Restart();
    ASSERT_TRUE(IsIn());
    EXPECT_EQ(ways, std::vector{LoginEntryWay::AutoRefresh});
}

TEST_F(Login, ShowsTheAgreementAndRemembersConsent) {
    stage.Type("phone", Returning).Tap("login").SeeToast("请先阅读并同意《用户协议》和《隐私政策》");
    EXPECT_EQ(stage["status"].Text(), "") << "the toast says it";
    TapFirstLink("consent");
    stage.See("agreement/scroll/午后小镇是一款");
    stage.Tap("userAgreementButton");
    EXPECT_TRUE(UserAgreementLocalStore::IsAccepted());
    EXPECT_TRUE(stage["agree"].As<Toggle>().On());
    // The second tap takes the toggle off, and the stored consent goes with it.
    stage.Gone("UserAgreementPanel").Tap("agree");
    EXPECT_FALSE(UserAgreementLocalStore::IsAccepted());
}

TEST_F(Login, KeepsItsCardOnEveryScreen) {
    stage.See("card");
    const auto edge = [&](const char* name, glm::vec2 share) {
        const Node& node = stage[name].node;
        return stage.Ui().ToScreen(node, node.Area().At(share));
    };
    for (const glm::ivec2 screen : {glm::ivec2(1080, 1920), {1080, 2520}, {768, 1024}}) {
        stage.Resize(screen);
        // Gives the layout a moment to follow the new size before the corners are compared in
        // screen pixels.
        stage.Run(0.1);
        const glm::vec2 low = edge("card", {0, 0}), high = edge("card", {1, 1});
        EXPECT_TRUE(low.x > 0 && low.y > 0 && high.x < screen.x) << screen.x << " x " << screen.y;
    }
}

// The language is chosen before there is a player, so the server can only learn of it with the
// login; en-US is kept there as en.
TEST(LanguageSwitch, AtTheLoginReachesTheServerWithThePlayer) {
    GameStage stage;
    stage.Tap("LoginPanel/language").Tap("LanguageToggle_en-US").Tap("Button OK").See("LoginPanel/Log in");
    stage.LogInAs(Returning).Run(1);
    EXPECT_EQ(*stage.Account()["language"].AsText(), "en");
}

TEST(LanguageSwitch, TellsTheServerOnlyOfALanguageThatCameIntoForce) {
    GameStage stage;
    stage.LogInAs(Returning);
    auto& catalog = stage.App().Service<Catalog>();
    const auto serverLanguage = [&] { return *stage.Account()["language"].AsText(); };
    stage.Tap("settings");
    const auto choose = [&] { stage.Tap("language/choose").Tap("LanguageToggle_en-US").Tap("Button OK").Run(2); };
    const auto languages = catalog.Load<LanguagesSO>(LocalizationModule::LanguagesAddress);
    stage.Await("the list of languages", [&] { return languages.Done(); });
    auto& english = *std::ranges::find(languages.Result()->entries, "en-US", &LanguagesSO::Entry::key);
    // The reference to the English table is made to point nowhere, so the switch fails while
    // loading. The old key is kept, to be put back for the second try.
    const std::string table = std::exchange(english.localizationAssetReference.key, "lost");
    stage.Expect("lost");
    choose();
    EXPECT_EQ(stage.Toast(), "语言切换失败，请稍后再试");
    // A failed switch must leave the server with the language still in use.
    EXPECT_EQ(serverLanguage(), "zh");
    english.localizationAssetReference.key = table;
    choose();
    EXPECT_EQ(serverLanguage(), "en");
    stage.Tap("language/next").Run(2);
    EXPECT_NE(serverLanguage(), "en") << "chosen with an arrow";
}

TEST(Feedback, OpensAboveTheSettingsAndOnlyOnConfiguredHosts) {
    GameStage stage;
    stage.Device().showsPages = true;
    stage.See("LoginPanel");
    stage.Open("SettingPanel").Tap("feedback").Tap("btn_back").Gone("FeedbackPanel");

    auto& read = stage.App().Service<Templates>().read;
    // The first reader is captured by copy before it is replaced; without that the new one would
    // call itself for other paths.
    read = [packaged = read](const std::string& path) {
        return path == "data/Config/WebPages.xml" ? "<WebPagesConfig hosts='help.example.com'/>" : packaged(path);
    };
    const std::pair<const char*, bool> cases[] = {{"/feedback/", true},
                                                  {"https://Help.example.com/feedback/", true},
                                                  {"http://help.example.com/", false},
                                                  {"https://help.example.com.evil.org/", false}};
    // A path of its own and the configured host over https open, whatever the case of the letters.
    // Plain http does not, nor does a host that merely begins like the configured one.
    for (const auto& [address, opens] : cases) {
        stage.Open("FeedbackPanel", address);
        // The flag is compared as a number: one open page for true, none for false. Going back
        // closes it, so the next case starts from zero.
        EXPECT_EQ(stage.Device().pages.size(), opens) << address;
        stage.Tap("btn_back").Gone("FeedbackPanel");
    }
}

TEST(Feedback, LeadsToAPageThatKnowsThePlayer) {
    GameStage stage;
    stage.LogInAs(Returning).Tap("settings").Tap("feedback").See("反馈暂未开放。");
    auto& button = stage["btn_back"].node.Add<FeedbackButtonHandler>();
    // Only the end of the address is compared, so the host before it does not matter.
    const std::string page = fmt::format("/feedback/?account={}&id={}&language=zh-CN", Returning,
                                         UserDataService::Current().Profile()->PlayerId);

    stage.Expect("内置浏览器打开失败");
    stage.Device().showsPages = false;
    button.OpenFeedback();
    // Unlike the page for new accounts, feedback does not fall back to the system browser.
    EXPECT_TRUE(stage.Device().links.empty());

    stage.Device().showsPages = true;
    button.OpenFeedback();
    ASSERT_EQ(stage.Device().pages.size(), 1);
    EXPECT_THAT(stage.Device().pages[0]->address, testing::EndsWith(page));
}

TEST(LoginPanelTexts, HideTheMiddleOfANumber) {
    // The cases stand on both sides of the limits: 8 characters keep 3 in front and hide 8 - 4 - 3
    // = 1, 7 hide all but the last 4, and 4 are shown whole.
    const std::pair<const char*, const char*> cases[] = {{"13800000001", "138****0001"},
                                                         {"13800001", "138*0001"},
                                                         {"1380001", "***0001"},
                                                         {"1380", "1380"},
                                                         {"  ", "<unknown>"}};
    for (const auto& [phone, shown] : cases) EXPECT_EQ(LoginPanel::MaskPhoneForDisplay(phone), shown);
}

}  // namespace
}  // namespace MainGame
