#include "MainGame/Core/Commands.test.h"
#include "MainGame/Signin/SigninDataService.h"

namespace MainGame {
namespace {

INSTANTIATE_TEST_SUITE_P(
    Signin, Commands,
    testing::Values(CommandCase{
        .name = "Signin",
        .path = "/game/signin/signin",
        .send = [] { return Succeeded(SigninDataService::Current().Signin()); },
        .effect = InAccount({"signIn", "total"}),
        .told = Told{.refused = "签到失败：道具数量不足", .screen = PanelType::SignInPanel, .taps = {"btn_ok"}}}),
    NameOfCommand);

TEST(Signin, WhoLeavesBeforeTheStampIsDryGetsHisRewardAllTheSame) {
    GameStage stage;
    stage.LogInAs(Returning).Open("SignInPanel").Tap("btn_ok").See("stamp");
    Panels::Close(PanelType::SignInPanel);
    stage.See("收下");
}

TEST(Windows, TheLowerOfTwoWithAnAwningIsOutOfSight) {
    GameStage stage;
    stage.LogInAs(Returning).Open("SignInPanel").Open("BagPanel").Run(0.5);
    EXPECT_FALSE(stage["SignInPanel"].Visible());
    Panels::Close(PanelType::BagPanel);
    stage.Run(0.8);
    EXPECT_TRUE(stage["SignInPanel"].Visible());
}

}  // namespace
}  // namespace MainGame
