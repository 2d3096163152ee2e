#pragma once
#include <memory>
#include <string>

#include "ReZazerove/GameModule.h"
#include "ReZazerove/SettingModule.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "boot/StartScreen.h"
#include "core/Component.h"

namespace engine {
class Preferences;
}

namespace ReZazerove {

class ServerBridgeRoot;

// Puts the game together: storage, the connection to the server, the modules in their order, sound and platform. It is
// created before everything else of its scene, and lives as long as the application. Another one goes away by itself.
class GameBootstrap : public Component {
public:
    static constexpr int CreationOrder = -100;
    static GameBootstrap* Instance();

    DESCRIBE(GameBootstrap, Component, driveModuleLifecycleOnQuit, audioCatalog, defaultSceneBank, storageBackendId,
             screen)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    void ApplyConfigs();
    void CreateStorage();
    void CreateConnection();
    void CreateModules();
    void StartAudio();
    void StartPlatform();
    Task EnterGame();
    void FlushStorage();
    void OnQuit();

    bool driveModuleLifecycleOnQuit = true;
    std::string audioCatalog, defaultSceneBank;  // names of data assets
    std::string storageBackendId = "preferences";
    Ref<Boot::StartScreen> screen;  // tells the player what stops the start

    std::shared_ptr<IServiceContainer> container;
    std::shared_ptr<Preferences> preferences;
    std::shared_ptr<ILocalStorage> localStorage;
    std::shared_ptr<ServerBridgeRoot> serverBridgeRoot;
    std::shared_ptr<LocalizationModule> localizationModule;
    std::shared_ptr<SettingModule> settingModule;
    GameModules modules;
};

}  // namespace ReZazerove
