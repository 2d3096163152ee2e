/*
 * Holds the generator to one known sequence, and its draws to their ranges and an even spread.
 */
#include "core/maths/Random.h"

#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <map>

namespace engine {

// A changed sequence would change every board that players know by its seed.
TEST(Random, ASeedMeansTheSameForEver) {
    Random random(1);
    EXPECT_EQ(Random::Mix(0), 0xE220A8397B1DCDAFu);  // the published first output of SplitMix64 for seed 0
    std::array<int, 6> order{0, 1, 2, 3, 4, 5};
    // Shuffling six items uses up five draws, so the eight numbers below are right only after it.
    random.Shuffle(order);
    std::array<int, 8> draws{};
    for (int& draw : draws) draw = random.Range(100);
    EXPECT_EQ(order, (std::array<int, 6>{2, 4, 5, 1, 0, 3}));
    EXPECT_EQ(draws, (std::array<int, 8>{87, 73, 57, 38, 25, 55, 22, 81}));
}

TEST(Random, StaysInsideItsRangesAndReachesAllOfThem) {
    Random random(0);
    std::map<int, int> seen;
    // Six values share 6000 draws, about 1000 each with a standard deviation near 29, so the
    // tolerance of 150 is wide.
    for (int i = 0; i < 6000; ++i) ++seen[random.Range(-3, 3)];
    ASSERT_EQ(seen.size(), 6u);
    EXPECT_EQ(seen.begin()->first, -3);
    for (auto [value, times] : seen) EXPECT_NEAR(times, 1000, 150) << value;
    for (int i = 0; i < 1000; ++i) {
        double real = random.Real();
        ASSERT_TRUE(real >= 0 && real < 1);
        float between = random.Real(-2.0f, 3.0f);
        // The end itself is allowed because single precision can round up to it: the highest draw
        // of Real(1, 2) does.
        ASSERT_TRUE(between >= -2 && between <= 3);
        // This span is 2^32 - 1, too wide for an int.
        random.Range(INT_MIN, INT_MAX);
    }
    EXPECT_EQ(random.Range(5, 5), 5);
    EXPECT_EQ(random.Range(0), 0);
}

}  // namespace engine
