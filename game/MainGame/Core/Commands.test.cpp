#include "MainGame/Core/Commands.test.h"

#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"

namespace MainGame {
namespace {

constexpr double RestSeconds = 3;  // longer than the debounce and the fetch that follows it

std::vector<Mirror>& Mirrors() {
    static std::vector<Mirror> all;
    return all;
}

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
    bridge.longConnection.Disconnect();
    SessionGeneration::Bump();
    bridge.session.ClearSession();
    bridge.session.ApplySessionState(Wait(LogInWithoutApproval(&bridge, number)));
    bridge.longConnection.Connect();
    Await("the push channel is open", [&] { return bridge.longConnection.IsConnected(); });
}

void PlayerStage::LoadCaches() {
    std::vector<Answer<bool>> loads(Mirrors().size());
    for (size_t i = 0; i < loads.size(); ++i) App().Start(Deliver(Mirrors()[i].fetch(), loads[i]));
    for (size_t i = 0; i < loads.size(); ++i) EXPECT_TRUE(Wait(loads[i])) << Mirrors()[i].name << " cannot be fetched";
}

void PlayerStage::ExpectCachesMirrorTheServer() {
    Run(RestSeconds);
    std::vector<std::string> held;
    for (const Mirror& mirror : Mirrors()) held.push_back(mirror.describe());
    LoadCaches();
    for (size_t i = 0; i < held.size(); ++i) EXPECT_EQ(held[i], Mirrors()[i].describe()) << Mirrors()[i].name;
}

Json PlayerStage::Account() const {
    std::string error;
    return ParseJson(server.Account(number), error).value();
}

bool AddMirrors(std::vector<Mirror> mirrors) {
    Mirrors().insert(Mirrors().end(), mirrors.begin(), mirrors.end());
    return true;
}

std::function<int64_t(const PlayerStage&)> InAccount(std::vector<std::string> path) {
    return [path](const PlayerStage& stage) {
        Json place = stage.Account();
        for (const std::string& key : path) place = Json(place[key]);
        return place.AsList() ? std::ssize(*place.AsList()) : place.To<int64_t>().value_or(0);
    };
}

// ---- The troubles

namespace {

// One command in one game; each trouble meets an account of its own.
class Trial {
public:
    explicit Trial(const CommandCase& command) : command(command) {}

    void InPeace() {
        Begin();
        ASSERT_TRUE(Send());
        once = Effect();
        ASSERT_NE(once, 0) << "the effect does not show the command";
        stage.ExpectCachesMirrorTheServer();

        SCOPED_TRACE("and with the old answer said again");
        const int asked = stage.server.Requests(command.path);
        stage.server.Repeat(command.path);
        Send();
        if (stage.server.Requests(command.path) == asked) stage.server.ForgetTroubles();  // it knew better itself
        End(once);
    }

    void Refused() {
        Begin();
        stage.server.Refuse(command.path, "CommonMessages.ITEM_QUANTITY_INSUFFICIENT", {.times = command.tries});
        EXPECT_FALSE(Send());
        End(0);
        EXPECT_TRUE(Send()) << "the player has no way on";
        End(once);
    }

    void TappedTwiceWhileDelayed() {
        Begin();
        stage.server.Delay(command.path, 2s);
        const Answer<bool> first = command.send();
        stage.Run(1);
        EXPECT_FALSE(Send());
        EXPECT_TRUE(stage.Wait(first));
        End(once);
    }

    void Lost(const std::function<void(localserver::LocalServer&)>& loseTheAnswer) {
        Begin();
        loseTheAnswer(stage.server);
        if (command.statePath.empty()) {
            EXPECT_EQ(Send(), command.mendsLostAnswers);
            End(once);
        } else {
            stage.server.Refuse(command.statePath, "", {.status = 503, .times = 100});
            EXPECT_FALSE(Send());
            EXPECT_FALSE(Send());
            stage.server.ForgetTroubles();
        }
        Send();  // the player tries again
        End(once);
    }

    void OvertakenByAnotherAccount() {
        Begin();
        stage.server.Delay(command.path, 3s);
        const Answer<bool> late = command.send();
        stage.Run(1);
        const size_t toasts = stage.Toasts().size();
        stage.Enter(Rich);
        stage.LoadCaches();
        before = command.effect(stage);
        EXPECT_FALSE(stage.Wait(late));
        stage.Run(2);
        End(0);
        EXPECT_EQ(stage.Toasts().size(), toasts);
    }

    PlayerStage stage;

private:
    void Begin() {
        stage.Enter(command.like, command.changes);
        if (command.prepare) command.prepare(stage);
        stage.LoadCaches();
        before = command.effect(stage);
    }
    bool Send() { return stage.Wait(command.send()); }
    int64_t Effect() const { return command.effect(stage) - before; }
    void End(int64_t effect) {
        stage.ExpectCachesMirrorTheServer();
        EXPECT_EQ(Effect(), effect);
    }

    const CommandCase& command;
    int64_t before = 0, once = 0;
};

}  // namespace

TEST_P(Commands, PayOnceAndLeaveTheCachesAsTheServerIs) {
    const std::string& path = GetParam().path;
    Trial trial(GetParam());
    const std::pair<const char*, std::function<void()>> troubles[] = {
        {"in peace", [&] { trial.InPeace(); }},
        {"refused", [&] { trial.Refused(); }},
        {"tapped twice", [&] { trial.TappedTwiceWhileDelayed(); }},
        {"cut", [&] { trial.Lost([&](auto& server) { server.Cut(path); }); }},
        {"timed out", [&] { trial.Lost([&](auto& server) { server.Delay(path, 60s); }); }},
        {"another account", [&] { trial.OvertakenByAnotherAccount(); }},
    };
    for (const auto& [name, meet] : troubles) {
        SCOPED_TRACE(name);
        meet();
        if (HasFailure()) return;  // so that the end of the log is this trouble's
    }
}

}  // namespace MainGame
