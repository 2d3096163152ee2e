/*
 * Runs a `Patience` through a table of waits on a simulated clock and checks when it doubts, when
 * it gives up and whether it calls the wait silent. Each case gets a fresh `Patience`, which is
 * asked frame by frame with the time, the time spent awake and whether news came. The seconds of
 * its answers are noted and compared with the table.
 */
#include "net/Patience.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace engine {

TEST(Patience, DoubtsOnceAndGivesUpInTimeHoweverThePhoneSleeps) {
    struct Case {
        std::string what;
        double limit = 10, usual = 0;
        std::vector<double> news = {};
        double sleepsAt = 0, sleeps = 0;
        double doubtsAt = 0, givesUpAt = 0;  // 0: never
        bool isSilent = true;
    };
    const std::vector<Case> cases = {
        {.what = "silence", .doubtsAt = 4, .givesUpAt = 10},
        {.what = "less time than patience", .limit = 3, .givesUpAt = 3},
        {.what = "a slow server", .usual = 3, .doubtsAt = 6, .givesUpAt = 10},
        {.what = "a very slow one", .usual = 9, .givesUpAt = 10},
        {.what = "a standstill", .news = {1, 3}, .doubtsAt = 7, .givesUpAt = 10},
        {.what = "a trickle", .news = {2, 4, 6, 8}, .givesUpAt = 10, .isSilent = false},
        {.what = "a long sleep", .sleepsAt = 2, .sleeps = 60, .doubtsAt = 62, .givesUpAt = 63},
        {.what = "a nap", .sleepsAt = 2, .sleeps = 3, .doubtsAt = 5, .givesUpAt = 11},
        {.what = "a download that does not begin", .limit = 0, .doubtsAt = 4},
        {.what = "one that stands still", .limit = 0, .news = {1}},
    };
    // Eighths of a second are exact in binary, so sums and comparisons with the table need no
    // tolerance.
    constexpr int FramesPerSecond = 8;
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        Patience patience(each.limit, each.usual);
        double doubtsAt = 0, givesUpAt = 0;
        for (int frame = 0; frame < 100 * FramesPerSecond && givesUpAt == 0; ++frame) {
            const double awake = static_cast<double>(frame) / FramesPerSecond;
            // From `sleepsAt` on, the clock is ahead of the time awake by the whole sleep: in "a
            // nap" the frame at 2 s awake reads 5 s, with nothing in between.
            const double seconds = awake + (each.sleeps > 0 && awake >= each.sleepsAt ? each.sleeps : 0);
            const bool hasNews = std::ranges::find(each.news, seconds) != each.news.end();
            Patience::Next next = patience.Look(seconds, awake, hasNews);
            if (next == Patience::Next::Doubt) {
                EXPECT_EQ(doubtsAt, 0) << "twice";
                doubtsAt = seconds;
                // The same moment is asked about again, so giving up may follow a doubt without
                // another frame.
                next = patience.Look(seconds, awake, false);  // as `Fetch` does
            }
            if (next == Patience::Next::GiveUp) givesUpAt = seconds;
        }
        EXPECT_EQ(doubtsAt, each.doubtsAt);
        EXPECT_EQ(givesUpAt, each.givesUpAt);
        if (givesUpAt > 0) EXPECT_EQ(patience.WasSilent(), each.isSilent);
    }
}

}  // namespace engine
