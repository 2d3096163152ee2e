/*
 * Runs `HttpClient` against small servers on this machine and checks what arrives there, what
 * comes back and what is never sent; the last test takes addresses apart without a connection.
 * Each server gets a function that plays its side of one connection, often down to the raw bytes.
 * Answers come only while the test pumps, so most tests go through `Fetch`, which sends one
 * request and pumps until its answer is there.
 */
#include "net/HttpClient.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdio>
#include <future>
#include <thread>

#include "net/Names.test.h"
#include "net/Turnstile.h"
#include "nettesting/TestServer.h"
#include "testing/Waiting.h"

namespace engine {
namespace {

using Connection = TestServer::Connection;

template <class Condition>
bool PumpUntil(HttpClient& client, Condition isDone) {
    return StepUntil(isDone, [&] { client.Pump(); });
}

// Collects the answers in a list instead of a single variable, so that a second call of `done`
// shows up as a wrong count. Without an answer it returns a default one, and the test goes on to
// its own checks.
HttpAnswer Fetch(HttpClient& client, HttpRequest request) {
    std::vector<HttpAnswer> answers;
    client.Send(std::move(request), [&](HttpAnswer answer) { answers.push_back(std::move(answer)); });
    EXPECT_TRUE(answers.empty()) << "never inside the call that asked";
    EXPECT_TRUE(PumpUntil(client, [&] { return !answers.empty(); }));
    // One more round, to give a surplus answer the chance to appear.
    client.Pump();
    EXPECT_EQ(answers.size(), 1u);
    return answers.empty() ? HttpAnswer() : answers[0];
}

}  // namespace

TEST(HttpClient, SendsExactlyWhatItWasGiven) {
    // Carries the request text out of the server's function. A promise can be set once only, so
    // the test stands for exactly one connection.
    std::promise<std::string> seen;
    TestServer server([&](Connection& client) {
        seen.set_value(client.ReadRequest());
        client.Answer("{}", "200 OK", "X-Trace-Id: t1\r\n");
    });
    HttpClient client;
    HttpAnswer answer = Fetch(
        client,
        {.method = "POST",
         .url = server.Address("http", "/a/../b%2Fc?label=小 镇&x=%20#top"),
         .headers = {{"Content-Type", "application/json; charset=utf-8"}, {"B", "2"}, {"Empty", ""}, {"A", "1"}}});
    std::string request = seen.get_future().get();
    // The space and the character outside ASCII are escaped as UTF-8, while %2F, %20 and the dots
    // in the path stay as given. The part from # on is not sent.
    EXPECT_TRUE(request.starts_with("POST /a/../b%2Fc?label=%E5%B0%8F%20%E9%95%87&x=%20 HTTP/1.1\r\n")) << request;
    EXPECT_EQ(answer.url, server.Address("http", "/a/../b%2Fc?label=%E5%B0%8F%20%E9%95%87&x=%20"));
    // Checks the order as well as the text: headers leave in the order given, and the empty one
    // isn't lost.
    EXPECT_NE(request.find("Content-Type: application/json; charset=utf-8\r\nB: 2\r\nEmpty:\r\nA: 1\r\n"), request.npos)
        << request;
    // A POST without a body still has to state its length.
    EXPECT_NE(request.find("Content-Length: 0\r\n"), request.npos);
    EXPECT_EQ(request.find("Expect"), request.npos);
    EXPECT_EQ(answer.outcome, HttpOutcome::Success) << answer.error;
    EXPECT_EQ(answer.Header("x-trace-ID"), "t1");
}

TEST(HttpClient, SendsThroughATurnstileOnlyWhatIsStillWanted) {
    TestServer server([](Connection& client) { client.Answer(client.ReadRequest()); });
    Turnstile turnstile;
    // This client is gone at the end of the statement, but its place in the turnstile remains and
    // takes up one of the passes below.
    HttpClient().Send({.url = server.Address("http", "/orphan")}, {});
    HttpClient client;
    std::string echo;
    // Nothing has passed the turnstile yet, so the abort can say for certain that the request
    // didn't leave.
    EXPECT_TRUE(client.Abort(client.Send({.url = server.Address("http", "/aborted")}, {})));
    client.Send({.url = server.Address("http", "/wanted")}, [&](HttpAnswer answer) { echo = answer.body; });
    // These two passes belong to the orphan and the aborted request. Neither reaches the network
    // thread, so the count stays at 0.
    ASSERT_TRUE(Turnstile::LetOneThrough() && Turnstile::LetOneThrough());
    EXPECT_EQ(client.UnderWay(), 0);

    ASSERT_TRUE(Turnstile::LetOneThrough());
    EXPECT_TRUE(PumpUntil(client, [&] { return echo.starts_with("GET /wanted"); }));
    EXPECT_FALSE(Turnstile::LetOneThrough());
}

TEST(HttpClient, KeepsTheOutcomesApart) {
    struct Case {
        const char* name;
        // Written as it stands, so that a case can break off its answer or announce what doesn't
        // follow.
        std::string sent;
        HttpOutcome outcome;
        int status;
        std::string body;
    };
    const std::vector<Case> cases = {
        {"whole", "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n{}", HttpOutcome::Success, 200, "{}"},
        {"no body", "HTTP/1.1 204 No Content\r\n\r\n", HttpOutcome::Success, 204, ""},
        {"refused, with its body", "HTTP/1.1 422 Bad\r\nContent-Length: 9\r\n\r\n{\"a\":\"b\"}",
         HttpOutcome::StatusError, 422, "{\"a\":\"b\"}"},
        {"cut", "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\n{\"a\"", HttpOutcome::BrokenBody, 200, "{\"a\""},
        {"cut piece", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n4\r\n{\"a\"\r\n", HttpOutcome::BrokenBody,
         200, "{\"a\""},
        {"not what it says", "HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: 4\r\n\r\nnope",
         HttpOutcome::BrokenBody, 200, ""},
        {"too large", "HTTP/1.1 200 OK\r\nContent-Length: 20\r\n\r\n01234567890123456789", HttpOutcome::TooLarge, 200,
         ""},
        {"no answer", "", HttpOutcome::NoConnection, 0, ""},
        {"not followed", "HTTP/1.1 302 Found\r\nLocation: /x\r\nContent-Length: 0\r\n\r\n", HttpOutcome::Success, 302,
         ""},
    };
    for (const Case& each : cases) {
        TestServer server([&](Connection& client) {
            client.ReadRequest();
            client.Write(each.sent);
        });
        HttpClient client;
        // The limit of 10 lets the body of 9 bytes through and stops the one of 20. Redirects are
        // left at 0, which is why the 302 comes back as an ordinary `Success`.
        HttpAnswer answer = Fetch(client, {.url = server.Address("http"), .maxBytes = 10});
        EXPECT_EQ(answer.outcome, each.outcome) << each.name << ": " << answer.error;
        EXPECT_EQ(answer.status, each.status) << each.name;
        // What came before a cut is kept: 4 of the 9 bytes announced. An answer that is too large
        // has no body here, as its first piece already exceeds the limit.
        EXPECT_EQ(answer.body, each.body) << each.name;
        EXPECT_EQ(answer.error.empty(), each.outcome == HttpOutcome::Success) << each.name;
        // Holds for "no answer" too: the server read the request and then said nothing.
        EXPECT_TRUE(answer.wasSent) << each.name;
    }
}

// The server takes a second request on the same connection and closes without a word: it may have acted.
TEST(HttpClient, NeverSendsARequestTwice) {
    std::atomic<int> received = 0;
    TestServer server([&](Connection& client) {
        client.ReadRequest();
        client.Answer("first");
        // An empty text means that the connection ended without another request, so only a real
        // second one is counted.
        if (!client.ReadRequest().empty()) ++received;
    });
    for (const char* method : {"GET", "POST"}) {
        // A new client for each method, so that each begins with a connection of its own. The
        // first exchange leaves it open and the second runs into its end.
        HttpClient client;
        received = 0;
        EXPECT_EQ(Fetch(client, {.url = server.Address("http")}).body, "first");
        HttpAnswer second = Fetch(client, {.method = method, .url = server.Address("http"), .body = ""});
        EXPECT_EQ(second.outcome, HttpOutcome::NoConnection);
        // A count of 2 would mean that libcurl had repeated the request on a new connection.
        EXPECT_EQ(received, 1) << method;
    }
}

TEST(HttpClient, EndsWhatTakesTooLongAndWhatIsAborted) {
    TestServer server([](Connection& client) {
        client.ReadRequest();
        // Announces 1000 bytes and sends 10, then holds the connection, so the transfer can end
        // only by a limit or an abort.
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\nhalf of it");
        client.WaitForEnd();
    });
    HttpClient client;
    HttpAnswer late = Fetch(client, {.url = server.Address("http"), .totalSeconds = 0.1});
    // `OutOfTime` although a status and 10 bytes have arrived: the timeout goes before
    // `BrokenBody`.
    EXPECT_EQ(late.outcome, HttpOutcome::OutOfTime);
    EXPECT_TRUE(late.wasSent);

    bool called = false;
    HttpClient::Id id = client.Send({.url = server.Address("http")}, [&](HttpAnswer) { called = true; });
    // Waits for these 10 bytes, so that the request has surely left before it is aborted.
    EXPECT_TRUE(PumpUntil(client, [&] { return client.ProgressOf(id).received == 10; }));
    EXPECT_EQ(client.ProgressOf(id).expected, 1000u);
    EXPECT_FALSE(client.Abort(id)) << "the server has read it";
    EXPECT_EQ(client.ProgressOf(id).received, 0u);
    // Another exchange on the same client pumps for a while, in which a callback of the aborted
    // request would show.
    Fetch(client, {.url = server.Address("http"), .totalSeconds = 0.1});
    EXPECT_FALSE(called);
}

// A name server can be silent about one name and know all others.
TEST(HttpClient, WaitsForNoNameWhoseRequestHasEnded) {
    TestServer server([](Connection& client) {
        while (!client.ReadRequest().empty()) client.Answer("good");
    });
    knowsNobody = true;
    HttpClient client;
    // The look-up gets no answer while `knowsNobody` is set, so the request ends by its own limit.
    // The next one must get through although that look-up is still open.
    EXPECT_EQ(Fetch(client, {.url = "https://nobody.example/", .totalSeconds = 0.1}).outcome, HttpOutcome::OutOfTime);
    EXPECT_EQ(Fetch(client, {.url = server.Address("http")}).body, "good");
    // Lets the pending look-up go on before the client is destroyed at the end of the test.
    knowsNobody = false;
    knowsNobody.notify_all();
}

TEST(HttpClient, AnswersMayAskAndAbortInTheirTurn) {
    TestServer server([](Connection& client) {
        while (!client.ReadRequest().empty()) client.Answer("x");
    });
    HttpClient client;
    // Sized beforehand, because the loop writes through references to its elements. The callbacks
    // run only in `Pump`, when both ids are set.
    std::vector<HttpClient::Id> ids(2);
    int answers = 0;
    for (HttpClient::Id& id : ids) {
        id = client.Send({.url = server.Address("http")}, [&](HttpAnswer) {
            ++answers;
            // Aborts its own id, which has already ended, and the other one, whose answer `Pump`
            // may already hold in its list.
            for (HttpClient::Id other : ids) client.Abort(other);
            client.Send({.url = server.Address("http")}, [&](HttpAnswer) { answers += 10; });
        });
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(100));  // so that both are there at once
    EXPECT_TRUE(PumpUntil(client, [&] { return answers >= 11; }));
    // One first answer gives 1 and the request it sends adds 10. Had the aborted one been called
    // as well, the sum would reach 22.
    EXPECT_EQ(answers, 11);
}

TEST(HttpClient, FollowsRedirectsWithoutGivingTheTokenAway) {
    // Sends the request back as the body, so the test can see which headers got here.
    TestServer other([](Connection& client) { client.Answer(client.ReadRequest()); });
    TestServer server([&](Connection& client) {
        // Characters 4 and 5 of "GET /a HTTP/1.1" are the path "/a".
        std::string path = client.ReadRequest().substr(4, 2);
        std::string target = path == "/a" ? "/b" : path == "/b" ? other.Address("http", "/c") : "http://example.com/";
        // The function answers a single request, so the connection is closed and the next step
        // comes on a new one.
        client.Answer("", "302 Found", "Connection: close\r\nLocation: " + target + "\r\n");
    });
    HttpClient client;
    HttpRequest request{
        .url = server.Address("http", "/a"), .headers = {{"authorization", "secret"}, {"X-Kept", "1"}}, .redirects = 2};
    // Passes a copy: the second round below starts again with both redirects and the token.
    HttpAnswer answer = Fetch(client, request);
    EXPECT_EQ(answer.url, other.Address("http", "/c"));
    EXPECT_EQ(answer.body.find("secret"), answer.body.npos);
    EXPECT_NE(answer.body.find("X-Kept: 1"), answer.body.npos);

    // Any other path leads to http on another host. The client refuses to go there, and the status
    // is 0 instead of the 302 that pointed to it.
    request.url = server.Address("http", "/z");
    answer = Fetch(client, request);
    EXPECT_EQ(answer.outcome, HttpOutcome::NoConnection) << "not without encryption to elsewhere";
    EXPECT_EQ(answer.status, 0);
}

TEST(HttpClient, TrustsOnlyCheckedCertificates) {
    std::string certificate = ::testing::TempDir() + "http-certificate.pem";
    TestServer server(
        [](Connection& client) {
            client.ReadRequest();
            client.Answer("safe");
        },
        certificate);
    HttpClient strict;
    const HttpAnswer distrusted = Fetch(strict, {.url = server.Address("https")});
    EXPECT_EQ(distrusted.outcome, HttpOutcome::NoConnection);
    // The handshake fails before libcurl would let the request out, so the server has seen nothing
    // of it.
    EXPECT_FALSE(distrusted.wasSent);
    HttpClient trusting(certificate);
    EXPECT_EQ(Fetch(trusting, {.url = server.Address("https")}).body, "safe");
    EXPECT_EQ(Fetch(trusting, {.url = "https://localhost:" + std::to_string(server.Port())}).outcome,
              HttpOutcome::NoConnection)
        << "the certificate is another host's";
    std::remove(certificate.c_str());
}

TEST(HttpClient, RefusesWhatMustNotBeSent) {
    HttpClient client;
    // The second address has its real host behind the @, and the third merely begins like a
    // loopback address. The others have a scheme that isn't allowed or none at all.
    for (const char* address : {"http://example.com/", "http://127.0.0.1@example.com/", "http://127.evil.com/",
                                "file:///etc/passwd", "", "/x"}) {
        HttpAnswer answer = Fetch(client, {.url = address});
        EXPECT_EQ(answer.outcome, HttpOutcome::NoConnection) << address;
        EXPECT_EQ(answer.error, "the address is not allowed") << address;
        EXPECT_FALSE(answer.wasSent) << address;
    }
    // This address is allowed, but no connection comes about, so the request can't have begun to
    // leave.
    EXPECT_FALSE(Fetch(client, {.url = "http://127.0.0.1:1"}).wasSent) << "nobody listens there";
    // The line break in the value would make "B: 2" a header of its own.
    EXPECT_NE(Fetch(client, {.url = "http://127.0.0.1:1", .headers = {{"A", "1\r\nB: 2"}}}).error.find("header"),
              std::string::npos);
}

TEST(Url, TakesAddressesApart) {
    auto url = Url::Parse("WSS://Game.Example.com:8443/ws/1-1?a=1&b=%2F#x");
    ASSERT_TRUE(url);
    EXPECT_EQ(url->scheme, "wss");
    EXPECT_EQ(url->port, 8443);
    // Scheme and host become lower case; path and query keep their spelling, and the fragment is
    // gone.
    EXPECT_EQ(url->Text(), "wss://game.example.com:8443/ws/1-1?a=1&b=%2F");
    EXPECT_EQ(Url::Parse("http://[::1]:80?q")->Text(), "http://[::1]:80/?q");
    EXPECT_TRUE(Url::Parse("http://[::1]")->IsLoopback());
    EXPECT_TRUE(Url::Parse("http://127.20.0.255")->IsLoopback());
    // Only four numbers from 0 to 255 without leading zeros count as a loopback address.
    // Everything else that starts with 127 could be a name that leads elsewhere.
    for (std::string name : {"127.0.0.1.example.com", "127.", "127.0.0.1.", "127.0.0.256", "127.0.0.09", "127.0.0.1.1"})
        EXPECT_FALSE(Url::Parse("http://" + name)->IsLoopback()) << name;
    for (const char* broken : {"game.example.com", "://x", "http://", "http://a b/", "http://a:99999/", "http://a:0/",
                               "http://a:/", "http://[::1/", "http://u:p@a/"}) {
        EXPECT_FALSE(Url::Parse(broken)) << broken;
    }
    EXPECT_EQ(EscapeUrlData("a b/小~"), "a%20b%2F%E5%B0%8F~");
}

}  // namespace engine
