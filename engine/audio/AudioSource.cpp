/*
 * Keeps a clip and its settings, and starts a new voice with them for each PlayAt.
 */
#include "audio/AudioSource.h"

#include <algorithm>

#include "core/Application.h"

namespace engine {

void AudioSource::SetClip(std::shared_ptr<const AudioClip> value) {
    if (clip == value) return;
    Stop();
    clip = std::move(value);
}

void AudioSource::SetVolume(float value) {
    voice.SetVolume(volume = std::clamp(value, 0.0f, 1.0f));
}

void AudioSource::PlayAt(double seconds) {
    // The old voice is ended first, since its handle is replaced below.
    Stop();
    voice = Application::Current().Service<Audio>().PlayAt(seconds, clip, {.volume = volume, .pitch = pitch});
}

REGISTER(AudioSource)

}  // namespace engine
