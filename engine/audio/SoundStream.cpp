/*
 * Decodes long sounds a block at a time, ahead of the voice that plays them. FillOne takes a
 * vacant block of the ring, decodes into it and only then publishes it. StreamWorker keeps weak
 * references and fills its streams in rounds, from its own thread or from whoever calls FillAll;
 * its mutex guards the list and the flags, and is not held while decoding.
 */
#include "audio/SoundStream.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include "core/Log.h"

namespace engine {

// A sound that is still being downloaded is asked for again at the worker's next round.
bool SoundStream::HasBytes() {
    if (!source.read) return true;
    source.bytes = source.read();
    if (source.bytes) source.read = {};
    return source.bytes != nullptr;
}

bool SoundStream::FillOne() {
    int64_t frame = 0;
    int16_t* block = failed ? nullptr : Vacant(frame);
    if (!block) return false;
    try {
        if (!HasBytes()) return false;
        Decode(block, frame);
    } catch (const std::exception& error) {
        Log::Warning("[Audio] {} falls silent: {}", source.address, error.what());
        failed = true;
        return false;
    }
    Publish();
    return true;
}

void SoundStream::Decode(int16_t* out, int64_t frame) {
    if (!reader) reader = std::make_unique<SoundReader>(source);
    if (reader->Channels() != channels) throw std::runtime_error("it has other channels than was said");
    // Frames count on for ever and wrap here: with 1000 frames in the sound, frame 2900 lies at
    // 900, so 100 are read before it goes on at 0.
    for (int64_t done = 0; done < BlockFrames;) {
        int64_t inside = (frame + done) % frames;
        if (place != inside) reader->Seek(inside);
        int64_t part = std::min(BlockFrames - done, frames - inside);
        int64_t read = reader->Read(out + done * channels, part);
        // A file that ends earlier than it said is silent for the rest.
        std::fill(out + (done + read) * channels, out + (done + part) * channels, int16_t{0});
        // Silent frames count too, so a short file causes no new seek before the sound wraps.
        place = inside + part;
        done += part;
    }
}

StreamWorker::~StreamWorker() {
    {
        std::lock_guard lock(mutex);
        stopping = true;
    }
    changed.notify_all();
    if (thread.joinable()) thread.join();
}

void StreamWorker::Add(const std::shared_ptr<SoundStream>& stream) {
    {
        std::lock_guard lock(mutex);
        streams.push_back(stream);
        ++added;
    }
    if (threaded && !thread.joinable()) thread = std::thread([this] { Run(); });
    changed.notify_all();
}

void StreamWorker::FillAll() {
    // Strong references keep each stream alive for the round, after the lock is gone.
    std::vector<std::shared_ptr<SoundStream>> live;
    {
        std::lock_guard lock(mutex);
        std::erase_if(streams, [](const auto& stream) { return stream.expired(); });
        for (const auto& stream : streams)
            if (auto held = stream.lock()) live.push_back(std::move(held));
    }
    // In turns, so that a new stream does not wait until the others are full.
    for (bool busy = true; busy;) {
        busy = false;
        for (const auto& stream : live) busy |= stream->FillOne();
    }
}

void StreamWorker::Run() {
    // A full ring lasts for 1.2 s.
    constexpr std::chrono::milliseconds Pause(100);
    std::unique_lock lock(mutex);
    while (!stopping) {
        // Noted before unlocking: a stream added during FillAll makes the counts differ, and the
        // wait below ends at once.
        uint64_t known = added;
        lock.unlock();
        FillAll();
        lock.lock();
        if (stopping) break;
        if (streams.empty())
            changed.wait(lock, [this] { return stopping || !streams.empty(); });
        else
            changed.wait_for(lock, Pause, [&] { return stopping || added != known; });
    }
}

}  // namespace engine
