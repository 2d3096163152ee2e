#pragma once
#include "MiniGames/MiniGames.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "device/Device.h"

// What a scene changes about the whole game, and gives back when it goes.
namespace MiniGames {

// The scene's music and sounds, for as long as it stands.
class AudioManagerMiniAuto : public Component {
public:
    DESCRIBE(AudioManagerMiniAuto, Component, sceneBank)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    ConfigLink<SceneAudioBankSO> sceneBank;
    int sceneBankToken = 0;
};

// Changes settings of the whole game for as long as its scene stands.
class SystemSettingsGuard : public Component {
public:
    static glm::vec3& Gravity();  // for games in which things fall

    DESCRIBE(SystemSettingsGuard, Component, overrideGravity, targetGravity, overrideOrientation, targetOrientation,
             overrideFrameRate, targetFrameRate, overrideVSync, targetVSyncCount)

protected:
    void OnCreated() override { Swap(); }
    void OnDestroyed() override { Swap(); }

private:
    void Swap();  // the targets with what is in force

    bool overrideGravity = true, overrideOrientation = true, overrideFrameRate = false, overrideVSync = false;
    glm::vec3 targetGravity{0, -9.81f, 0};
    ScreenOrientation targetOrientation = ScreenOrientation::LandscapeLeft;
    int targetFrameRate = 60, targetVSyncCount = 0;
};

}  // namespace MiniGames
