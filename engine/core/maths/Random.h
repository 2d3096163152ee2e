#pragma once
#include <cstdint>
#include <iterator>
#include <utility>

namespace engine {

// Random numbers that a seed fixes for ever, on every processor: levels and boards are remade from their seeds,
// so neither the steps nor the order of draws may change. (xorshift128+ with shifts 23, 18, 5.)
class Random {
public:
    explicit Random(uint64_t seed) : first(Mix(seed ? seed : Golden)), second(Mix(first)) {
        if (second == 0) second = 0xD1B54A32D192ED03;
    }

    // Spreads a value over all 64 bits: makes good seeds of counters and times. (One output of SplitMix64.)
    static constexpr uint64_t Mix(uint64_t value) {
        value += Golden;
        value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9;
        value = (value ^ value >> 27) * 0x94D049BB133111EB;
        return value ^ value >> 31;
    }

    uint64_t Next() {
        uint64_t a = first, b = second;
        a ^= a << 23;
        first = b;
        second = a ^ b ^ a >> 18 ^ b >> 5;
        return second + b;
    }

    // A whole number from `from` to below `end`; `from` when there is none between.
    int Range(int from, int end) {
        if (end <= from) return from;
        uint64_t span = static_cast<uint64_t>(static_cast<int64_t>(end) - from);
        return static_cast<int>(from + static_cast<int64_t>((Next() >> 32) * span >> 32));
    }
    int Range(int end) { return Range(0, end); }

    // At least 0, less than 1.
    double Real() { return static_cast<double>(Next() >> 11) * 0x1p-53; }
    float Real(float from, float to) { return from + (to - from) * static_cast<float>(Next() >> 40) * 0x1p-24f; }
    bool Chance(double probability) { return Real() < probability; }

    // Every order is equally likely. Draws from `size`, `size` - 1 … 2.
    template <class List>
    void Shuffle(List& list) {
        for (int count = static_cast<int>(std::size(list)); count > 1; --count) {
            using std::swap;
            swap(list[static_cast<size_t>(Range(count))], list[static_cast<size_t>(count - 1)]);
        }
    }

private:
    static constexpr uint64_t Golden = 0x9E3779B97F4A7C15;
    uint64_t first, second;
};

}  // namespace engine
