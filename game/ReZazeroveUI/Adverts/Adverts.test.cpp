/*
 * Runs the advert window and the registry of remote panels on a staged interface, with a set of
 * files in memory in front of the packaged ones. The fixture opens the assets, adds a UIManager,
 * has the registry loaded and stops game time. Tests then put in a film or a list where they need
 * one, ask for a film and let frames run. The answers gather as words in one string, so comparing
 * the whole string shows an answer that is missing, wrong or given twice.
 */
#include <gtest/gtest.h>

#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "ReZazeroveUI/Adverts/MiniGameAdVideosSO.h"
#include "ReZazeroveUI/Adverts/RemotePanels.h"
#include "ReZazeroveUI/Adverts/VideoAdPlayer.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "assets/Assets.h"
#include "audio/AudioOutput.h"
#include "audio/TestMedia.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

// An even picture at five frames a second: the tests care for a film's length, not for what it
// shows.
std::string Film(double seconds) {
    const auto bytes = TestMedia{
        .container = "matroska", .seconds = seconds, .pictureCodec = "mpeg4", .rate = 5, .brightness = [](int) {
            return uint8_t{200};
        }}.Make();
    return {bytes->begin(), bytes->end()};
}

// The real window, from the remote catalog's registry, with films of a test's own length.
struct Adverts : testing::Test {
    LogCapture log;
    InterfaceStage stage;
    // The id ' Long ' has blanks and a capital, so finding it needs both trimming and ignoring
    // case. The registry names one panel twice, so its second entry must be dropped with a
    // warning. The film 'long' is listed but has no content here; a test adds it before playing.
    std::map<std::string, std::string> files{
        {"index.xml",
         "<package><video name='long' file='long'/><video name='short' file='short'/><video name='broken' "
         "file='broken'/>"
         "<data name='MiniGameAdVideosSO' file='adverts.xml'/><data name='RemoteCatalogPanelRegistry' "
         "file='registry.xml'/>"
         "<screen name='Adverts/Window' file='window.xml'/></package>"},
        {"adverts.xml", "<MiniGameAdVideosSO><videos><item id=' Long ' video='long'/></videos></MiniGameAdVideosSO>"},
        {"registry.xml",
         "<RemoteCatalogPanelRegistry><entries><item panelKey='MiniGameAdPopupWindow' "
         "templateReference='Adverts/Window'/><item panelKey='MiniGameAdPopupWindow' templateReference='x'/>"
         "</entries></RemoteCatalogPanelRegistry>"},
        {"broken", "this is no film"},
        {"catalog.xml", ""}};  // nothing is downloaded here
    UIManager* manager;
    VideoAdPlayer player;
    std::string answers;

    Adverts() {
        stage.application.Service<Audio>().SetOutput(std::make_unique<OfflineOutput>());
        const auto packaged = stage.application.Service<Templates>().read;
        files["window.xml"] = packaged("screens/ReZazerove/MiniGameAdPopupWindow.xml").value();
        // Files are looked up at each read, the test's own first, so what a test puts into the map
        // later is still found.
        stage.application.Service<Assets>().Open(stage.application, [this, packaged](const std::string& file) {
            const auto own = files.find(file);
            return own == files.end() ? packaged(file) : std::optional(own->second);
        });
        Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
        root.Add<Canvas>();
        manager = &root.Add<UIManager>();
        // This only starts the load; the frames run next let it finish.
        RemoteCatalogsPanelBootstrap::Instance()->Register();
        stage.Run(0.2);
        stage.application.clocks.SetTimeScale(0);  // a film is often asked for in a paused game
    }
    // The short run lets the window open and its film begin, and still leaves the countdown at its
    // first number: of 6 seconds at least 5.8 are left, rounded up to 6.
    void Play(const std::string& id = "") {
        player.Play(id, [this](bool earned) { answers += earned ? "reward " : "nothing "; });
        stage.Run(0.2);
    }
    std::string Words() { return stage["txt_countdown"].Text(); }
    // An unknown id is logged as an error, the other failures as warnings, so both are counted.
    bool Has(const char* line) { return log.Count(Severity::Warning, line) + log.Count(Severity::Error, line) > 0; }
};

TEST_F(Adverts, WatchingToTheEndEarnsTheReward) {
    files["long"] = Film(6);
    Play("lONG");
    EXPECT_EQ(Words(), "倒计时 6s");
    EXPECT_FALSE(stage.Has("LoadIcon"));
    // Afterwards between 2.8 and 3 seconds are left, shown as 3. The four seconds run later go
    // past the film's end.
    stage.Run(3);
    EXPECT_EQ(Words(), "倒计时 3s");
    EXPECT_EQ(answers, "");
    stage.Run(4);
    EXPECT_EQ(answers, "reward ");
    EXPECT_FALSE(stage.Has("txt_countdown"));
    Play();
    stage.Run(7);
    EXPECT_EQ(answers, "reward reward ") << "and again";
}

TEST_F(Adverts, ThePageComesBeforeItsFilmAndCanBeClosed) {
    files["long"] = Film(6);
    player.Play("", [this](bool earned) { answers += earned ? "reward " : "nothing "; });
    // Goes frame by frame to catch the window before its film is there. It then shows the load
    // icon and the full 30 seconds, since the film's length is not known yet.
    for (int frame = 0; frame < 60 && !stage.Has("MiniGameAdPopupWindow"); ++frame) stage.Frame();
    EXPECT_TRUE(stage["LoadIcon"].Visible());
    EXPECT_EQ(Words(), "倒计时 30s");
    stage.Tap("btn_close");
    EXPECT_EQ(answers, "nothing ");
}

TEST_F(Adverts, ClosingEarnsTheRewardOnlyAfterTheCountdown) {
    // Longer than the countdown's 30 seconds, so the film still runs when the reward can be
    // claimed, and its end cannot be what gives the answer.
    files["long"] = Film(40);
    Play();
    EXPECT_EQ(Words(), "倒计时 30s");
    // The second request is turned down at once; the first stays open until the tap on the close
    // button.
    Play();
    EXPECT_EQ(answers, "nothing ") << "one film at a time";
    stage.Run(10);
    stage.Tap("btn_close");
    stage.Run(1);
    EXPECT_EQ(answers, "nothing nothing ");
    answers.clear();

    Play();
    stage.Run(30);
    EXPECT_EQ(Words(), "关闭视频，领取奖励");
    EXPECT_EQ(answers, "");
    stage.Tap("btn_close");
    EXPECT_EQ(answers, "reward ");
}

TEST_F(Adverts, TimeAwayFromTheGameEarnsNothing) {
    files["long"] = Film(40);
    Play();
    stage.application.Suspend();
    // 31 seconds would use up the countdown if it ran on, and closing would then earn the reward.
    stage.Run(31);
    stage.application.Resume();
    stage.Run(0.2);
    EXPECT_EQ(Words(), "倒计时 30s");
    stage.Tap("btn_close");
    EXPECT_EQ(answers, "nothing ");
}

TEST_F(Adverts, WhateverGoesWrongIsAnsweredOnce) {
    struct Toasts : IToastService {
        int count = 0;
        void ShowToast(const std::string&, float, float, float) override { ++count; }
    };
    const auto toasts = std::make_shared<Toasts>();
    manager->SetToastService(toasts);
    // Plays from a new list with an id that is not in it. Six seconds outlast either of the
    // window's five-second limits, and the exact comparison also fails on a second answer.
    const auto fails = [&](const std::string& adverts) {
        files["adverts.xml"] = adverts;
        answers.clear();
        Play("unknown");
        stage.Run(6);
        return answers == "nothing ";
    };
    const auto list = [](const std::string& items) {
        return "<MiniGameAdVideosSO><videos>" + items + "</videos></MiniGameAdVideosSO>";
    };
    // The unknown id falls back to a random entry, whose file is no film. Then comes a list whose
    // entry names no film, and last a file that is no list. Each failure shows the player one
    // toast.
    EXPECT_TRUE(fails(list("<item id='a' video='broken'/>")));
    EXPECT_TRUE(Has("广告视频 id 不存在: unknown，随机兜底"));
    EXPECT_TRUE(fails(list("<item id='a'/>")));
    EXPECT_TRUE(Has("广告视频配置表未配置任何可用视频"));
    EXPECT_TRUE(fails("<Something/>"));
    EXPECT_TRUE(Has("广告视频配置表加载失败: address=MiniGameAdVideosSO, status=Failed"));
    EXPECT_EQ(toasts->count, 3);

    // Closing from outside does not go through the window's Fail: the request is still answered
    // with false, but the toasts stay at three.
    files["long"] = Film(6);
    files["adverts.xml"] = list("<item id='a' video='long'/>");
    answers.clear();
    Play();
    manager->Close(VideoAdPlayer::AdPanelKey);
    EXPECT_EQ(answers, "nothing ") << "closed by somebody else";
    Play();
    manager->ReleasePanel(VideoAdPlayer::AdPanelKey);
    stage.Run(1);
    EXPECT_EQ(answers, "nothing nothing ");
    EXPECT_EQ(toasts->count, 3) << "whoever closes knows";
}

TEST_F(Adverts, AWindowThatNeverComesBlocksNobody) {
    // Offers every panel, then hands out a handle that is valid but never done. The load neither
    // succeeds nor fails, so only the timeout can bring the answer.
    struct Silence : IPanelAssetProvider {
        struct Never : IPanelAssetHandle {
            std::string key;
            const std::string& PanelKey() const override { return key; }
            bool IsDone() const override { return false; }
            bool IsValid() const override { return true; }
            float Progress() const override { return 0; }
            TemplateRef Template() const override { return nullptr; }
        };
        std::string_view Name() const override { return "Silence"; }
        int Priority() const override { return 200; }
        bool CanLoad(const std::string&) const override { return true; }
        PanelAssetHandle TryLoadSync(const std::string&) override { return nullptr; }
        PanelAssetHandle LoadAsync(const std::string&) override { return std::make_shared<Never>(); }
    };
    manager->RegisterPanelAssetProvider(std::make_shared<Silence>());
    Play();
    // Together with the 0.2 seconds inside Play this goes just past the timeout.
    stage.Run(VideoAdPlayer::ReadyTimeout);
    EXPECT_EQ(answers, "nothing ");
}

TEST_F(Adverts, TheRegistryIsLoadedOnceForAllWhoAskAndOutlivesItsScene) {
    EXPECT_EQ(log.Count(Severity::Warning, "panelKey='MiniGameAdPopupWindow' 重复，已忽略后续配置。"), 1u);
    auto* bootstrap = RemoteCatalogsPanelBootstrap::Instance();
    const Delegate<void(bool)> note(manager, [&](bool success) { answers += success ? "yes " : "no "; });
    // The second Register joins the load that the first began, so both are answered when it ends.
    // The reload is refused inside its own call, which is why "no" comes first.
    bootstrap->Register(note);
    bootstrap->Register(note);
    bootstrap->ReloadRegistry(false, note);
    EXPECT_EQ(answers, "no ") << "a reload does not join";
    stage.Run(0.2);
    EXPECT_EQ(answers, "no yes yes ");
    // An empty scene replaces the old one. The panel must still come through the registry's
    // provider, which the log line at the end confirms.
    stage.application.scenes.source = [](const std::string&) -> Scenes::Builder { return [](Node&) {}; };
    stage.application.scenes.Load("next");
    stage.Run(0.1);
    bool loaded = false;
    manager->EnsurePanelReady("MiniGameAdPopupWindow",
                              {manager, [&](AbstractBasePanel* panel) { loaded = panel != nullptr; }});
    stage.Run(0.2);
    EXPECT_TRUE(loaded);
    EXPECT_GT(log.Count(Severity::Info, "开始异步加载页面 'MiniGameAdPopupWindow' 的 RemoteCatalogs 预制体。"), 0u);
}

}  // namespace
