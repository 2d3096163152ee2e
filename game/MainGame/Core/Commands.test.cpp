/*
 * Puts a command from the parameter list through a series of troubles in a simulated game, and
 * checks that it took effect as often as it should and that the caches agree with the server.
 * PlayerStage brings in accounts and compares caches; Trial holds one command, what it does in
 * peace, and the methods for the troubles. Apart from the second run and the cases inside a
 * method, a trouble begins with a new account, and the effect is the difference from the state at
 * its start.
 */
#include "MainGame/Core/Commands.test.h"

#include "MainGame/Core/Refetches.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

constexpr double RestSeconds = 3;  // longer than the debounce and the fetch that follows it

// The list lives in a function so that it exists at the first call, even when that comes from the
// initializer of a variable in another file.
std::vector<Mirror>& Mirrors() {
    static std::vector<Mirror> all;
    return all;
}

// The phone is a copy because the coroutine may outlive the expression that starts it. read fills
// session by reference, and both stay in the coroutine's frame until the request is over. If read
// is not reached, the state carries the user id alone.
TaskOf<ServerSessionState> LogInWithoutApproval(ServerBridgeRoot* bridge, std::string phone) {
    ServerSessionState session{.userId = phone};
    const auto read = [&](const Json& answer, std::string&) {
        session.accessToken = answer["accessToken"].To<std::string>().value();
        session.refreshToken = answer["refreshToken"].To<std::string>().value();
        session.expireAt = answer["accessEx"].To<std::string>().value();
        return true;
    };
    co_await bridge->http.SendRequest({.method = "POST",
                                       .baseUrl = bridge->session.BaseUrl(),
                                       .endpoint = "/game/dev-login",
                                       .body = Json::Of({{"phone", phone}}).Print(),
                                       .read = read});
    co_return session;
}

}  // namespace

PlayerStage::PlayerStage() {
    frameSeconds = 0.25;
    See("LoginPanel");
}

void PlayerStage::Enter(const std::string& like, const std::string& changes) {
    number = std::to_string(13'900'000'000 + ++accounts);
    server.AddAccount(number, like);
    if (!changes.empty()) server.Change(number, changes);

    ServerBridgeRoot& bridge = *ServiceContainer::Find<ServerBridgeRoot>();
    // The old session is taken down before the login, and the new state is applied before the
    // channel connects again, so that it opens for the new account.
    bridge.longConnection.Disconnect();
    SessionGeneration::Bump();
    bridge.session.ClearSession();
    bridge.session.ApplySessionState(Wait(LogInWithoutApproval(&bridge, number)));
    bridge.longConnection.Connect();
    Await("the push channel is open", [&] { return bridge.longConnection.IsConnected(); });
}

void PlayerStage::LoadCaches() {
    std::vector<Answer<bool>> loads(Mirrors().size());
    // Started together before the first wait, so that the fetches run side by side.
    for (size_t i = 0; i < loads.size(); ++i) App().Start(Deliver(Mirrors()[i].fetch(), loads[i]));
    for (size_t i = 0; i < loads.size(); ++i) EXPECT_TRUE(Wait(loads[i])) << Mirrors()[i].name << " cannot be fetched";
}

void PlayerStage::ExpectCachesMirrorTheServer() {
    // Gives debounced fetches time to end: 1.5 s of debounce and as much again for the answer.
    Run(RestSeconds);
    std::vector<std::string> held;
    // Taken down as text before LoadCaches overwrites the caches with what the server says now. A
    // difference afterwards shows where a cache had drifted from the server.
    for (const Mirror& mirror : Mirrors()) held.push_back(mirror.describe());
    LoadCaches();
    for (size_t i = 0; i < held.size(); ++i) EXPECT_EQ(held[i], Mirrors()[i].describe()) << Mirrors()[i].name;
}

bool AddMirrors(std::vector<Mirror> mirrors) {
    Mirrors().insert(Mirrors().end(), mirrors.begin(), mirrors.end());
    return true;
}

std::function<int64_t(const PlayerStage&)> InAccount(std::vector<std::string> path) {
    return [path](const PlayerStage& stage) {
        Json place = stage.Account();
        for (const std::string& key : path) place = Json(place[key]);
        // A list counts by its length and a number by its value; what is neither, or missing,
        // counts as 0. A path that ends at a list of three gives 3.
        return place.AsList() ? std::ssize(*place.AsList()) : place.To<int64_t>().value_or(0);
    };
}

// ---- The troubles

namespace {

std::string ForWantOfALine(std::string refused) {
    const size_t reason = refused.find(NotEnough);
    return reason == refused.npos ? refused : refused.replace(reason, NotEnough.size(), NoLine);
}

// One command in one game; each trouble meets an account of its own.
class Trial {
public:
    explicit Trial(const CommandCase& command) : command(command) {}

    void InPeace() {
        Begin();
        // A failure here ends the method, since without once there is nothing to measure by.
        ASSERT_TRUE(Send());
        once = Effect();
        ASSERT_NE(once, 0) << "the effect does not show the command";
        stage.ExpectCachesMirrorTheServer();

        SCOPED_TRACE("and with the old answer said again");
        const int asked = stage.server.Requests(command.path);
        stage.server.Repeat(command.path);
        Send();
        // Nothing was asked, so the repeat is still armed and would strike a later trial.
        if (stage.server.Requests(command.path) == asked) stage.server.ForgetTroubles();  // it knew better itself
        End(once);
    }

    void Refused() {
        Begin();
        stage.server.Refuse(command.path, "CommonMessages.ITEM_QUANTITY_INSUFFICIENT");
        EXPECT_FALSE(Send());
        End(0);
        EXPECT_TRUE(Send()) << "the player has no way on";
        End(once);
    }

    void TappedTwiceWhileDelayed() {
        Begin();
        stage.server.Delay(command.path, 2s);
        const Answer<bool> first = command.send().soon;
        stage.Run(1);
        // The first answer is still a second away, so the command is held and this tap comes to
        // nothing.
        EXPECT_FALSE(Send());
        if (command.told && command.told->taps.empty()) {
            EXPECT_EQ(stage.Toast(), "操作进行中") << "a tap that does nothing says so";
        }
        EXPECT_TRUE(stage.Wait(first));
        End(once);
    }

    void OvertakenByAnotherAccount() {
        Begin();
        stage.server.Delay(command.path, 3s);
        const Answer<bool> late = command.send().truth;
        stage.Run(1);
        LeaveForAnotherAccount(late);
    }

    // By then its balance is an old one.
    void OvertakenByIncome() {
        Begin();
        stage.server.Delay(command.path, 2s);
        const Answer<bool> late = command.send().truth;
        stage.Run(1);
        const int64_t effect = Effect();
        stage.server.Edit(stage.Number(), [](auto&, auto& player) { Give(player, localserver::item::Coin, 70); });
        // Moves the baseline by what the 70 coins add to the effect. If that counts coins and
        // stands at -100, the edit makes it -30; before grows by 70 and the effect reads -100
        // again. If it does not count coins, this adds 0.
        before += Effect() - effect;  // in case that it pays in coins
        const int64_t coins = stage.Owned(localserver::item::Coin);
        stage.server.Push(stage.Number(), "MANAGEMENT_INCOME", fmt::format(R"({{"balanceAfter":{}}})", coins));
        EXPECT_TRUE(stage.Wait(late));
        End(once);
    }

    // What a second command does an hour later counts too: a trouble may show only at the next use.
    void OnceMoreInPeace() {
        // There is no Begin: this goes on with the account of InPeace and the same baseline, so
        // twice is the sum of both uses. The result of Send is left open, as a second use may be
        // refused.
        stage.Suspend(1h);
        Send();
        twice = Effect();
        stage.ExpectCachesMirrorTheServer();
    }

    void Found(const std::function<void(localserver::LocalServer&)>& loseTheAnswer, double withinSeconds) {
        Begin();
        loseTheAnswer(stage.server);
        const double began = stage.Now();
        EXPECT_TRUE(Send());
        EXPECT_LT(stage.Now() - began, withinSeconds);
        EndAndOnceMore();
    }

    // The server acts when nobody asks any more what has become of it.
    void CarriedOutMuchLater() {
        Begin();
        stage.server.ActLate(command.path, 25s);
        command.send();
        // 25 s until the server acts, and a pause of the refetches on top to bring its effect into
        // the caches.
        stage.Run(25 + Refetches::PauseSeconds);
        End(once);
    }

    // What the game says then may be wrong; what it shows is not.
    void CarriedOutAndThenRefused() {
        Begin();
        const int asked = stage.server.Requests(command.path);
        stage.server.Cut(command.path);
        const Answer<bool> truth = command.send().truth;
        // The first request has to reach the server before the refusal is set, or the refusal
        // would meet it instead of the attempt that follows.
        ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(command.path) > asked; }));
        stage.server.Refuse(command.path, "ValidationMessages.JSON_OBJECT_REQUIRED");
        stage.Wait(truth);
        stage.server.ForgetTroubles();
        End(once);
    }

    void FoundAfterAnOutage() {
        Begin();
        const double began = stage.Now();
        const Sent sent = SendIntoAnOutage();
        EXPECT_FALSE(stage.Wait(sent.soon));
        EXPECT_LT(stage.Now() - began, CommandSlots::PatienceSeconds + 1);
        EXPECT_FALSE(Send()) << "a further tap did something";
        stage.Run(30);
        stage.Suspend(20min);
        stage.Run(5);
        // After 30 s, 20 minutes asleep and 5 s more the truth is still open, for the server has
        // answered nothing. The effect is there already: the server acted before the outage.
        EXPECT_FALSE(sent.truth.IsReady());
        EXPECT_EQ(Effect(), once);
        stage.server.ForgetTroubles();
        EXPECT_TRUE(stage.RunUntil([&] { return sent.truth.IsReady(); }, 25) && sent.truth.Value());
        stage.Run(Refetches::PauseSeconds);  // what a push has told meanwhile could not be fetched either
        EndAndOnceMore();
    }

    void OvertakenByAnotherAccountInAnOutage() {
        Begin();
        const Answer<bool> lost = SendIntoAnOutage().truth;
        stage.Run(20);
        stage.server.ForgetTroubles();
        LeaveForAnotherAccount(lost);
    }

    void TwoAtOnce() {
        for (const std::string trouble : {"delayed", "cut", "overtaken"}) {
            if (!command.sendToAnother) return;
            SCOPED_TRACE(trouble);
            Begin();
            // When overtaken, the delay holds for the first command alone: the second is sent
            // after 1 s and answered before the first, which is due after 2 s.
            stage.server.Delay(command.path, 2s, trouble == "overtaken" ? 1 : 2);
            if (trouble == "cut") stage.server.Cut(command.path, 2);
            const Answer<bool> first = command.send().truth;
            stage.Run(1);
            const Answer<bool> second = command.sendToAnother().truth;
            EXPECT_TRUE(stage.Wait(first));
            EXPECT_TRUE(stage.Wait(second));
            End(2 * once);
        }
    }

    // The player leaves while the answer is on its way, and reads the truth all the same, once.
    void LeftByItsScreen() {
        if (!command.told) return;
        const auto& [done, refused, pending, unsentSo, foundSo, isEarned, screen, taps, context] = *command.told;
        // Texts that the case leaves out are derived: found falls back to done, and unsent to the
        // refusal with its reason exchanged.
        const std::string found = foundSo.value_or(done), unsent = unsentSo.value_or(ForWantOfALine(refused));
        const auto cut = [this] { stage.server.Cut(command.path); };
        const auto nothing = [] {};
        const struct {
            const char* trouble;
            std::function<void()> before, meanwhile;
            std::vector<std::string> toasts;
            int64_t effect;
        } cases[] = {
            {"answered", nothing, nothing, {done}, once},
            {"cut", cut, nothing, {found}, once},
            {"asleep", nothing, [this] { stage.Suspend(1min); }, {done}, once},
            {"outage", cut, [this] { BreakTheLineFor(20); }, {pending, found}, once},
            {"refused",
             [this] { stage.server.Refuse(command.path, "CommonMessages.ITEM_QUANTITY_INSUFFICIENT"); },
             nothing,
             {refused},
             0},
            {"no line",
             [this] { stage.server.Stop(); },
             [this] { stage.server.Start(); },
             {isEarned ? done : unsent},
             isEarned ? once : 0},
        };
        for (auto [trouble, before, meanwhile, toasts, effect] : cases) {
            SCOPED_TRACE(trouble);
            Begin();
            if (!taps.empty()) stage.Open(screen, context ? context() : PanelData()).Run(0.3);  // it has its pictures
            const size_t read = stage.Toasts().size();
            stage.server.Delay(command.path, 1s);
            before();
            if (taps.empty()) command.send();
            for (const std::string& tap : taps) stage.Tap(tap);
            // The answer is 1 s away, so the screen is gone when it comes.
            if (!taps.empty()) Panels::Close(screen);
            stage.Run(0.5);
            meanwhile();
            stage.Run(20);
            stage.server.ForgetTroubles();
            std::vector<std::string> said = stage.Toasts();
            said.erase(said.begin(), said.begin() + static_cast<std::ptrdiff_t>(read));
            // An empty text stands for a toast that is not shown.
            std::erase(toasts, "");
            EXPECT_EQ(said, toasts);
            End(effect);
        }
    }

    PlayerStage stage;

private:
    void Begin() {
        stage.Enter(command.like, command.changes);
        if (command.prepare) command.prepare(stage);
        // Caches are loaded after the preparation so that they know of it, and the baseline comes
        // last so that the preparation is not counted as an effect.
        stage.LoadCaches();
        before = command.effect(stage);
    }
    bool Send() { return stage.Wait(command.send().soon); }
    void EndAndOnceMore() {
        End(once);
        stage.Suspend(1h);
        Send();
        // twice comes from OnceMoreInPeace: if the trouble had left the command locked or half
        // remembered, the sum would differ here.
        End(twice);
    }

    // The server carries it out, and nothing is heard of it any more.
    Sent SendIntoAnOutage() {
        const int asked = stage.server.Requests(command.path);
        stage.server.Cut(command.path);
        const Sent sent = command.send();
        // The server must have the command before everything is refused; otherwise it would not be
        // carried out.
        EXPECT_TRUE(stage.RunUntil([&] { return stage.server.Requests(command.path) > asked; }));
        // So many refusals that the outage lasts until ForgetTroubles.
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
        return sent;
    }
    void BreakTheLineFor(double seconds) {
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
        stage.Run(seconds);
        stage.server.ForgetTroubles();
    }

    void LeaveForAnotherAccount(const Answer<bool>& late) {
        const size_t toasts = stage.Toasts().size();
        stage.Enter(Rich);
        stage.LoadCaches();
        // From here on the effect is measured in the new account, which the old command must leave
        // untouched.
        before = command.effect(stage);
        EXPECT_FALSE(stage.Wait(late));
        stage.Run(2);
        End(0);
        EXPECT_EQ(stage.Toasts().size(), toasts);
    }

    int64_t Effect() const { return command.effect(stage) - before; }
    void End(int64_t effect) {
        // Comes first because it waits: a command carried out twice by a late repeat is then
        // counted too.
        stage.ExpectCachesMirrorTheServer();
        EXPECT_EQ(Effect(), effect);
    }

    const CommandCase& command;
    int64_t before = 0, once = 0, twice = 0;
};

}  // namespace

TEST_P(Commands, PayOnceAndLeaveTheCachesAsTheServerIs) {
    const std::string& path = GetParam().path;
    Trial trial(GetParam());
    const auto cut = [&](auto& server) { server.Cut(path); };
    const auto timeOut = [&](auto& server) { server.Delay(path, 60s); };
    const auto actLate = [&](auto& server) { server.ActLate(path, 11s); };
    // The order counts: the first entry sets once and the second sets twice, which later ones
    // compare with.
    const std::pair<const char*, std::function<void()>> troubles[] = {
        {"in peace", [&] { trial.InPeace(); }},
        {"once more in peace", [&] { trial.OnceMoreInPeace(); }},
        {"cut", [&] { trial.Found(cut, 3); }},
        {"timed out", [&] { trial.Found(timeOut, 13); }},
        {"late", [&] { trial.Found(actLate, 14); }},
        {"much later", [&] { trial.CarriedOutMuchLater(); }},
        {"carried out and then refused", [&] { trial.CarriedOutAndThenRefused(); }},
        {"outage", [&] { trial.FoundAfterAnOutage(); }},
        {"another account in an outage", [&] { trial.OvertakenByAnotherAccountInAnOutage(); }},
        {"two at once", [&] { trial.TwoAtOnce(); }},
        {"left by its screen", [&] { trial.LeftByItsScreen(); }},
        {"refused", [&] { trial.Refused(); }},
        {"tapped twice", [&] { trial.TappedTwiceWhileDelayed(); }},
        {"another account", [&] { trial.OvertakenByAnotherAccount(); }},
        {"income", [&] { trial.OvertakenByIncome(); }},
    };
    for (const auto& [name, meet] : troubles) {
        SCOPED_TRACE(name);
        meet();
        if (HasFailure()) return;  // so that the end of the log is this trouble's
    }
}

}  // namespace MainGame
