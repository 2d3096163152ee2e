// The connection against the real server on this machine, through a bad line.
#include <gtest/gtest.h>

#include <algorithm>

#include "ReZazerove/SignalBus.h"
#include "ServerConnection/ServerApi.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/TestHouse.h"
#include "localserver/LocalServer.h"
#include "nettesting/TestProxy.h"

namespace ReZazerove {
namespace {

class TownAuthProvider : public IServerAuthProvider {
public:
    std::string_view Name() const override { return "TownAuthProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) override {
        return Ask(http, server, "/game/dev-login", Json::Of({{"phone", "13800000003"}}));
    }
    TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                               ServerSessionState current) override {
        return Ask(http, server, "/game/refresh", Json::Of({{"refreshToken", current.refreshToken}}));
    }

private:
    static TaskOf<AuthAnswer> Ask(const HTTPManager& http, const ServerURLProfileSO& server, std::string endpoint,
                                  Json body) {
        AuthAnswer result;
        result.error = co_await http.SendRequest(
            {.method = "POST",
             .baseUrl = server.httpUrl,
             .endpoint = endpoint,
             .body = body.Print(),
             .read = [&](const Json& answer, std::string&) {
                 result.session = {.accessToken = answer["accessToken"].To<std::string>().value_or(""),
                                   .refreshToken = answer["refreshToken"].To<std::string>().value_or(""),
                                   .expireAt = answer["accessEx"].To<std::string>().value_or("")};
                 return true;
             }});
        co_return result;
    }
};

struct EnterModel {
    int32_t energyBefore = 0, energyAfter = 0;
    std::string matchId;
    DESCRIBE(EnterModel, Record, energyBefore, energyAfter, matchId)
};
struct EnergyModel {
    int32_t energy = 0;
    DESCRIBE(EnergyModel, Record, energy)
};

class TownApi : public ServerApi {
public:
    using ServerApi::ServerApi;
    ServerTask<EnergyModel> Energy() const { return Get("/game/energy/status"); }
    ServerTask<EnterModel> Enter(const std::string& eventId) const {
        return PostJson("/game/scene/1/enter", Json::Object(), Query({{"clientEventId", eventId}}));
    }
};

struct Town : ::testing::Test {
    Town() {
        server.Start();
        proxy = std::make_unique<TestProxy>(server.Port());
        bridge = std::make_unique<ServerBridgeRoot>(
            ServerURLProfileSO{.httpUrl = proxy->Address("http"), .longConnectionPath = "/ws/1-1"},
            std::make_shared<TownAuthProvider>(), std::make_shared<TestPersistence>());
        EXPECT_TRUE(Run(bridge->session.LoginServer()).IsSuccess());
    }

    template <class T>
    T Run(TaskOf<T> task) {
        std::optional<T> result;
        TaskHandle run = stage.application.Start([](TaskOf<T> task, std::optional<T>* result) -> Task {
            *result = co_await std::move(task);
        }(std::move(task), &result));
        RunUntil([&] { return !run.Running(); });
        return std::move(result).value_or(T());
    }
    bool RunUntil(const std::function<bool()>& isDone) {
        for (int i = 0; i < 20000 && !isDone(); ++i) {
            stage.Frame(0);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return isDone();
    }

    localserver::LocalServer server{{}};
    std::unique_ptr<TestProxy> proxy;
    Stage stage;
    std::unique_ptr<ServerBridgeRoot> bridge;
};

}  // namespace

// Wherever the line is cut, the player pays for a match exactly once: the same event id is used until the server's
// answer is known.
TEST_F(Town, TakesAPaymentOnceOverABadLine) {
    LogCapture quiet;
    TownApi town(bridge->executor, nullptr);
    std::vector<TestProxy::Trouble> troubles{{.repeats = true}, {.delayMilliseconds = 50}};
    for (size_t bytes = 1; bytes < 400; bytes += 57) troubles.push_back({.requestBytes = bytes});
    for (size_t bytes = 0; bytes < 400; bytes += 57) troubles.push_back({.answerBytes = bytes});
    int uncertain = 0;
    for (size_t number = 0; number < troubles.size(); ++number) {
        server.MoveClock(std::chrono::hours(3));  // the player rests; the token runs out
        const int32_t energy = Run(town.Energy()).data->energy;
        proxy->Make(troubles[number]);
        RequestResult<EnterModel> entered;
        for (int attempt = 1; attempt <= 5 && !entered; ++attempt) {
            entered = Run(town.Enter("enter_" + std::to_string(number)));
            ASSERT_TRUE(entered || entered.IsUnknownOutcome()) << entered.errorMessage;
            uncertain += entered.IsUnknownOutcome();
            if (attempt == 2) proxy->Make({});
        }
        proxy->Make({});
        ASSERT_TRUE(entered && entered.data) << number;
        EXPECT_EQ(entered.data->energyBefore - entered.data->energyAfter, 5) << number;
        EXPECT_EQ(Run(town.Energy()).data->energy, energy - 5) << number;
    }
    EXPECT_GT(uncertain, 10);
}

// The push channel, with all that happens to it in a day.
TEST_F(Town, HearsItsPushesWhateverHappensToTheLine) {
    LogCapture quiet;
    struct Ear : Object {
        void OnFrame(const LongConnectionMessageReceivedSignal& signal) {
            heard.push_back(signal.envelope.data["title"].To<std::string>().value_or(""));
        }
        std::vector<std::string> heard;
    } ear;
    SignalBus::Subscribe(&ear, &Ear::OnFrame);
    int number = 0;
    auto hears = [&] {
        std::string title = "notice " + std::to_string(++number);
        bool isThere = RunUntil([&] { return server.Connected("13800000003"); });
        server.Push("13800000003", "SYSTEM_NOTICE", Json::Of({{"title", title}}).Print());
        return isThere && RunUntil([&] { return std::ranges::find(ear.heard, title) != ear.heard.end(); });
    };
    auto waits = [&] {
        return RunUntil([&] { return bridge->longConnection.Status() == LongConnectionStatus::Reconnecting; });
    };

    bridge->longConnection.Connect();
    EXPECT_TRUE(hears());
    server.Disconnect("13800000003");
    EXPECT_TRUE(waits());
    stage.Run(3);
    EXPECT_TRUE(hears()) << "after the server hung up";

    for (size_t bytes : {0, 50, 200, 260, 300}) {
        proxy->Make({.answerBytes = bytes});
        EXPECT_TRUE(waits()) << bytes;
        stage.Run(16);
        for (int i = 0; i < 100; ++i) RunUntil([n = 2]() mutable { return --n == 0; });
    }
    proxy->Make({.delayMilliseconds = 20});
    server.ExpireTokens();
    stage.Run(16);
    EXPECT_TRUE(RunUntil([&] {
        stage.Frame(0.1);
        return bridge->longConnection.IsConnected() && server.Connected("13800000003");
    }));
    EXPECT_TRUE(hears()) << "after cuts and a refused token";
}

}  // namespace ReZazerove
