#include "ReZazeroveUI/Panels/AbstractBasePanel.h"

#include "ReZazerove/DebugLogger.h"
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"

namespace ReZazerove {

void AbstractBasePanel::StartOnce() {
    if (std::exchange(isStarted, true)) return;
    state = PanelState::Inited;
    if (!group) group = node.Get<CanvasGroup>();
    InitializePanelExtensions();
    OnStart();
    state = PanelState::Started;
}

void AbstractBasePanel::ShowPanel(bool isShow, Callback onHiddenComplete) {
    StartOnce();
    if (isShow) {
        state = PanelState::Running;
        KillShowAni();
        CompleteExit();
        node.SetActive(true);
        OnEnter();
        // A screen may have closed itself in OnEnter; then it stays closed.
        if (isExitPending || !node.Active()) return;
        state = PanelState::Running;
        OnPanelVisibilityChanged(true);
        PlayEnterAnimation();
    } else if (isExitPending) {
        if (onHiddenComplete) pendingExitCallbacks.push_back(std::move(onHiddenComplete));
    } else {
        isExitPending = true;
        pendingExitCallbacks.clear();
        if (onHiddenComplete) pendingExitCallbacks.push_back(std::move(onHiddenComplete));
        KillShowAni();
        parameter = {};
        state = PanelState::Started;
        OnPanelVisibilityChanged(false);
        PlayExitAnimation();
    }
}

void AbstractBasePanel::CompleteExit() {
    if (!std::exchange(isExitPending, false)) return;
    const auto callbacks = std::exchange(pendingExitCallbacks, {});
    try {
        OnExit();
    } catch (const std::exception& error) {
        DebugLogger::LogError("Panel '" + node.Name() + "' OnExit 异常（不阻断隐藏收尾）: " + error.what());
    }
    if (callbacks.empty() && state != PanelState::Started) return RestoreShowAniState();  // shown again meanwhile
    node.SetActive(false);
    RestoreShowAniState();
    for (const Callback& callback : callbacks) callback();
}

void AbstractBasePanel::FlushPendingExit() {
    if (!isExitPending) return;
    KillShowAni();
    CompleteExit();
}

void AbstractBasePanel::SetPaused() {
    if (state != PanelState::Running) return;
    state = PanelState::Paused;
    UpdateInput();
    OnPause();
}

void AbstractBasePanel::SetResumed() {
    if (state != PanelState::Paused) return;
    state = PanelState::Running;
    UpdateInput();
    OnResume();
}

void AbstractBasePanel::SetInputBlocked(bool blocked) {
    inputBlockCount = std::max(0, inputBlockCount + (blocked ? 1 : -1));
    UpdateInput();
}

void AbstractBasePanel::UpdateInput() {
    if (group) group->locked = isPlayingAni || inputBlockCount > 0 || state == PanelState::Paused;
}

void AbstractBasePanel::OnDisabled() {
    KillShowAni();
    CompleteExit();
    inputBlockCount = 0;
    UpdateInput();
}

void AbstractBasePanel::OnDestroyed() {
    KillShowAni();
    CompleteExit();
    CleanupPanelExtensions();
}

void AbstractBasePanel::OnLocalizationChanged() {
    node.EachInSubtree<ILocalizationRefreshable>(
        [](ILocalizationRefreshable& element) { element.RefreshLocalization(); });
}

void AbstractBasePanel::ReportMismatch(std::string_view wanted) const {
    DebugLogger::LogWarning("Panel '" + node.Name() + "' 参数类型不匹配：期望 " + std::string(wanted) + "，实际 " +
                            std::string(parameter.TypeName()));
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
    if (!group) return DebugLogger::LogWarning("Panel '" + node.Name() + "' 没有设置 CanvasGroup，无法播放进入动画");
    PlayAnimation(true);
}

void AbstractBasePanel::PlayExitAnimation() {
    if (!group || !animationConfig.HasExit()) return CompleteExit();
    PlayAnimation(false);
}

void AbstractBasePanel::PlayAnimation(bool enters) {
    isPlayingAni = true;
    UpdateInput();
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
    if (number != animation) return;  // it is over already
    showAni = made;
    if (made.Running())
        made.OnEnded(this, complete);
    else
        complete();
}

void AbstractBasePanel::KillShowAni() {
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
