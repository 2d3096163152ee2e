/*
 * Drives the whole game on a GameStage and judges the way to the login by what a player can do
 * there and by counted log lines. The cases cover a normal start, a return to the loading scene,
 * the handover to the main scene, and a start whose tables are refused or late.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Core/ServerMessageResolver.h"

namespace MainGame {
namespace {

TEST(LoadingSceneEntry, LeadsToALoginThatReacts) {
    GameStage stage;
    stage.Type("phone", "13800000000");
    EXPECT_EQ(stage.log.Count(Severity::Info, "首帧于启动后"), 1u);
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
    EXPECT_EQ(ItemCatalog::GetName("03301", ""), "财富");
}

TEST(LoadingSceneEntry, LeadsBackToTheLogin) {
    GameStage stage;
    stage.See("LoginPanel");
    // OpenLoginPanel() destroys the start screen one second after it shows the panel, so it has to
    // be gone within two.
    stage.Gone("start", 2);  // the town of the start makes room
    stage.App().scenes.Load("LoadingScene");
    stage.Frame();
    stage.Type("phone", "13800000000");
    // Once for each pass through Begin().
    EXPECT_EQ(stage.log.Count(Severity::Info, "已订阅 Login/Preload 信号"), 2u);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "已销毁重复实例"), 1u);
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

TEST(LoadingSceneEntry, FriendsAndCardStayUntilTheGateIsDownOverThem) {
    GameStage stage;
    stage.Type("LoginPanel/phone", Returning).Tap("agree").Tap("login");
    stage.Await("the gate", [&] { return stage.log.Count(Severity::Info, "关闭登录页并切换到") > 0; });
    const CanvasGroup& login = *stage["LoginPanel"].node.Get<CanvasGroup>();
    // The close has been logged a quarter of a second ago, and the panel must still be almost
    // opaque.
    stage.Run(0.25);
    EXPECT_GT(login.Alpha(), 0.8f);
}

TEST(LoadingSceneEntry, IsOpenWithoutAnyTableAndTheyComeLater) {
    std::string tables;
    // The file is found by the beginning of its name, as the rest is not known here.
    for (const auto& file : std::filesystem::directory_iterator("build/content/remote"))
        if (file.path().filename().string().starts_with("tables")) tables = "/files/" + file.path().filename().string();
    for (const bool isSilent : {false, true}) {
        GameStage stage;
        // A silent server is slower than the six seconds that LoadTables() waits; a refusing one
        // answers at once with 503. Both must lead to the same login.
        if (isSilent)
            stage.server.Delay(tables, 32s, 2);
        else
            stage.server.Refuse(tables, "", {.status = 503, .times = 99});
        stage.See("LoginPanel", 15);
        EXPECT_EQ(stage.log.Count(Severity::Error, "道具清单预热失败"), 1u);
        EXPECT_EQ(ItemCatalog::GetName("03301", "?"), "?");
        // Longer than the delay of 32 seconds, so the held-back answer is no longer pending.
        stage.Run(33);
        stage.server.ForgetTroubles();
        ServerMessageResolver::TryResolve({"AuthMessages.ACCOUNT_BANNED", {}});  // whoever misses a table asks for it
        ItemCatalog::GetName("03301", "?");
        stage.Run(2);
        EXPECT_EQ(ItemCatalog::GetName("03301", "?"), "财富");
        EXPECT_NE(ServerMessageResolver::TryResolve({"AuthMessages.ACCOUNT_BANNED", {}}), std::nullopt);
    }
}

}  // namespace
}  // namespace MainGame
