/*
 * Checks parsing, local time and formatting against fixed instants. Each test that depends on a
 * zone calls LiveIn before it converts anything, because the zone is state of the whole process;
 * the fixture's destructor removes it again for the next test.
 */
#include "core/formats/Time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace engine {

class Time : public testing::Test {
protected:
    static void LiveIn(const char* zone) {
        // The C library reads TZ anew on tzset, so the two calls belong together.
        setenv("TZ", zone, 1);
        tzset();
    }
    ~Time() override {
        unsetenv("TZ");
        tzset();
    }
};

TEST_F(Time, ReadsWhatServersWrite) {
    LiveIn("UTC-8");                             // eight hours ahead
    constexpr int64_t Instant = 1772327100'000;  // 2026-03-01 01:05:00 UTC
    struct {
        const char* text;
        TimeZone unnamed;
        int64_t expected;
    } cases[] = {
        {"2026-03-01T01:05:00Z", TimeZone::Local, Instant},
        {" 2026-03-01 09:05:00.1239999+08:00 ", TimeZone::Utc, Instant + 123},
        {"2026-03-01T09:05+0800", TimeZone::Utc, Instant},
        {"2026/3/1 1:05", TimeZone::Utc, Instant},
        {"2026-02-28t19:35:00,5 -05:30", TimeZone::Utc, Instant + 500},
        {"2026-03-01T09:05:00", TimeZone::Local, Instant},
        {"1969-12-31T23:59:59.999Z", TimeZone::Utc, -1},
        {"2024-02-29", TimeZone::Utc, 1709164800'000},
    };
    // Failures print the text, which tells the cases apart.
    for (const auto& [text, unnamed, expected] : cases) EXPECT_EQ(ParseInstant(text, unnamed), expected) << text;
    for (const char* text :
         {"", "soon", "2026-02-29", "2026-13-01", "2026-03-01T", "2026-03-01T24:00", "2026-03-01T01:05:00Zx",
          "2026-03/01", "2026-03-01T01:05:00.", "2026-03-01T01:05:00+8", "1772327100"})
        EXPECT_FALSE(ParseDateTime(text)) << text;
}

TEST_F(Time, LocalDatesFollowTheClocks) {
    // One hour ahead, two in summer, from the last Sunday of March to the last Sunday of October.
    LiveIn("CET-1CEST,M3.5.0,M10.5.0/3");
    auto winter = ParseInstant("2026-03-28T12:00", TimeZone::Local),
         summer = ParseInstant("2026-03-29T12:00", TimeZone::Local);
    // Noon to noon is 23 hours here, as the night between loses one.
    EXPECT_EQ(*summer - *winter, 23 * 3600 * 1000);
    EXPECT_EQ(DateTime::At(*summer, TimeZone::Local).Format("yyyy-MM-dd HH:mm"), "2026-03-29 12:00");
    EXPECT_EQ(DateTime::At(*summer, TimeZone::Local).RoundTrip(), "2026-03-29T12:00:00.0000000+02:00");
}

TEST_F(Time, WritesPatterns) {
    DateTime date = *ParseDateTime("2026-03-01T09:05:07.0123456");
    EXPECT_EQ(date.Format("yyyyMMdd_HHmmss"), "20260301_090507");
    EXPECT_EQ(date.Format("M月d日 H:m 'Mmm' fff"), "3月1日 9:5 Mmm 012");
    EXPECT_EQ(date.RoundTrip(), "2026-03-01T09:05:07.0123456");
    EXPECT_EQ(DateTime::At(-1, TimeZone::Utc).RoundTrip(), "1969-12-31T23:59:59.9990000Z");
    // Both ends are clamped to 100,000,000 days from 1970. They fall in September and April, so
    // the zone of the machine cannot shift the year.
    EXPECT_EQ(DateTime::At(INT64_MAX, TimeZone::Local).year, 275760);
    EXPECT_EQ(DateTime::At(INT64_MIN, TimeZone::Local).year, -271821);
    // Some 2,190 years either way, which takes in negative years and eras.
    for (int64_t day = -800'000; day < 800'000; day += 1234) {
        DateTime there = DateTime::At(day * 86'400'000, TimeZone::Utc);
        ASSERT_EQ(there.UtcMilliseconds(TimeZone::Utc), day * 86'400'000);
    }
}

}  // namespace engine
