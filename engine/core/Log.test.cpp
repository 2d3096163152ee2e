/*
 * Checks the log through its public calls, with a LogCapture as witness: texts and formats, sinks
 * that log and throw, and sinks that end while another thread writes.
 */
#include "core/Log.h"

#include <gtest/gtest.h>

#include <thread>

namespace engine {

TEST(Log, HandsTextsOnUntouchedAndFillsFormats) {
    LogCapture capture;
    std::string fromServer = "100% {0} {broken";
    Log::Info(fromServer);
    Log::Warning("[Test] {} of {}", 2, "three");
    auto lines = capture.Lines();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].text, fromServer);
    EXPECT_EQ(lines[1].text, "[Test] 2 of three");
    EXPECT_EQ(capture.Count(Severity::Warning, "three"), 1u);
    EXPECT_EQ(capture.Count(Severity::Error), 0u);
}

TEST(Log, ASinkMayLogAndMayFail) {
    LogCapture capture;
    int heard = 0;
    LogSink talkative([&](Severity, std::string_view) {
        ++heard;
        Log::Info("[Log.test] written inside a sink");
        throw std::runtime_error("broken on purpose");
    });
    LogSink after([&](Severity, std::string_view) { ++heard; });
    // Each of the two sinks adds one to `heard`. The inner Info line reaches no sink, so the
    // capture holds only "once".
    Log::Error("once");
    EXPECT_EQ(heard, 2);
    EXPECT_EQ(capture.Lines().size(), 1u);
}

// A sink's captures die right after it: no thread may still be inside then.
TEST(Log, AnEndedSinkIsNeverCalledAgain) {
    LogCapture capture;
    std::atomic<bool> stop = false;
    std::jthread writer([&] {
        while (!stop) Log::Verbose("busy");
    });
    for (int i = 0; i < 200; ++i) {
        auto target = std::make_unique<std::atomic<int>>(0);
        // Declared after `target`, so it ends first, and its destructor waits until no call can
        // still touch the counter.
        LogSink sink([&target](Severity, std::string_view) { ++*target; });
    }
    stop = true;
}

}  // namespace engine
