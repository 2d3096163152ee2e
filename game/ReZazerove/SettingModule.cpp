/*
 * Holds one live GameConfig, which is shared with the local storage, and passes each change on:
 * first to the observers, then as text into the storage's memory, and for a change by the player
 * also as an event. Nothing here reaches the disk before Save or another flush of the storage.
 */
#include "ReZazerove/SettingModule.h"

#include <stdexcept>

#include "ReZazerove/EventCenter.h"

namespace ReZazerove {

// Returns the field itself, so that one switch serves both reading and writing. A number outside
// the enumeration, as from a cast, ends in the throw.
bool& GameConfig::Switch(ConfigType type) {
    switch (type) {
        case ConfigType::Music:
            return isMusicOn;
        case ConfigType::Sound:
            return isSoundOn;
        case ConfigType::Vibration:
            return isVibrationOn;
        case ConfigType::ShowIcon:
            return isShowIconOn;
    }
    throw std::invalid_argument("type");
}

SettingModule::SettingModule(std::shared_ptr<ILocalStorage> storage) : storage(std::move(storage)) {
    if (!this->storage) throw std::invalid_argument("storage");
}

void SettingModule::OnInit(IServiceContainer&) {
    // Null comes back when a null was saved; the defaults made with the module then stay.
    if (auto stored = storage->GetData<GameConfig>(GameConfig::KEY)) config = stored;
}

void SettingModule::OnEnterGame() {
    ApplyConfig(config);
}

void SettingModule::ApplyConfig(std::shared_ptr<GameConfig> newConfig) {
    if (!newConfig) return;
    config = std::move(newConfig);
    applied(*config);
    // Unlike Changed, this raises no GameConfigChanged.
    storage->SaveToMemory(GameConfig::KEY, config);
}

void SettingModule::OnExitGame() {
    // The storage keeps text, not the live object, so edits made directly on the config get in
    // only by saving it again.
    storage->SaveToMemory(GameConfig::KEY, config);
}

void SettingModule::Observe(Delegate<void(const GameConfig&)> listener) {
    applied.AddOnce(listener);
    listener(*config);
}

void SettingModule::SwitchConfig(ConfigType type, bool isOn) {
    config->SwitchConfig(type, isOn);
    Changed();
}

void SettingModule::ResetToDefault() {
    config->ResetToDefault();
    Changed();
}

void SettingModule::Changed() {
    applied(*config);
    storage->SaveToMemory(GameConfig::KEY, config);
    EventCenter::Trigger(MyEventType::GameConfigChanged, *config);
}

bool SettingModule::Save() {
    return storage->SaveData(GameConfig::KEY, config);
}

}  // namespace ReZazerove
