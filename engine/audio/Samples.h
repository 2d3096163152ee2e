#pragma once
#include <cstdint>

namespace engine {

// Everything that sounds is 48 000 frames a second; a frame is one sample for each of one or two channels.
constexpr int SampleRate = 48000;

// What a voice reads, addressed by frame. The mixer's thread calls it: no lock, no allocation, no wait.
class SampleSource {
public:
    virtual ~SampleSource() = default;

    struct Span {
        const int16_t* samples;  // none: silence, for want of anything better
        int64_t frames;          // at least 1
        int channels;
    };
    // The frames that lie in a row from `frame` on. A looping voice counts on past the end.
    virtual Span At(int64_t frame) = 0;

    // Whether a voice that starts now would be heard from its first frame on. Main thread.
    virtual bool Ready() { return true; }
};

}  // namespace engine
