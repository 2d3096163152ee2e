#include <algorithm>

#include "GameStage/GameStage.h"
#include "boot/UpdateScene.h"
#include "device/TestDevice.h"
#include "uitesting/InterfaceStage.h"

namespace Boot {
namespace {

bool Arrives(GameStage& stage) {
    return stage.RunUntil([&] { return stage.App().scenes.Active() == UpdateScene::NextScene; });
}

TEST(Start, LeadsToTheGameAndBringsWhatItWants) {
    GameStage stage;
    ASSERT_TRUE(Arrives(stage));
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
    EXPECT_EQ(stage.log.Count(Severity::Info, "依赖下载完成"), 2u);
    EXPECT_EQ(stage.log.Count(Severity::Info, "请求结束 code=200"),
              3u);  // the catalog's hash, the outfits and the film
}

TEST(Start, SaysWhatStopsItAndGoesOnWhenThatIsOver) {
    GameStage stage;
    stage.server.SetMaintenance("小镇正在打扫，六点开门。");
    stage.See("小镇正在打扫，六点开门。");
    stage.server.SetMaintenance("");
    stage.server.SetForcedUpdate("有新版本了。", "https://example.com/town");
    stage.Tap("retry").See("有新版本了。");
    stage.Tap("update-button");
    EXPECT_EQ(stage.Device().links, std::vector<std::string>{"https://example.com/town"});
    EXPECT_TRUE(stage.Has("有新版本了。"));
}

TEST(Start, OpensTheStoreButNoStrangeLinks) {
    GameStage stage;
    stage.server.SetForcedUpdate("有新版本了。", "http://example.com/town");
    stage.Tap("update-button");
    EXPECT_TRUE(stage.Device().links.empty());
    stage.See("更新页面没能打开，请到应用商店更新游戏。");
    stage.server.SetForcedUpdate("有新版本了。", "market://details?id=town");
    stage.Tap("retry").Tap("update-button");
    EXPECT_EQ(stage.Device().links, std::vector<std::string>{"market://details?id=town"});
}

TEST(Start, WithoutAServerItTriesTenTimesAndThenAsks) {
    GameStage stage;
    stage.server.Cut("/game/resource/folder", 10);
    stage.See("网络还没有准备好，正在重试（2/10）…");
    stage.See("网络请求失败");
    EXPECT_NEAR(stage.Now(), 9 * 1.5, 3);
    stage.Tap("retry");
    EXPECT_TRUE(Arrives(stage));
}

TEST(Start, GivesUpOnASlowServerAndAsksAgain) {
    GameStage stage;
    stage.server.Delay("/game/resource/folder", 1min);
    EXPECT_TRUE(Arrives(stage));
    EXPECT_EQ(stage.log.Count(Severity::Warning, "第 1/10 次"), 1u);
}

TEST(Start, SpeaksTheLanguageOfLastTime) {
    GameStage stage({.language = "en-US"});
    stage.server.HideFile("update.json");
    EXPECT_EQ(stage.See("retry").Text(), "Try again");
    EXPECT_TRUE(stage["message"].Text().starts_with("The network request failed"));
}

TEST(Start, WithoutAManifestItStops) {
    GameStage stage;
    stage.server.HideFile("update.json");
    stage.See("网络请求失败");
    EXPECT_FALSE(Arrives(stage));
}

TEST(Backgrounds, ThereIsOneForAllScenes) {
    InterfaceStage stage;
    LogCapture log;
    const auto show = [&](const std::string& path) {
        stage.application.Service<Templates>()
            .Parse("<GlobalBackgroundBootstrap resourcePath='" + path + "'/>", "test")
            ->Instantiate(stage.Scene());
    };
    show("Boot/None");
    EXPECT_EQ(log.Count(Severity::Error, "背景不会生效。"), 1u);
    show("Boot/StartScreen");
    show("Boot/StartScreen");
    EXPECT_EQ(log.Count(Severity::Info, "已存在常驻背景实例"), 1u);
    EXPECT_EQ(stage.application.world.Persistent().Children().size(), 1u);
}

TEST(RandomOne, ShowsOneOfThree) {
    InterfaceStage stage;
    Node& row =
        stage.ShowText("<RandomOne objects='a,b,c'><Node name='a'/><Node name='b'/><Node name='c'/></RandomOne>");
    EXPECT_EQ(
        std::count_if(row.Children().begin(), row.Children().end(), [](const Node* child) { return child->Active(); }),
        1);
}

}  // namespace
}  // namespace Boot
