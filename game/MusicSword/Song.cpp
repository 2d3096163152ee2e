/*
 * Fetches a level's table, track and clip, then plays the clip and reports its beats by the audio
 * clock. Each download is found through the result of the one before. In the player,
 * SetAudioSource has to come before LoadTrack, which hands the clip to the source; PlayWithLeadIn
 * then fixes the clock time of the first sample, and Tick compares the beats with it. Pausing
 * keeps the music time, and resuming moves the start to fit.
 */
#include "MusicSword/Song.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MusicSword {

// ---- Downloads

template <class T>
Task MusicSwordAssetLoader::Load(AssetReference<T> reference, AssetHandle<T>* handle, const char* missing,
                                 const char* failed) {
    if (!reference.HasValidKey()) {
        error = missing;
        co_return;
    }
    *handle = Application::Current().Service<Catalog>().Load(reference);
    // The handle is a member of the loader, which therefore has to live until the wait is over.
    co_await handle->Wait();
    if (!handle->Result()) error = failed;
}

Task MusicSwordAssetLoader::LoadConfig(AssetReference<MusicSwordLevelConfigSO> reference) {
    return Load(std::move(reference), &configHandle, "未配置关卡表的资源目录引用", "关卡表加载失败");
}

Task MusicSwordAssetLoader::LoadTrack(AssetReference<MusicTrackSO> reference) {
    return Load(std::move(reference), &trackHandle, "本关未配置谱面加载句柄", "关卡谱面加载失败");
}

Task MusicSwordAssetLoader::LoadMusic(std::shared_ptr<const MusicTrackSO> track) {
    return Load(track ? track->clipReference : AssetReference<AudioClip>(), &clipHandle, "本关未配置音乐的资源目录引用",
                "关卡音乐加载失败");
}

// A failed step leaves its result null, so the later ones are skipped and the first reason stays
// in Error.
Task MusicSwordAssetLoader::LoadLevel(AssetReference<MusicSwordLevelConfigSO> table, int32_t level) {
    co_await LoadConfig(std::move(table));
    const auto levels = LevelConfig();
    entry = levels ? levels->GetLevelConfigByLevel(level) : nullptr;
    if (entry) co_await LoadTrack(entry->musicTrackReference);
    if (Track()) co_await LoadMusic(Track());
}

// The entry points into the table, so it is cleared before the table is released. Each handle is
// emptied before its release, so a second call finds only empty ones.
void MusicSwordAssetLoader::Dispose() {
    entry = nullptr;
    std::exchange(clipHandle, {}).Release();
    std::exchange(trackHandle, {}).Release();
    std::exchange(configHandle, {}).Release();
}

// ---- Playing

namespace {
double AudioNow() {
    return Application::Current().Service<Audio>().Now();
}
}  // namespace

void MusicBeatPlayer::SetAudioSource(AudioSource& source) {
    Stop();
    audioSource = &source;
    // The volume is kept before FollowSettings scales it, so that repeated scaling does not add
    // up.
    volume = source.Volume();
}

void MusicBeatPlayer::LoadTrack(std::shared_ptr<const MusicTrackSO> newTrack, std::shared_ptr<const AudioClip> clip) {
    Stop();
    track = std::move(newTrack);
    beats = track ? track->EffectiveBeats() : std::vector<BeatEvent>();
    if (audioSource) audioSource->SetClip(std::move(clip));
}

bool MusicBeatPlayer::PlayWithLeadIn(double seconds) {
    Stop();
    if (!audioSource || !track || !audioSource->Clip()) {
        Log::Error("[MusicBeatPlayer] 音频输出、曲目或音频片段未就绪");
        return false;
    }
    // The music time is a plain difference of clock times, which matches the sound only at normal
    // speed.
    if (audioSource->Pitch() != 1) {
        Log::Error("[MusicBeatPlayer] 歌曲时钟只支持 pitch=1，请修正音频输出");
        return false;
    }
    const double leadIn = std::max(seconds, 0.0);
    // The start lies ahead: at clock 50 with a lead-in of 1 it is 51, and the music time begins at
    // -1.
    songStartClock = AudioNow() + leadIn;
    FollowSettings();
    audioSource->PlayAt(songStartClock);
    started = isPlaying = true;
    Log::Info("[MusicBeatPlayer] 已排程 {}，无声预落={:.1f}s", audioSource->Clip()->Name(), leadIn);
    return true;
}

// A voice that is paused before its start keeps its distance, and one that has ended stays silent.
void MusicBeatPlayer::Pause() {
    if (!isPlaying) return;
    // The time must be read before isPlaying is cleared, since MusicTime then returns the stored
    // value. Stop keeps the same order.
    pausedMusicTime = MusicTime();
    isPlaying = false;
    if (audioSource) audioSource->Pause();
}

void MusicBeatPlayer::Resume() {
    if (!started || isPlaying || !audioSource) return;
    // Paused at 12 seconds and resumed at clock 80, the song gets the start 68, so the music time
    // goes on from 12.
    songStartClock = AudioNow() - pausedMusicTime;
    isPlaying = true;
    FollowSettings();
    audioSource->Resume();
}

void MusicBeatPlayer::Stop() {
    pausedMusicTime = MusicTime();
    if (audioSource) audioSource->Stop();
    started = isPlaying = false;
    nextBeatIndex = 0;
}

void MusicBeatPlayer::Tick() {
    // One long frame may cover several beats, so the loop catches up, and it ends at the first
    // beat still to come, which relies on their order. The beat is copied and the index advanced
    // before the handlers run, so a handler may stop the song or load another.
    while (isPlaying && !IsPreparing() && nextBeatIndex < beats.size()) {
        const BeatEvent beat = beats[nextBeatIndex];
        if (track->GetBeatTime(beat.beatIndex) > MusicTime()) return;
        OnBeat(static_cast<int32_t>(nextBeatIndex++), beat);
    }
}

double MusicBeatPlayer::MusicTime() const {
    return isPlaying ? AudioNow() - songStartClock : pausedMusicTime;
}

// The settings can only be reached while the song stands.
void MusicBeatPlayer::FollowSettings() {
    if (const AudioManager* audio = AudioManager::Instance()) audioSource->SetVolume(volume * audio->MusicLevel());
}

}  // namespace MusicSword
