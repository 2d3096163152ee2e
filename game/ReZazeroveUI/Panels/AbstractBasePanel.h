#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ReZazeroveUI/Panels/PanelAnimation.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ui/Canvas.h"

namespace ReZazerove {

enum class UILayerType : int32_t { Panel, Window, Global, Tip };
DESCRIBE_ENUM(UILayerType, Panel, Window, Global, Tip)

enum class PanelState : int32_t {
    None,     // never started
    Inited,   // its one-time start is running
    Started,  // not visible
    Running,
    Paused,  // shown, but covered
};

struct WindowConfig {
    bool draggable = false;
    bool pauseUnderlyingPanel = true;
    bool alwaysOnTop = false;
    DESCRIBE(WindowConfig, Record, draggable, pauseUnderlyingPanel, alwaysOnTop)
};

// For a panel that wants to know when it has been loaded ahead and waits out of sight.
class IPreloadablePanel {
public:
    virtual ~IPreloadablePanel() = default;
    virtual void OnPanelPreloaded() = 0;
};

// Every screen is one of these. The panel manager shows, covers, hides and destroys it; a screen overrides hooks.
//
//   show:  a pending hide ends (OnExit) → active → OnEnter → OnPanelVisibilityChanged(true) → enter animation
//   hide:  OnPanelVisibilityChanged(false) → exit animation → OnExit → inactive → close callbacks
//
// Hooks and callbacks may show, hide and close panels again, this one included. A panel that moves, is covered or is
// locked keeps the taps that land on it and does nothing with them. A top page frames the ordinary ones: they pause
// one another without covering.
class AbstractBasePanel : public Component {
public:
    static constexpr bool HasRectangle = true;
    using Callback = std::function<void()>;

    const std::string& PanelKey() const { return panelKey; }
    PanelState State() const { return state; }
    virtual UILayerType Layer() const { return layer; }
    virtual bool IsTopPanel() const { return isTopPanel; }  // stays above the other pages
    virtual int RenderSortingOrder() const { return 0; }    // above 0: a drawing order of its own
    const WindowConfig& Window() const { return windowConfig; }
    const PanelAnimationConfig& AnimationConfig() const { return animationConfig; }
    void SetAnimationConfig(const PanelAnimationConfig& value) { animationConfig = value; }
    bool IsPlayingAnimation() const { return isPlayingAni; }

    // Counted. A screen locks itself during a request.
    void SetInputBlocked(bool blocked);
    bool IsInputBlocked() const { return inputBlockCount > 0; }

    // Keeps it for GetParameter and, in a panel that is an IPanelContext, hands it to SetContext.
    virtual void SetContextObject(PanelData context);
    // What the last show brought; the default when it was nothing, or something else (which is logged).
    template <class T>
    T GetParameter() const {
        if (const T* value = parameter.As<T>()) return *value;
        if (parameter) ReportMismatch(NameOf<T>());
        return T();
    }

    // Cuts a hide short that is under way.
    void FlushPendingExit();
    // Every localized element below, hidden ones included.
    virtual void OnLocalizationChanged();

    DESCRIBE(AbstractBasePanel, Component, group, layer, windowConfig, animationConfig, isTopPanel)

protected:
    virtual void OnStart() {}  // once, before the first OnEnter
    virtual void OnEnter() {}
    virtual void OnExit() {}
    virtual void OnPause() {}
    virtual void OnResume() {}
    virtual void InitializePanelExtensions() {}
    virtual void OnPanelVisibilityChanged(bool) {}
    virtual void CleanupPanelExtensions() {}
    // An animation of the panel's own. It returns its tween, or calls `onComplete` itself and returns none.
    virtual Tween PlayCustomEnterAnimation(Callback onComplete);
    virtual Tween PlayCustomExitAnimation(Callback onComplete);

    // Panels that override these call them too.
    void OnFirstFrame() override { StartOnce(); }
    void OnDisabled() override;
    void OnDestroyed() override;

    Ref<CanvasGroup> group;  // what the animations move; the whole panel unless its file names another

private:
    friend class UIManager;
    void ShowPanel(bool isShow, Delegate<void()> onHiddenComplete = {});
    bool IsShown() const { return state == PanelState::Running || state == PanelState::Paused; }
    void SetPaused(bool covered);
    void SetResumed();
    void SetRuntimeLayer(UILayerType value) { layer = value; }

    void StartOnce();
    void BeginShow(uint32_t request);
    void BeginHide(uint32_t request);
    void CompleteExit();
    void PlayEnterAnimation();
    void PlayExitAnimation();
    void PlayAnimation(bool enters);
    void KillShowAni();
    void RestoreShowAniState();
    void UpdateInput();
    void ReportMismatch(std::string_view wanted) const;

    std::string panelKey;
    UILayerType layer = UILayerType::Panel;
    WindowConfig windowConfig;
    PanelAnimationConfig animationConfig;
    PanelState state = PanelState::None;
    PanelData parameter;
    Ref<CanvasGroup> lock;
    Tween showAni;
    PanelAnimationRecord animated;
    std::vector<Delegate<void()>> pendingExitCallbacks;
    int inputBlockCount = 0;
    uint32_t requests = 0;   // shows and hides: one that a hook makes ends the one that called the hook
    uint32_t animation = 0;  // the completion of an older one means nothing
    bool isTopPanel = false, isPlayingAni = false, isExitPending = false, isStarted = false, isCovered = false;
};

}  // namespace ReZazerove

extern template const engine::TypeInfo& engine::detail::TypeInfoOf<ReZazerove::AbstractBasePanel>();
