#pragma once
#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <memory>

#include <glm/vec3.hpp>

#include "audio/AudioClip.h"
#include "audio/AudioClock.h"
#include "audio/Mixer.h"
#include "core/Event.h"
#include "core/Ref.h"

namespace engine {

class AudioOutput;
class StreamWorker;
class Voice;

struct VoiceOptions {
    float volume = 1;  // 0 to 1
    float pitch = 1;   // at least 0.01; above 1 faster and higher
    bool muted = false;
    bool loop = false;
    double from = 0;         // seconds into the sound
    float spatialBlend = 0;  // 0 flat, 1 placed at `position`; the player listens from the world's origin
    glm::vec3 position = {};
};

// All sound of the application, and the clock that it is played by: application.Service<Audio>(). Main thread.
// Screens know AudioSource from its first use on.
class Audio : public Object {
public:
    Audio();
    ~Audio() override;

    // Without one nothing sounds, but every sound takes its time. False when it does not start.
    bool SetOutput(std::unique_ptr<AudioOutput> wanted);

    // False where time is driven by hand, as in tests: then all decoding happens inside the frame that needs it.
    bool InRealTime() const { return realTime; }

    // Seconds of sound since the start, as heard now: smooth, never backwards, standing still while suspended.
    // One frame sees one time.
    double Now() const { return clock.Frame() / SampleRate; }

    // At once and from its first sample on. `ended` is called at the start of a frame, when the sound came to its end
    // by itself.
    Voice Play(std::shared_ptr<const AudioClip> clip, const VoiceOptions& options = {}, Delegate<void()> ended = {});
    // On the very sample that is heard at `seconds` of Now. What lies in the past is left out: it is never late.
    Voice PlayAt(double seconds, std::shared_ptr<const AudioClip> clip, const VoiceOptions& options = {},
                 Delegate<void()> ended = {});
    // Something that others fill, such as the sound of a film. It has no end of its own.
    Voice PlayAt(double seconds, std::shared_ptr<SampleSource> source, const VoiceOptions& options = {});

    // How a clip that content names is found; set by whoever keeps the assets. None when there is no such clip.
    std::function<std::shared_ptr<const AudioClip>(std::string_view name)> findClip;

    // On while a game is played by ear: sounds then follow a finger a fiftieth of a second sooner, and the device wakes
    // the processor twice as often. Takes effect with the next frame that the player sees.
    void SetPrompt(bool value) { prompt = value; }

private:
    friend class Voice;
    enum class State : uint8_t { Free, Loading, Running, Paused };
    struct Slot {
        State state = State::Free;
        bool whole = false;  // began as soon as possible rather than at a set time
        bool unsent = false;
        uint32_t generation = 0, take = 0;
        std::shared_ptr<const AudioClip> clip = nullptr;  // none when others fill the source
        std::shared_ptr<SampleSource> source = nullptr;   // none when nobody listens
        VoiceOptions options = {};
        Delegate<void()> ended = {};
        // The sound's frame `from` is heard at the clock's frame `start`. A paused voice stands where it was at
        // `pausedAt`.
        double start = 0, from = 0, end = 0, pausedAt = 0;
        float share = 1;  // of its volume, beside equal sounds
    };

    Voice Begin(Slot wanted);
    float ShareOf(const Slot& wanted) const;
    void Release(Slot& slot);
    void OpenSource(Slot& slot);
    bool StartIfReady(Slot& slot);
    double Place(const Slot& slot) const;
    double Heard(const Slot& slot) const;
    VoiceState StateOf(const Slot& slot) const;
    void Changed(Slot& slot, std::shared_ptr<SampleSource> replaced = nullptr);
    void Flush();
    void Step();
    void Suspend();
    void Resume();
    bool StartOutput();
    void ReplaceLostDevice();
    void Restart();

    const Clocks& clocks;
    AudioClock clock;
    Mixer mixer;
    std::unique_ptr<StreamWorker> streams;
    std::array<Slot, Mixer::Voices> slots;
    std::deque<int> free, unsent;
    struct Retired {
        uint64_t change;
        std::shared_ptr<SampleSource> source;
    };
    std::deque<Retired> retired;  // sources that the mixer may still be reading
    double lastAttempt = 0;
    bool suspended = false, realTime = false, prompt = false;
    std::unique_ptr<AudioOutput> output;  // goes first: it reads all of the above
};

// One playback of a sound. Copies name the same one; after its end, or a stop, everything is harmless.
class Voice {
public:
    Voice() = default;

    bool Alive() const;    // neither ended nor stopped
    bool Playing() const;  // alive and not paused; true from the call on, also while a set start lies ahead
    void Stop();
    void Pause();
    // Goes on as if no time had passed since the pause; a set start that still lay ahead keeps its distance.
    void Resume();

    double Time() const;  // seconds into the sound; before its start the place where it will begin
    void SetVolume(float volume);
    void SetMuted(bool muted);
    void SetPitch(float pitch);
    void SetLoop(bool loop);

private:
    friend class Audio;
    Voice(Audio* audio, int slot, uint32_t generation) : audio(audio), slot(slot), generation(generation) {}
    Audio::Slot* Find() const;
    template <class T>
    void Set(T VoiceOptions::* option, const T& value);

    Ref<Audio> audio;
    int slot = 0;
    uint32_t generation = 0;
};

}  // namespace engine
