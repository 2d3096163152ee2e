#pragma once
#include <set>
#include <vector>

#include "ReZazerove/PersistentServices.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "audio/Audio.h"
#include "core/Changes.h"

namespace ReZazerove {

// One effect that is under way. Harmless when it has ended.
class AudioPlaybackHandle {
public:
    AudioPlaybackHandle() = default;
    explicit AudioPlaybackHandle(Voice voice) : voice(voice) {}
    bool IsValid() const { return !stopped && voice.Alive(); }
    bool IsStopped() const { return stopped; }
    void Stop() {
        if (First(stopped)) voice.Stop();
    }

private:
    Voice voice;
    bool stopped = false;
};

// Music and effects. What is meant to be undone is taken with a token and given back by it: a scene's bank, music over
// a scene, a pause while a film plays. Each push remembers what was playing, and popping the topmost puts it back in
// place; one from below just leaves. Tokens are positive; 0 is none.
class AudioManager : public Singleton<AudioManager> {
public:
    using Bank = std::shared_ptr<const SceneAudioBankSO>;
    using Track = std::shared_ptr<const BgmTrackSO>;
    using Catalog = std::shared_ptr<const AudioGlobalCatalogSO>;

    void Initialize(const Catalog& catalog);  // and its volumes
    const Catalog& CurrentCatalog() const { return catalog; }

    // ---- A scene's sounds
    void SetSceneBank(const Bank& bank);
    int PushSceneBank(const Bank& bank, bool playDefaultBgm = true);
    bool PopSceneBank(int token);
    Bank CurrentSceneBank() const { return banks.empty() ? baseSceneBank : banks.back().what; }
    int SceneBankDepth() const { return static_cast<int>(banks.size()); }
    void PlaySceneBGM(bool restart = false);

    // ---- Music
    void PlayBGM(const Track& track, bool restart = false);
    int PushBgmOverride(const Track& track, bool restart = true);
    bool PopBgmOverride(int token);
    int BgmOverrideDepth() const { return static_cast<int>(overrides.size()); }
    void StopBGM();
    int AcquireBGMPause();
    void ReleaseBGMPause(int token);

    // ---- Effects: the bank in force, then the catalog
    AudioPlaybackHandle PlaySFX(const std::string& soundName, glm::vec3 position = glm::vec3(0), float volumeScale = 1);
    void PlayUI(const std::string& soundName);
    void StopSFX(const std::string& soundName);

    void SetMusicVolume(float volume);
    void SetSFXVolume(float volume) { sfxVolume = glm::clamp(volume, 0.0f, 1.0f); }
    void SetUIVolume(float volume) { uiVolume = glm::clamp(volume, 0.0f, 1.0f); }
    void SetMusicMute(bool mute);
    float MusicLevel() const { return musicMute ? 0 : musicVolume; }  // for music that has a voice of its own
    void SetSFXMute(bool mute) { sfxMute = mute; }                    // sounds under way go on
    void SetUIMute(bool mute) { uiMute = mute; }

    DESCRIBE(AudioManager, Component)

protected:
    void OnAwake() override;

private:
    struct BgmSnapshot {
        std::shared_ptr<const AudioClip> clip;
        float volume = 1, pitch = 1;
        bool loop = true;
        double time = 0;
        bool wasPlaying = false;
    };
    template <class T>
    struct Pushed {
        int token;
        std::shared_ptr<const T> what;
        BgmSnapshot previous;
        bool changedBgm;
    };
    struct Playing {
        std::shared_ptr<const AudioClip> clip;
        Voice voice;
    };

    int NextToken();
    template <class T>
    bool Pop(std::vector<Pushed<T>>& stack, int token, const char* operation, const char* what);
    void PlayClip(const BgmSnapshot& wanted, bool restart, const std::string& name);
    BgmSnapshot Capture() const;
    void Restore(const BgmSnapshot& snapshot);
    void Start(const BgmSnapshot& wanted);
    float MusicVolume() const { return track.volume * musicVolume; }
    const AudioEntryData* FindSFX(const std::string& soundName) const;
    Voice Play(const AudioEntryData& entry, float volume, float spatialBlend, glm::vec3 position);

    Catalog catalog;
    Bank baseSceneBank;
    std::vector<Pushed<SceneAudioBankSO>> banks;
    std::vector<Pushed<BgmTrackSO>> overrides;
    Voice music;
    BgmSnapshot track;  // what `music` plays
    std::vector<Playing> effects;
    std::set<int> pauseTokens;
    bool pausedByTokens = false;
    int lastToken = 0;
    float musicVolume = 1, sfxVolume = 1, uiVolume = 1;
    bool musicMute = false, sfxMute = false, uiMute = false;
};

}  // namespace ReZazerove
