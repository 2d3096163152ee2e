/*
 * Turns chance into trouble on the local server. Each function draws from the random numbers it is
 * given and asks the server for a refusal, a delay, a cut or a repetition. SpoilTheLine hands most
 * of its calls to SpoilAnswers and otherwise strikes at the session or its pushes. What is set
 * here can outlast the call, so MendTheLine has to come before anything that needs a good line.
 */
#include "Town/Monkey/Monkey.road.h"
#include "localserver/rules/Rules.h"

namespace Town::Monkeys {

void SpoilAnswers(Tour::Player& player, Random& random) {
    localserver::LocalServer& server = player.server;
    const int times = random.Chance(0.1) ? 12 : random.Range(1, 4), draw = random.Range(6);
    Log::Info("▶ the line spoils answers: {}, {} times", draw, times);
    switch (draw) {
        case 0:
            return server.Refuse("*", "ValidationMessages.JSON_OBJECT_REQUIRED", {.times = times});
        case 1:
            return server.Refuse("*", "down", {.status = 503, .times = times});
        case 2:
            return server.Delay("*", std::chrono::milliseconds(random.Range(100, 5000)), times);
        case 3:
            return server.Delay("*", 40s);  // longer than the game waits
        default:
            // Takes draws 4 and 5, so a cut comes twice as often as each other trouble.
            return server.Cut("*", times);
    }
}

void SpoilTheLine(Tour::Player& player, Random& random) {
    // The remaining 35 in 100 are shared by four troubles of the session, a little under 9 each.
    if (random.Chance(0.65)) return SpoilAnswers(player, random);
    localserver::LocalServer& server = player.server;
    const int draw = random.Range(4);
    Log::Info("▶ the line spoils the session: {}", draw);
    switch (draw) {
        case 0:
            return server.ExpireTokens();
        case 1:
            return server.RepeatPushes(true);
        case 2:
            return server.Delay("pushes", std::chrono::seconds(random.Range(2, 30)));
        default:
            // Between two players there is nobody to disconnect, and this draw does nothing.
            if (!LoggedIn().empty()) server.Disconnect(LoggedIn());
    }
}

void LetTheLineLie(Tour::Player& player, Random& random) {
    Log::Info("▶ the line lies");
    if (random.Chance(0.2))
        player.server.LosePushes(true);
    else
        player.server.Repeat("*", random.Range(1, 4));
}

void MendTheLine(Tour::Player& player) {
    Log::Info("▶ the line is mended");
    player.server.ForgetTroubles();
    // Both are switches that stay on until they are told otherwise.
    player.server.LosePushes(false);
    player.server.RepeatPushes(false);
}

void BringNews(Tour::Player& player) {
    if (LoggedIn().empty()) return;
    Log::Info("▶ news");
    player.server.Edit(LoggedIn(), [](localserver::World& world, localserver::Player& account) {
        SendMail(world, account, {"一根香蕉", "拿着吧。", "", {{localserver::item::Coin, 7}, {"02101", 1}}});
        world.Tell(account, "SYSTEM_NOTICE", {{"noticeId", 1}, {"title", "香蕉"}, {"content", "今天的香蕉熟了。"}});
    });
}

}  // namespace Town::Monkeys
