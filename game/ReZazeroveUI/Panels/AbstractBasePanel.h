#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ReZazeroveUI/Panels/PanelAnimation.h"
#include "ReZazeroveUI/Panels/PanelData.h"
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

// Every screen is one of these. The panel manager shows, covers, hides and destroys it; a screen overrides hooks.
//
//   show:  a pending hide ends (OnExit) → active → OnEnter → OnPanelVisibilityChanged(true) → enter animation
//   hide:  OnPanelVisibilityChanged(false) → exit animation → OnExit → inactive → close callbacks
//
// Hooks and callbacks may show, hide and close panels again, this one included. A panel that moves, is covered or is
// locked keeps the taps that land on it and does nothing with them.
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

    virtual void SetContextObject(PanelData context) { parameter = std::move(context); }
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

    Ref<CanvasGroup> group;

private:
    friend class UIManager;
    void ShowPanel(bool isShow, Callback onHiddenComplete = nullptr);
    void SetPaused();
    void SetResumed();
    void SetRuntimeLayer(UILayerType value) { layer = value; }

    void StartOnce();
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
    Tween showAni;
    PanelAnimationRecord animated;
    std::vector<Callback> pendingExitCallbacks;
    int inputBlockCount = 0;
    uint32_t animation = 0;  // the completion of an older one means nothing
    bool isTopPanel = false, isPlayingAni = false, isExitPending = false, isStarted = false;
};

}  // namespace ReZazerove
