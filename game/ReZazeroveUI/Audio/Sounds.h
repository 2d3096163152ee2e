#pragma once
#include <string>

#include "ReZazeroveUI/Audio/AudioManager.h"

// What screens and games want of the AudioManager. Where there is none, all stays silent.
namespace ReZazerove {

// An effect of the scene's bank, or of the whole game.
AudioPlaybackHandle PlaySound(const std::string& id, float volumeScale = 1);
// At the volume of the interface.
void PlayUISound(const std::string& id);
void PlaySceneMusic();

// Keeps the music waiting while something else is to be heard. Both say whether they changed anything.
class MusicPause {
public:
    bool Begin();
    bool End();

private:
    int token = 0;
};

}  // namespace ReZazerove
