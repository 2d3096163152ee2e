/*
 * Forwards static calls by panel name to the one UIManager, and gives a plain answer when there is
 * none. Calls that would load or show something go through ManagerFor, which logs the missing
 * manager; closing, releasing and asking stay silent and give false, null or nothing. No state is
 * kept here between calls.
 */
#include "ReZazeroveUI/Panels/Panels.h"

#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Log.h"

namespace ReZazerove {

// For what would otherwise be lost without a word.
static UIManager* ManagerFor(const PanelName& panel) {
    UIManager* manager = UIManager::Instance();
    // While the application quits, the manager may be gone already, so its absence is not worth an
    // error then.
    if (!manager && !Application::Current().Quitting())
        Log::Error("[PanelType] {} was asked for before there is a UIManager", panel.key);
    return manager;
}

void Panels::Load(const PanelName& panel, PanelData parameter) {
    if (UIManager* manager = ManagerFor(panel)) manager->LoadPanel(panel.key, std::move(parameter));
}

bool Panels::Close(const PanelName& panel, Delegate<void()> onClosed) {
    UIManager* manager = UIManager::Instance();
    // Without a manager `onClosed` is dropped uncalled, just as for a panel that is not shown.
    return manager && manager->Close(panel.key, std::move(onClosed));
}

void Panels::Show(const PanelName& panel, PanelData data) {
    if (UIManager* manager = ManagerFor(panel)) manager->Show(panel.key, std::move(data));
}

void Panels::ShowAsWindow(const PanelName& panel, PanelData data) {
    if (UIManager* manager = ManagerFor(panel)) manager->ShowAsWindow(panel.key, std::move(data));
}

void Panels::ShowAsGlobal(const PanelName& panel, PanelData data) {
    if (UIManager* manager = ManagerFor(panel)) manager->ShowGlobal(panel.key, std::move(data));
}

void Panels::Preload(const PanelName& panel) {
    if (UIManager* manager = ManagerFor(panel)) manager->PreloadPanel(panel.key);
}

TaskHandle Panels::PreloadAsync(const PanelName& panel, Delegate<void(AbstractBasePanel*)> onLoaded) {
    if (UIManager* manager = ManagerFor(panel)) return manager->PreloadPanelAsync(panel.key, std::move(onLoaded));
    // Whoever waits is answered here too, with none and before this returns; the empty handle
    // leaves nothing to await.
    onLoaded(nullptr);
    return {};
}

void Panels::Release(const PanelName& panel) {
    if (UIManager* manager = UIManager::Instance()) manager->ReleasePanel(panel.key);
}

bool Panels::IsPresent(const PanelName& panel) {
    const UIManager* manager = UIManager::Instance();
    return manager && manager->IsPanelPresent(panel.key);
}

bool Panels::IsInStack(const PanelName& panel) {
    const UIManager* manager = UIManager::Instance();
    return manager && manager->IsPanelInStack(panel.key);
}

AbstractBasePanel* Panels::Get(const PanelName& panel) {
    const UIManager* manager = UIManager::Instance();
    return manager ? manager->GetPanel(panel.key) : nullptr;
}

void Panels::WarnOfUnmarked(std::string_view enumeration) {
    // Only a warning: the caller goes on as if the enumeration were marked.
    Log::Warning("[PanelType] '{}' 未标记 [UIPanelType]，可能为误调用。请为该枚举添加 [UIPanelType] 特性。",
                 enumeration);
}

}  // namespace ReZazerove
