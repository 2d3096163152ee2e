#pragma once
#include <algorithm>
#include <array>
#include <atomic>

#include "audio/Samples.h"

// Sound that is decoded ahead of the voice that plays it, in a ring of blocks:
//
//        voice reads here          decoder writes here
//               v                         v
//     ... | n-1 | n | n+1 | n+2 | ... | n+14 |          block k lies in place k % 16
//
// Blocks are numbered along the time of the voice, so a loop simply goes on counting. The voice never waits: a
// block that is not there yet is silence, and its place in time passes all the same.
namespace engine {

class SampleRing : public SampleSource {
public:
    static constexpr int64_t BlockFrames = 4096, Blocks = 16;

    SampleRing(int channels, int64_t from)
        : channels(channels), first(from / BlockFrames), wanted(first), next(first) {}

    Span At(int64_t frame) override {
        int64_t number = frame / BlockFrames, inside = frame % BlockFrames;
        wanted = number;
        const Block& block = ring[static_cast<size_t>(number % Blocks)];
        bool there = block.number.load(std::memory_order_acquire) == number;
        return {there ? block.samples.data() + inside * channels : nullptr, BlockFrames - inside, channels};
    }
    bool Ready() override { return next > first + 1; }

    // For when no voice reads: what lies before `frame` is not wanted any more.
    void Pass(int64_t frame) { wanted = std::max(wanted.load(), frame / BlockFrames); }

    // The decoder's side. The block to fill next, of BlockFrames frames from `frame` on; none while the ring is full.
    // It leaves out what the voice has passed already.
    int16_t* Vacant(int64_t& frame) {
        if (wanted > next) next = wanted.load();
        // The block behind the voice stays: after a pause it may begin a little earlier than it stopped.
        if (next > wanted + Blocks - 2) return nullptr;
        Block& block = ring[static_cast<size_t>(next % Blocks)];
        block.number.store(-1, std::memory_order_release);
        frame = next * BlockFrames;
        return block.samples.data();
    }
    void Publish() {
        ring[static_cast<size_t>(next % Blocks)].number.store(next, std::memory_order_release);
        ++next;
    }

protected:
    const int channels;

private:
    struct Block {
        std::atomic<int64_t> number = -1;
        std::array<int16_t, BlockFrames * 2> samples;
    };
    const int64_t first;
    std::array<Block, Blocks> ring;
    std::atomic<int64_t> wanted, next;
};

}  // namespace engine
