#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "graphics/gpu/ContextLife.h"

namespace engine {

// Which elements of an array the GPU doesn't know yet. A few ranges at most: what lies close together is sent in one
// piece, because each piece has a price of its own.
class ChangedRanges {
public:
    struct Range {
        uint32_t begin, end;
    };

    void Add(uint32_t begin, uint32_t end) {
        if (begin >= end) return;
        for (Range& range : std::span(ranges.data(), count))
            if (begin <= range.end + Gap && end + Gap >= range.begin) {
                range = {std::min(begin, range.begin), std::max(end, range.end)};
                return;
            }
        if (count < ranges.size()) {
            ranges[count++] = {begin, end};
            return;
        }
        Range whole{begin, end};
        for (const Range& range : ranges) whole = {std::min(whole.begin, range.begin), std::max(whole.end, range.end)};
        ranges[0] = whole;
        count = 1;
    }
    void Clear() { count = 0; }
    bool Empty() const { return count == 0; }
    std::span<const Range> All() const { return {ranges.data(), count}; }

private:
    static constexpr uint32_t Gap = 32;
    std::array<Range, 8> ranges;
    size_t count = 0;
};

// A buffer that follows an array in memory. Its GL name stays the same while it grows.
struct GpuBuffer {
    GpuName name;
    size_t capacity = 0;  // bytes
    ChangedRanges changed;
};

}  // namespace engine
