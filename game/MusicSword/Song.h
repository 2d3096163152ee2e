#pragma once
#include "MusicSword/Rules/Tuning.h"
#include "assets/Operation.h"
#include "audio/AudioSource.h"

// A level's song: how it reaches the phone, and the clock that it gives the round.
namespace MusicSword {

// The three downloads of one round, held until it ends. Each routine leaves its asset, or a reason in Error.
class MusicSwordAssetLoader {
public:
    MusicSwordAssetLoader() = default;
    MusicSwordAssetLoader(const MusicSwordAssetLoader&) = delete;
    ~MusicSwordAssetLoader() { Dispose(); }

    Task LoadConfig(AssetReference<MusicSwordLevelConfigSO> reference);
    Task LoadTrack(AssetReference<MusicTrackSO> reference);
    Task LoadMusic(std::shared_ptr<const MusicTrackSO> track);
    // All three, one after another.
    Task LoadLevel(AssetReference<MusicSwordLevelConfigSO> table, int32_t level);
    void Dispose();

    std::shared_ptr<const MusicSwordLevelConfigSO> LevelConfig() const { return configHandle.Result(); }
    std::shared_ptr<const MusicTrackSO> Track() const { return trackHandle.Result(); }
    std::shared_ptr<const AudioClip> Clip() const { return clipHandle.Result(); }
    const MusicSwordLevelEntry* Level() const { return entry; }  // none when the table lacks it
    const std::string& Error() const { return error; }

private:
    template <class T>
    Task Load(AssetReference<T> reference, AssetHandle<T>* handle, const char* missing, const char* failed);

    AssetHandle<MusicSwordLevelConfigSO> configHandle;
    AssetHandle<MusicTrackSO> trackHandle;
    AssetHandle<AudioClip> clipHandle;
    const MusicSwordLevelEntry* entry = nullptr;  // of the table
    std::string error;
};

// Plays a song by the audio clock. The music time is read from that clock and never summed from frames, so a frame of
// any length leaves blocks and sound together.
class MusicBeatPlayer {
public:
    void SetAudioSource(AudioSource& source);
    void LoadTrack(std::shared_ptr<const MusicTrackSO> newTrack, std::shared_ptr<const AudioClip> clip);
    void UnloadTrack() { LoadTrack(nullptr, nullptr); }

    bool PlayWithLeadIn(double seconds);  // from its beginning, after so much silence
    bool Play() { return PlayWithLeadIn(1); }
    bool Restart() { return Play(); }
    void Pause();
    void Resume();
    void Stop();
    void Tick();  // once a frame

    // Seconds since the song's first sample: below 0 in the lead-in, and running on after its last.
    double MusicTime() const;
    bool IsPlaying() const { return isPlaying; }
    bool IsPreparing() const { return started && MusicTime() < 0; }

    Event<int32_t, const BeatEvent&> OnBeat;

private:
    void FollowSettings();

    Ref<AudioSource> audioSource;
    float volume = 1;  // of the source, before the player's settings
    std::shared_ptr<const MusicTrackSO> track;
    std::vector<BeatEvent> beats;
    size_t nextBeatIndex = 0;
    bool started = false, isPlaying = false;
    double songStartClock = 0, pausedMusicTime = 0;
};

}  // namespace MusicSword
