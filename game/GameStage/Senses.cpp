/*
 * Counts sounds by the log's warnings about missing effects, which is why the audio starts with a
 * fresh catalog and bank; vibrations are those added to the device's list since construction.
 */
#include "GameStage/Senses.h"

#include "ReZazeroveUI/Audio/AudioManager.h"

using namespace ReZazerove;

Senses::Senses(GameStage& stage) : stage(stage), feltBefore(stage.Device().vibrations.size()) {
    AudioManager* audio = AudioManager::Instance();
    audio->Initialize(std::make_shared<AudioGlobalCatalogSO>());
    audio->PushSceneBank(std::make_shared<SceneAudioBankSO>(), false);
}

size_t Senses::Times(const std::string& sound) const {
    // Tied to the exact wording of the warning: if that changes, the sounds are no longer counted.
    return said.Count(engine::Severity::Warning, "音效 '" + sound + "' 未找到");
}

std::vector<engine::Vibration> Senses::Felt() const {
    const auto& all = stage.Device().vibrations;
    return {all.begin() + static_cast<std::ptrdiff_t>(feltBefore), all.end()};
}
