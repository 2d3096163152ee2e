#pragma once
#include "audio/Audio.h"
#include "core/Component.h"

namespace engine {

// A voice that belongs to a node and keeps its settings between sounds: the music, or a player of a pool.
// It stops when the node or the component is switched off.
class AudioSource : public Component {
public:
    const std::shared_ptr<const AudioClip>& Clip() const { return clip; }
    void SetClip(std::shared_ptr<const AudioClip> value);  // another one stops what sounds
    float Volume() const { return volume; }
    void SetVolume(float value);  // 0 to 1
    void SetMuted(bool value);
    float Pitch() const { return pitch; }
    void SetPitch(float value);  // at least 0.01
    bool Loop() const { return loop; }
    void SetLoop(bool value);

    // From Time on, which is the beginning after a stop or an end. What still sounds begins anew.
    void Play();
    // From Time on at the very moment that Audio::Now shows `seconds`.
    void PlayAt(double seconds);
    void Stop();
    void Pause();
    void Resume();
    bool Playing() const { return voice.Playing(); }
    double Time() const { return voice.Alive() ? voice.Time() : from; }
    void SetTime(double seconds);

protected:
    void OnFirstFrame() override;
    void OnDisabled() override { Stop(); }

private:
    VoiceOptions Take();

    std::shared_ptr<const AudioClip> clip;
    float volume = 1, pitch = 1;
    float spatialBlend = 0;  // 0 flat, 1 where the node stood when it began
    bool muted = false, loop = false, playOnStart = false;
    double from = 0;  // where the next start begins
    Voice voice;

    DESCRIBE(AudioSource, Component, clip, volume, muted, pitch, loop, spatialBlend, playOnStart, Play, Stop)
};

}  // namespace engine
