/*
 * Sends the phone to sleep while a server holds back its answer, and checks that the answer still
 * counts after waking, and that without one the request ends soon.
 */
#include "net/Network.h"

#include <gtest/gtest.h>

#include <atomic>

#include "nettesting/TestServer.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"

namespace engine {

// Whoever looks at the phone again after a minute must not read that the payment under way got no answer.
TEST(Network, ReadsAfterASleepWhatHasComeInIt) {
    for (const bool answers : {true, false}) {
        std::atomic<bool> hasAsked = false, isAwake = false;
        TestServer server([&](TestServer::Connection& client) {
            client.ReadRequest();
            hasAsked = true;
            while (!isAwake) std::this_thread::yield();
            if (answers) client.Answer("paid");
            client.WaitForEnd();
        });
        Stage stage;
        HttpAnswer answer;
        const auto ask = [](HttpRequest request, HttpAnswer& answer) -> Task { answer = co_await Fetch(request); };
        const TaskHandle asking =
            stage.application.Start(ask({.url = server.Address("http"), .totalSeconds = 10}, answer));
        EXPECT_TRUE(StepUntil([&] { return hasAsked.load(); }, [&] { stage.Frame(0); }));

        stage.application.Suspend();
        stage.time.seconds += 60;
        stage.application.Resume();
        // By the clock 60 s are over, beyond the limit of 10, but the phone was awake for hardly
        // any of them, so `Patience` grants one more second awake. This frame must not give up, as
        // the server has not answered yet; where it never does, the 1.1 s below run past that
        // second.
        stage.Frame();
        isAwake = true;
        if (answers)
            EXPECT_TRUE(StepUntil([&] { return !asking.Running(); }, [&] { stage.Frame(0); }));
        else
            stage.Run(1.1);
        EXPECT_FALSE(asking.Running());
        EXPECT_EQ(answer.outcome, answers ? HttpOutcome::Success : HttpOutcome::OutOfTime) << answer.error;
    }
}

}  // namespace engine
