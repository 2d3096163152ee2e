/*
 * Tests the maths functions in two ways: against the standard library within a small tolerance,
 * and against one stored hash that allows no difference at all. The other tests cover rounding,
 * noise and colour conversion. The random arguments come from a fixed seed, so a failure shows up
 * again on the next run.
 */
#include "core/maths/Maths.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

#include "core/maths/Random.h"

namespace engine {

constexpr double Infinity = std::numeric_limits<double>::infinity();

// Against the machine's own library, which is right to the last digit or next to it.
TEST(Maths, FunctionsAreRightToAFewUnitsOfTheLastPlace) {
    auto expectClose = [](const char* name, double x, double ours, double right) {
        // A unit is the gap between the right value and the next double. That gap shrinks towards
        // zero, so 1e-17 is the least that counts as one.
        double unit = std::max(std::nextafter(std::fabs(right), Infinity) - std::fabs(right), 1e-17);
        EXPECT_LE(std::fabs(ours - right), 4 * unit) << name << "(" << x << ") = " << ours << ", not " << right;
    };
    Random random(5);
    for (int i = 0; i < 20000; ++i) {
        // The exponent runs from -8 to 2, so arguments reach from tiny ones up to 50 in size, and
        // small ones are tried as often as large ones.
        double x = (random.Real() - 0.5) * std::pow(10, random.Range(-8, 3));
        double y = (random.Real() - 0.5) * std::pow(10, random.Range(-8, 3));
        expectClose("Exp", x, Maths::Exp(x), std::exp(x));
        expectClose("Log", std::fabs(x), Maths::Log(std::fabs(x)), std::log(std::fabs(x)));
        expectClose("Sin", x, Maths::Sin(x), std::sin(x));
        expectClose("Cos", x, Maths::Cos(x), std::cos(x));
        expectClose("Atan2", x, Maths::Atan2(y, x), std::atan2(y, x));
    }
    for (double y : {-Infinity, -1.0, -0.0, 0.0, 2.0, Infinity})
        for (double x : {-Infinity, -1.0, -0.0, 0.0, 2.0, Infinity}) {
            EXPECT_DOUBLE_EQ(Maths::Atan2(y, x), std::atan2(y, x)) << y << ", " << x;
            // The comparison above takes -0.0 and 0.0 as equal, so the sign is checked apart:
            // Atan2(-0.0, 2) must be -0.0.
            EXPECT_EQ(std::signbit(Maths::Atan2(y, x)), std::signbit(y)) << y << ", " << x;
        }
    EXPECT_EQ(Maths::Exp(-Infinity), 0);
    EXPECT_EQ(Maths::Exp(1000), Infinity);
    EXPECT_EQ(Maths::Log(0), -Infinity);
    EXPECT_TRUE(std::isnan(Maths::Log(-1)));
    // Beyond a million, the angle is first reduced by a rounded 2 Pi. That is off by about 2.4e-16
    // a turn, and 1e9 holds some 1.6e8 turns, which makes about 4e-8; hence the wider tolerance.
    EXPECT_NEAR(Maths::Sin(1e9), std::sin(1e9), 1e-6);
}

// The sum over many values would change with the last bit of any of them.
TEST(Maths, EveryProcessorGetsTheSameBits) {
    // Each result is mixed into the hash so far, so the order counts too. Another step, range or
    // list of functions needs another expected number.
    uint64_t hash = 0;
    for (double x = 0.01; x < 40; x += 0.37)
        for (double value : {Maths::Exp(x), Maths::Log(x), Maths::Sin(x), Maths::Cos(x), Maths::Atan2(x, 3),
                             static_cast<double>(Maths::Noise(x, -x / 3))})
            hash = Random::Mix(hash ^ std::bit_cast<uint64_t>(value));
    EXPECT_EQ(hash, 1652635378433918315u);
}

TEST(Maths, RoundsHalvesToEven) {
    // Negative halves follow the same rule: -1.5 has the even floor -2 and stays there, while -0.5
    // has the odd floor -1 and goes up to 0.
    struct {
        double value, rounded;
    } cases[] = {{0.5, 0}, {1.5, 2}, {2.5, 2}, {-0.5, 0}, {-1.5, -2}, {2.4999, 2}, {-2.6, -3}, {1e300, 1e300}};
    for (auto [value, rounded] : cases) EXPECT_EQ(Maths::RoundHalfEven(value), rounded) << value;
    EXPECT_TRUE(Maths::Approximately(0.1f + 0.2f, 0.3f));
    // The relative tolerance is 0 here, so only the tiny absolute one lets the strict comparison
    // succeed.
    EXPECT_TRUE(Maths::Approximately(0, 0));
    EXPECT_FALSE(Maths::Approximately(1, 1.00001f));
}

TEST(Maths, NoiseIsSmoothAndFillsItsRange) {
    // Both extremes start at the opposite end of the range, so the first sample replaces them.
    float low = 1, high = 0, step = 0;
    for (double x = -20; x < 20; x += 0.05)
        for (double y = -5; y < 5; y += 0.21) {
            float here = Maths::Noise(x, y);
            low = std::min(low, here);
            high = std::max(high, here);
            step = std::max(step, std::fabs(Maths::Noise(x + 0.01, y) - here));
        }
    EXPECT_TRUE(low >= 0 && low < 0.1f) << low;
    EXPECT_TRUE(high <= 1 && high > 0.9f) << high;
    // A jump at the border between two cells would show up here as a large change over a
    // hundredth.
    EXPECT_LT(step, 0.04f);
    EXPECT_EQ(Maths::Noise(3, -7), 0.5f);
}

TEST(Maths, ColoursGoThereAndBack) {
    EXPECT_EQ(Maths::HsvToRgb({0, 1, 1}), glm::vec3(1, 0, 0));
    EXPECT_EQ(Maths::HsvToRgb({0.5f, 1, 1}), glm::vec3(0, 1, 1));
    // The third colour has red on top and more blue than green, so its sector is -0.5 and wraps to
    // 5.5. Grey and black take the early return for colours without a hue.
    for (glm::vec3 colour :
         {glm::vec3(0.2f, 0.4f, 0.6f), {1, 0.5f, 0}, {0.3f, 0.1f, 0.2f}, {0.5f, 0.5f, 0.5f}, {0, 0, 0}}) {
        glm::vec3 back = Maths::HsvToRgb(Maths::RgbToHsv(colour));
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(back[i], colour[i], 1e-6f);
    }
}

}  // namespace engine
