/*
 * Holds pop-up actions back until the game can show them. A scene registers its ModalReadiness,
 * and its first report of readiness unlocks the gate, replays what has waited and tells the
 * listeners. Update does the same for conditions that send no signal, so it has to be called
 * regularly. ResetForLogout locks the gate again until a scene next reports ready.
 */
#include "MainGame/Push/PushDeliveryGate.h"

#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "device/Device.h"

namespace MainGame {
namespace {

Ref<PushDeliveryGate>& Latest() {
    return Application::Current().Service<Ref<PushDeliveryGate>>();
}

}  // namespace

void ModalReadiness::Register() {
    // Without a gate this does nothing, and a gate that is created later does not learn of the
    // scene.
    if (auto* gate = PushDeliveryGate::Instance()) gate->Register(*this);
}

void ModalReadiness::MarkReady() {
    // Raises the event only on the first call.
    if (First(canShowModal)) BecameModalReady();
}

void ModalReadiness::Unregister() {
    if (auto* gate = PushDeliveryGate::Instance()) gate->Unregister(*this);
}

// ---- The gate

PushDeliveryGate::PushDeliveryGate() {
    // The newest gate takes the slot, and scenes find it there.
    Latest() = this;
    Log::Info("[PushDeliveryGate] 已创建");
}

PushDeliveryGate* PushDeliveryGate::Instance() {
    return Latest().Get();
}

bool PushDeliveryGate::CanShowModal() const {
    // With no scene registered, the unlocked gate stays open; only a registered scene that is not
    // ready shuts it.
    if (!globalModalReady || (activeGate && !activeGate->CanShowModal())) return false;
    // A film has the whole screen, and would run on unseen.
    if (Device::Current().Orientation() == ScreenOrientation::LandscapeLeft) return false;
    // What opened now would go with the old scene, unseen.
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    return scenes && !scenes->IsLoading();
}

void PushDeliveryGate::CacheModalAction(Delegate<void()> action) {
    if (!action) return;
    // An open gate runs the action at once, inside the caller's own call, and an exception then
    // goes to the caller.
    if (CanShowModal()) return action();
    pendingModalActions.push_back(std::move(action));
    // Checked after the new action is in, so the oldest goes and the newest is always kept.
    if (pendingModalActions.size() > MaxPending) {
        pendingModalActions.pop_front();
        Log::Warning("[PushDeliveryGate] 弹窗缓存超 {}，淘汰最早一条", MaxPending);
    }
    Log::Info("[PushDeliveryGate] 缓存弹窗动作，待就绪回放（当前 {} 条）", pendingModalActions.size());
}

void PushDeliveryGate::Register(IScenePushGate& gate) {
    if (activeGate && activeGate != &gate) {
        Log::Warning("[PushDeliveryGate] 已有 activeGate '{}'，被 '{}' 覆盖（约定每场景仅一个门控）",
                     activeGate->SceneName(), gate.SceneName());
        activeGate->BecameModalReady.Remove({this, &PushDeliveryGate::OnSceneReady});
    }
    activeGate = &gate;
    gate.BecameModalReady.AddOnce({this, &PushDeliveryGate::OnSceneReady});
    Log::Info("[PushDeliveryGate] 注册场景门控 '{}', CanShowModal={}", gate.SceneName(),
              TrueOrFalse(gate.CanShowModal()));
    // A scene that is ready already will raise no event, so its readiness is handled here. An
    // unready one may have shut the gate, and that must be noted for the next opening to count.
    gate.CanShowModal() ? OnSceneReady() : CheckTransition();
}

void PushDeliveryGate::Unregister(IScenePushGate& gate) {
    // A scene that was replaced may leave late, and must not take its successor's place away.
    if (activeGate != &gate) return;
    gate.BecameModalReady.Remove({this, &PushDeliveryGate::OnSceneReady});
    activeGate = nullptr;
    Log::Info("[PushDeliveryGate] 注销场景门控 '{}'", gate.SceneName());
    CheckTransition();
}

void PushDeliveryGate::Update() {
    // The waiting actions run before the listeners hear of the opening.
    if (CanShowModal()) Replay();
    CheckTransition();
}

void PushDeliveryGate::ResetForLogout() {
    // The scene that the player leaves must not open it again.
    if (activeGate) activeGate->BecameModalReady.Remove({this, &PushDeliveryGate::OnSceneReady});
    globalModalReady = false;
    pendingModalActions.clear();
    CheckTransition();
}

void PushDeliveryGate::OnSceneReady() {
    Unlock();
    Update();
}

void PushDeliveryGate::Unlock() {
    if (First(globalModalReady)) Log::Info("[PushDeliveryGate] 全局 modalReady=true（不可逆），放行缓存弹窗");
}

void PushDeliveryGate::Replay() {
    if (pendingModalActions.empty()) return;
    Log::Info("[PushDeliveryGate] 场景可弹窗，回放 {} 条缓存弹窗动作", pendingModalActions.size());
    // The list is emptied before the first action runs, so an action that caches another does not
    // disturb the loop. Each is caught by itself, and the ones behind it still run.
    for (const Delegate<void()>& action : std::exchange(pendingModalActions, {})) {
        try {
            action();
        } catch (...) {
            Log::Error("[PushDeliveryGate] 回放弹窗动作异常: {}", CaughtError());
        }
    }
}

void PushDeliveryGate::CheckTransition() {
    const bool isAllowed = CanShowModal();
    // The new state is stored in every case, but only a change from shut to open is told. Shut,
    // open, open, shut, open raises the event twice.
    if (std::exchange(wasAllowed, isAllowed) || !isAllowed) return;
    ModalBecameAllowed.Raise([] { Log::Error("[PushDeliveryGate] ModalBecameAllowed 回调异常: {}", CaughtError()); });
}

}  // namespace MainGame
