#include "GameStage/GameStage.h"
#include "MainGame/Bag/ItemCatalog.h"

namespace MainGame {
namespace {

TEST(LoadingSceneEntry, LeadsToALoginThatReacts) {
    GameStage stage;
    stage.Type("phone", "13800000000");
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
    EXPECT_EQ(ItemCatalog::GetName("03301", ""), "财富");
}

TEST(LoadingSceneEntry, LeadsBackToTheLogin) {
    GameStage stage;
    stage.See("LoginPanel");
    stage.Gone("start", 2);  // the town of the start makes room
    stage.App().scenes.Load("LoadingScene");
    stage.Frame();
    stage.Type("phone", "13800000000");
    EXPECT_EQ(stage.log.Count(Severity::Info, "已订阅 Login/Preload 信号"), 2u);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "已销毁重复实例"), 1u);
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

TEST(LoadingSceneEntry, IsOpenWithoutAnyTable) {
    GameStage stage;
    for (const auto& file : std::filesystem::directory_iterator("build/content/remote"))
        if (file.path().filename().string().starts_with("tables"))
            stage.server.HideFile(file.path().filename().string());
    stage.Type("phone", "13800000000");
    EXPECT_EQ(stage.log.Count(Severity::Error, "道具清单预热失败"), 1u);
}

}  // namespace
}  // namespace MainGame
