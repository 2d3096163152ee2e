/*
 * Sends requests to small servers whose handlers cut, hold back or refuse answers on cue, and
 * checks how often they arrive and how they end; pauses and repeats are also tried alone. Bytes
 * travel in real time, while limits such as the 4 s of silence pass only as frames move the
 * phone's clock. So a test mostly steps frames at pace 0 until a counter shows that a request has
 * arrived, then moves the clock. The counters are atomic because handlers run beside the frames.
 */
#include "net/LostLine.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <atomic>
#include <filesystem>

#include "net/Network.h"
#include "nettesting/TestProxy.h"
#include "nettesting/TestServer.h"
#include "nettesting/TestWebServer.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"

namespace engine {
namespace {

// The optional stays empty until `Fetch` has ended, which is what `Await` looks for. It is written
// through a reference, so it must outlive the task.
Task Ask(HttpRequest request, std::optional<HttpAnswer>& answer) {
    answer = co_await Fetch(std::move(request));
}

// A phone whose requests take real time, and whose clock is driven by hand.
struct Phone : Stage {
    // `pace` is what each step adds to the clock, in seconds. At 0 no limit on that clock can run
    // out; at 0.01 a silence of 4 s takes about 400 frames. If nothing comes, the check fails and
    // an empty answer lets the test go on.
    HttpAnswer Await(std::optional<HttpAnswer>& answer, double pace = 0) {
        EXPECT_TRUE(StepUntil([&] { return answer.has_value(); }, [&] { Frame(pace); }));
        return answer.value_or(HttpAnswer());
    }
    HttpAnswer Get(const std::string& url) {
        std::optional<HttpAnswer> answer;
        application.Start(Ask({.url = url, .totalSeconds = 10}, answer));
        return Await(answer);
    }
};

}  // namespace

// A train changes from one mast to another: what is on the old connections is never answered, new ones work.
TEST(LostLine, CostsAQuestionFourSecondsAndACommandNothingBuTheDoubt) {
    std::atomic<bool> isTunnel = false;
    std::atomic<int> questions = 0, commands = 0;
    TestServer server([&](TestServer::Connection& client) {
        for (std::string request; !(request = client.ReadRequest()).empty();) {
            ++(request.starts_with("GET") ? questions : commands);
            if (isTunnel) return client.WaitForEnd();
            client.Answer("good");
        }
    });
    Phone phone;
    EXPECT_EQ(phone.Get(server.Address("http")).body, "good");
    isTunnel = true;
    std::optional<HttpAnswer> question, command;
    phone.application.Start(Ask({.url = server.Address("http"), .totalSeconds = 10}, question));
    phone.application.Start(Ask({.method = "POST", .url = server.Address("http"), .totalSeconds = 10}, command));
    // One question went before the tunnel, so 2 means that the second has arrived. The clock
    // stands still until both requests are there, so their silence starts from nothing.
    EXPECT_TRUE(StepUntil([&] { return questions == 2 && commands == 1; }, [&] { phone.Frame(0); }));
    isTunnel = false;
    // 3.5 s is short of the 4, so nothing is asked again; one more second makes 4.5, and the
    // question leaves anew. The 6 after that bring the command to 10.5, beyond its 10.
    phone.Run(3.5);
    EXPECT_EQ(questions, 2);
    phone.Run(1);
    EXPECT_EQ(phone.Await(question).body, "good");
    EXPECT_EQ(phone.Get(server.Address("http")).body, "good") << "nobody else waits behind the command";
    phone.Run(6);
    EXPECT_EQ(phone.Await(command).outcome, HttpOutcome::OutOfTime);
    EXPECT_TRUE(command->wasSent);
    EXPECT_EQ(commands, 1);
}

// The mast changes in the middle of an answer.
TEST(LostLine, AsksAgainWhereAnAnswerStandsStill) {
    // The flag lives in the handler and outlasts a connection, so just one answer stops after 2 of
    // its 4 bytes. The connection stays open, which leaves silence as the only sign, counted from
    // the last news and not from the sending.
    TestServer server([isFirst = true](TestServer::Connection& client) mutable {
        client.ReadRequest();
        if (!std::exchange(isFirst, false)) return client.Answer("good");
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngo");
        client.WaitForEnd();
    });
    Phone phone;
    std::optional<HttpAnswer> answer;
    phone.application.Start(Ask({.url = server.Address("http"), .totalSeconds = 10}, answer));
    EXPECT_EQ(phone.Await(answer, 0.01).body, "good");
}

// The first of two sendings is heard at last, and cut: the second may still be whole.
TEST(LostLine, WaitsForTheWholeAnswerOfTwo) {
    std::atomic<int> asked = 0;
    std::atomic<bool> isFirstOver = false;
    TestServer server([&](TestServer::Connection& client) {
        client.ReadRequest();
        const bool isFirst = ++asked == 1;
        // Neither is answered before both have arrived. The first then ends in the middle of its
        // body, while the second is held until the phone has seen that.
        StepUntil([&] { return asked == 2; }, [] {});
        if (isFirst) return client.Write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngo");
        StepUntil([&] { return isFirstOver.load(); }, [] {});
        client.Answer("good");
    });
    Phone phone;
    std::optional<HttpAnswer> answer;
    phone.application.Start(Ask({.url = server.Address("http"), .totalSeconds = 10}, answer));
    EXPECT_TRUE(StepUntil([&] { return asked == 1; }, [&] { phone.Frame(0); }));
    phone.Run(4.5);
    // A client may have nothing under way before its last answer is handed out, hence the further
    // frame below: `Fetch` must meet the broken answer while the second is still open, or the test
    // would prove nothing.
    const auto isOneLeft = [&] { return asked == 2 && phone.application.Service<Network>().UnderWay() == 1; };
    EXPECT_TRUE(StepUntil(isOneLeft, [&] { phone.Frame(0); }));
    phone.Frame(0);
    isFirstOver = true;
    EXPECT_EQ(phone.Await(answer).body, "good");
    EXPECT_EQ(answer->outcome, HttpOutcome::Success);
}

// The server may take its time. But what does not even reach its machine any more will have no answer.
TEST(LostLine, TellsADeadLineFromASlowServer) {
    std::atomic<bool> isAwake = false;
    TestServer server([&](TestServer::Connection& client) {
        for (std::string request; !(request = client.ReadRequest()).empty(); client.Answer("good"))
            while (request.starts_with("POST") && !isAwake) std::this_thread::yield();
    });
    for (const bool isDead : {false, true}) {
        TestProxy line(server.Port());
        Phone phone;
        std::optional<HttpAnswer> answer;
        phone.application.Start(Ask({.url = line.Address("http")}, answer));
        EXPECT_EQ(phone.Await(answer).body, "good");
        answer.reset();
        isAwake = false;
        if (isDead) line.Silence();
        phone.application.Start(Ask({.method = "POST", .url = line.Address("http")}, answer));
        // On a line that lives, 100 steps of 10 ms make the server one real second late. The clock
        // stands still in both rounds, so no limit of `Patience` can tell them apart.
        for (int i = 0; i < 100 && !isDead; ++i) {
            phone.Frame(0);
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        isAwake = true;
        EXPECT_EQ(phone.Await(answer).outcome, isDead ? HttpOutcome::NoConnection : HttpOutcome::Success);
        EXPECT_TRUE(answer->wasSent);
    }
}

// The library would put every later request on the dead connection, for minutes.
TEST(LostLine, SharesOneConnectionOfHttp2AndLeavesItWhenItIsDead) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("web-server-" + std::to_string(::getpid()));
    {
        TestServer server([](TestServer::Connection& client) {
            while (!client.ReadRequest().empty()) client.Answer("good");
        });
        const TestWebServer web(folder, server.Port());
        TestProxy line(web.Port());
        Phone phone;
        phone.application.Service<NetworkSettings>().certificates = web.Authority();
        const std::string url = "https://localhost:" + std::to_string(line.Port()) + "/";
        const auto askThirteen = [&](double pace) {
            // Sized at once, since the tasks keep references to the elements. All thirteen start
            // before the first is awaited, so they are under way together.
            std::vector<std::optional<HttpAnswer>> answers(13);
            for (auto& answer : answers) phone.application.Start(Ask({.url = url, .totalSeconds = 10}, answer));
            for (auto& answer : answers) EXPECT_EQ(phone.Await(answer, pace).body, "good") << answer->error;
        };
        askThirteen(0);
        EXPECT_EQ(line.Connections(), 1);
        line.Silence();
        // All thirteen may come to doubt the same client, but just the first finds it the newest
        // and replaces it: 2 connections in all, not 14.
        askThirteen(0.01);
        EXPECT_EQ(line.Connections(), 2);
        EXPECT_EQ(web.Log().find("HTTP/1"), std::string::npos);
    }
    std::filesystem::remove_all(folder);
}

// The server closes a kept connection in the moment in which a request leaves on it.
TEST(LostLine, LetsAQuestionLeaveTwiceAndACommandOnce) {
    std::atomic<int> received = 0;
    TestServer server([&](TestServer::Connection& client) {
        client.ReadRequest();
        client.Answer("good");
        // Counts a second request on a connection, then hangs up without an answer. A repeated one
        // comes first on a new connection and is answered, so it is not counted: three cases make
        // 3, and a command sent twice would show as a success.
        if (!client.ReadRequest().empty()) ++received;
    });
    const struct {
        const char* method;
        bool mayBeSentTwice;
        HttpOutcome outcome;
    } cases[] = {{"GET", true, HttpOutcome::Success},
                 {"GET", false, HttpOutcome::NoConnection},
                 {"POST", true, HttpOutcome::NoConnection}};
    for (const auto& [method, mayBeSentTwice, outcome] : cases) {
        Phone phone;
        phone.Get(server.Address("http"));
        std::optional<HttpAnswer> answer;
        phone.application.Start(
            Ask({.method = method, .url = server.Address("http"), .totalSeconds = 10, .mayBeSentTwice = mayBeSentTwice},
                answer));
        EXPECT_EQ(phone.Await(answer).outcome, outcome) << method;
    }
    EXPECT_EQ(received, 3);
}

TEST(LostLine, BringsPhonesBackOneByOne) {
    std::vector<double> first;
    for (int i = 0; i < 8; ++i) {
        Phone phone;
        phone.time.utcMilliseconds += i;  // when they were started
        Pauses pauses(2, 15);
        std::vector<double> waits;
        for (int n = 0; n < 6; ++n) waits.push_back(pauses.Next());
        first.push_back(waits[0]);
        EXPECT_GE(waits[0], 1);
        EXPECT_LE(waits[0], 3);
        // Doubling from 2 gives 2, 4, 8 and then 15 as the longest, so the sixth wait is 15 before
        // chance, and between 7.5 and 22.5 with it.
        EXPECT_GE(waits[5], 7.5);
        EXPECT_LE(waits[5], 22.5);
    }
    const auto [earliest, latest] = std::ranges::minmax(first);
    EXPECT_GT(latest - earliest, 0.8);
}

// The second time so soon that nobody hurries yet: its next answer still tells that it is there.
TEST(LostLine, NoticesAServerThatComesBackTwice) {
    std::atomic<bool> isDown = false;
    TestServer server([&](TestServer::Connection& client) {
        while (!client.ReadRequest().empty()) client.Answer("", isDown ? "502 Bad Gateway" : "200 OK");
    });
    Phone phone;
    for (const bool down : {true, false, true, false}) {
        isDown = down;
        phone.Get(server.Address("http"));
    }
    // Two returns without the clock moving count as one. After 11 s a further good answer brings
    // the second, though no failure came between.
    EXPECT_EQ(Pauses::Returns(), 1);
    phone.Run(11);
    phone.Get(server.Address("http"));
    EXPECT_EQ(Pauses::Returns(), 2);
}

// Half of a server can be in trouble: each answer of the other half looks as if the line were back.
TEST(LostLine, HurriesBackOnceAndNotWithEveryAnswer) {
    std::atomic<int> commands = 0;
    TestServer server([&](TestServer::Connection& client) {
        for (std::string request; !(request = client.ReadRequest()).empty();) {
            const bool isCommand = request.starts_with("POST");
            commands += isCommand;
            client.Answer("good", isCommand ? "503 Service Unavailable" : "200 OK");
        }
    });
    const auto insist = [](std::string url) -> Task {
        for (Pauses pauses(0.5, 15);; co_await pauses.Wait()) {
            for (int i = 0; i < 3; ++i) co_await Fetch({.url = url, .totalSeconds = 10});
            co_await Fetch({.method = "POST", .url = url, .totalSeconds = 10});
        }
    };
    Phone phone;
    for (int i = 0; i < 3; ++i) phone.application.Start(insist(server.Address("http")));
    EXPECT_TRUE(StepUntil([&] { return phone.time.seconds > 60; }, [&] { phone.Frame(0.02); }));
    // Undisturbed, waits of about 0.5, 1, 2, 4, 8 and then 15 s allow each task some 8 commands in
    // a minute. If every good answer cut a wait short, there would be far more than 15.
    EXPECT_LT(commands, 3 * 15);
}

TEST(LostLine, RepeatsAsOftenAsASettingSays) {
    const auto insist = [](int& asked) -> Task {
        // The first attempt counts as made, so 3 leaves two repeats, and the third `Again` is
        // false.
        Tries tries(3);
        do ++asked;
        while (co_await tries.Again(1));
    };
    Phone phone;
    int asked = 0;
    const TaskHandle asking = phone.application.Start(insist(asked));
    for (int round = 1; round <= 3; ++round) {
        phone.Run(0.9);
        EXPECT_EQ(asked, round);
        phone.Run(0.2);
    }
    EXPECT_FALSE(asking.Running());
}

// Not every server of files can send the rest of one.
TEST(LostLine, BeginsADownloadAnewWhereTheRestIsNotToBeHad) {
    const std::string file(100'000, 'x');
    TestServer server([&, isFirst = true](TestServer::Connection& client) mutable {
        client.ReadRequest();
        const std::string all = "HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n" + file;
        // The head takes 43 bytes, so 59,957 of the file arrive before the cut. Asked for the
        // rest, the server sends all 100,000 again with status 200: the earlier piece must be
        // dropped, or the body would have 159,957.
        client.Write(std::exchange(isFirst, false) ? all.substr(0, 60'000) : all);
    });
    const auto load = [](std::string url, size_t size, std::optional<HttpAnswer>& result) -> Task {
        Download download;
        HttpAnswer answer;
        do answer = download.Join(co_await Fetch(download.Rest({.url = url, .maxBytes = size})));
        while (co_await download.MayGoOn(answer));
        result = std::move(answer);
    };
    Phone phone;
    std::optional<HttpAnswer> answer;
    phone.application.Start(load(server.Address("http"), file.size(), answer));
    EXPECT_EQ(phone.Await(answer, 0.01).body.size(), file.size());
    EXPECT_EQ(answer->outcome, HttpOutcome::Success) << answer->error;
}

}  // namespace engine
