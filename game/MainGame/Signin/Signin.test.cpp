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

}  // namespace
}  // namespace MainGame
