/*
 * Forwards each request to the audio manager if there is one, and otherwise does nothing or
 * returns an empty handle.
 */
#include "ReZazeroveUI/Audio/Sounds.h"

#include <utility>

namespace ReZazerove {

AudioPlaybackHandle PlaySound(const std::string& id, float volumeScale) {
    AudioManager* audio = AudioManager::Instance();
    return audio ? audio->PlaySFX(id, glm::vec3(0), volumeScale) : AudioPlaybackHandle();
}

void PlayUISound(const std::string& id) {
    if (AudioManager* audio = AudioManager::Instance()) audio->PlayUI(id);
}

void PlaySceneMusic() {
    if (AudioManager* audio = AudioManager::Instance()) audio->PlaySceneBGM();
}

bool MusicPause::Begin() {
    AudioManager* audio = AudioManager::Instance();
    // A second Begin is refused, because a new token would overwrite the one that End must give
    // back.
    if (token != 0 || !audio) return false;
    token = audio->AcquireBGMPause();
    return true;
}

bool MusicPause::End() {
    // The token is cleared first, so End reports a change even when the manager is gone, and Begin
    // may be used again.
    const int held = std::exchange(token, 0);
    if (held == 0) return false;
    if (AudioManager* audio = AudioManager::Instance()) audio->ReleaseBGMPause(held);
    return true;
}

}  // namespace ReZazerove
