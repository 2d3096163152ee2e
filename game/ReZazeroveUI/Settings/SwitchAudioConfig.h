#pragma once
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "core/Component.h"

namespace ReZazerove {

// Lets a button of the settings go through the game's music, round and round. The first track is taken to be playing.
class SwitchAudioConfig : public Component {
public:
    void SwitchConfig();
    DESCRIBE(SwitchAudioConfig, Component, bgmTracks, SwitchConfig)

private:
    std::vector<ConfigLink<BgmTrackSO>> bgmTracks;
    size_t index = 0;
};

}  // namespace ReZazerove
