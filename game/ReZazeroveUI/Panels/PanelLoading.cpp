/*
 * Finds a provider for a key, obtains the template, instantiates it and then shows the panel or
 * keeps it hidden. Requests pass through BeginPanelLoad, which uses a panel that exists, joins a
 * running load or starts one; a template at hand is completed on the spot, any other is awaited in
 * a coroutine. Both ways meet in CompletePanelLoad and UseLoaded, while failures end in
 * FailPanelLoad. The in-flight entries hold what was asked for until the load ends, and the
 * records then keep the provider and handle of the finished panel.
 */
#include <algorithm>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

// From a panel's key to a living panel. A key has at most one load under way; whoever asks meanwhile joins it.
namespace ReZazerove {

// ---- Providers

void UIManager::RegisterPanelAssetProvider(std::shared_ptr<IPanelAssetProvider> provider) {
    if (!provider || std::find(providers.begin(), providers.end(), provider) != providers.end()) return;
    Log::Info("UIManager: 注册页面资源提供者 {}，Priority={}。", provider->Name(), provider->Priority());
    providers.push_back(std::move(provider));
    // Stable, so providers of equal priority are asked in the order of their registration; one
    // with 100 comes before one with 0.
    std::stable_sort(providers.begin(), providers.end(),
                     [](const auto& a, const auto& b) { return a->Priority() > b->Priority(); });
}

bool UIManager::UnregisterPanelAssetProvider(const std::shared_ptr<IPanelAssetProvider>& provider) {
    if (!std::erase(providers, provider)) return false;
    Log::Info("UIManager: 注销页面资源提供者 {}。", provider->Name());
    return true;
}

std::shared_ptr<IPanelAssetProvider> UIManager::ResolvePanelAssetProvider(const std::string& panelKey) const {
    for (const auto& provider : providers)
        if (provider->CanLoad(panelKey)) return provider;
    return nullptr;
}

// ---- Requests

void UIManager::LoadPanel(const std::string& panelKey, PanelData parameter) {
    BeginPanelLoad(panelKey, {true, std::move(parameter)}, true);
}
TaskHandle UIManager::LoadPanelAsync(const std::string& panelKey, PanelData parameter) {
    return BeginPanelLoad(panelKey, {true, std::move(parameter)}, false);
}
void UIManager::PreloadPanel(const std::string& panelKey) {
    BeginPanelLoad(panelKey, {}, true);
}
TaskHandle UIManager::PreloadPanelAsync(const std::string& panelKey, Loaded onLoaded) {
    return BeginPanelLoad(panelKey, {.callbacks = {std::move(onLoaded)}}, false);
}

UIManager::Panel* UIManager::EnsureGlobal(const std::string& panelKey) {
    if (panelKey.empty()) return nullptr;
    // When the provider needs time, the preload goes on and null is returned for now.
    if (!GetPanel(panelKey)) PreloadPanel(panelKey);
    return GetPanel(panelKey);
}

void UIManager::EnsurePanelReady(const std::string& panelKey, const Loaded& onReady) {
    if (!onReady) return;
    if (panelKey.empty()) return onReady(nullptr);
    if (Panel* panel = GetPanel(panelKey)) return onReady(panel);
    BeginPanelLoad(panelKey, {.callbacks = {onReady}}, false);
}

bool UIManager::IsPanelPreloaded(const std::string& panelKey) const {
    const auto record = records.find(panelKey);
    // A panel that is showing does not count, however it was loaded.
    return record != records.end() && record->second.instance && record->second.wasPreloaded &&
           !record->second.instance->node.Active();
}

// `synchronous` changes only the log texts: either way a template at hand is used at once and any
// other is awaited. The handle returned is empty when there is nothing left to wait for.
TaskHandle UIManager::BeginPanelLoad(const std::string& panelKey, Request request, bool synchronous) {
    if (IsBlank(panelKey)) {
        Log::Warning("{}", synchronous ? "UIManager.BeginPanelLoad: panelKey 为空"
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
        Log::Error("UIManager: 未找到可用于页面 '{}' 的资源提供者", panelKey);
        FailPanelLoad(panelKey, "", request.callbacks);
        return {};
    }
    if (PanelAssetHandle handle = provider->TryLoadSync(panelKey); handle && handle->IsValid() && handle->Template()) {
        if (!synchronous)
            Log::Info("UIManager: 页面 '{}' 在异步入口命中同步 provider={}。", panelKey, provider->Name());
        CompletePanelLoad(panelKey, provider, std::move(handle), std::move(request));
        return {};
    }
    PanelAssetHandle handle = provider->LoadAsync(panelKey);
    if (!handle || !handle->IsValid()) {
        const std::string reason = handle ? handle->FailureException() : "";
        Log::Error("UIManager: 异步加载页面 '{}' 失败，Provider={}{}", panelKey, provider->Name(),
                   reason.empty() ? "" : "，原因：" + reason);
        FailPanelLoad(panelKey, reason, request.callbacks);
        return {};
    }
    // The entry has to exist before the task starts, since the coroutine takes it out again when
    // it ends, and that may happen inside Start.
    inFlight[panelKey] = {provider, handle, {}, std::move(request), scene};
    const TaskHandle waiting = Start(WaitForPanelLoad(panelKey, handle));
    // A task that has ended has removed its entry, and operator[] would create it anew; later
    // requests for the key would then join a load that never ends.
    if (waiting.Running()) inFlight[panelKey].waiting = waiting;
    return waiting;
}

TaskHandle UIManager::JoinLoad(InFlight& load, const std::string& panelKey, Request request) {
    // A show turns a running preload into a show, and the latest one sets the data and the scene.
    // A preload that joins a show takes nothing back.
    if (request.show) {
        load.request.show = true;
        load.request.parameter = std::move(request.parameter);
        load.scene = scene;
    }
    load.request.callbacks.insert(load.request.callbacks.end(), request.callbacks.begin(), request.callbacks.end());
    Log::Info("UIManager: 复用页面 '{}' 的进行中加载请求。", panelKey);
    return load.waiting;
}

// Takes its arguments by value, since the coroutine outlives the call that started it.
Task UIManager::WaitForPanelLoad(std::string panelKey, PanelAssetHandle handle) {
    // A slow line may take its time, as long as something arrives.
    const auto over = [&] { return !handle->IsValid() || handle->IsDone(); };
    for (bool moves = true; moves && !over();) {
        // Each round gives the load LongestStall to change its progress; one that moves from 0 to
        // 0.5 just in time gets the full span again. `moves` turns false when a span passes
        // without change.
        const float progress = handle->Progress();
        moves = co_await Until([&] { return over() || handle->Progress() != progress; }, LongestStall);
    }
    // Taken out before anyone is told, so that a callback that asks for the same key again starts
    // a new load instead of joining this one.
    InFlight load = std::move(inFlight.extract(panelKey).mapped());
    if (!over() || !handle->IsValid() || !handle->Template()) {
        const std::string reason = over() ? handle->FailureException() : "加载超时";
        Log::Error("UIManager: 未能异步加载到名为 '{}' 的面板预制体{}", panelKey,
                   reason.empty() ? "" : "，原因：" + reason);
        FailPanelLoad(panelKey, reason, load.request.callbacks);
        co_return;
    }
    // A page or window that was asked for in a scene that is gone must not pop up in the next one.
    const bool stale = load.request.show && load.scene != scene;
    // Completed as a preload, because the layer is known only once the panel exists. Anything on
    // Global or above is then shown after all.
    if (stale) load.request.show = false;
    // The request is copied, not moved, because Route may still need its parameter.
    CompletePanelLoad(panelKey, load.provider, handle, load.request);
    if (Panel* panel = GetPanel(panelKey); stale && panel && panel->Layer() >= UILayerType::Global)
        Route(*panel, load.request.parameter);
}

void UIManager::FailPanelLoad(const std::string& panelKey, const std::string& reason,
                              const std::vector<Loaded>& callbacks) {
    const auto report = [] { Log::Error("UIManager.NotifyPanelLoadFailed: 订阅方抛异常: {}", CaughtError()); };
    // The event comes before the callbacks. Each callback is guarded by itself, so that one that
    // throws does not keep the rest from their answer.
    OnPanelLoadFailed.Raise(report, panelKey, reason);
    for (const Loaded& callback : callbacks) Guarded([&] { callback(nullptr); });
}

void UIManager::CompletePanelLoad(const std::string& panelKey, std::shared_ptr<IPanelAssetProvider> provider,
                                  PanelAssetHandle handle, Request request) {
    Panel* panel = GetPanel(panelKey);  // a scene may have brought it meanwhile
    if (!panel) {
        panel = Instantiate(*handle->Template(), panelKey);
        if (!panel) return FailPanelLoad(panelKey, "the screen has no panel", request.callbacks);
        // The record holds on to the handle, whose end would release what it loaded.
        records[panelKey] = {std::move(provider), std::move(handle), panel, !request.show};
        // Hidden before UseLoaded, which treats an inactive panel as preloaded.
        if (!request.show) panel->node.SetActive(false);
    }
    UseLoaded(panelKey, *panel, std::move(request));
}

void UIManager::UseLoaded(const std::string& panelKey, Panel& panel, Request request) {
    if (request.show) {
        Route(panel, std::move(request.parameter));
    } else if (!panel.node.Active()) {
        // A panel made by InstantiatePanel has no record; it is still told that it was preloaded.
        if (const auto record = records.find(panelKey); record != records.end()) record->second.wasPreloaded = true;
        if (auto* preloadable = dynamic_cast<IPreloadablePanel*>(&panel)) preloadable->OnPanelPreloaded();
    }
    // Looked up anew for each callback, as showing the panel or an earlier callback may have
    // removed it.
    for (const Loaded& callback : request.callbacks) Guarded([&] { callback(GetPanel(panelKey)); });
}

// ---- Instances

UIManager::Panel* UIManager::Instantiate(const Template& source, const std::string& panelKey) {
    Node* made = nullptr;
    try {
        made = &source.Instantiate(node);
    } catch (const ContentError& error) {
        Log::Error("{}", error.what());
        return nullptr;
    }
    Panel* panel = made->Get<Panel>();
    if (!panel) {
        // The nodes exist by now, so a screen without a panel has to be destroyed before giving
        // up.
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
    // No load record is made for such a panel. A content error ends in the same exception, after
    // Instantiate has logged it.
    Panel* panel = Instantiate(source, panelKey);
    return panel ? *panel : throw std::invalid_argument(source.File() + " has no panel");
}

}  // namespace ReZazerove
