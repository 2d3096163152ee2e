#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "ReZazerove/GameModule.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "core/Event.h"

namespace ReZazerove {

enum class ConfigType : int32_t { Music, Sound, Vibration, ShowIcon };

// The player's settings, as they are stored.
struct GameConfig : Record {
    static constexpr std::string_view KEY = "GameConfig";
    bool isMusicOn = true, isSoundOn = true;
    float musicVolume = 1, soundVolume = 1;  // 0 to 1
    bool isVibrationOn = true, isShowIconOn = true;

    bool IsOn(ConfigType type) const { return const_cast<GameConfig*>(this)->Switch(type); }
    void SwitchConfig(ConfigType type, bool isOn) { Switch(type) = isOn; }
    void ResetToDefault() { *this = {}; }
    DESCRIBE(GameConfig, Record, isMusicOn, isSoundOn, musicVolume, soundVolume, isVibrationOn, isShowIconOn)

private:
    bool& Switch(ConfigType type);
};

// Keeps the settings and tells those who follow them: the audio manager, the vibration of the device.
class ISettingModule : public IGameModule {
public:
    virtual const GameConfig& CurrentConfig() const = 0;
    // `listener` hears the present settings at once, then every change.
    virtual void Observe(Delegate<void(const GameConfig&)> listener) = 0;

    // Both take effect at once and are announced as GameConfigChanged. They last from the next `Save` on, which the
    // settings panel does when it closes, or when the game goes to the background.
    virtual void SwitchConfig(ConfigType type, bool isOn) = 0;
    virtual void ResetToDefault() = 0;
    virtual bool Save() = 0;
};

class SettingModule final : public ISettingModule {
public:
    explicit SettingModule(std::shared_ptr<ILocalStorage> storage);
    ModuleMetadata Metadata() const override { return ModuleMetadata::Of<SettingModule>().Provides<ISettingModule>(); }
    void OnInit(IServiceContainer& container) override;
    void OnEnterGame() override;
    void OnExitGame() override;

    const GameConfig& CurrentConfig() const override { return *config; }
    void Observe(Delegate<void(const GameConfig&)> listener) override;
    void SwitchConfig(ConfigType type, bool isOn) override;
    void ResetToDefault() override;
    bool Save() override;
    void ApplyConfig(std::shared_ptr<GameConfig> newConfig);  // in place of the present ones; none is ignored

private:
    void Changed();

    std::shared_ptr<ILocalStorage> storage;
    std::shared_ptr<GameConfig> config = std::make_shared<GameConfig>();  // after OnInit the stored one, shared by all
    Event<const GameConfig&> applied;
};

}  // namespace ReZazerove
