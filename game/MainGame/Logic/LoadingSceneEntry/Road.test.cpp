/*
 * Starts the game from its boot scene in a test house and waits for a login that can be used: once
 * plainly, once after a return to the loading scene, and once with the tables hidden from the
 * server. The log is counted to show what happened on the way.
 */
#include <gtest/gtest.h>

#include "MainGame/Data/Tables/ItemCatalog.h"
#include "MainGame/Logic/LoadingSceneEntry/LoadingSceneEntry.h"
#include "ReZazerove/ServiceContainer.h"
#include "boot/StartHouse.test.h"

namespace MainGame {
namespace {

// From the icon to the login.
struct Road : testing::Test {
    Boot::StartHouse house;
    InterfaceStage& stage = house.stage;
    Road() {}
    void SetUp() override { NEEDS_CONTENT; }
    bool ReachesLogin() {
        // The panel alone is not enough, since its phone field may not react yet.
        return house.Wait([&] { return stage.Has("LoginPanel") && stage["phone"].Interactable(); });
    }
};

TEST_F(Road, LeadsToALoginThatReacts) {
    stage.application.scenes.Load("BootScene");
    ASSERT_TRUE(ReachesLogin());
    EXPECT_EQ(house.log.Count(Severity::Error), 0u);
    stage.Type("phone", "13800000000");
    EXPECT_EQ(ItemCatalog::GetName("03301", ""), "财富");
}

TEST_F(Road, LeadsBackToTheLogin) {
    stage.application.scenes.Load("BootScene");
    ASSERT_TRUE(ReachesLogin());
    stage.Run(2);
    EXPECT_FALSE(stage.Has("start"));  // the town of the start has made room
    stage.application.scenes.Load("LoadingScene");
    // Lets the change of scene begin; without it the wait could be met by the login panel of the
    // first round.
    stage.Frame();
    ASSERT_TRUE(ReachesLogin());
    // One subscription for each of the two passages.
    EXPECT_EQ(house.log.Count(Severity::Info, "已订阅 Login/Preload 信号"), 2u);
    EXPECT_EQ(house.log.Count(Severity::Warning, "已销毁重复实例"), 1u);
    EXPECT_EQ(house.log.Count(Severity::Error), 0u);
}

TEST_F(Road, IsOpenWithoutAnyTable) {
    stage.application.scenes.Load("BootScene");
    // Hidden after the scene is asked for but before any waiting, while the start is still ahead.
    for (const auto& file : std::filesystem::directory_iterator("build/content/remote"))
        if (file.path().filename().string().starts_with("tables"))
            house.server.HideFile(file.path().filename().string());
    ASSERT_TRUE(ReachesLogin());
    EXPECT_EQ(house.log.Count(Severity::Error, "道具清单预热失败"), 1u);
}

}  // namespace
}  // namespace MainGame
