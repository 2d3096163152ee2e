#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <glm/vec2.hpp>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "audio/MediaFile.h"
#include "graphics/PixelBuffer.h"

struct AVCodecContext;
struct AVFrame;
struct SwsContext;

namespace engine {

class SampleRing;
class SoundDecoder;

// Decodes one film ahead of its player, on a thread of its own.
//
// Packets wait undecoded until one of the few places for finished pictures is free, so sound and picture may lie
// apart in the file without one of them running dry. Times are seconds from the film's beginning; one that repeats
// goes on counting.
class Film {
public:
    struct Picture {
        double begin = 0, end = 0;
        PixelBuffer pixels;  // RGBA, bottom row first
    };
    struct About {
        glm::ivec2 size{0};  // of the pictures
        double seconds = 0;  // 0 when the file does not tell
        int soundTracks = 0;
    };

    // Unless it runs freely, it decodes only within CatchUp: for time that passes by hand.
    Film(MediaSource source, bool runsFreely);
    ~Film();
    void Cancel();
    // The thread has ended: destroying the film will not wait.
    bool Done() const { return done; }

    // ---- The player's side ----
    std::string Error() const;  // empty while all is well
    std::optional<About> Opened() const;
    void SetLoop(bool value) { loop = value; }
    void Seek(double seconds);
    // Whether playing can begin, or go on, at the place that was sought: there is a picture, and the sound is ahead.
    bool Ready() const;
    // The latest picture that has begun at `seconds`, or the first after a seek whatever its time. Earlier ones are
    // dropped.
    std::optional<Picture> Take(double seconds);
    void Recycle(PixelBuffer pixels);
    // Where the film ends, once everything before it was taken.
    std::optional<double> End() const;
    // The length of one round, when it repeats and this is known; else 0.
    double Round() const { return roundLength; }
    std::shared_ptr<SampleRing> Sound() const;  // none when it is silent; another one after each seek

    bool RunsFreely() const { return runsFreely; }
    bool Busy() const;  // there is room for more, or it is at work
    // Waits until whatever there is room for is decoded.
    void CatchUp();

private:
    struct Decoder;  // everything that only the decoding thread touches
    void Run();
    bool HasRoom() const;
    void Work();
    bool Step();
    void Show();
    void FinishRound();

    const bool runsFreely;
    std::unique_ptr<Decoder> decoder;
    std::atomic<bool> cancelled = false, done = false, loop = false;
    std::atomic<double> roundLength = 0;
    std::atomic<double> reached = 0;  // what the player shows: pictures before it are not worth converting

    mutable std::mutex mutex;
    std::condition_variable changed;
    std::string error;
    std::optional<About> about;
    std::deque<Picture> pictures;
    std::vector<PixelBuffer> spare;
    std::optional<double> sought, end;
    bool awaited = false, working = false;
    bool first = true;  // no picture was taken since the last seek
    std::shared_ptr<SampleRing> sound;
    std::thread thread;
};

}  // namespace engine
