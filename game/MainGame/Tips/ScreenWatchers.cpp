/*
 * Keeps two long-lived services and the panel that one of them drives. The first turns a failed
 * panel load into a floating tip. The second listens to the capture guard, and its events end in
 * SyncOverlay, which shows or hides the cover by the present state. Both can be created before the
 * UIManager exists and wait for it through WhenReady.
 */
#include "MainGame/Tips/ScreenWatchers.h"

#include "MainGame/Tips/FloatingTip.h"
#include "ReZazerove/PersistentServices.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/ScreenCaptureGuard.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {

// Looks in the world first, so repeated calls give the same service. Only a newly created one is
// registered, and without a container it still works but is not registered.
template <class Service>
static Service& EnsureService() {
    if (Service* service = Application::Current().world.First<Service>()) return *service;
    auto& service = PersistentServices::Create<Service>(std::string(NameOf<Service>()));
    if (IServiceContainer* container = ServiceContainer::DefaultOrNull()) container->Register(&service);
    return service;
}

// ---- PanelLoadFailureTipService

PanelLoadFailureTipService& PanelLoadFailureTipService::EnsureCreated() {
    return EnsureService<PanelLoadFailureTipService>();
}

void PanelLoadFailureTipService::OnCreated() {
    UIManager::WhenReady({this, &PanelLoadFailureTipService::Subscribe});
    Log::Info("[PanelLoadFailureTip] 初始化完成（等待 UIManager 就绪后订阅面板加载失败事件）");
}

void PanelLoadFailureTipService::Subscribe() {
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelLoadFailed.AddOnce({this, &PanelLoadFailureTipService::OnPanelLoadFailed});
}

void PanelLoadFailureTipService::OnPanelLoadFailed(const std::string& panelKey, const std::string& reason) {
    Log::Warning("[PanelLoadFailureTip] 面板加载失败: key={}{}", panelKey, reason.empty() ? "" : "，原因：" + reason);
    // The tip is a panel too: its own failure would call for it again.
    if (panelKey != FloatingTip::RegistryKey) FloatingTip::Show(GetText("资源加载失败，请检查网络后重试"));
}

// ---- The cover

void CaptureGuardOverlayPanel::ShowOverlay() {
    // The place is set before the early return, so that a cover already showing is put there again
    // too.
    node.SetPlace(-1);
    if (node.Active()) return;
    node.SetActive(true);
    Log::Info("[CaptureGuardOverlayPanel] 遮挡显示");
}

void CaptureGuardOverlayPanel::HideOverlay() {
    if (!node.Active()) return;
    node.SetActive(false);
    Log::Info("[CaptureGuardOverlayPanel] 遮挡隐藏");
}

CaptureGuardOverlayService& CaptureGuardOverlayService::EnsureCreated() {
    return EnsureService<CaptureGuardOverlayService>();
}

void CaptureGuardOverlayService::OnCreated() {
    ScreenCaptureGuard& guard = ScreenCaptureGuard::Instance();
    guard.OnCaptureStateChanged.Add({this, &CaptureGuardOverlayService::OnCaptureStateChanged});
    guard.OnScreenshotDetected.Add({this, &CaptureGuardOverlayService::OnScreenshotDetected});
    Log::Info("[CaptureGuardOverlayService] 初始化完成，当前录屏中={}", guard.IsCapturing);
    // A recording may have begun before this service did, and no change would then be announced
    // for it. This call also asks for the cover ahead of need.
    SyncOverlay();
}

void CaptureGuardOverlayService::OnCaptureStateChanged(bool capturing) {
    Log::Info("[CaptureGuardOverlayService] {}", capturing ? "检测到录屏/镜像开始" : "检测到录屏/镜像结束");
    SyncOverlay();
}

void CaptureGuardOverlayService::OnScreenshotDetected() {
    Log::Info("[CaptureGuardOverlayService] 检测到截屏，短暂显示遮挡警示（截图内容已生成，无法拦截）");
    // The older countdown has to stop, or it would clear the flag for the newer screenshot. With
    // screenshots at 0 and 1.5 seconds the warning lasts until 3.5, not until 2.
    screenshotHideRoutine.Stop();
    screenshotHideRoutine = Start(WarnOfScreenshot());
}

Task CaptureGuardOverlayService::WarnOfScreenshot() {
    screenshotWarningActive = true;
    SyncOverlay();
    co_await Seconds(ScreenshotWarningSeconds, Clock::Real);
    screenshotWarningActive = false;
    SyncOverlay();
}

// Works out the cover from both reasons each time instead of trusting the event that called it, so
// the end of one reason cannot uncover the screen while the other holds. Without a panel it only
// asks for one, and OnOverlayReady comes back here.
void CaptureGuardOverlayService::SyncOverlay() {
    if (!overlay) return EnsureOverlayPanel();
    const bool covers = ScreenCaptureGuard::Instance().IsCapturing || screenshotWarningActive;
    covers ? overlay->ShowOverlay() : overlay->HideOverlay();
}

void CaptureGuardOverlayService::EnsureOverlayPanel() {
    if (UIManager* panels = UIManager::Instance()) {
        waitingForUiManager = false;
        panels->EnsurePanelReady(Key(PanelType::CaptureGuardOverlayPanel),
                                 {this, &CaptureGuardOverlayService::OnOverlayReady});
    } else if (First(waitingForUiManager)) {
        // Queued once, however many syncs come before the manager does. The callback returns to
        // SyncOverlay, which then requests the panel.
        UIManager::WhenReady({this, &CaptureGuardOverlayService::SyncOverlay});
    }
}

void CaptureGuardOverlayService::OnOverlayReady(AbstractBasePanel* panel) {
    overlay = dynamic_cast<CaptureGuardOverlayPanel*>(panel);
    // The cast gives null for a missing panel and for one of another type. Returning here also
    // keeps SyncOverlay from requesting the panel again at once.
    if (!overlay)
        return Log::Error("[CaptureGuardOverlayService] 遮挡面板加载失败: key={}",
                          Key(PanelType::CaptureGuardOverlayPanel));
    Log::Info("[CaptureGuardOverlayService] 遮挡面板已就绪（隐藏待命）");
    // Recording or the warning may have begun or ended while the panel loaded.
    SyncOverlay();
}

REGISTER(PanelLoadFailureTipService, CaptureGuardOverlayPanel, CaptureGuardOverlayService)

}  // namespace MainGame
