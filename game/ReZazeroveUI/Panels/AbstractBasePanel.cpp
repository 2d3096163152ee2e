/*
 * Runs the life of a panel: its one-time start, showing, hiding, pausing, input locking and
 * animations. Hooks and callbacks can call back into the panel at almost any step, so two counters
 * guard the flow. Each accepted show or hide raises the request number, and code that has called a
 * hook goes on only if the number is unchanged. The animation number does the same for
 * completions. A hide stays pending until CompleteExit, which may be reached from the exit
 * animation, a new show, a flush, disabling or destruction.
 */
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"

#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace ReZazerove {

void AbstractBasePanel::SetContextObject(PanelData context) {
    parameter = context;
    if (auto* typed = dynamic_cast<IPanelContextReceiver*>(this)) typed->ReceiveContext(context);
}

void AbstractBasePanel::StartOnce() {
    if (!First(isStarted)) return;
    state = PanelState::Inited;
    lock = &node.GetOrAdd<CanvasGroup>();
    if (!group) group = lock;
    InitializePanelExtensions();
    OnStart();
    // A show made inside OnStart has already moved the state on, and that must not be overwritten.
    if (state == PanelState::Inited) state = PanelState::Started;
}

void AbstractBasePanel::ShowPanel(bool isShow, Delegate<void()> onHiddenComplete) {
    // Stored before the early return, so a second hide during a pending one still gets its
    // callback run.
    if (!isShow && onHiddenComplete) pendingExitCallbacks.push_back(std::move(onHiddenComplete));
    if (!isShow && isExitPending) return;  // the hide that is under way takes it along
    const uint32_t request = ++requests;
    StartOnce();
    // If this call is request 1 and OnStart shows the panel again as request 2, the outer call
    // stops here and leaves the panel to the newer one.
    if (request != requests) return;
    isShow ? BeginShow(request) : BeginHide(request);
}

void AbstractBasePanel::BeginShow(uint32_t request) {
    // Set before CompleteExit, which reads the state to decide whether the node may stay active.
    state = PanelState::Running;
    KillShowAni();
    CompleteExit();
    if (request != requests) return;
    node.SetActive(true);
    OnEnter();
    // OnEnter may have hidden the panel or switched its node off; the visibility hook and
    // animation are then skipped.
    if (request != requests || !node.Active()) return;
    OnPanelVisibilityChanged(true);
    if (request == requests) PlayEnterAnimation();
}

void AbstractBasePanel::BeginHide(uint32_t request) {
    isExitPending = true;
    KillShowAni();
    // Cleared before the hooks, so GetParameter gives a default in OnPanelVisibilityChanged(false)
    // and OnExit.
    parameter = {};
    state = PanelState::Started;
    OnPanelVisibilityChanged(false);
    if (request == requests) PlayExitAnimation();
}

void AbstractBasePanel::CompleteExit() {
    // Taking the flag first makes each hide end once, even when SetActive(false) below leads back
    // here through OnDisabled.
    if (!std::exchange(isExitPending, false)) return;
    // Moved out before any hook runs, so callbacks added by a hide from within OnExit wait for
    // that hide.
    const auto callbacks = std::exchange(pendingExitCallbacks, {});
    const uint32_t request = requests;
    try {
        OnExit();
    } catch (const std::exception& error) {
        Log::Error("Panel '{}' OnExit 异常（不阻断隐藏收尾）: {}", node.Name(), error.what());
    }
    // Shown again meanwhile: by OnExit itself, or by the show that cut this hide short.
    const bool stays = IsShown() && (request != requests || callbacks.empty());
    if (!stays) node.SetActive(false);
    // A newer request may already be animating, and its state must not be reset.
    if (request == requests) RestoreShowAniState();
    for (const auto& callback : callbacks) Guarded(callback);
}

void AbstractBasePanel::FlushPendingExit() {
    if (!isExitPending) return;
    KillShowAni();
    CompleteExit();
}

void AbstractBasePanel::SetPaused(bool covered) {
    if (!IsShown()) return;
    // Pausing a paused panel can still change whether it is covered, but OnPause is called only on
    // leaving Running.
    const bool ran = std::exchange(state, PanelState::Paused) == PanelState::Running;
    isCovered = covered;
    UpdateInput();
    if (ran) OnPause();
}

void AbstractBasePanel::SetResumed() {
    if (state != PanelState::Paused) return;
    state = PanelState::Running;
    UpdateInput();
    OnResume();
}

void AbstractBasePanel::SetInputBlocked(bool blocked) {
    // Never below zero: a surplus release at 0 stays at 0, so the next block gives 1 and does
    // lock.
    inputBlockCount = std::max(0, inputBlockCount + (blocked ? 1 : -1));
    UpdateInput();
}

void AbstractBasePanel::UpdateInput() {
    if (!lock) return;
    // A panel paused without being covered still takes input.
    lock->covered = state == PanelState::Paused && isCovered;
    lock->locked = isPlayingAni || inputBlockCount > 0 || lock->covered;
}

void AbstractBasePanel::OnDisabled() {
    KillShowAni();
    CompleteExit();
    // Blocks do not outlive a disable; a request that ends later only meets the floor at zero.
    inputBlockCount = 0;
    UpdateInput();
    if (UIManager* manager = UIManager::Instance(); manager && Retired()) manager->Forget(*this);
}

void AbstractBasePanel::OnDestroyed() {
    KillShowAni();
    // A pending hide is finished before cleanup, so OnExit and the close callbacks run ahead of
    // the panel's cleanups.
    CompleteExit();
    CleanupPanelExtensions();
    if (UIManager* manager = UIManager::Instance()) manager->Forget(*this);
}

void AbstractBasePanel::OnLocalizationChanged() {
    node.EachInSubtree<ILocalizationRefreshable>(
        [](ILocalizationRefreshable& element) { Guarded([&] { element.RefreshLocalization(); }); });
}

void AbstractBasePanel::ReportMismatch(std::string_view wanted) const {
    Log::Warning("Panel '{}' 参数类型不匹配：期望 {}，实际 {}", node.Name(), wanted, parameter.TypeName());
}

// ---- Animations. Whatever ends one, its completion runs once: a newer animation or a kill raises the number first.

Tween AbstractBasePanel::PlayCustomEnterAnimation(Callback onComplete) {
    if (onComplete) onComplete();
    return {};
}
Tween AbstractBasePanel::PlayCustomExitAnimation(Callback onComplete) {
    if (onComplete) onComplete();
    return {};
}

void AbstractBasePanel::PlayEnterAnimation() {
    if (!animationConfig.HasEnter()) return UpdateInput();
    if (!group) return Log::Warning("Panel '{}' 没有设置 CanvasGroup，无法播放进入动画", node.Name());
    PlayAnimation(true);
}

void AbstractBasePanel::PlayExitAnimation() {
    if (!group || !animationConfig.HasExit()) return CompleteExit();
    PlayAnimation(false);
}

void AbstractBasePanel::PlayAnimation(bool enters) {
    isPlayingAni = true;
    UpdateInput();
    // Each run owns a number. If it is 6 and a kill raises the counter to 7, a late completion
    // sees the difference and returns. A completion that does count raises it too, so a second
    // call has no effect.
    const auto complete = [this, number = ++animation, enters] {
        if (number != animation) return;
        ++animation;
        showAni = {};
        if (enters)
            RestoreShowAniState();
        else
            CompleteExit();
    };
    const uint32_t number = animation;
    const bool custom = enters ? animationConfig.enter == EnterAnimationType::Custom
                               : animationConfig.exit == ExitAnimationType::Custom;
    Tween made = custom ? (enters ? PlayCustomEnterAnimation(complete) : PlayCustomExitAnimation(complete))
                        : (enters ? PanelAnimationPlayer::PlayEnter(*group, animationConfig, animated)
                                  : PanelAnimationPlayer::PlayExit(*group, animationConfig, animated));
    // A custom animation may have completed inside the call; storing its tween now would overwrite
    // what followed.
    if (number != animation) return;  // it is over already
    showAni = made;
    if (made.Running())
        made.OnEnded(this, complete);
    else
        complete();
}

void AbstractBasePanel::KillShowAni() {
    // Raised before Kill, so a completion set off by the kill is already out of date.
    ++animation;
    std::exchange(showAni, {}).Kill();
    RestoreShowAniState();
}

void AbstractBasePanel::RestoreShowAniState() {
    isPlayingAni = false;
    animated.Restore();
    if (group) group->SetAlpha(1);
    UpdateInput();
}

}  // namespace ReZazerove

template const engine::TypeInfo& engine::detail::TypeInfoOf<ReZazerove::AbstractBasePanel>();
