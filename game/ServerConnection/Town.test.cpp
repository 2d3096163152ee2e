// The connection against the real server on this machine, through a bad line.
#include <gtest/gtest.h>

#include <algorithm>

#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Requests/ServerApi.h"
#include "ServerConnection/TestTown.h"

namespace ReZazerove {
namespace {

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
        // The event id travels in the query and the body is an empty object. Repeating the id is
        // what lets a second attempt count as the same payment.
        return PostJson("/game/scene/1/enter", Json::Object(), Query({{"clientEventId", eventId}}));
    }
};

// Both bases have a member called Run; without the using declaration the name would be ambiguous
// in the tests.
struct Town : ::testing::Test, TestTown {
    using TestTown::Run;
};

}  // namespace

// Wherever the line is cut, the player pays for a match exactly once: the same event id is used until the server's
// answer is known.
TEST_F(Town, TakesAPaymentOnceOverABadLine) {
    LogCapture quiet;
    TownApi town(bridge->executor, nullptr);
    std::vector<TestProxy::Trouble> troubles{{.repeats = true}, {.delayMilliseconds = 50}};
    // Cuts the request after 1, 58, 115 and so on up to 343 bytes, the answer after 0, 57 and so
    // on up to 399. With the two troubles above, that makes 17 rounds.
    for (size_t bytes = 1; bytes < 400; bytes += 57) troubles.push_back({.requestBytes = bytes});
    for (size_t bytes = 0; bytes < 400; bytes += 57) troubles.push_back({.answerBytes = bytes});
    int uncertain = 0;
    for (size_t number = 0; number < troubles.size(); ++number) {
        server.MoveClock(std::chrono::hours(3));  // the player rests; the token runs out
        // Read before the trouble starts, as the balance to compare with. This call also has to
        // renew the token that ran out.
        const int32_t energy = Run(town.Energy()).data->energy;
        proxy->Make(troubles[number]);
        RequestResult<EnterModel> entered;
        // The id depends on the round, not on the attempt. Two attempts meet the trouble; from the
        // third on the line is good, so five are enough.
        for (int attempt = 1; attempt <= 5 && !entered; ++attempt) {
            entered = Run(town.Enter("enter_" + std::to_string(number)));
            // The one failure allowed is an unknown outcome. A definite refusal would mean that
            // the repeated id was not recognised.
            ASSERT_TRUE(entered || entered.IsUnknownOutcome()) << entered.errorMessage;
            uncertain += entered.IsUnknownOutcome();
            if (attempt == 2) proxy->Make({});
        }
        proxy->Make({});
        ASSERT_TRUE(entered && entered.data) << number;
        EXPECT_EQ(entered.data->energyBefore - entered.data->energyAfter, 5) << number;
        // The answer could show a price of 5 and the account still be charged twice, so the
        // balance is compared as well.
        EXPECT_EQ(Run(town.Energy()).data->energy, energy - 5) << number;
    }
    // Makes sure that the cuts really left outcomes open; otherwise the test could pass without
    // repeating anything.
    EXPECT_GT(uncertain, 10);
}

// The push channel, with all that happens to it in a day.
TEST_F(Town, HearsItsPushesWhateverHappensToTheLine) {
    LogCapture quiet;
    struct Ear : Object {
        void OnFrame(const LongConnectionMessageReceivedSignal& signal) {
            heard.push_back(signal.envelope.data["title"].To<std::string>().value_or(""));
        }
        void OnWait(const LongConnectionReconnectScheduledSignal& signal) { wait = signal.delaySeconds; }
        std::vector<std::string> heard;
        std::optional<double> wait;
    } ear;
    SignalBus::Subscribe(&ear, &Ear::OnFrame);
    SignalBus::Subscribe(&ear, &Ear::OnWait);
    LongConnectionService& channel = bridge->longConnection;
    int number = 0;
    // Each title has its own number, so an earlier notice can't pass for the new one. The push
    // waits until the server sees the connection.
    auto hears = [&] {
        std::string title = "notice " + std::to_string(++number);
        bool isThere = RunUntil([&] { return server.Connected(Returning); });
        server.Push(Returning, "SYSTEM_NOTICE", Json::Of({{"title", title}}).Print());
        return isThere && RunUntil([&] { return std::ranges::find(ear.heard, title) != ear.heard.end(); });
    };
    // Game time stands still in RunUntil, so this one frame has to jump over the announced delay:
    // 2 seconds become 3.01. The exchange empties wait, so the next call sees only a newly
    // scheduled try.
    auto triesAgain = [&] {
        if (!RunUntil([&] { return ear.wait && !server.Connected(Returning); })) return false;
        stage.Frame(1.5 * *std::exchange(ear.wait, std::nullopt) + 0.01);
        return true;
    };

    channel.Connect();
    ASSERT_TRUE(hears());
    server.Disconnect(Returning);
    ASSERT_TRUE(triesAgain() && hears()) << "after the server hung up";

    for (size_t bytes : {0, 50, 200, 260, 300}) {
        proxy->Make({.answerBytes = bytes});
        // Depending on where the answer is cut, the try fails or still connects; either will do,
        // as long as the channel doesn't get stuck.
        ASSERT_TRUE(triesAgain() && RunUntil([&] { return ear.wait || channel.IsConnected(); })) << bytes;
    }
    server.ExpireTokens();
    // The answers of two refreshes are lost. RunRefresh leaves the session alone on an error, so
    // the same refresh token goes out again each time.
    server.Cut("/game/refresh", 2);
    proxy->Make({.delayMilliseconds = 20});
    ASSERT_TRUE(triesAgain()) << "with the token that is refused";
    ASSERT_TRUE(triesAgain() && triesAgain()) << "while the answers with the next tokens are lost";
    ASSERT_TRUE(triesAgain() && hears()) << "after cuts and a refused token";
    // Two refreshes whose answers were lost and the one that got through; the login is not
    // counted.
    EXPECT_EQ(login->refreshes, 3);
}

}  // namespace ReZazerove
