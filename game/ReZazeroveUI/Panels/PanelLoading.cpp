#include <algorithm>

#include "ReZazerove/DebugLogger.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Unicode.h"

// From a panel's key to a living panel. A key has at most one load under way; whoever asks meanwhile joins it.
namespace ReZazerove {

// ---- Providers

void UIManager::RegisterPanelAssetProvider(std::shared_ptr<IPanelAssetProvider> provider) {
    if (!provider || std::find(providers.begin(), providers.end(), provider) != providers.end()) return;
    DebugLogger::Log("UIManager: 注册页面资源提供者 " + std::string(provider->Name()) +
                     "，Priority=" + std::to_string(provider->Priority()) + "。");
    providers.push_back(std::move(provider));
    std::stable_sort(providers.begin(), providers.end(),
                     [](const auto& a, const auto& b) { return a->Priority() > b->Priority(); });
}

bool UIManager::UnregisterPanelAssetProvider(const std::shared_ptr<IPanelAssetProvider>& provider) {
    if (!std::erase(providers, provider)) return false;
    DebugLogger::Log("UIManager: 注销页面资源提供者 " + std::string(provider->Name()) + "。");
    return true;
}

std::shared_ptr<IPanelAssetProvider> UIManager::ResolvePanelAssetProvider(const std::string& panelKey) const {
    for (const auto& provider : providers)
        if (provider->CanLoad(panelKey)) return provider;
    return nullptr;
}

// ---- Requests

void UIManager::LoadPanel(const std::string& panelKey, PanelData parameter) {
    BeginPanelLoad(panelKey, {true, std::move(parameter), nullptr}, true);
}
TaskHandle UIManager::LoadPanelAsync(const std::string& panelKey, PanelData parameter) {
    return BeginPanelLoad(panelKey, {true, std::move(parameter), nullptr}, false);
}
void UIManager::PreloadPanel(const std::string& panelKey) {
    BeginPanelLoad(panelKey, {}, true);
}
TaskHandle UIManager::PreloadPanelAsync(const std::string& panelKey, Loaded onLoaded) {
    return BeginPanelLoad(panelKey, {false, {}, std::move(onLoaded)}, false);
}

UIManager::Panel* UIManager::EnsureGlobal(const std::string& panelKey) {
    if (panelKey.empty()) return nullptr;
    if (!GetPanel(panelKey)) PreloadPanel(panelKey);
    return GetPanel(panelKey);
}

void UIManager::EnsurePanelReady(const std::string& panelKey, const Loaded& onReady) {
    if (!onReady) return;
    if (panelKey.empty()) return onReady(nullptr);
    if (Panel* panel = GetPanel(panelKey)) return onReady(panel);
    BeginPanelLoad(panelKey,
                   {false,
                    {},
                    [panelKey, onReady](Panel*) {
                        UIManager* manager = Instance();
                        onReady(manager ? manager->GetPanel(panelKey) : nullptr);
                    }},
                   false);
}

bool UIManager::IsPanelPreloaded(const std::string& panelKey) const {
    const auto record = records.find(panelKey);
    return record != records.end() && record->second.instance && record->second.wasPreloaded &&
           !record->second.instance->node.Active();
}

TaskHandle UIManager::BeginPanelLoad(const std::string& panelKey, Request request, bool synchronous) {
    if (IsBlank(panelKey)) {
        DebugLogger::LogWarning(synchronous ? "UIManager.BeginPanelLoad: panelKey 为空"
                                            : "UIManager.BeginPanelLoadAsync: panelKey 为空");
        return {};
    }
    if (Panel* panel = GetPanel(panelKey)) {
        UseLoaded(panelKey, *panel, std::move(request));
        return {};
    }
    if (const auto running = inFlight.find(panelKey); running != inFlight.end())
        return JoinLoad(running->second, panelKey, std::move(request));

    const auto provider = ResolvePanelAssetProvider(panelKey);
    if (!provider) {
        DebugLogger::LogError("UIManager: 未找到可用于页面 '" + panelKey + "' 的资源提供者");
        FailPanelLoad(panelKey, "", {request.onLoaded});
        return {};
    }
    if (PanelAssetHandle handle = provider->TryLoadSync(panelKey); handle && handle->IsValid() && handle->Template()) {
        if (!synchronous)
            DebugLogger::Log("UIManager: 页面 '" + panelKey +
                             "' 在异步入口命中同步 provider=" + std::string(provider->Name()) + "。");
        CompletePanelLoad(panelKey, provider, std::move(handle), std::move(request));
        return {};
    }
    PanelAssetHandle handle = provider->LoadAsync(panelKey);
    if (!handle || !handle->IsValid()) {
        const std::string reason = handle ? handle->FailureException() : "";
        DebugLogger::LogError("UIManager: 异步加载页面 '" + panelKey + "' 失败，Provider=" +
                              std::string(provider->Name()) + (reason.empty() ? "" : "，原因：" + reason));
        FailPanelLoad(panelKey, reason, {request.onLoaded});
        return {};
    }
    InFlight load{.provider = provider,
                  .handle = handle,
                  .waiting = {},
                  .show = request.show,
                  .parameter = std::move(request.parameter),
                  .callbacks = {},
                  .scene = scene,
                  .number = ++loads};
    if (request.onLoaded) load.callbacks.push_back(std::move(request.onLoaded));
    const uint32_t number = load.number;
    inFlight[panelKey] = std::move(load);
    TaskHandle waiting = Start(WaitForPanelLoad(panelKey, number));
    if (const auto stored = inFlight.find(panelKey); stored != inFlight.end() && stored->second.number == number)
        stored->second.waiting = waiting;
    return waiting;
}

TaskHandle UIManager::JoinLoad(InFlight& load, const std::string& panelKey, Request request) {
    if (request.show) {
        load.show = true;
        load.parameter = std::move(request.parameter);
        load.scene = scene;
    }
    if (request.onLoaded) load.callbacks.push_back(std::move(request.onLoaded));
    DebugLogger::Log("UIManager: 复用页面 '" + panelKey + "' 的进行中加载请求。");
    return load.waiting;
}

Task UIManager::WaitForPanelLoad(std::string panelKey, uint32_t number) {
    const PanelAssetHandle handle = inFlight[panelKey].handle;
    co_await Until([&] { return !handle->IsValid() || handle->IsDone(); });
    auto taken = inFlight.extract(panelKey);
    if (!taken || taken.mapped().number != number) co_return;
    InFlight& load = taken.mapped();
    if (!handle->IsValid() || !handle->Template()) {
        const std::string reason = handle->FailureException();
        DebugLogger::LogError("UIManager: 未能异步加载到名为 '" + panelKey + "' 的面板预制体" +
                              (reason.empty() ? "" : "，原因：" + reason));
        FailPanelLoad(panelKey, reason, load.callbacks);
        co_return;
    }
    const auto tellAll = [&callbacks = load.callbacks](Panel* panel) {
        for (const Loaded& callback : callbacks) callback(panel);
    };
    // A page or window that was asked for in a scene that is gone must not pop up in the next one.
    const bool stale = load.scene != scene;
    Request request{load.show && !stale, load.parameter, tellAll};
    CompletePanelLoad(panelKey, load.provider, handle, std::move(request));
    if (Panel* panel = stale && load.show ? GetPanel(panelKey) : nullptr;
        panel && panel->Layer() >= UILayerType::Global)
        Route(*panel, load.parameter);
}

void UIManager::FailPanelLoad(const std::string& panelKey, const std::string& reason,
                              const std::vector<Loaded>& callbacks) {
    OnPanelLoadFailed(panelKey, reason);
    for (const Loaded& callback : callbacks)
        if (callback) callback(nullptr);
}

void UIManager::CompletePanelLoad(const std::string& panelKey, std::shared_ptr<IPanelAssetProvider> provider,
                                  PanelAssetHandle handle, Request request) {
    Panel* panel = GetPanel(panelKey);  // a scene may have brought it meanwhile
    if (!panel) {
        panel = Instantiate(*handle->Template(), panelKey);
        if (!panel) return FailPanelLoad(panelKey, "the screen has no panel", {request.onLoaded});
        records[panelKey] = {std::move(provider), std::move(handle), panel, !request.show};
        if (!request.show) panel->node.SetActive(false);
    }
    UseLoaded(panelKey, *panel, std::move(request));
}

void UIManager::UseLoaded(const std::string& panelKey, Panel& panel, Request request) {
    const Ref<Panel> kept = &panel;
    if (request.show) {
        Route(panel, std::move(request.parameter));
    } else if (!panel.node.Active()) {
        if (const auto record = records.find(panelKey); record != records.end()) record->second.wasPreloaded = true;
    }
    if (request.onLoaded) request.onLoaded(kept.Get());
}

// ---- Instances

UIManager::Panel* UIManager::Instantiate(const Template& source, const std::string& panelKey) {
    Node* made = nullptr;
    try {
        made = &source.Instantiate(node);
    } catch (const ContentError& error) {
        DebugLogger::LogError(error.what());
        return nullptr;
    }
    Panel* panel = made->Get<Panel>();
    if (!panel) {
        Destroy(*made);
        return nullptr;
    }
    made->SetName(panelKey);
    panel->panelKey = panelKey;
    PlaceInLayer(*panel);
    made->SetPlace(-1);
    panels[panelKey] = panel;
    return panel;
}

UIManager::Panel& UIManager::InstantiatePanel(const Template& source, const std::string& panelKey) {
    Panel* panel = Instantiate(source, panelKey);
    return panel ? *panel : throw std::invalid_argument(source.File() + " has no panel");
}

void UIManager::ReleasePanel(const std::string& panelKey) {
    Panel* panel = GetPanel(panelKey);
    if (!panel || !releasing.insert(panelKey).second) return;
    // A show in the meantime takes the release back, by taking the key out of the set.
    const auto removal = [this, panelKey, kept = Ref<Panel>(panel)] {
        if (!releasing.erase(panelKey) || !kept) return;
        Remove(pageStack, *kept);
        Remove(globalStack, *kept);
        std::erase_if(activeWindows, [&](const auto& entry) { return entry.second == kept; });
        if (GetPanel(panelKey) == kept.Get()) panels.erase(panelKey);
        ReleasePanelInstance(panelKey, kept.Get());
    };
    if (!panel->node.ActiveInTree()) return removal();
    if (Close(panelKey, removal)) return;
    panel->ShowPanel(false, [this, panelKey, removal] {
        OnPanelVisibilityChanged(panelKey, false);
        removal();
    });
}

void UIManager::ReleasePanelInstance(const std::string& panelKey, Panel* panel) {
    const auto record = records.find(panelKey);
    // The key may belong to a newer panel already.
    const bool own = record != records.end() && (!record->second.instance || record->second.instance == panel);
    if (panel) Destroy(panel->node);
    if (!own) return;
    DebugLogger::Log("UIManager: 释放页面 '" + panelKey +
                     "' 的 provider 句柄，provider=" + std::string(record->second.provider->Name()) + "。");
    records.erase(record);
}

}  // namespace ReZazerove
