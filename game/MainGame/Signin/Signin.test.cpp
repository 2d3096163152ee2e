/*
 * Runs the sign-in through a staged game and server: the refusal text, the local marking after a
 * claim, and a claim whose answer is long in coming. The last test uses the sign-in window merely
 * as the lower of two panels.
 */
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

TEST(Signin, ASignedDayIsMarkedAndCountedBeforeTheServerIsAskedAgain) {
    GameStage stage;
    stage.LogInAs(Returning).Open("SignInPanel");
    const std::string before = stage["monthlySign"].Text();
    // With the status answer held back, the new count and the signed button must come from
    // MarkSignedToday and not from the fetch that follows the claim.
    stage.server.Delay("/game/signin/status", 10s);
    stage.Tap("btn_ok").Tap("获得奖励").Gone("ItemObtainedWindow").Open("SignInPanel").See("已签到");
    EXPECT_EQ(stage["monthlySign"].Text(), std::to_string(std::stoi(before) + 1));
}

TEST(Signin, TheWindowIsOverWithItsRewardHoweverLateTheAnswerIs) {
    GameStage stage;
    stage.LogInAs(Returning).Open("SignInPanel");
    // Cutting the status as well keeps the client from finding out by another way whether the
    // claim went through, so it stays under way until the troubles are lifted.
    for (const char* path : {"/game/signin/signin", "/game/signin/status"}) stage.server.Cut(path, 99);
    stage.Tap("btn_ok").SeeToast("操作进行中");
    stage.server.ForgetTroubles();
    stage.Tap("获得奖励").Gone("ItemObtainedWindow");
    EXPECT_FALSE(Panels::IsPresent(PanelType::SignInPanel));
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
