/*
 * Gives a scene its own sound bank and its own game-wide settings, and takes both back when the
 * components are destroyed. The bank is tracked by a token, the settings by trading them with the
 * target fields, so neither needs a separate record of what was there before.
 */
#include "MiniGames/Scene/SceneSettings.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "core/Log.h"
#include "graphics/Window.h"

namespace MiniGames {

// ---- Sound

void AudioManagerMiniAuto::OnFirstFrame() {
    AudioManager* audio = AudioManager::Instance();
    if (!audio) return;
    if (!audio->CurrentCatalog()) {
        if (const auto catalog = ConfigRegistry::Get<AudioGlobalCatalogSO>(AudioGlobalCatalogSO::ResourcesPath))
            audio->Initialize(catalog);
        else
            Log::Error("[AudioManagerMiniAuto] 缺少全局音频目录，clickUI 等全局音效不可用。");
    }
    const auto bank = sceneBank.Get();
    if (!bank)
        return Log::Error(
            "[AudioManagerMiniAuto] {} 未配置 sceneBank（SceneAudioBankSO），本场景 BGM 不切换。请检查场景配置。",
            node.Name());
    // The token is kept for OnDestroyed, which pops this very bank and clears the field.
    sceneBankToken = audio->PushSceneBank(bank);
}

void AudioManagerMiniAuto::OnDestroyed() {
    if (sceneBankToken == 0) return;
    if (AudioManager* audio = AudioManager::Instance()) audio->PopSceneBank(std::exchange(sceneBankToken, 0));
}

// ---- Settings

glm::vec3& SystemSettingsGuard::Gravity() {
    struct Pull {
        glm::vec3 value{0, -9.81f, 0};
    };
    return Application::Current().Service<Pull>().value;
}

void SystemSettingsGuard::Swap() {
    if (Application::Current().Quitting()) return;
    if (overrideGravity) std::swap(Gravity(), targetGravity);
    if (overrideOrientation)
        Device::Current().SetOrientation(std::exchange(targetOrientation, Device::Current().Orientation()));
    // The orientation in force is read into the field before the new one is set, so the next call
    // can bring it back.
    if (overrideFrameRate) std::swap(Application::Current().targetFrameRate, targetFrameRate);
    if (overrideVSync) Window::SetSwapInterval(std::exchange(targetVSyncCount, Window::SwapInterval()));
}

REGISTER(AudioManagerMiniAuto, SystemSettingsGuard)

}  // namespace MiniGames
