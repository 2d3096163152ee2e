#pragma once
#include <optional>
#include <string>

#include "MainGame/Login/LoginPanelService.h"
#include "MainGame/MainGame.h"
#include "MainGame/Session/MainGamePreloadFlow.h"
#include "boot/StartScreen.h"
#include "core/Application.h"
#include "core/Component.h"

namespace MainGame {

// Leads through "LoadingScene": makes tables and services ready, opens the login, and goes on to the main scene once
// the player is in and everything for him is loaded.
class LoadingSceneEntry : public Component {
public:
    DESCRIBE(LoadingSceneEntry, Component, mainSceneName, screen)

protected:
    void OnFirstFrame() override { Start(Begin()); }

private:
    Task Begin();
    Task NoteFirstFrame(double startedAt);
    Task LoadTables();
    void RegisterServices();
    void PreloadEnergyPanel();
    Task OpenLoginPanel();

    void OnLoginCompleted(const LoginCompletedSignal& signal);
    void PreloadOnboardingProgress();
    void OnLoadingFinished(const LoadingFinishedSignal& signal);
    void SwitchToMainScene();
    void OnPreloadFailed(const PreloadFailedSignal& signal);

    std::string mainSceneName = "MainScene";
    MainGamePreloadFlow preloadFlow{*this};
    Ref<Boot::StartScreen> screen;
};

}  // namespace MainGame
