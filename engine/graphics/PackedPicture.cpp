// How a block says what its pixels are
//
//   - Two colours for each of up to four parts, and a small grid of weights between the two. One of the colours'
//     channels may have weights of its own.
//   - The weights are stretched over the block; which part a pixel is in follows from a hash of its place.
//   - All of these numbers have ranges that are no powers of two (5 weights, 12 steps of a colour), so that few bits
//     are lost: five numbers of three steps share 8 bits, three numbers of five steps share 7.
//
// Weights are written from the block's end backwards, colours from its beginning, and what is left between them decides
// how fine the colours are. A block of one colour, as around every picture, costs nothing but its copy.
#include "graphics/PackedPicture.h"

#include <stb/stb_image.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <glm/common.hpp>
#include <span>

namespace engine {
namespace {

// A block is at most 6 by 6 pixels. The last three size the arrays in UnpackBlock, which has to
// refuse larger counts before it reads into them.
constexpr int LargestSide = 8192, MostPixels = 36, MostWeights = 64, MostColors = 18;
constexpr uint8_t Magic[] = {0x13, 0xAB, 0xA1, 0x5C};
using Pixel = std::array<uint8_t, 4>;
constexpr Pixel Pink{255, 0, 255, 255};

// 128 bits, the first in the lowest place.
struct Bits {
    uint64_t low = 0, high = 0;

    // Up to 32 of them.
    uint32_t At(int place, int count) const {
        if (count <= 0 || place >= 128) return 0;
        uint64_t found = place >= 64 ? high >> (place - 64) : low >> place;
        // Bits that straddle the halves: from place 60, eight bits are four of `low` and four of
        // `high`. Place 0 is left out, as a shift by 64 is undefined.
        if (place > 0 && place < 64) found |= high << (64 - place);
        return static_cast<uint32_t>(found & ((uint64_t(1) << count) - 1));
    }
    // Bit i goes to place 127 - i, so ReadNumbers can read the weights forwards from 0.
    Bits Reversed() const {
        const auto reverse = [](uint64_t value) {
            uint64_t result = 0;
            for (int i = 0; i < 64; ++i) result |= (value >> i & 1) << (63 - i);
            return result;
        };
        return {reverse(high), reverse(low)};
    }
};

// ---- Numbers

// Each is `bits` plain bits below a part with 3 or 5 steps, or with one.
struct Range {
    int steps, bits;
    constexpr int Levels() const { return steps << bits; }
    // An unfinished group pays only for the bits it uses, rounded up: seven numbers of three steps
    // take (56 + 4) / 5 = 12 bits, 8 for the first five and 4 for the other two.
    constexpr int SizeOf(int count) const {
        return count * bits + (steps == 3 ? (8 * count + 4) / 5 : steps == 5 ? (7 * count + 2) / 3 : 0);
    }
};

// Sorted by the number of levels, from 2 to 256; UnpackBlock's search for the finest colours that
// fit needs this order. Weights use the first 12, up to 32 levels, and colours start at the fifth,
// with 6 levels.
constexpr Range Ranges[] = {{1, 1}, {3, 0}, {1, 2}, {5, 0}, {3, 1}, {1, 3}, {5, 1}, {3, 2}, {1, 4}, {5, 2}, {3, 3},
                            {1, 5}, {5, 3}, {3, 4}, {1, 6}, {5, 4}, {3, 5}, {1, 7}, {5, 5}, {3, 6}, {1, 8}};
constexpr int RangeCount = std::size(Ranges), WeightRanges = 12, FirstColorRange = 4;

// Five numbers of three steps in 8 bits.
constexpr std::array<uint8_t, 5> Threes(uint32_t packed) {
    const auto bit = [packed](int place) { return packed >> place & 1; };
    std::array<uint8_t, 5> t{};
    uint32_t rest = 0;
    // Two bits can hold a 3, which is no step, so such patterns are free to mark the combinations
    // with more twos. In 28 these three bits are all set: the last two numbers are 2, and the rest
    // is 0.
    if ((packed >> 2 & 7) == 7) {
        rest = (packed >> 5 & 7) << 2 | (packed & 3);
        t[4] = t[3] = 2;
    } else {
        rest = packed & 31;
        const bool isLast = (packed >> 5 & 3) == 3;
        t[4] = isLast ? 2 : bit(7);
        t[3] = isLast ? bit(7) : packed >> 5 & 3;
    }
    if ((rest & 3) == 3) {
        t[2] = 2;
        t[1] = rest >> 4 & 1;
        t[0] = (rest >> 3 & 1) << 1 | (rest >> 2 & 1 & ~(rest >> 3));
    } else if ((rest >> 2 & 3) == 3) {
        t[2] = t[1] = 2;
        t[0] = rest & 3;
    } else {
        t[2] = rest >> 4 & 1;
        t[1] = rest >> 2 & 3;
        t[0] = (rest >> 1 & 1) << 1 | (rest & 1 & ~(rest >> 1));
    }
    return t;
}

// Three numbers of five steps in 7 bits.
constexpr std::array<uint8_t, 3> Fives(uint32_t packed) {
    const uint32_t lowest = packed & 1, middle = packed >> 3 & 3, top = packed >> 5 & 3;
    // The same idea for fives: 6 unpacks to 4, 4, 0 and 7 to 4, 4, 4.
    if ((packed >> 1 & 3) == 3 && top == 0)
        return {4, 4, static_cast<uint8_t>(lowest << 2 | (middle >> 1 & ~lowest & 1) << 1 | (middle & ~lowest & 1))};
    std::array<uint8_t, 3> q{};
    uint32_t rest = packed & 31;
    q[2] = static_cast<uint8_t>(top);
    if ((packed >> 1 & 3) == 3) {
        q[2] = 4;
        // `top` isn't 0 here, so its inverse is at most 2 and the three lowest bits stay at 5 or
        // less. A 5 there means that the middle number is 4.
        rest = middle << 3 | (~top & 3) << 1 | lowest;
    }
    q[1] = (rest & 7) == 5 ? 4 : rest >> 3;
    q[0] = (rest & 7) == 5 ? rest >> 3 : rest & 7;
    return q;
}

template <size_t Count, auto Unpack>
constexpr auto TableOf() {
    std::array<decltype(Unpack(0)), Count> table{};
    for (uint32_t i = 0; i < Count; ++i) table[i] = Unpack(i);
    return table;
}
constexpr auto ThreesOf = TableOf<256, Threes>();
constexpr auto FivesOf = TableOf<128, Fives>();

// Reads numbers from `place` on. Each comes as steps << bits | its plain bits.
void ReadNumbers(const Bits& data, int place, const Range& range, std::span<uint8_t> into) {
    // How many of the group's packed bits follow each number's plain bits; they add up to 8 and 7.
    // In a short last group the missing shares stay 0.
    constexpr int ThreeBits[] = {2, 2, 1, 2, 1}, FiveBits[] = {3, 2, 2};
    const int group = range.steps == 3 ? 5 : range.steps == 5 ? 3 : 1;
    for (size_t first = 0; first < into.size(); first += group) {
        uint32_t plain[5] = {}, packed = 0;
        const int count = std::min<int>(group, static_cast<int>(into.size() - first));
        for (int i = 0, packedBits = 0; i < count; ++i) {
            plain[i] = data.At(place, range.bits);
            place += range.bits;
            if (group == 1) continue;
            const int share = group == 5 ? ThreeBits[i] : FiveBits[i];
            packed |= data.At(place, share) << packedBits;
            packedBits += share;
            place += share;
        }
        for (int i = 0; i < count; ++i) {
            const uint32_t steps = group == 5 ? ThreesOf[packed][i] : group == 3 ? FivesOf[packed][i] : 0;
            into[first + i] = static_cast<uint8_t>(steps << range.bits | plain[i]);
        }
    }
}

// Stretches a number of a range over `width` bits: 8 for colours, 6 for weights.
constexpr uint32_t Stretched(const Range& range, uint32_t number, int width) {
    const uint32_t plain = number & ((1u << range.bits) - 1), steps = number >> range.bits;
    if (range.steps == 1) {
        uint32_t result = 0;
        // Repeats the plain bits from the top until the width is full: 101 over 8 bits becomes
        // 10110110.
        for (int place = width - range.bits; place > -range.bits; place -= range.bits)
            result |= place >= 0 ? plain << place : plain >> -place;
        return result;
    }
    if (range.bits == 0) {
        constexpr uint32_t OfThree[] = {0, 32, 63}, OfFive[] = {0, 16, 32, 47, 63};
        return range.steps == 3 ? OfThree[steps] : OfFive[steps];
    }
    // The lowest bit mirrors the scale; the others fill gaps between the steps, by a table.
    struct Gap {
        uint32_t factor;
        std::array<int8_t, 9> places;  // which of the number's bits stands there, from the top; 0: none
    };
    constexpr Gap ColorThree[] = {{204, {}},
                                  {93, {1, 0, 0, 0, 1, 0, 1, 1, 0}},
                                  {44, {2, 1, 0, 0, 0, 2, 1, 2, 1}},
                                  {22, {3, 2, 1, 0, 0, 0, 3, 2, 1}},
                                  {11, {4, 3, 2, 1, 0, 0, 0, 4, 3}},
                                  {5, {5, 4, 3, 2, 1, 0, 0, 0, 5}}};
    constexpr Gap ColorFive[] = {{113, {}},
                                 {54, {1, 0, 0, 0, 0, 1, 1, 0, 0}},
                                 {26, {2, 1, 0, 0, 0, 0, 2, 1, 2}},
                                 {13, {3, 2, 1, 0, 0, 0, 0, 3, 2}},
                                 {6, {4, 3, 2, 1, 0, 0, 0, 0, 4}}};
    constexpr Gap WeightThree[] = {{50, {}}, {23, {1, 0, 0, 0, 1, 0, 1}}, {11, {2, 1, 0, 0, 0, 2, 1}}};
    constexpr Gap WeightFive[] = {{28, {}}, {13, {1, 0, 0, 0, 0, 1, 0}}};
    const Gap* gaps =
        width == 8 ? (range.steps == 3 ? ColorThree : ColorFive) : (range.steps == 3 ? WeightThree : WeightFive);
    // Row 0 is for one plain bit. The weights' tables end where their ranges do, so a larger
    // WeightRanges needs more rows.
    const Gap& gap = gaps[range.bits - 1];
    uint32_t between = 0;
    for (int i = 0; i <= width; ++i) between = between << 1 | (gap.places[i] > 0 ? plain >> gap.places[i] & 1 : 0);
    // An odd number lands as far from the top as the even one before it from the bottom. With
    // three steps and one bit, 2 gives 204 >> 2 = 51 and 3 gives 204, which is 255 - 51. So a
    // larger number may well be a darker colour.
    const uint32_t mirror = plain & 1 ? (2u << width) - 1 : 0;
    const uint32_t value = (steps * gap.factor + between) ^ mirror;
    return (mirror & 1u << (width - 1)) | value >> 2;
}

struct Scales {
    uint8_t colors[RangeCount][256] = {}, weights[WeightRanges][32] = {};
};
constexpr Scales MakeScales() {
    Scales scales;
    for (int range = 0; range < RangeCount; ++range)
        for (int number = 0; number < Ranges[range].Levels(); ++number) {
            if (range >= FirstColorRange)
                scales.colors[range][number] = static_cast<uint8_t>(Stretched(Ranges[range], number, 8));
            if (range >= WeightRanges) continue;
            const uint32_t weight = Stretched(Ranges[range], number, 6);
            // Moves 33 to 63 up by one, so that the largest weight is 64 and Mixed can reach the
            // second colour fully.
            scales.weights[range][number] = static_cast<uint8_t>(weight + (weight > 32));
        }
    return scales;
}
constexpr Scales Scale = MakeScales();

// ---- The block's plan

struct Plan {
    glm::ivec2 grid{0};
    int weightRange = 0;
    bool twoPlanes = false;
    bool isSound = false;
};

// Reads the lowest 11 bits of a block. Mode 83, for example, has fineness 7 and a 4 by 4 grid:
// range 5 with its 8 weights, so 16 numbers of 3 bits, 48 in all.
Plan ReadPlan(uint32_t mode) {
    const auto bits = [mode](int place, int count) { return static_cast<int>(mode >> place & ((1u << count) - 1)); };
    Plan plan{.twoPlanes = bits(10, 1) != 0};
    int fineness = 0;  // 2 to 7
    bool isFine = bits(9, 1) != 0;
    const int a = bits(5, 2), b = bits(7, 2);
    if (bits(0, 2) != 0) {
        fineness = bits(0, 2) << 1 | bits(4, 1);
        switch (bits(2, 2)) {
            case 0:
                plan.grid = {b + 4, a + 2};
                break;
            case 1:
                plan.grid = {b + 8, a + 2};
                break;
            case 2:
                plan.grid = {a + 2, b + 8};
                break;
            default:
                plan.grid = b & 2 ? glm::ivec2((b & 1) + 2, a + 2) : glm::ivec2(a + 2, (b & 1) + 6);
        }
    } else {
        // With the two lowest bits clear, the fineness comes from the next two. If these are clear
        // as well it is below 2, and the plan is refused further down.
        fineness = bits(2, 2) << 1 | bits(4, 1);
        switch (b) {
            case 0:
                plan.grid = {12, a + 2};
                break;
            case 1:
                plan.grid = {a + 2, 12};
                break;
            case 2:
                plan.grid = {a + 6, bits(9, 2) + 6};
                // Bits 9 and 10 belong to the grid's height here, so they can't mean these two as
                // well.
                plan.twoPlanes = isFine = false;
                break;
            default:
                if (a > 1) return plan;
                plan.grid = a == 0 ? glm::ivec2(6, 10) : glm::ivec2(10, 6);
        }
    }
    if (fineness < 2) return plan;
    plan.weightRange = fineness - 2 + (isFine ? 6 : 0);
    const int count = plan.grid.x * plan.grid.y * (plan.twoPlanes ? 2 : 1);
    const int size = Ranges[plan.weightRange].SizeOf(count);
    plan.isSound = count <= MostWeights && size >= 24 && size <= 96;
    return plan;
}

// ---- Colours

struct Ends {
    int from[4], to[4];
};

// `steps` gives its upper bit to `base`, and becomes a number with a sign.
void MoveTopBit(int& steps, int& base) {
    // Takes the top bit of `steps` before that is shifted. What remains is -32 to 31: a base of
    // 100 with steps of 126 becomes 50 and -1.
    base = base >> 1 | (steps & 0x80);
    steps = steps >> 1 & 0x3F;
    if (steps & 0x20) steps -= 0x40;
}

// Greys are kept with a finer blue, and brought back by this.
void FromBlue(int (&color)[4]) {
    color[0] = (color[0] + color[2]) >> 1;
    color[1] = (color[1] + color[2]) >> 1;
}

// `kind / 4` sets how many numbers a part brings: 2, 4, 6 or 8. UnpackBlock counts with the same
// formula, so both must change together.
void ReadEnds(int kind, const uint8_t* numbers, Ends& ends) {
    int v[8] = {};
    std::copy_n(numbers, (kind / 4 + 1) * 2, v);
    const auto set = [&](std::array<int, 4> from, std::array<int, 4> to) {
        std::ranges::copy(from, ends.from);
        std::ranges::copy(to, ends.to);
    };
    const bool hasAlpha = kind == 12 || kind == 13;
    switch (kind) {
        case 0:
            set({v[0], v[0], v[0], 255}, {v[1], v[1], v[1], 255});
            break;
        case 1: {
            // The darker grey takes its two upper bits from the second number, whose other six are
            // the distance: 200 and 70 give 50 + 64 = 114 and 114 + 6 = 120.
            const int low = v[0] >> 2 | (v[1] & 0xC0), high = low + (v[1] & 0x3F);
            set({low, low, low, 255}, {high, high, high, 255});
            break;
        }
        case 4:
            set({v[0], v[0], v[0], v[2]}, {v[1], v[1], v[1], v[3]});
            break;
        case 5: {
            MoveTopBit(v[1], v[0]);
            MoveTopBit(v[3], v[2]);
            const int high = v[0] + v[1];
            set({v[0], v[0], v[0], v[2]}, {high, high, high, v[2] + v[3]});
            break;
        }
        // One colour, and a factor in 256ths for the other: with 128, 200 goes with 100.
        case 6:
        case 10:
            set({v[0] * v[3] >> 8, v[1] * v[3] >> 8, v[2] * v[3] >> 8, kind == 6 ? 255 : v[4]},
                {v[0], v[1], v[2], kind == 6 ? 255 : v[5]});
            break;
        case 8:
        case 12:
            if (!hasAlpha) v[6] = v[7] = 255;
            // The order of the two colours is a message of its own. If the second is the darker
            // one, the ends change places, alpha included, and FromBlue has to be applied.
            if (v[1] + v[3] + v[5] >= v[0] + v[2] + v[4]) {
                set({v[0], v[2], v[4], v[6]}, {v[1], v[3], v[5], v[7]});
            } else {
                set({v[1], v[3], v[5], v[7]}, {v[0], v[2], v[4], v[6]});
                FromBlue(ends.from);
                FromBlue(ends.to);
            }
            break;
        case 9:
        case 13: {
            for (int i = 0; i < (hasAlpha ? 8 : 6); i += 2) MoveTopBit(v[i + 1], v[i]);
            if (!hasAlpha) v[6] = 255, v[7] = 0;
            const std::array<int, 4> base{v[0], v[2], v[4], v[6]},
                other{v[0] + v[1], v[2] + v[3], v[4] + v[5], v[6] + v[7]};
            // The same message, here told by the sign of the summed distances.
            if (v[1] + v[3] + v[5] >= 0) {
                set(base, other);
            } else {
                set(other, base);
                FromBlue(ends.from);
                FromBlue(ends.to);
            }
            break;
        }
        default:  // brighter than white
            set({255, 0, 255, 255}, {255, 0, 255, 255});
    }
    // Base and distance may add up to less than 0 or more than 255. This comes after FromBlue,
    // which averages the unclamped values.
    for (int channel = 0; channel < 4; ++channel) {
        ends.from[channel] = std::clamp(ends.from[channel], 0, 255);
        ends.to[channel] = std::clamp(ends.to[channel], 0, 255);
    }
}

// ---- Parts

// Which of `count` parts each pixel is in.
void FindParts(uint32_t seed, int count, glm::ivec2 block, std::span<uint8_t> parts) {
    const int zoom = block.x * block.y < 31 ? 1 : 0;  // small blocks look at every other place
    seed += (count - 1) * 1024;
    uint32_t hash = seed;
    // Relies on unsigned numbers wrapping at 32 bits. The steps and their order decide the
    // pattern, so a change in them would put pixels into other parts than the block was written
    // for.
    hash ^= hash >> 15, hash -= hash << 17, hash += hash << 7, hash += hash << 4, hash ^= hash >> 5;
    hash += hash << 16, hash ^= hash >> 7, hash ^= hash >> 3, hash ^= hash << 6, hash ^= hash >> 17;

    const int one = seed & 2 ? 4 : 5, other = count == 3 ? 6 : 5;
    const int shifts[] = {seed & 1 ? one : other, seed & 1 ? other : one};
    uint32_t slopes[8];  // across and up, for each part
    for (int i = 0; i < 8; ++i) {
        const uint32_t slope = hash >> 4 * i & 15;
        slopes[i] = slope * slope >> shifts[i % 2];
    }
    for (int y = 0, at = 0; y < block.y; ++y) {
        for (int x = 0; x < block.x; ++x, ++at) {
            uint32_t best = 0;
            parts[at] = 0;
            for (int part = 0; part < count; ++part) {
                // Each part is a slope that starts over at 64. A pixel goes to the part that is
                // highest there, and to the first of equals.
                const uint32_t height =
                    (slopes[2 * part] * (x << zoom) + slopes[2 * part + 1] * (y << zoom) + (hash >> (14 - 4 * part))) &
                    0x3F;
                if (part == 0 || height > best) best = height, parts[at] = static_cast<uint8_t>(part);
            }
        }
    }
}

// ---- A block

// Stretches the grid of weights over the block. With two planes their weights take turns.
void Spread(std::span<const uint8_t> weights, const Plan& plan, glm::ivec2 block, int plane, uint8_t* into) {
    const int planes = plan.twoPlanes ? 2 : 1;
    // About 1024 divided by the gaps between pixels, 342 for a side of 4. A side of 1 would divide
    // by zero; In admits only 4 to 6.
    const glm::ivec2 step = (1024 + block / 2) / (block - 1);
    const auto weight = [&](int x, int y) {
        const int place = (y * plan.grid.x + x) * planes + plane;
        return place < static_cast<int>(weights.size()) ? weights[place] : 0;
    };
    for (int y = 0; y < block.y; ++y) {
        const int up = (step.y * y * (plan.grid.y - 1) + 32) >> 6, row = up >> 4, upPart = up & 15;
        for (int x = 0; x < block.x; ++x) {
            // In sixteenths of a grid cell: x = 1 of 4 pixels over three columns gives (342 * 2 +
            // 32) >> 6 = 11, so column 0 and 11 sixteenths towards column 1.
            const int across = (step.x * x * (plan.grid.x - 1) + 32) >> 6, column = across >> 4, part = across & 15;
            // The four shares add up to 16. Parts of 11 and 8 give `both` = 6 and the shares 3, 5,
            // 2 and 6.
            const int both = (part * upPart + 8) >> 4;
            int sum = weight(column, row) * (16 - part - upPart + both) + 8;
            if (part > 0) sum += weight(column + 1, row) * (part - both);
            if (upPart > 0) sum += weight(column, row + 1) * (upPart - both);
            if (both > 0) sum += weight(column + 1, row + 1) * both;
            *into++ = static_cast<uint8_t>(sum >> 4);
        }
    }
}

uint8_t Mixed(int from, int to, int weight) {
    // 257 turns 0 to 255 into 0 to 65535, so that rounding happens on a finer scale: 0 and 255
    // with weight 32 give 32768, and then 128.
    const int mixed = (from * 257 * (64 - weight) + to * 257 * weight + 32) >> 6;  // of 65535
    return static_cast<uint8_t>((mixed * 255 + 32768) >> 16);
}

// False if the block is broken.
bool UnpackBlock(const Bits& data, glm::ivec2 block, std::span<Pixel> pixels) {
    const Plan plan = ReadPlan(data.At(0, 11));
    if (!plan.isSound || plan.grid.x > block.x || plan.grid.y > block.y) return false;
    const int partCount = static_cast<int>(data.At(11, 2)) + 1;
    if (partCount == 4 && plan.twoPlanes) return false;

    uint8_t weights[MostWeights];
    const Range& weightRange = Ranges[plan.weightRange];
    const int weightCount = plan.grid.x * plan.grid.y * (plan.twoPlanes ? 2 : 1);
    const std::span<uint8_t> usedWeights(weights, weightCount);
    ReadNumbers(data.Reversed(), 0, weightRange, usedWeights);
    for (uint8_t& weight : usedWeights) weight = Scale.weights[plan.weightRange][weight];
    // Whatever else stands between the colours and the weights is taken off `end` step by step, so
    // the order of the reads below matters.
    int end = 128 - weightRange.SizeOf(weightCount);  // of the colours

    // What kind of colours each part has.
    int kinds[4] = {static_cast<int>(data.At(13, 4))}, begin = 17;
    if (partCount > 1) {
        begin = 29;
        uint32_t packed = data.At(23, 6);
        if ((packed & 3) == 0) {
            std::fill_n(kinds, partCount, static_cast<int>(packed >> 2));
        } else {
            // Kinds of their own need 2 + 3 * partCount bits. Six are at the front, and the others
            // lie just below the weights. With two parts, 10 gives a base of 1 and the kinds 4 and
            // 8.
            const int further = 3 * partCount - 4;
            end -= further;
            packed |= data.At(end, further) << 6;
            const int base = static_cast<int>(packed & 3) - 1;
            for (int part = 0; part < partCount; ++part)
                kinds[part] = (base + static_cast<int>(packed >> (2 + part) & 1)) << 2 |
                              static_cast<int>(packed >> (2 + partCount + 2 * part) & 3);
        }
    }
    int ownPlane = -1;  // the channel that has weights of its own
    if (plan.twoPlanes) ownPlane = static_cast<int>(data.At(end -= 2, 2));

    int colorCount = 0;
    for (int part = 0; part < partCount; ++part) colorCount += (kinds[part] / 4 + 1) * 2;
    // The range isn't written anywhere: it is the finest whose numbers fit. With 48 bits of
    // weights and one part of kind 12, 80 - 17 = 63 bits are left for 8 numbers; 256 levels need
    // 64, 192 need 61, so it is 192.
    int colorRange = RangeCount - 1;
    while (colorRange >= FirstColorRange && Ranges[colorRange].SizeOf(colorCount) > end - begin) --colorRange;
    // Has to come before the reading, as four parts could ask for 32 numbers.
    if (colorCount > MostColors || colorRange < FirstColorRange) return false;
    uint8_t colors[MostColors];
    const std::span<uint8_t> usedColors(colors, colorCount);
    ReadNumbers(data, begin, Ranges[colorRange], usedColors);
    for (uint8_t& color : usedColors) color = Scale.colors[colorRange][color];
    Ends ends[4];
    for (int part = 0, next = 0; part < partCount; next += (kinds[part++] / 4 + 1) * 2)
        ReadEnds(kinds[part], colors + next, ends[part]);

    uint8_t mixes[2][MostPixels], parts[MostPixels] = {};
    Spread(usedWeights, plan, block, 0, mixes[0]);
    if (plan.twoPlanes) Spread(usedWeights, plan, block, 1, mixes[1]);
    if (partCount > 1) FindParts(data.At(13, 10), partCount, block, parts);
    for (size_t i = 0; i < pixels.size(); ++i) {
        const Ends& own = ends[parts[i]];
        // Without a second plane `ownPlane` is -1, so the unfilled `mixes[1]` isn't read.
        for (int channel = 0; channel < 4; ++channel)
            pixels[i][channel] = Mixed(own.from[channel], own.to[channel], mixes[channel == ownPlane][i]);
    }
    return true;
}

// Such a block may say for which part of the picture it holds; usually for none.
bool IsOneColor(const Bits& data) {
    constexpr uint64_t Mark = 0xDFC, NoPart = ~uint64_t(0) >> 12;
    // Four numbers of 13 bits, from and to on each axis; all ones mean none. Unpack has to ask
    // this first, as ReadPlan finds the mark unsound and the block would turn pink.
    const bool hasPart = data.At(12, 13) < data.At(25, 13) && data.At(38, 13) < data.At(51, 13);
    return (data.low & 0xFFF) == Mark && (data.low >> 12 == NoPart || hasPart);
}

uint32_t Number(std::string_view file, size_t place, int bytes) {
    uint32_t number = 0;
    for (int i = 0; i < bytes; ++i) number |= uint32_t(static_cast<uint8_t>(file[place + i])) << 8 * i;
    return number;
}

}  // namespace

bool PackedPicture::Is(std::string_view file) {
    return file.size() >= HeaderSize && std::memcmp(file.data(), Magic, sizeof Magic) == 0;
}

size_t PackedPicture::BytesOfBlocks() const {
    // Rounds up, as blocks at the edge may be partly outside: 10 pixels need three blocks of 4.
    const glm::ivec2 count = (size + blockSide - 1) / blockSide;
    return size_t(count.x) * count.y * BlockBytes;
}

std::optional<PackedPicture> PackedPicture::In(std::string_view file) {
    if (!Is(file)) return std::nullopt;
    PackedPicture picture;
    picture.blockSide = static_cast<int>(Number(file, 4, 1));
    picture.size = {Number(file, 7, 3), Number(file, 10, 3)};
    const auto [width, height] = std::pair(picture.size.x, picture.size.y);
    // Checked before the bytes are counted, which keeps the count well within an int.
    if (width < 1 || height < 1 || width > LargestSide || height > LargestSide) return std::nullopt;
    if (picture.blockSide < 4 || picture.blockSide > 6) return std::nullopt;
    const int bytes = static_cast<int>(picture.BytesOfBlocks());
    picture.blocks = PixelBuffer(bytes);
    // Only the header is outside the deflated data. That data has to fill the buffer exactly; a
    // failure gives -1 and so no picture.
    const int unpacked = stbi_zlib_decode_buffer(reinterpret_cast<char*>(&picture.blocks[0]), bytes,
                                                 file.data() + HeaderSize, static_cast<int>(file.size()) - HeaderSize);
    return unpacked == bytes ? std::optional(std::move(picture)) : std::nullopt;
}

// The change's blocks are xored onto the first's, so zeros in it leave the first picture as it is.
// The result is a file again, for In to read, and is empty if the two don't match in size or
// block.
std::string PackedPicture::Over(std::string_view first, std::string_view change) {
    const auto below = In(first), above = In(change);
    if (!below || !above || below->size != above->size || below->blockSide != above->blockSide) return {};
    // It is read once and never stored, so its blocks are only wrapped, as deflating allows.
    constexpr size_t Piece = 0xFFFF;
    const size_t bytes = below->BytesOfBlocks();
    std::string file(change.substr(0, HeaderSize));
    file.reserve(bytes + bytes / Piece * 5 + 32);
    file += "\x78\x01";
    for (size_t from = 0; from < bytes; from += Piece) {
        const size_t length = std::min(Piece, bytes - from);
        // 1 marks the last piece; the zeros above it say that the bytes are stored as they are.
        file += static_cast<char>(from + length == bytes);
        for (const size_t number : {length, ~length})
            file += static_cast<char>(number), file += static_cast<char>(number >> 8);
        for (size_t at = from; at < from + length; ++at)
            file += static_cast<char>(below->blocks[at] ^ above->blocks[at]);
    }
    return file.append(4, '\0');  // for a sum that nobody checks
}

PixelBuffer PackedPicture::Unpack() const {
    PixelBuffer result(size_t(size.x) * size.y * 4);
    const glm::ivec2 block(blockSide);
    std::array<Pixel, MostPixels> pixels;
    const std::span<Pixel> used(pixels.data(), size_t(block.x) * block.y);
    const glm::ivec2 count = (size + blockSide - 1) / blockSide;
    const uint8_t* next = &blocks[0];
    for (int row = 0; row < count.y; ++row) {
        for (int column = 0; column < count.x; ++column, next += BlockBytes) {
            Bits data;
            // Copied, as `next` needn't be aligned for 64 bits. The first byte lands in the lowest
            // place only on a little-endian machine.
            std::memcpy(&data, next, BlockBytes);
            if (IsOneColor(data)) {
                Pixel pixel;
                // Four numbers of 16 bits in the upper half, rounded to 8: 65535 becomes 255.
                for (int channel = 0; channel < 4; ++channel)
                    pixel[channel] = static_cast<uint8_t>((data.At(64 + 16 * channel, 16) * 255 + 32768) >> 16);
                std::ranges::fill(used, pixel);
            } else if (!UnpackBlock(data, block, used)) {
                std::ranges::fill(used, Pink);
            }
            // The picture may end inside a block: at a width of 10, the third block of 4 starts at
            // 8 and gives 2 pixels a row.
            const glm::ivec2 corner(column * block.x, row * block.y), part = glm::min(block, size - corner);
            for (int y = 0; y < part.y; ++y)
                std::memcpy(&result[(size_t(corner.y + y) * size.x + corner.x) * 4], &pixels[size_t(y) * block.x],
                            size_t(part.x) * 4);
        }
    }
    return result;
}

}  // namespace engine
