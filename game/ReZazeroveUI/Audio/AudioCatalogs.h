#pragma once
#include <memory>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "audio/AudioClip.h"

namespace ReZazerove {

// A sound under the id that callers use.
struct AudioEntryData {
    std::string id;
    std::shared_ptr<const AudioClip> clip;
    float volume = 1, pitch = 1;
    bool loop = false;
    float spatialBlend = 0;  // 0 flat, 1 placed in the world
    DESCRIBE(AudioEntryData, Record, id, clip, volume, pitch, loop, spatialBlend)
};
const AudioEntryData* FindEntry(const std::vector<AudioEntryData>& list, const std::string& key);

// The sounds of the whole game and the volumes it begins with.
struct AudioGlobalCatalogSO {
    static constexpr const char* ResourcesPath = "Config/AudioGlobalCatalog";
    std::string name = "AudioGlobalCatalog";
    float musicVolume = 1, sfxVolume = 1, uiVolume = 1;
    std::vector<AudioEntryData> sfx, ui;
    DESCRIBE(AudioGlobalCatalogSO, Record, name, musicVolume, sfxVolume, uiVolume, sfx, ui)
};

struct BgmTrackSO {
    std::string id;
    std::shared_ptr<const AudioClip> clip;
    float volume = 1, pitch = 1;
    bool loop = true;
    DESCRIBE(BgmTrackSO, Record, id, clip, volume, pitch, loop)
};

// What a scene sounds like. Its own effects come before the global ones.
struct SceneAudioBankSO {
    std::string id;
    std::shared_ptr<const BgmTrackSO> defaultBgm;
    std::vector<AudioEntryData> sfx;
    DESCRIBE(SceneAudioBankSO, Record, id, defaultBgm, sfx)
};

}  // namespace ReZazerove
