#pragma once
#include <memory>
#include <string>
#include <vector>

#include "audio/MediaFile.h"
#include "audio/Samples.h"
#include "core/reflection/Reflect.h"

namespace engine {

class WorkerPool;

// A sound as content, shared by whatever plays it. Short ones are kept decoded, longer ones are decoded while
// they play. The length is known from the start.
class AudioClip {
public:
    static constexpr double UsualLongestInMemory = 10;  // seconds

    // Any thread. A file that cannot be played is thrown as a std::runtime_error with a readable reason.
    static std::shared_ptr<const AudioClip> Load(MediaSource source, std::string name,
                                                 double longestInMemory = UsualLongestInMemory);
    // One whose length and channels are known, so that it need not be opened here. A worker decodes it, and a voice
    // that starts before he is done waits for him. If it cannot be played, it is silent and the log says why.
    static std::shared_ptr<const AudioClip> DecodedBy(WorkerPool& workers, MediaSource source, std::string name,
                                                      double seconds, int channels);
    // The same, but decoded only while it plays, however short it is.
    static std::shared_ptr<const AudioClip> Streamed(MediaSource source, std::string name, double seconds,
                                                     int channels);
    // Ready samples, for sounds that code makes: `channels` of them a frame.
    AudioClip(std::string name, std::vector<int16_t> samples, int channels);

    const std::string& Name() const { return name; }
    // Of one that is decoded while it plays.
    const MediaSource& Source() const { return source; }
    double Seconds() const { return static_cast<double>(frames) / SampleRate; }
    int64_t Frames() const { return frames; }

    // For one voice, which will begin at `from`.
    std::shared_ptr<SampleSource> Open(int64_t from) const;

private:
    AudioClip(std::string name, MediaSource source, int64_t frames, int channels);

    std::string name;
    int64_t frames;
    int channels;
    std::shared_ptr<SampleSource> memory;  // none when it is decoded while it plays
    MediaSource source;
};

// In content a clip is named; see Audio::findClip.
template <>
struct TextForm<std::shared_ptr<const AudioClip>> {
    static bool Parse(std::string_view text, std::shared_ptr<const AudioClip>& clip);
    static std::string Print(const std::shared_ptr<const AudioClip>& clip) {
        return clip ? clip->Name() : std::string();
    }
};

}  // namespace engine
