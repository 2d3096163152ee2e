#pragma once
#include "audio/Audio.h"
#include "core/Component.h"

namespace engine {

// A voice that belongs to a node and keeps its settings between sounds: the player of a song.
// It stops when the node or the component is switched off.
class AudioSource : public Component {
public:
    const std::shared_ptr<const AudioClip>& Clip() const { return clip; }
    void SetClip(std::shared_ptr<const AudioClip> value);  // another one stops what sounds
    float Volume() const { return volume; }
    void SetVolume(float value);  // 0 to 1
    float Pitch() const { return pitch; }

    // From the beginning, at the very moment that Audio::Now shows `seconds`. What still sounds ends.
    void PlayAt(double seconds);
    void Stop() { voice.Stop(); }
    void Pause() { voice.Pause(); }
    void Resume() { voice.Resume(); }
    double Time() const { return voice.Time(); }

protected:
    void OnDisabled() override { Stop(); }

private:
    std::shared_ptr<const AudioClip> clip;
    float volume = 1, pitch = 1;
    Voice voice;

    DESCRIBE(AudioSource, Component, volume, pitch)
};

}  // namespace engine
