/*
 * Steps through a configured list of music tracks, one for each call.
 */
#include "ReZazeroveUI/Settings/SwitchAudioConfig.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "core/Log.h"

namespace ReZazerove {

REGISTER(SwitchAudioConfig)

void SwitchAudioConfig::SwitchConfig() {
    if (bgmTracks.empty())
        return Log::Error(
            "[SwitchAudioConfig] bgmTracks 未配置（为空），无法切换 BGM。请检查 SettingPanel 的 BGM Track 列表。");
    // Three tracks give 1, 2, 0 and so on; the check above rules out a division by zero.
    index = (index + 1) % bgmTracks.size();
    if (AudioManager* audio = AudioManager::Instance()) audio->PlayBGM(bgmTracks[index].Get(), /*restart=*/true);
}

}  // namespace ReZazerove
