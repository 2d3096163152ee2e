#pragma once
#include <array>
#include <atomic>
#include <cstdint>

#include "audio/Samples.h"

namespace engine {

// What the mixer knows of a voice. At clock frame `start` it sounds the frame `from` of its source and goes on at
// `rate` until `end`: its place follows from the clock alone, whatever was paused or missed in between.
struct VoiceState {
    SampleSource* source = nullptr;  // none: silent
    int64_t start = 0;
    double from = 0, rate = 1;
    int64_t end = 0;  // frame of the source
    float left = 0, right = 0;
    uint32_t take = 0;   // another number: begun anew or moved, no longer just louder
    bool whole = false;  // a start that was missed is made up for, instead of beginning inside the sound
};

// Adds all voices up. One thread mixes, another one changes the voices; neither ever waits for the other.
class Mixer {
public:
    static constexpr int Voices = 128;

    // False when the mix has not kept up with the changes: try again later.
    bool Send(int voice, const VoiceState& state);
    // How many changes were sent, and how many are in force. Sources must outlive their replacement.
    uint64_t Sent() const { return sent; }
    uint64_t Obeyed() const { return obeyed.load(std::memory_order_acquire); }

    // `out` is interleaved stereo; `clock` is the clock frame of the first one.
    void Mix(float* out, int frames, int64_t clock);
    // Takes in the changes without a mix, for times in which nothing asks for one.
    void Obey();

private:
    struct Voice {
        VoiceState state;
        int64_t delay = 0;                  // by which a whole sound began too late
        float left = 0, right = 0;          // the volume that was reached
        float lastLeft = 0, lastRight = 0;  // what it added to the last frame
        bool jumped = false;                // a new take since the last mix
    };
    struct Change {
        int voice;
        VoiceState state;
    };
    void Add(Voice& voice, float* out, int frames, int64_t clock);

    std::array<Voice, Voices> voices;
    std::array<Change, 512> changes;
    uint64_t sent = 0;  // written by the sender only
    std::atomic<uint64_t> published = 0, obeyed = 0;
    float residue[2] = {};
};

}  // namespace engine
