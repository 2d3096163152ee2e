#pragma once
#include <atomic>
#include <cstdint>

namespace engine {

class Clocks;

// Which frame of the mix is heard now.
//
// The device asks for sound in blocks, in bursts and by a quartz of its own, so counting its blocks gives a clock
// that stutters. This one runs with the system's time and only leans towards the device, by half a percent at
// most: smooth, never backwards, and it goes on when the device is lost. What the device missed meanwhile is
// skipped, not played late.
class AudioClock {
public:
    explicit AudioClock(const Clocks& clocks);

    // ---- Main thread ----
    void Update(double seconds);  // once a frame, to its real time; in between the clock stands
    double Frame() const { return now; }
    // The first frame that is not mixed yet. Sounds that should begin at once begin here.
    int64_t Open() const;
    // Only while no device asks for sound.
    void Freeze();
    void Go();
    // The mix is to be matched to the clock anew, with the next block.
    void Align() { aligned = false; }

    // ---- Mixer thread ----
    // The first of `frames` frames that will be heard in `latency` seconds.
    int64_t Take(int frames, double latency);

private:
    const Clocks& clocks;
    double last, offset, now = 0;  // now = (real time + offset) * rate
    bool frozen = false;
    std::atomic<double> measured;  // the offset that the device suggests
    std::atomic<int64_t> next = 0;
    std::atomic<bool> aligned = false;
    double queue = 0;  // seconds that the device holds beyond what it says
};

}  // namespace engine
