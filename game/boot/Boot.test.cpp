#include <gtest/gtest.h>

#include <algorithm>

#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "boot/CatalogRemoteUrlBridge.h"
#include "boot/StartHouse.test.h"
#include "boot/UpdateScene.h"
#include "storage/Preferences.h"

namespace Boot {
namespace {

struct Start : testing::Test {
    StartHouse house;
    InterfaceStage& stage = house.stage;
    // The next scene stands in for the whole game.
    Start() {
        auto& scenes = stage.application.scenes;
        scenes.source = [boot = scenes.source](const std::string& name) -> Scenes::Builder {
            return name == UpdateScene::NextScene ? [](Node&) {} : boot(name);
        };
        scenes.Load("BootScene");
    }
    void SetUp() override { NEEDS_CONTENT; }
    bool Arrives() {
        return house.Wait([&] { return stage.application.scenes.Active() == UpdateScene::NextScene; });
    }
};

TEST_F(Start, LeadsToTheGameAndBringsWhatItWants) {
    ASSERT_TRUE(Arrives());
    EXPECT_EQ(house.log.Count(Severity::Error), 0u);
    EXPECT_EQ(house.log.Count(Severity::Info, "依赖下载完成"), 1u);
    EXPECT_EQ(house.log.Count(Severity::Info, "请求结束 code=200"), 2u);  // the catalog's hash and the film
}

TEST_F(Start, SaysWhatStopsItAndGoesOnWhenThatIsOver) {
    house.server.SetMaintenance("小镇正在打扫，六点开门。");
    ASSERT_TRUE(house.Says("小镇正在打扫，六点开门。"));
    house.server.SetMaintenance("");
    house.server.SetForcedUpdate("有新版本了。", "https://example.com/town");
    stage.Tap("retry");
    ASSERT_TRUE(house.Says("有新版本了。"));
    stage.Tap("update-button");
    EXPECT_EQ(house.device->links, std::vector<std::string>{"https://example.com/town"});
    EXPECT_TRUE(house.Says("有新版本了。"));
}

TEST_F(Start, OpensTheStoreButNoStrangeLinks) {
    house.server.SetForcedUpdate("有新版本了。", "http://example.com/town");
    ASSERT_TRUE(house.Says("有新版本了。"));
    stage.Tap("update-button");
    EXPECT_TRUE(house.device->links.empty());
    ASSERT_TRUE(house.Says("更新页面没能打开，请到应用商店更新游戏。"));
    house.server.SetForcedUpdate("有新版本了。", "market://details?id=town");
    stage.Tap("retry");
    ASSERT_TRUE(house.Says("有新版本了。"));
    stage.Tap("update-button");
    EXPECT_EQ(house.device->links, std::vector<std::string>{"market://details?id=town"});
}

TEST_F(Start, WithoutAServerItTriesTenTimesAndThenAsks) {
    house.server.Cut("/game/resource/folder", 10);
    EXPECT_TRUE(house.Wait(
        [&] { return stage.Has("waiting") && stage["waiting"].Text() == "网络还没有准备好，正在重试（2/10）…"; }));
    ASSERT_TRUE(house.Says("网络请求失败"));
    EXPECT_NEAR(stage.time.seconds, 9 * 1.5, 3);
    stage.Tap("retry");
    EXPECT_TRUE(Arrives());
}

TEST_F(Start, GivesUpOnASlowServerAndAsksAgain) {
    house.server.Delay("/game/resource/folder", std::chrono::seconds(2));
    ASSERT_TRUE(house.Wait([&] { return house.log.Count(Severity::Warning, "第 1/10 次") > 0; }, 0.2));
    EXPECT_TRUE(Arrives());
}

TEST_F(Start, SpeaksTheLanguageOfLastTime) {
    Preferences preferences(*Installation::Current().files);
    LocalStorage storage(std::make_unique<PreferenceStorage>(preferences));
    using Preference = LocalizationModule::LanguagePreference;
    storage.SaveData(LocalizationModule::PreferenceKey, std::make_shared<Preference>(Preference{"en-US"}),
                     StorageSpace::LocalData);
    house.server.HideFile("update.json");
    ASSERT_TRUE(house.Says("The network request failed"));
    EXPECT_EQ(stage["retry"].Text(), "Try again");
}

TEST_F(Start, WithoutAManifestItStops) {
    house.server.HideFile("update.json");
    EXPECT_TRUE(house.Says("网络请求失败"));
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
