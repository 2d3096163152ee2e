/*
 * Drives the flow helpers with a job of one second and frames of half a second. What listeners and
 * tasks hear is collected in one string, whose order is then compared.
 */
#include "ReZazerove/Flows.h"

#include <gtest/gtest.h>

#include "core/Application.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace ReZazerove {
namespace {

TaskOf<bool> CountAndWait(int* runs) {
    // Counted before the wait, so the number tells how many runs have begun.
    ++*runs;
    co_await Seconds(1);
    co_return true;
}

Task Note(Answer<bool> answer, std::string* heard) {
    *heard += co_await answer ? "yes " : "no ";
}

struct Flights : testing::Test, Object {
    Stage stage;
    int runs = 0;
    std::string heard;
    SingleFlight flight{[this] { return CountAndWait(&runs); }, "[Test] "};

    void Listen(const Answer<bool>& answer, std::string name) {
        // The number is read when the answer comes: c2 means that c heard from the second run.
        answer.Then(this, [=, this](bool) { heard += name + std::to_string(runs) + " "; });
    }
};

TEST_F(Flights, AreSharedAndFollowedUpOnce) {
    LogCapture log;
    Listen(flight.Join(), "a");
    flight.Join().Then(this, [](bool) { throw std::runtime_error("broken"); });
    Listen(flight.Join(), "b");
    Listen(flight.Again(), "c");
    // A follow-up is already booked, so this Join shares it and not the present run: d2, not d1.
    Listen(flight.Join(), "d");
    Listen(flight.Again(), "e");
    // Five seconds, enough for both runs of one second.
    for (int i = 0; i < 10; ++i) stage.Frame(0.5);
    EXPECT_EQ(heard, "a1 b1 c2 d2 e2 ");
    EXPECT_EQ(runs, 2);
    EXPECT_EQ(log.Count(Severity::Warning, "[Test] broken"), 1u);
}

TEST_F(Flights, WhenCancelledCallNobodyButLeaveNoTaskWaiting) {
    // This callback must stay silent after the cancel, while the task that awaits the follow-up
    // goes on with false and writes "no ".
    Listen(flight.Join(), "a");
    stage.application.Start(Note(flight.Again(), &heard));
    flight.Cancel();
    for (int i = 0; i < 10; ++i) stage.Frame(0.5);
    EXPECT_EQ(heard, "no ");
    EXPECT_EQ(runs, 1);
}

TEST_F(Flights, OnlyTheLatestLoadAndFlowCount) {
    const Answer<bool> slow, fast;
    VersionedLoad load;
    Flow flow;
    const FlowToken first = flow.Begin();
    load.Start(Note(slow, &heard));
    const FlowToken second = flow.Begin();
    load.Start(Note(fast, &heard));
    // The first load was stopped when the second started, so this answer writes no "no ".
    slow.Give(false);
    fast.Give(true);
    stage.Frame();
    EXPECT_EQ(heard, "yes ");
    EXPECT_TRUE(!first && second);
    flow.End();
    EXPECT_FALSE(second);
}

TEST(GuardedSteps, AllRunWhicheverFail) {
    LogCapture log;
    int ran = 0;
    const auto fail = [] { throw std::runtime_error("broken"); };
    const auto count = [&] { ++ran; };
    // The critical b makes the whole false, yet c behind it still runs. Below, a fails alone and
    // is not critical, so the result is true.
    EXPECT_FALSE(RunGuardedSteps("failed: ", {{"a", fail}, {"b", fail, true}, {"c", count}}));
    EXPECT_TRUE(RunGuardedSteps("failed: ", {{"a", fail}, {"c", count, true}}));
    EXPECT_EQ(ran, 2);
    EXPECT_EQ(log.Count(Severity::Error, "failed: b, broken"), 1u);
}

}  // namespace
}  // namespace ReZazerove
