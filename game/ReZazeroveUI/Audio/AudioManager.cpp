/*
 * Plays music on a single voice and effects on voices of their own. Music requests end in Start,
 * which swaps the voice and records in track what it plays. Pushing a bank or an override first
 * captures that state, and Pop hands it to Restore when the topmost entry leaves. Pause tokens
 * work beside the stacks: Start and Capture both take them into account, so music can change under
 * a pause. Effects are looked up in the scene bank and the global catalog, which Initialize
 * supplies along with the volumes.
 */
#include "ReZazeroveUI/Audio/AudioManager.h"

#include <algorithm>
#include <glm/common.hpp>

#include "core/Log.h"
#include "core/reflection/DataClass.h"

// The engine's voices are pooled and know their own end, so there is nothing here to take back.
namespace ReZazerove {

REGISTER_DATA(AudioGlobalCatalogSO, BgmTrackSO, SceneAudioBankSO)

#define AUDIO "ReZazerove-AudioManager："

static Audio& Sound() {
    return Application::Current().Service<Audio>();
}
static std::string Named(const auto& asset) {
    return asset ? asset->id : "null";
}

// The first of repeated ids wins, and an empty key finds nothing, even where an entry has an empty
// id. The result points into the list and is good only while the list stays unchanged.
const AudioEntryData* FindEntry(const std::vector<AudioEntryData>& list, const std::string& key) {
    const auto found = std::find_if(list.begin(), list.end(),
                                    [&](const AudioEntryData& entry) { return !key.empty() && entry.id == key; });
    return found == list.end() ? nullptr : &*found;
}

void AudioManager::OnAwake() {
    Log::Info(AUDIO "AudioManager 初始化完成");
}

void AudioManager::Initialize(const Catalog& wanted) {
    // An empty catalog leaves the present one and its volumes in force.
    if (!wanted) return Log::Warning(AUDIO "Initialize 收到空 catalog，已忽略");
    catalog = wanted;
    // The setters clamp the catalog's values, and the one for music also reaches a track that is
    // already playing.
    SetSFXVolume(catalog->sfxVolume);
    SetUIVolume(catalog->uiVolume);
    SetMusicVolume(catalog->musicVolume);
    Log::Info(AUDIO "已应用全局音频目录 '{}'", catalog->name);
}

int AudioManager::NextToken() {
    // Starts over at 1 after the largest int, so 0 stays free to mean none. Banks, overrides and
    // pauses all draw from this one counter.
    return lastToken = lastToken == INT32_MAX ? 1 : lastToken + 1;
}

// ---- Music

void AudioManager::PlayBGM(const Track& wanted, bool restart) {
    if (!wanted) return Log::Warning(AUDIO "PlayBGM 收到空轨道，已忽略");
    if (!wanted->clip) return Log::Warning(AUDIO "BGM Track '{}' 未配置 clip，已忽略", wanted->id);
    // Starts at second 0 and counts as playing. Pitch is kept at 0.01 or above, so a track with
    // pitch 0 crawls rather than stands still.
    PlayClip(
        {wanted->clip, glm::clamp(wanted->volume, 0.0f, 1.0f), std::max(wanted->pitch, 0.01f), wanted->loop, 0, true},
        restart, "BGM '" + wanted->id + "'");
}

void AudioManager::PlayClip(const BgmSnapshot& wanted, bool restart, const std::string& name) {
    // The clip decides, not the id: two tracks that share a clip count as the same music, and the
    // second takes over without a break.
    if (track.clip == wanted.clip && !restart) {
        // Has to be set before MusicVolume is called, which multiplies it in: a track at 0.5 under
        // a music volume of 0.8 sounds at 0.4.
        track.volume = wanted.volume;
        music.SetVolume(MusicVolume());
        music.SetPitch(wanted.pitch);
        music.SetLoop(wanted.loop);
        return Log::Info(AUDIO "继续播放 {}（同一曲目，未重播）", name);
    }
    Start(wanted);
    Log::Info(AUDIO "开始播放 {}", name);
}

void AudioManager::Start(const BgmSnapshot& wanted) {
    music.Stop();
    // Replaced before the new voice starts, because MusicVolume reads the volume from it.
    track = wanted;
    music = Sound().Play(
        wanted.clip,
        {.volume = MusicVolume(), .pitch = wanted.pitch, .muted = musicMute, .loop = wanted.loop, .from = wanted.time});
    // Held at once if the snapshot was not playing or a token pause is in force; otherwise a
    // change of track would break through the pause.
    if (!wanted.wasPlaying || (pausedByTokens && !pauseTokens.empty())) music.Pause();
}

AudioManager::BgmSnapshot AudioManager::Capture() const {
    BgmSnapshot snapshot = track;
    snapshot.time = music.Time();
    // Under a token pause the voice does not report playing, so music that was only held back is
    // counted as playing here. Without this, an override popped after the pause would bring it
    // back silent.
    snapshot.wasPlaying = music.Playing() || (pausedByTokens && track.wasPlaying && music.Alive());
    return snapshot;
}

void AudioManager::Restore(const BgmSnapshot& snapshot) {
    if (!snapshot.clip) return StopBGM();
    BgmSnapshot wanted = snapshot;
    // Keeps the start at least 0.01 seconds before the end: in a clip of 3 seconds, a time of 3.2
    // becomes 2.99. For a clip shorter than that margin the limit is 0.
    wanted.time = glm::clamp(snapshot.time, 0.0, std::max(0.0, snapshot.clip->Seconds() - 0.01));
    Start(wanted);
    Log::Info(AUDIO "已原位恢复压入前的 BGM");
}

void AudioManager::StopBGM() {
    if (!track.clip) return;
    music.Stop();
    // Forgetting the clip makes a later PlayBGM of the same one start afresh instead of taking it
    // for music still under way.
    track = {};
    Log::Info(AUDIO "已停止背景音乐");
}

int AudioManager::AcquireBGMPause() {
    const int token = NextToken();
    pauseTokens.insert(token);
    // Only the token that finds music playing pauses it; later ones just add themselves to the
    // set.
    if (!pausedByTokens && music.Playing()) {
        pausedByTokens = true;
        music.Pause();
    }
    return token;
}

void AudioManager::ReleaseBGMPause(int token) {
    // An unknown or already returned token changes nothing, and the music waits for the last one.
    // With 4 and 5 taken, releasing 4 leaves it paused and releasing 5 lets it go on.
    if (!pauseTokens.erase(token) || !pauseTokens.empty() || !std::exchange(pausedByTokens, false)) return;
    if (track.wasPlaying) music.Resume();  // one that had ended before an override stays so
}

void AudioManager::SetMusicVolume(float volume) {
    musicVolume = glm::clamp(volume, 0.0f, 1.0f);
    music.SetVolume(MusicVolume());
}

void AudioManager::SetMusicMute(bool mute) {
    // Remembered as well as applied, since Start passes it to each new voice.
    musicMute = mute;
    music.SetMuted(mute);
}

// ---- What can be undone

template <class T>
bool AudioManager::Pop(std::vector<Pushed<T>>& stack, int token, const char* operation, const char* what) {
    // Shared by both stacks. Token 0, which a refused push returns, is turned away without a
    // warning, so callers may pass it on unchecked.
    if (token == 0) return false;
    const auto found =
        std::find_if(stack.begin(), stack.end(), [&](const Pushed<T>& entry) { return entry.token == token; });
    if (found == stack.end()) {
        Log::Warning(AUDIO "{} token={} 不存在或已过期，已忽略", operation, token);
        return false;
    }
    // Position and contents are both taken before the erase, which invalidates the iterator.
    const bool top = found == stack.end() - 1;
    const Pushed<T> entry = *found;
    stack.erase(found);
    // With 1 and 2 pushed, popping 1 leaves the music alone; popping 2 afterwards brings back what
    // was playing when 2 was pushed.
    if (top && entry.changedBgm) Restore(entry.previous);
    Log::Info(AUDIO "弹出 {} '{}'，token={}", what, entry.what->id, token);
    return true;
}

int AudioManager::PushBgmOverride(const Track& wanted, bool restart) {
    if (!wanted) return Log::Warning(AUDIO "PushBgmOverride 收到空轨道，已忽略"), 0;
    if (!wanted->clip) return Log::Warning(AUDIO "BGM Track '{}' 未配置 clip，PushBgmOverride 已忽略", wanted->id), 0;
    const int token = NextToken();
    // Captured before PlayBGM, or the snapshot would already hold the new track.
    overrides.push_back({token, wanted, Capture(), true});
    PlayBGM(wanted, restart);
    Log::Info(AUDIO "压入 BGM 覆盖 '{}'，token={}", wanted->id, token);
    return token;
}

bool AudioManager::PopBgmOverride(int token) {
    return Pop(overrides, token, "PopBgmOverride", "BGM 覆盖");
}

void AudioManager::SetSceneBank(const Bank& bank) {
    // Tokens of the dropped banks are void from here on: popping one gives a warning and false.
    // The music itself is not touched.
    banks.clear();
    baseSceneBank = bank;
    Log::Info(AUDIO "设置默认 Scene Bank = {}", Named(bank));
}

int AudioManager::PushSceneBank(const Bank& bank, bool playDefaultBgm) {
    if (!bank) return Log::Warning(AUDIO "PushSceneBank 收到空 Bank，已忽略"), 0;
    const int token = NextToken();
    // A bank pushed without its music is marked so, and popping it leaves whatever plays by then
    // alone.
    banks.push_back({token, bank, Capture(), playDefaultBgm});
    if (playDefaultBgm) {
        if (bank->defaultBgm)
            PlayBGM(bank->defaultBgm, true);
        else
            Log::Warning(AUDIO "Scene Bank '{}' 未配置默认 BGM，仅压栈未切歌", bank->id);
    }
    Log::Info(AUDIO "压入 Scene Bank '{}'，token={}", bank->id, token);
    return token;
}

bool AudioManager::PopSceneBank(int token) {
    return Pop(banks, token, "PopSceneBank", "Scene Bank");
}

void AudioManager::PlaySceneBGM(bool restart) {
    const Bank bank = CurrentSceneBank();
    if (!bank) return Log::Warning(AUDIO "当前没有 Scene Bank，PlaySceneBGM 已忽略");
    if (!bank->defaultBgm) return Log::Warning(AUDIO "Scene Bank '{}' 未配置默认 BGM，PlaySceneBGM 已忽略", bank->id);
    // Without restart, a scene whose default track shares the clip now playing carries on where it
    // is.
    PlayBGM(bank->defaultBgm, restart);
}

// ---- Effects

const AudioEntryData* AudioManager::FindSFX(const std::string& soundName) const {
    const Bank bank = CurrentSceneBank();
    const AudioEntryData* entry = bank ? FindEntry(bank->sfx, soundName) : nullptr;
    // Falls back to the catalog only when the bank has no such entry; null means neither had it.
    // The pointer leads into one of the two, so use it before either is replaced.
    return entry || !catalog ? entry : FindEntry(catalog->sfx, soundName);
}

Voice AudioManager::Play(const AudioEntryData& entry, float volume, float spatialBlend, glm::vec3 position) {
    // Ended voices are cleared out on each new effect, so the list does not grow with all that was
    // ever played.
    std::erase_if(effects, [](const Playing& playing) { return !playing.voice.Alive(); });
    const Voice voice = Sound().Play(entry.clip, {.volume = glm::clamp(volume, 0.0f, 1.0f),
                                                  .pitch = std::max(entry.pitch, 0.01f),
                                                  .loop = entry.loop,
                                                  .spatialBlend = glm::clamp(spatialBlend, 0.0f, 1.0f),
                                                  .position = position});
    effects.push_back({entry.clip, voice});
    return voice;
}

AudioPlaybackHandle AudioManager::PlaySFX(const std::string& soundName, glm::vec3 position, float volumeScale) {
    // While muted, nothing is looked up or warned about, and the caller gets a handle that is not
    // valid.
    if (sfxMute) return {};
    const AudioEntryData* entry = FindSFX(soundName);
    if (!entry)
        return Log::Warning(AUDIO "音效 '{}' 未找到（Scene Bank / Global Catalog 均未命中）", soundName),
               AudioPlaybackHandle();
    if (!entry->clip)
        return Log::Warning(AUDIO "音效 '{}' 未配置 clip，已跳过（不占用池）", soundName), AudioPlaybackHandle();
    // The scale is applied after the clamp, so it can lift a quiet effect: 0.8 at an effects
    // volume of 0.5 gives 0.4, and a scale of 2 makes it 0.8. Play cuts anything above 1.
    return AudioPlaybackHandle(Play(*entry,
                                    std::max(volumeScale, 0.0f) * glm::clamp(entry->volume * sfxVolume, 0.0f, 1.0f),
                                    entry->spatialBlend, position));
}

void AudioManager::PlayUI(const std::string& soundName) {
    if (uiMute) return;
    // The scene bank has no say in interface sounds.
    const AudioEntryData* entry = catalog ? FindEntry(catalog->ui, soundName) : nullptr;
    if (!entry) return Log::Warning(AUDIO "UI 音效 '{}' 未找到（Global Catalog 未命中）", soundName);
    if (!entry->clip) return Log::Warning(AUDIO "UI 音效 '{}' 未配置 clip，已跳过（不占用池）", soundName);
    // Played flat, whatever blend the entry names. The voice joins the same list as the effects.
    Play(*entry, entry->volume * uiVolume, 0, glm::vec3(0));
}

void AudioManager::StopSFX(const std::string& soundName) {
    if (soundName.empty()) return;
    // The name is resolved against the bank in force now, not the one in force when the sound
    // began.
    const AudioEntryData* entry = FindSFX(soundName);
    if (!entry)
        return Log::Warning(AUDIO "要停止的音效 '{}' 未找到（Scene Bank / Global Catalog 均未命中）", soundName);
    int count = 0;
    for (Playing& playing : effects) {
        // Compared by clip, so sounds started under another name or through PlayUI stop too if
        // they share it.
        if (playing.clip != entry->clip || !playing.voice.Alive()) continue;
        playing.voice.Stop();
        ++count;
    }
    if (count > 0) Log::Info(AUDIO "已停止音效 '{}'（{} 个）", soundName, count);
}

#undef AUDIO

REGISTER(AudioManager)

}  // namespace ReZazerove
