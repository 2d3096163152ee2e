/*
 * Keeps the time of what is heard. The main thread advances it with the system's time, while the
 * mixer thread numbers the blocks and measures how far the device is off. They meet in the
 * atomics, and Update leans towards `measured`.
 */
#include "audio/AudioClock.h"

#include <algorithm>
#include <cmath>

#include "audio/Samples.h"
#include "core/Clocks.h"

namespace engine {

AudioClock::AudioClock(const Clocks& clocks)
    : clocks(clocks), last(clocks.RealNow()), offset(-last), measured(offset) {}

void AudioClock::Update(double seconds) {
    if (frozen || seconds <= last) return;
    constexpr double Lean = 0.005;
    double most = (seconds - last) * Lean;
    last = seconds;
    // Within a second the offset moves by 5 ms at most.
    offset += std::clamp(measured - offset, -most, most);
    now = std::max(now, (seconds + offset) * SampleRate);
}

int64_t AudioClock::Open() const {
    return std::max<int64_t>(std::llround(now), aligned ? next.load() : 0);
}

void AudioClock::Freeze() {
    Update(clocks.RealNow());
    frozen = true;
}

void AudioClock::Go() {
    if (!frozen) return;
    frozen = false;
    last = clocks.RealNow();
    offset = now / SampleRate - last;
    measured = offset;
}

int64_t AudioClock::Take(int frames, double latency) {
    constexpr double Gap = 0.1, Weight = 0.05;
    if (!aligned) queue = 0;
    double heard = clocks.RealNow() + latency + queue;
    double difference = static_cast<double>(next) / SampleRate - heard - measured;
    // More than 0.1 s behind, frames are skipped; as far ahead, the surplus counts as held by the
    // device.
    if (!aligned || difference < -Gap)
        next = std::llround((heard + measured) * SampleRate);
    else if (difference > Gap)
        queue += difference;
    else
        measured = measured + difference * Weight;
    aligned = true;
    int64_t first = next;
    next = first + frames;
    return first;
}

}  // namespace engine
