#include "audio/AudioSource.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Node.h"

namespace engine {

void AudioSource::SetClip(std::shared_ptr<const AudioClip> value) {
    if (clip == value) return;
    Stop();
    clip = std::move(value);
}

void AudioSource::SetVolume(float value) {
    voice.SetVolume(volume = std::clamp(value, 0.0f, 1.0f));
}
void AudioSource::SetMuted(bool value) {
    voice.SetMuted(muted = value);
}
void AudioSource::SetPitch(float value) {
    voice.SetPitch(pitch = std::max(value, 0.01f));
}
void AudioSource::SetLoop(bool value) {
    voice.SetLoop(loop = value);
}

// The settings for a new voice; the one before it ends.
VoiceOptions AudioSource::Take() {
    voice.Stop();
    return {.volume = volume,
            .pitch = pitch,
            .muted = muted,
            .loop = loop,
            .from = std::exchange(from, 0),
            .spatialBlend = spatialBlend,
            .position = node.WorldPosition()};
}

void AudioSource::Play() {
    voice = Application::Current().Service<Audio>().Play(clip, Take());
}
void AudioSource::PlayAt(double seconds) {
    voice = Application::Current().Service<Audio>().PlayAt(seconds, clip, Take());
}

void AudioSource::Stop() {
    voice.Stop();
    from = 0;
}
void AudioSource::Pause() {
    voice.Pause();
}
void AudioSource::Resume() {
    voice.Resume();
}

void AudioSource::SetTime(double seconds) {
    if (voice.Alive())
        voice.Seek(seconds);
    else
        from = seconds;
}

void AudioSource::OnFirstFrame() {
    if (playOnStart) Play();
}

REGISTER(AudioSource)

}  // namespace engine
