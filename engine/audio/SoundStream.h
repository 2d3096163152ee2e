#pragma once
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "audio/SampleRing.h"
#include "audio/SoundDecoder.h"

namespace engine {

// A long sound for one voice, decoded while it plays. It repeats for ever; the voice knows where to end.
class SoundStream : public SampleRing {
public:
    SoundStream(MediaSource source, int64_t frames, int channels, int64_t from)
        : SampleRing(channels, from), source(std::move(source)), frames(frames) {}

    bool Ready() override { return failed || SampleRing::Ready(); }

    // The worker's side: decodes one block, or returns false when there is no room for one.
    bool FillOne();

private:
    void Decode(int16_t* out, int64_t frame);

    bool HasBytes();

    MediaSource source;
    const int64_t frames;
    std::atomic<bool> failed = false;
    std::unique_ptr<SoundReader> reader;
    int64_t place = 0;  // of the reader in the sound
};

// Keeps all streams filled, on a thread of its own or by hand.
class StreamWorker {
public:
    explicit StreamWorker(bool threaded) : threaded(threaded) {}
    ~StreamWorker();

    void Add(const std::shared_ptr<SoundStream>& stream);
    void FillAll();

private:
    void Run();

    const bool threaded;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::weak_ptr<SoundStream>> streams;
    std::thread thread;
    uint64_t added = 0;
    bool stopping = false;
};

}  // namespace engine
