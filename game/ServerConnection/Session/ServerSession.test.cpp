/*
 * Runs a ServerSessionService and a request executor against a server on this machine whose
 * answers each test supplies, and checks when a session is renewed, ended, stored or forgotten. A
 * test builds a TestHouse, sets up its provider and store, starts calls as tasks and turns frames
 * until they are done. Then it looks at the contexts, the provider's count of refreshes and the
 * requests that reached the server. Logins and refreshes come from TestAuthProvider without HTTP,
 * so the recorded requests are game calls alone.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "ServerConnection/TestHouse.h"

namespace ReZazerove {
namespace {

constexpr const char* Accepted = R"({"code":200})";
// Both bodies go out under the status 200 OK, the default of TestHouse::Reply, so the refusal
// stands in the body's code alone.
constexpr const char* BadToken = R"({"code":401})";

// The line end belongs to the search: without it "token-1" would also be found in a request that
// carries "token-12".
bool Has(const std::string& request, const std::string& token) {
    return request.find("Authorization: " + token + "\r\n") != std::string::npos;
}

// The coroutine keeps the two pointers, so the context has to outlive the task started from it.
Task Call(ServerRequestExecutor* executor, ServerRequestContext* context) {
    co_await executor->Execute(*context, {.method = "POST", .endpoint = "/game/buy"});
}

}  // namespace

TEST(ServerSession, RefreshesOnceForAllThatWait) {
    TestHouse house([](const std::string&) -> TestHouse::Reply { return {Accepted}; });
    // Without an access token CheckToken fails, so a refresh has to come first. The provider must
    // expect the same refresh token, or it answers 401.
    house.store->stored = ServerSessionState{.refreshToken = "refresh-0"};
    house.provider->refreshToken = "refresh-0";
    // Sized once and not grown afterwards, since the tasks hold pointers to the elements.
    std::vector<ServerRequestContext> contexts(15);
    std::vector<TaskHandle> calls;
    for (auto& context : contexts) calls.push_back(house.stage.application.Start(Call(&house.executor, &context)));
    calls[0].Stop();  // the first one asked for the refresh, but it belongs to all
    house.RunUntil([&] { return std::ranges::none_of(calls, &TaskHandle::Running); });
    // The provider waits three frames before it answers, which leaves the refresh running while
    // the later calls join it.
    EXPECT_EQ(house.provider->refreshes, 1);
    for (size_t i = 1; i < contexts.size(); ++i) EXPECT_TRUE(contexts[i].IsSuccess()) << contexts[i].errorMessage;
    EXPECT_EQ(house.store->stored->refreshToken, "refresh-1");
}

TEST(ServerSession, AsksOnceMoreWithAFreshToken) {
    bool acceptsFresh = true;
    // Login hands out token-1 and the refresh token-2, so the first send is refused, renews and is
    // accepted: two requests. With acceptsFresh off, token-2 and then token-3 are refused, which
    // makes four.
    TestHouse house([&](const std::string& request) -> TestHouse::Reply {
        return {acceptsFresh && Has(request, "token-2") ? Accepted : BadToken};
    });
    house.Run(house.session.LoginServer());
    auto send = [&] {
        ServerRequestContext context;
        TaskHandle call = house.stage.application.Start(Call(&house.executor, &context));
        house.RunUntil([&] { return !call.Running(); });
        return context;
    };
    const ServerRequestContext accepted = send();
    EXPECT_TRUE(accepted.IsSuccess());
    ASSERT_EQ(house.Requests().size(), 2u);
    EXPECT_NE(house.Requests()[1].find("X-Request-Id: " + accepted.traceId + "\r\n"), std::string::npos);
    acceptsFresh = false;
    EXPECT_TRUE(send().IsBadToken());
    EXPECT_EQ(house.Requests().size(), 4u) << "exactly one repetition";
}

TEST(ServerSession, EndsOnlyWhenTheServerRefusesToRenewIt) {
    LogCapture quiet;
    // The error is what the refresh gets, not the game call. A bizCode of 503 under code 200
    // counts as trouble in MayPass and keeps the session; a bizCode of 400 does not and ends it.
    const struct {
        HttpError error;
        bool isOver;
    } cases[] = {{{.code = 401}, true},
                 {{.code = 403}, true},
                 {{.code = 200, .bizCode = 400, .serviceMessage = {"AuthMessages.LOGIN_EXPIRED"}}, true},
                 {{.code = 200, .bizCode = 503, .serviceMessage = {"SystemMessages.MAINTENANCE"}}, false},
                 {{.code = 401, .isNetworkError = true}, false},  // a gateway's own page
                 {{.code = 403, .isNetworkError = true}, false},
                 {{.code = 429, .isNetworkError = true, .wasSent = false}, false},
                 {{.code = 503, .isNetworkError = true}, false},
                 {{.code = 408, .isNetworkError = true}, false}};
    for (const auto& [error, isOver] : cases) {
        for (const char* accessToken : {"", "refused by the server"}) {
            TestHouse house([](const std::string&) -> TestHouse::Reply { return {BadToken}; });
            // No expireAt is given, so ApplySessionState finds the session expired on arrival and
            // sets isExpiryUseless. CheckToken then passes an access token that is there, and the
            // server's 401 has to bring about the refresh.
            house.session.ApplySessionState({.accessToken = accessToken, .refreshToken = "refresh-0"});
            house.provider->refreshError = error;
            bool hasExpired = false;
            house.session.expired.Add({&house.session, [&] { hasExpired = true; }});
            ServerRequestContext context;
            TaskHandle call = house.stage.application.Start(Call(&house.executor, &context));
            house.RunUntil([&] { return !call.Running(); });
            EXPECT_EQ(hasExpired, isOver) << error.code;
            // The game call itself was refused or never left, so its fate is known even when that
            // of the refresh is not.
            EXPECT_TRUE(context.fate == Fate::NotSent || context.fate == Fate::Refused) << error.code << accessToken;
            // A bad token may be reported only together with the expired event; a passing trouble
            // has to show as another error.
            EXPECT_EQ(context.IsBadToken(), isOver) << error.code << ": nobody would tell the player anything";
        }
    }
}

// Two requests went out with the old token. When the second 401 arrives, the first has already renewed it.
TEST(ServerSession, UsesATokenThatOthersHaveRenewed) {
    std::atomic<int> refused = 0;
    TestHouse house([&](const std::string& request) -> TestHouse::Reply {
        if (!Has(request, "token-1")) return {Accepted};
        // Holds back the second 401 so that the first call can fetch token-2 meanwhile. If both
        // came at once, the calls would merely share one running refresh and the test would prove
        // less.
        if (++refused == 2) std::this_thread::sleep_for(std::chrono::milliseconds(300));
        return {BadToken};
    });
    house.Run(house.session.LoginServer());
    ServerRequestContext first, second;
    TaskHandle one = house.stage.application.Start(Call(&house.executor, &first));
    TaskHandle two = house.stage.application.Start(Call(&house.executor, &second));
    house.RunUntil([&] { return !one.Running() && !two.Running(); });
    EXPECT_TRUE(first.IsSuccess() && second.IsSuccess());
    // The login does not count here: TestAuthProvider raises refreshes in its public Refresh
    // alone.
    EXPECT_EQ(house.provider->refreshes, 1);
}

TEST(ServerSession, KeepsNothingOfAPlayerWhoHasLeft) {
    LogCapture quiet;
    std::atomic<bool> arrived = false, answers = false;
    TestHouse house([&](const std::string&) -> TestHouse::Reply {
        arrived = true;
        while (!answers) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return {BadToken};
    });
    house.Run(house.session.LoginServer());
    ServerRequestContext context;
    TaskHandle call = house.stage.application.Start(Call(&house.executor, &context));
    house.RunUntil([&] { return arrived.load(); });
    // Started while the call is still open: one refresh and one request of the old session are now
    // under way.
    TaskHandle refresh = house.stage.application.Start(house.session.RefreshToken());
    house.session.ClearSession();
    // Ten frames are more than the three that the provider waits, so a refresh that had survived
    // ClearSession would have delivered its token by now.
    for (int i = 0; i < 10; ++i) house.stage.Frame();
    EXPECT_TRUE(house.session.AccessToken().empty()) << "the refresh has come back";
    EXPECT_FALSE(house.store->stored);
    EXPECT_FALSE(refresh.Running());

    house.Run(house.session.LoginServer());
    // The old request gets its 401 only now, when another session with a usable token is in place.
    answers = true;
    house.RunUntil([&] { return !call.Running(); });
    EXPECT_TRUE(context.IsBadToken());
    EXPECT_EQ(house.Requests().size(), 1u) << "repeated in the next player's name";
}

TEST(ServerSession, IsStoredWhenThereIsRoomAgain) {
    TestHouse house([](const std::string&) -> TestHouse::Reply { return {Accepted}; });
    house.store->hasRoom = false;
    house.Run(house.session.LoginServer());
    EXPECT_FALSE(house.store->stored);
    house.store->hasRoom = true;
    // The failed Save left isStored false, so OnSuspended tries again and succeeds.
    house.stage.application.Suspend();
    EXPECT_EQ(house.store->stored->refreshToken, "refresh-1");
    house.store->hasRoom = false;
    house.Run(house.session.LoginServer());
    house.store->hasRoom = true;
    // Sets isStored back to true. Otherwise the following Suspend would write the emptied session
    // into a store that has room again.
    house.session.ClearSession();
    house.stage.application.Suspend();
    EXPECT_FALSE(house.store->stored);
}

TEST(ServerSession, DoesNotTrustAWrongClock) {
    TestHouse house([](const std::string&) -> TestHouse::Reply { return {Accepted}; });
    house.provider->expireAt = "2020-01-01T00:00:00Z";
    house.Run(house.session.LoginServer());
    EXPECT_TRUE(house.session.CheckToken()) << "fresh from the server";
    // One that has run out by now is another matter.
    house.provider->expireAt = "2026-01-01T00:00:30Z";
    // This date still lies ahead on arrival, so isExpiryUseless is cleared and CheckToken goes by
    // the date again. The 31 seconds below carry the clock past it.
    house.Run(house.session.LoginServer());
    EXPECT_TRUE(house.session.CheckToken());
    house.stage.Run(31);
    EXPECT_FALSE(house.session.CheckToken());
}

TEST(ServerSession, EndsWithoutALoginOrAnAnswer) {
    LogCapture log;
    std::atomic<bool> over = false;
    TestHouse house([&](const std::string&) -> TestHouse::Reply {
        while (!over) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return {"", ""};
    });
    // A session that was never begun has no refresh token, and neither has a new provider: the two
    // would match and the refresh would succeed. A different value makes it fail with 401.
    house.provider->refreshToken = "another";
    ServerRequestContext context;
    TaskHandle call = house.stage.application.Start(Call(&house.executor, &context));
    house.RunUntil([&] { return !call.Running(); });
    EXPECT_TRUE(context.IsBadToken());
    EXPECT_EQ(context.errorMessage, "登录态失效，请重新登录");
    EXPECT_TRUE(house.Requests().empty());

    house.Run(house.session.LoginServer());
    call = house.stage.application.Start(Call(&house.executor, &context));
    house.RunUntil([&] { return !house.Requests().empty(); });
    // The frames of RunUntil add no game time, so the ten seconds are counted from here: 9.9 is
    // still within the limit, 10.1 is past it.
    house.stage.Run(9.9);
    EXPECT_TRUE(call.Running());
    house.stage.Run(0.2);
    EXPECT_EQ(context.errorCode, ServerErrorCode::Timeout);
    EXPECT_EQ(context.errorMessage, "请求超时（>10s）");
    // Lets the answer function leave its loop; it would spin on while the house is taken down.
    over = true;
    for (const auto& line : log.Lines()) EXPECT_EQ(line.text.find("token-"), std::string::npos) << line.text;
}

}  // namespace ReZazerove
