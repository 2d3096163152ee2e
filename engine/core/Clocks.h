#pragma once
#include <cstdint>

namespace engine {

enum class Clock : uint8_t {
    Scaled,    // play: stands still in a paused game and while suspended
    Unscaled,  // interface motion: stands still while suspended only
    Real,      // deadlines and staleness: seconds since the start, whatever happens
};

// Where time comes from. The system's clocks in the game, a hand in tests.
class TimeSource {
public:
    virtual ~TimeSource() = default;
    virtual double Seconds() = 0;           // monotonic
    virtual int64_t UtcMilliseconds() = 0;  // since 1970
};

// All clocks of one application, moved on once a frame.
class Clocks {
public:
    explicit Clocks(TimeSource& source);

    double Now(Clock clock) const;
    double Delta(Clock clock) const;
    // Asks the source: it runs on inside a frame.
    double RealNow() const { return source.Seconds() - start; }
    int64_t UtcMilliseconds() const { return source.UtcMilliseconds(); }
    uint64_t Frame() const { return frame; }

    // Fifteen times a second a frame is a beat: the unscaled time since the last one; 0 in all others. Whatever moves
    // only to please moves on beats, all of it at once, so that a screen where nothing else happens rests in between.
    static constexpr double BeatSeconds = 1.0 / 15;
    double Beat() const { return beat; }

    // 0 pauses play. Never negative.
    double TimeScale() const { return scale; }
    void SetTimeScale(double value) { scale = value > 0 ? value : 0; }
    // Scaled and unscaled time do not count what passes in between.
    void Suspend();
    void Resume();

    void NextFrame();

private:
    TimeSource& source;
    double start, real = 0, realDelta = 0, unscaled = 0, unscaledDelta = 0, scaled = 0, scaledDelta = 0, scale = 1;
    double beat = 0, sinceBeat = 0;
    uint64_t frame = 0;
    bool suspended = false, resumed = false;
};

}  // namespace engine
