/*
 * Adds to every panel the optional click sounds and click reports, page reports, cleanups at
 * destruction, and shortcuts to the panel and scene managers. The base class drives the first
 * part: buttons are wired during the one-time start, visibility changes are reported on each show
 * and hide, and cleanups run when the panel is destroyed. The shortcuts check their names and
 * forward to a manager, and do nothing more when that manager does not exist.
 */
#include "ReZazeroveUI/Panels/BasePanel.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

namespace ReZazerove {

void BasePanel::InitializePanelExtensions() {
    // Runs once, before OnStart. With both flags off no button is wired, so turning one on later
    // has no effect.
    if (!AddClickAudioForBtns && !AddClickEventForBtns) return;
    // Only buttons present at this moment are wired; those a panel creates in OnStart or later get
    // neither sound nor report.
    node.EachInSubtree<Button>([this](Button& button) {
        button.clicked.Add({this, [this] {
                                // The flags are read at each click, so a wired panel can still
                                // switch either one.
                                if (AddClickAudioForBtns) PlayClickSound();
                                if (AddClickEventForBtns) ReportClickEvent();
                            }});
    });
}

// Sent after OnEnter on a show and before the exit animation on a hide. An override that does not
// call this one drops the page report.
void BasePanel::OnPanelVisibilityChanged(bool isShow) {
    OrderedMap<std::string> report;
    report["page_name"] = node.Name();
    report["state"] = isShow ? "enter" : "exit";
    PlatformBridge::Instance().ReportCustomEvent("page_event", report);
}

void BasePanel::CleanupPanelExtensions() {
    // Emptied first, so a cleanup that registers another cannot disturb the loop. Registered as A,
    // B, C, they run C, B, A.
    auto cleanups = std::exchange(destroyCleanups, {});
    for (auto cleanup = cleanups.rbegin(); cleanup != cleanups.rend(); ++cleanup) {
        try {
            (*cleanup)();
        } catch (const std::exception& error) {
            Log::Error("Panel '{}' 清理订阅时发生异常: {}", node.Name(), error.what());
        }
    }
}

void BasePanel::PlayClickSound() {
    PlayUISound("clickUI");
}

void BasePanel::ReportClickEvent() {
    // The button name comes from the interface's current selection, not from the button that
    // fired, and is "Unknown" when nothing is selected.
    const Node* selected = Application::Current().Service<Interface>().pointers.Selected();
    OrderedMap<std::string> report;
    report["page"] = node.Name();
    report["btn"] = selected ? selected->Name() : "Unknown";
    PlatformBridge::Instance().ReportCustomEvent("btn_event", report);
}

// ---- Short ways

void BasePanel::ClosePage() {
    // Closes by the key the panel is managed under, which is separate from the node name used in
    // the reports.
    if (UIManager* manager = UIManager::Instance()) manager->Close(PanelKey());
}

void BasePanel::ClosePageByName(const std::string& panelName) {
    if (panelName.empty()) return Log::Warning("ClosePageByName: panelName 为空");
    if (UIManager* manager = UIManager::Instance()) manager->Close(panelName);
}

void BasePanel::OpenPanelByPanelName(const std::string& panelName) {
    if (panelName.empty()) return Log::Warning("OpenPanelByPanelName: panelName 为空");
    if (UIManager* manager = UIManager::Instance()) manager->Show(panelName);
}

void BasePanel::LoadPanelByPanelName(const std::string& panelName) {
    if (panelName.empty()) return Log::Warning("LoadPanelByPanelName: panelName 为空");
    if (UIManager* manager = UIManager::Instance()) manager->LoadPanel(panelName);
}

void BasePanel::ReleaseSelf() {
    // Without a key the manager could not be told which panel to release, so this only logs.
    if (PanelKey().empty()) return Log::Warning("ReleaseSelf: PanelKey 未设置，无法释放: {}", node.Name());
    if (UIManager* manager = UIManager::Instance()) manager->ReleasePanel(PanelKey());
}

void BasePanel::JumpToScene(const std::string& sceneName, const SceneParameters& sceneParams) {
    if (sceneName.empty()) return Log::Warning("JumpToScene: sceneName 为空");
    Log::Info("BasePanel '{}': 请求同步切换到场景 '{}'，参数数量={}。", node.Name(), sceneName, sceneParams.size());
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->LoadScene(sceneName, sceneParams);
}

TaskHandle BasePanel::JumpToSceneAsync(const std::string& sceneName, const std::string& transitionAnimation,
                                       const SceneParameters& sceneParams) {
    // The comma logs and then yields an empty handle. A missing scene manager gives the same empty
    // handle, so callers cannot tell the two apart by the result.
    if (sceneName.empty()) return Log::Warning("JumpToSceneAsync: sceneName 为空"), TaskHandle();
    Log::Info("BasePanel '{}': 请求异步切换到场景 '{}'，过渡='{}'，参数数量={}。", node.Name(), sceneName,
              transitionAnimation.empty() ? "None" : transitionAnimation, sceneParams.size());
    auto* scenes = SceneTransitionManager::Instance();
    return scenes ? scenes->LoadSceneAsync(sceneName, transitionAnimation, sceneParams) : TaskHandle();
}

REGISTER(BasePanel)

}  // namespace ReZazerove

// The header declares this instantiation extern, so the definition has to be provided here once
// for all users of the header.
template const engine::TypeInfo& engine::detail::TypeInfoOf<ReZazerove::BasePanel>();
