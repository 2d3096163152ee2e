/*
 * Walks through the ways into the game and those that stay shut: a first login with approval, a
 * restart, a missing consent, an approval that never comes, a banned account and a slow server.
 * Other roads repeat the change of language on different screens.
 */
#include "MainGame/Common/NodeSearch.h"
#include "tour/Road.h"

using MainGame::ScreenBox;
using Tour::Player;

// For a fresh login panel: it taps the consent as well, so a second try on the same panel types
// and taps by itself.
static void Submit(Player& player, const std::string& phone) {
    player.Type("phone", phone).Tap("agree").Tap("login");
}

static void SwitchToEnglish(Player& player) {
    player.Tap("LoginPanel/language").Run(0.5);
    player.Picture("languages").Tap("LanguageToggle_en-US").Tap("Button OK").Gone("LanguageSwitchPanel");
    player.Picture("login-english");
}

ROAD("first-login") {
    // Holds the approval back, so that the waiting window can be seen before AnswerLogin lets the
    // player in.
    player.server.ApproveLogins(false);
    player.See("LoginPanel");
    player.Picture("login");
    Submit(player, "+");
    player.Run(0.8);
    player.Picture("wrong-number");
    // The number is turned down on the device, before any request.
    player.CheckEqual(player.server.Requests("/game/login"), 0, "logins that a number without a digit asks for");
    player.Type("phone", Newcomer).Tap("login").See("AuthLoginWindow");
    player.Picture("waiting-for-approval");
    player.server.AnswerLogin(Newcomer, true);
    player.Gone("AuthLoginWindow").See("loading");
    player.Picture("greeted").Arrive();
}

ROAD("restart") {
    player.LogInAs(Returning).Kill();
    player.Restart();
    player.See("loading");
    player.Picture("back-again").Arrive();
    // Still the one from before the kill: the restart gets in without asking for another approval.
    player.CheckEqual(player.server.Requests("/game/login"), 1, "approvals that were asked for");
}

ROAD("languages") {
    SwitchToEnglish(player);
}

ROAD("tall-phone", .screen = {1080, 2400}) {
    SwitchToEnglish(player);
}

ROAD("tablet", .screen = {768, 1024}) {
    // The consent is left out here, which is why Submit is not used.
    player.Type("phone", Returning).Tap("login").SeeToast("请先阅读并同意").Run(0.6);
    player.Picture("consent-missing");
    SwitchToEnglish(player);
}

ROAD("unapproved") {
    Submit(player, NeverApproved);
    player.See("AuthLoginWindow");
    player.Run(10);
    // After ten seconds both must hold, since a window that had closed by letting the player in
    // would be wrong too.
    player.Check(player.Has("AuthLoginWindow"), "the game goes on waiting for an approval");
    player.Check(!player.Has("loading"), "nobody gets in without one");
}

ROAD("banned") {
    // Announced before the login that brings it about.
    player.Expect("登录游戏服务器失败");
    Submit(player, Banned);
    player.See("SelectionsWindow");
    player.Picture("banned").Run(2);
    player.Check(!player.Has("loading"), "a banned player stays outside");
}

// Every answer on the way takes its time: the boot screen and the login say that they wait, and get there.
ROAD("slow-server") {
    // Each answer takes three seconds, so the pictures, 1.5 seconds into the start and one second
    // after the login, fall within a wait.
    for (const char* path : {"/game/resource/folder", "/game/login", "/game/login/status/{sessionId}"})
        player.server.Delay(path, 3s);
    player.Run(1.5);
    player.Picture("slow-start");
    Submit(player, Newcomer);
    player.Run(1);
    player.Picture("slow-login").See("loading");
}

// The one road that draws all that moves, as a phone does.
ROAD("every-frame", .screen = {360, 640}, .drawsEveryFrame = true) {
    player.LogInAs(Returning).Picture("arrived");
}
