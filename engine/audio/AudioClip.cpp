/*
 * Turns a media file or ready samples into a clip that voices can open. A clip with `memory` hands
 * the same decoded source to every voice, whereas one without it makes a new stream for each. Load
 * decides by the length it reads, DecodedBy by the length it is told, and Streamed never decodes
 * ahead. A clip from DecodedBy can be opened at once, because its source reports that it is not
 * ready until a worker has filled it.
 */
#include "audio/AudioClip.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>
#include <stdexcept>

#include "audio/SoundStream.h"
#include "core/Log.h"
#include "core/WorkerPool.h"

namespace engine {

namespace {
class MemorySound : public SampleSource {
public:
    MemorySound(std::vector<int16_t> samples, int channels) : samples(std::move(samples)), channels(channels) {}
    // Wraps the frame, so a looping voice can count on without end. A span stops at the last
    // sample: in a sound of 4800 frames, 5000 gives 4600 frames from 200 on.
    Span At(int64_t frame) override {
        auto count = static_cast<int64_t>(samples.size()) / channels;
        frame %= count;
        return {samples.data() + frame * channels, count - frame, channels};
    }

private:
    const std::vector<int16_t> samples;
    const int channels;
};

// Its length is known before its samples are.
class ComingSound : public SampleSource {
public:
    ComingSound(int64_t frames, int channels) : frames(frames), channels(channels) {}
    bool Ready() override { return ready; }
    // Until the samples are there the span has its length but no data, so callers must ask Ready
    // first.
    Span At(int64_t frame) override { return ready ? sound->At(frame) : Span{nullptr, frames, channels}; }

    void Decode(const MediaSource& source) {
        // Starts as zeros of the promised length. Whatever is not read, after a failure or in a
        // shorter file, therefore stays silent and the length remains true.
        std::vector<int16_t> samples(static_cast<size_t>(frames * channels));
        try {
            SoundReader reader(source);
            if (reader.Channels() != channels) throw std::runtime_error("it has other channels than was said");
            reader.Read(samples.data(), frames);
        } catch (const std::exception& error) {
            Log::Error("[Audio] {} stays silent: {}", source.address, error.what());
        }
        // The order matters: `ready` is atomic and set last, so a thread that sees it also sees
        // the finished sound.
        sound.emplace(std::move(samples), channels);
        ready = true;
    }

private:
    const int64_t frames;
    const int channels;
    std::optional<MemorySound> sound;
    std::atomic<bool> ready = false;
};

int64_t FramesOf(double seconds) {
    // At least one frame, because At divides by the length.
    return std::max<int64_t>(1, std::llround(seconds * SampleRate));
}
}  // namespace

AudioClip::AudioClip(std::string name, std::vector<int16_t> samples, int channels)
    : name(std::move(name)), frames(static_cast<int64_t>(samples.size()) / channels), channels(channels) {
    // The parameter `name` has been moved from, so the message needs the member.
    if (frames == 0) throw std::runtime_error(this->name + ": the sound is empty");
    memory = std::make_shared<MemorySound>(std::move(samples), channels);
}

AudioClip::AudioClip(std::string name, MediaSource source, int64_t frames, int channels)
    : name(std::move(name)), frames(frames), channels(channels), source(std::move(source)) {}

std::shared_ptr<const AudioClip> AudioClip::Load(MediaSource source, std::string name, double longestInMemory) {
    SoundReader reader(source);
    auto longest = static_cast<int64_t>(longestInMemory * SampleRate);
    if (reader.Frames() > longest)
        return std::shared_ptr<const AudioClip>(
            new AudioClip(std::move(name), std::move(source), reader.Frames(), reader.Channels()));

    // Read to the end, whatever length the file claims.
    std::vector<int16_t> samples;
    // Each round makes room for a full step, then cuts back to what was read; a read of nothing
    // ends the loop.
    for (int64_t read = 1, frames = 0; read > 0; frames += read) {
        constexpr int64_t Step = 16384;
        samples.resize(static_cast<size_t>((frames + Step) * reader.Channels()));
        read = reader.Read(samples.data() + frames * reader.Channels(), Step);
        samples.resize(static_cast<size_t>((frames + read) * reader.Channels()));
        if (frames > 60LL * SampleRate)
            throw std::runtime_error(source.address + ": the sound does not tell its length");
    }
    samples.shrink_to_fit();
    return std::make_shared<AudioClip>(std::move(name), std::move(samples), reader.Channels());
}

std::shared_ptr<const AudioClip> AudioClip::Streamed(MediaSource source, std::string name, double seconds,
                                                     int channels) {
    return std::shared_ptr<const AudioClip>(
        new AudioClip(std::move(name), std::move(source), FramesOf(seconds), channels));
}

std::shared_ptr<const AudioClip> AudioClip::DecodedBy(WorkerPool& workers, MediaSource source, std::string name,
                                                      double seconds, int channels) {
    const int64_t frames = FramesOf(seconds);
    const std::shared_ptr<AudioClip> clip(new AudioClip(std::move(name), source, frames, channels));
    // Too long to keep decoded: without `memory`, Open streams it.
    if (clip->Seconds() > UsualLongestInMemory) return clip;
    const auto sound = std::make_shared<ComingSound>(frames, channels);
    clip->memory = sound;
    // Holds the sound weakly, so the work is skipped when clip and voices are gone before its
    // turn.
    workers.Run([source, wanted = std::weak_ptr(sound)] {
        if (const auto sound = wanted.lock()) sound->Decode(source);
    });
    return clip;
}

std::shared_ptr<SampleSource> AudioClip::Open(int64_t from) const {
    // Shared by all voices, which is possible because each asks for frames by number; `from`
    // matters only to a stream.
    if (memory) return memory;
    return std::make_shared<SoundStream>(source, frames, channels, from);
}

}  // namespace engine
