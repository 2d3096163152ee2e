#pragma once
#include "MainGame/Services/Push/PushDeliveryGate.h"
#include "core/Component.h"

namespace MainGame {

// Builds "MainScene" each time that it is entered, and lifts the loading mask when there is something to see.
class MainGameEntry : public Component {
public:
    static constexpr const char* ReadinessKey = "MainSceneReady";

    DESCRIBE(MainGameEntry, Component)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    void BuildScene();
    Task StartOnboardingRoutine();
    void ShowMainSceneOnly();
    void FollowSceneParameters();
    void ReleasePopups();
    void MarkSceneReady();

    ModalReadiness modal{"MainScene"};
    bool readinessMarked = false;
};

}  // namespace MainGame
