#pragma once
#include <deque>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/IModalGate.h"

namespace MainGame {

// A scene's word on whether pop-ups may show in it.
class IScenePushGate : public Object {
public:
    virtual const std::string& SceneName() const = 0;  // for the log
    virtual bool CanShowModal() const = 0;
    Event<> BecameModalReady;
};

// The usual one, as a member of whatever runs a scene. Without a delivery gate it has no effect.
//
//     ModalReadiness popups{"咖啡厅"};
//     void OnEnabled() override { popups.Register(), popups.MarkReady(); }
//     void OnDisabled() override { popups.Unregister(); }
class ModalReadiness final : public IScenePushGate {
public:
    explicit ModalReadiness(std::string sceneName) : sceneName(std::move(sceneName)) {}

    void Register();
    void MarkReady();  // for good
    void Unregister();

    const std::string& SceneName() const override { return sceneName; }
    bool CanShowModal() const override { return canShowModal; }

private:
    std::string sceneName;
    bool canShowModal = false;
};

// Pushes come at any moment; their pop-ups wait for a good one. It is open once a scene of this login has been ready,
// except while the scene in play is not, while scenes change, and while the phone lies on its side.
class PushDeliveryGate final : public IModalGate {
public:
    static constexpr size_t MaxPending = 50;

    PushDeliveryGate();
    static PushDeliveryGate* Instance();  // the latest, until it is gone

    bool CanShowModal() const override;
    // Runs it now, or when the gate opens. Beyond MaxPending the oldest is dropped.
    void CacheModalAction(Delegate<void()> action);

    void Register(IScenePushGate& gate);  // in place of another
    void Unregister(IScenePushGate& gate);
    void Update();  // each frame: nobody tells it of a change of scenes
    // Closed again until a scene becomes ready, and nothing waits.
    void ResetForLogout();

private:
    void OnSceneReady();
    void Unlock();
    void Replay();
    void CheckTransition();

    std::deque<Delegate<void()>> pendingModalActions;
    Ref<IScenePushGate> activeGate;
    bool globalModalReady = false, wasAllowed = false;
};

}  // namespace MainGame
