#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

// Two services that watch the screen for as long as the game runs. EnsureCreated may be called any number of times.
namespace MainGame {

// Tells the player when a screen could not be loaded.
class PanelLoadFailureTipService : public Component {
public:
    static PanelLoadFailureTipService& EnsureCreated();
    DESCRIBE(PanelLoadFailureTipService, Component)

protected:
    void OnCreated() override;

private:
    void Subscribe();
    void OnPanelLoadFailed(const std::string& panelKey, const std::string& reason);
};

class CaptureGuardOverlayPanel : public BasePanel {
public:
    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 95; }

    void ShowOverlay();
    void HideOverlay();

    DESCRIBE(CaptureGuardOverlayPanel, BasePanel)
};

// Covers the screen while it is recorded, and for a moment after a screenshot.
class CaptureGuardOverlayService : public Component {
public:
    static constexpr double ScreenshotWarningSeconds = 2;

    static CaptureGuardOverlayService& EnsureCreated();
    DESCRIBE(CaptureGuardOverlayService, Component)

protected:
    void OnCreated() override;

private:
    void OnCaptureStateChanged(bool capturing);
    void OnScreenshotDetected();
    Task WarnOfScreenshot();
    void SyncOverlay();
    void EnsureOverlayPanel();
    void OnOverlayReady(AbstractBasePanel* panel);

    Ref<CaptureGuardOverlayPanel> overlay;
    TaskHandle screenshotHideRoutine;
    bool waitingForUiManager = false, screenshotWarningActive = false;
};

}  // namespace MainGame
