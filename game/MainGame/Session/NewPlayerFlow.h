#pragma once
#include "MainGame/MainGame.h"
#include "assets/AssetType.h"
#include "core/Component.h"

namespace MainGame {

class SelectCharacterPanel;

// The first minutes of an account: the rebirth cut-scene, and behind it, without a visible cut, the making of a
// character. That ends with CharacterSelectionConfirmedSignal.
class NewPlayerFlow : public Component {
public:
    // `onSomethingToSee` is called as soon as the loading mask may go, perhaps more than once.
    void Begin(const AssetReference<Template>& cutscene, Delegate<void()> onSomethingToSee);

    DESCRIBE(NewPlayerFlow, Component)

private:
    enum class Entrance { Animated, Deferred };
    static constexpr double LongestWaitForCutscene = 5;

    Task SceneReadyTimeoutRoutine();
    void OnFirstTimelineReady();
    void StopWaiting();
    void OnRebirthPrepareNextView(const Delegate<void()>& ready);
    void OnRebirthComplete();
    Task OpenSelectCharacterPanel(Entrance entrance, Delegate<void()> onOver = {});

    Delegate<void()> markSceneReady;
    TaskHandle readyTimeoutRoutine, opening;
    Ref<Node> waitingSign;
    Ref<SelectCharacterPanel> rebirthSelectionPanel;  // shown behind the cut-scene
};

// For a main scene that cannot go on: says so, and offers to load everything again.
void OfferToEnterAgain();

}  // namespace MainGame
