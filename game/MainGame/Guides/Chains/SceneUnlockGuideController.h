#pragma once
#include "MainGame/MainGame.h"
#include "core/Component.h"

namespace MainGame {

class SceneUnlockPushHandler;

// Shows on the map each venue that the server has unlocked, as soon as the player can look: after a chain, a story or
// the reward of the task that has opened it. What was unlocked while he was away is shown when he comes home.
class SceneUnlockGuideController : public Component {
public:
    static constexpr double PanelReadyWaitSeconds = 30;

    // The one on the host's node; only the first call with a handler sets it up.
    static SceneUnlockGuideController* Register(Component* host, SceneUnlockPushHandler* handler);
    void Initialize(SceneUnlockPushHandler* handler);

    DESCRIBE(SceneUnlockGuideController, Component)

private:
    void GuideIfAnyWaits();
    Task GuideWhenReady();
    void ConsumePending();

    Ref<SceneUnlockPushHandler> pushHandler;
    TaskHandle guiding;
};

}  // namespace MainGame
