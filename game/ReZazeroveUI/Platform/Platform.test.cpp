/*
 * Checks the film path from the bridge through the ad service to a player or adapter, and the
 * waiting time between interstitials. The fixture writes "+" for a reward and "-" for a failure,
 * so one string shows how many answers came and in which order. Reporter collects the events as
 * text, and SlowFilm holds its callback until a test ends the film.
 */
#include <gtest/gtest.h>

#include "ReZazeroveUI/Platform/AdService.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace {
using namespace ReZazerove;

struct Reporter : BasePlatformAdapter {
    std::string reports;
    void ReportCustomEvent(const std::string& name, const OrderedMap<std::string>& parameters) override {
        reports += name;
        for (const auto& [key, value] : parameters) reports += " " + key + "=" + value;
        reports += "\n";
    }
};

struct SlowFilm : IVideoAdPlayer {
    std::function<void(bool)> finish;
    void Play(const std::string&, std::function<void(bool)> onFinished) override { finish = std::move(onFinished); }
};

struct Platform : testing::Test {
    LogCapture log;
    Stage stage;
    PlatformBridge& bridge = PlatformBridge::Instance();
    std::string answers;
    std::unique_ptr<Object> screen = std::make_unique<Object>();
    void Show() {
        bridge.ShowVideoAd("mini_game_revive", {screen.get(), [this] { answers += "+"; }},
                           {screen.get(), [this] { answers += "-"; }});
    }
};

TEST_F(Platform, AFilmAnswersOnceAndKeepsOthersOut) {
    auto adapter = std::make_unique<Reporter>();
    Reporter& reporter = *adapter;
    bridge.SetAdapter(std::move(adapter));
    const auto film = std::make_shared<SlowFilm>();
    bridge.SetVideoAdPlayer(film);
    std::string page = "GamePanel";
    AdService::Instance().CurrentPageProvider = [&] { return page; };
    Show();
    // The first film is still open, so this request adds "-" and no report line.
    Show();
    EXPECT_EQ(answers, "-");
    // The closing report must still name GamePanel, the page at the start.
    page = "MainPanel";
    film->finish(true);
    // A second ending of the same film must change nothing.
    film->finish(false);
    EXPECT_EQ(answers, "-+");
    EXPECT_EQ(reporter.reports,
              "video_event page=GamePanel event=mini_game_revive state=start scene=\n"
              "video_event page=GamePanel event=mini_game_revive state=complete scene=\n");
    Show();
    film->finish(false);
    EXPECT_EQ(answers, "-+-");
    Show();
    // The answers are bound to this object, so its end silences them.
    screen.reset();
    film->finish(true);
    EXPECT_EQ(answers, "-+-") << "the screen that asked is gone";
}

TEST_F(Platform, WithoutAdvertsTheRewardComesAtOnce) {
    bridge.SetConfig(std::make_shared<PlatformBridgeConfig>(PlatformBridgeConfig{.NoAdMode = true}));
    // This player would never answer by itself; the "+" shows that NoAdMode is asked first.
    bridge.SetVideoAdPlayer(std::make_shared<SlowFilm>());
    Show();
    EXPECT_EQ(answers, "+");
}

TEST_F(Platform, InterstitialsKeepTheirDistance) {
    // 60 - 59.4 leaves 0.6, logged as 1; one more second makes 60.4 and lets the advert through.
    stage.Run(59.4);
    bridge.Adapter().ShowInterstitialAd();
    EXPECT_EQ(log.Lines().back().text, "插页式广告间隔时间未到，跳过播放, 剩余时间: 1秒");
    stage.Run(1);
    bridge.Adapter().ShowInterstitialAd();
    EXPECT_EQ(log.Lines().back().text, "[EDITOR] 播放插页式广告");
}

}  // namespace
