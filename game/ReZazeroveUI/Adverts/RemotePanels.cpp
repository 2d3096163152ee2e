/*
 * Lets the UIManager open panels that are listed in a registry from the remote catalog. The
 * bootstrap loads the registry, hands it to its provider and registers that provider with the
 * manager. The provider then looks up a panel's key and returns a handle around the running
 * template load. Register and ReloadRegistry share one list of waiting callbacks, and their checks
 * keep the two tasks from running at the same time. As long as the provider is not ready, it
 * offers no panel.
 */
#include "ReZazeroveUI/Adverts/RemotePanels.h"

#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(RemoteCatalogPanelRegistry)

// ---- The registry

bool RemoteCatalogPanelEntry::IsValid() const {
    return !IsBlank(panelKey) && templateReference.HasValidKey();
}

// Builds the lookup from the list, starting empty so that another load leaves nothing old behind.
// emplace does not overwrite: if two entries have the key MiniGameAdPopupWindow, the first counts
// and the second is logged and dropped.
void RemoteCatalogPanelRegistry::OnLoaded() {
    entryLookup.clear();
    for (const RemoteCatalogPanelEntry& entry : entries) {
        if (!entry.IsValid())
            Log::Warning("RemoteCatalogPanelRegistry: panelKey='{}' 的配置无效，已忽略。", entry.panelKey);
        else if (!entryLookup.emplace(entry.panelKey, entry).second)
            Log::Warning("RemoteCatalogPanelRegistry: panelKey='{}' 重复，已忽略后续配置。", entry.panelKey);
    }
}

// Null means that the key is not listed. The pointer leads into entryLookup, so it must not be
// kept beyond the next OnLoaded.
const RemoteCatalogPanelEntry* RemoteCatalogPanelRegistry::TryGetEntry(const std::string& panelKey) const {
    const auto found = entryLookup.find(panelKey);
    return found == entryLookup.end() ? nullptr : &found->second;
}

// ---- The provider

namespace {
// Holds one template load until its own destruction, where the load is released. State and result
// are read from the load at each call, so the handle keeps no copy that could fall out of step.
class RemoteCatalogsPanelAssetHandle : public IPanelAssetHandle, public Object {
public:
    RemoteCatalogsPanelAssetHandle(std::string key, AssetHandle<engine::Template> loading)
        : key(std::move(key)), loading(std::move(loading)) {
        // Here this-> is needed: plain loading would be the parameter, which has just been moved
        // from.
        this->loading.WhenDone({this, &RemoteCatalogsPanelAssetHandle::Report});
    }
    ~RemoteCatalogsPanelAssetHandle() override {
        Log::Info("RemoteCatalogsPanelAssetHandle: 释放页面 '{}' 的 RemoteCatalogs 句柄。", key);
        loading.Release();
    }
    const std::string& PanelKey() const override { return key; }
    bool IsDone() const override { return loading.Done(); }
    bool IsValid() const override { return loading.Valid(); }
    float Progress() const override { return loading.Progress(); }
    TemplateRef Template() const override { return loading.Result(); }
    std::string FailureException() const override { return loading.Error(); }

private:
    // Writes to the log and nothing more; whoever holds the handle learns of the failure through
    // IsDone, Template and FailureException.
    void Report(const Operation& operation) {
        if (!operation.Succeeded())
            Log::Warning("RemoteCatalogsPanelAssetHandle: 页面 '{}' 的 RemoteCatalogs 预制体加载失败。", key);
    }
    std::string key;
    AssetHandle<engine::Template> loading;
};
}  // namespace

// IsReady must come first, because the registry's result is used without a null check.
bool RemoteCatalogsPanelAssetProvider::CanLoad(const std::string& panelKey) const {
    return IsReady() && registry.Result()->TryGetEntry(panelKey);
}

PanelAssetHandle RemoteCatalogsPanelAssetProvider::LoadAsync(const std::string& panelKey) {
    if (!CanLoad(panelKey)) {
        Log::Warning("RemoteCatalogsPanelAssetProvider: panelKey='{}' 未在已加载 registry 中命中。", panelKey);
        return nullptr;
    }
    Log::Info("RemoteCatalogsPanelAssetProvider: 开始异步加载页面 '{}' 的 RemoteCatalogs 预制体。", panelKey);
    // CanLoad has just found the key, so the entry can be used without asking again whether it is
    // there.
    auto loading =
        Application::Current().Service<Catalog>().Load(registry.Result()->TryGetEntry(panelKey)->templateReference);
    return std::make_shared<RemoteCatalogsPanelAssetHandle>(panelKey, std::move(loading));
}

// ---- The bootstrap

void RemoteCatalogsPanelBootstrap::OnFirstFrame() {
    // Nothing is left to do when the provider is ready already, say because Register was called
    // earlier.
    if (!registerOnStart || provider->IsReady()) return;
    Log::Info("RemoteCatalogsPanelBootstrap: 启动时自动注册 RemoteCatalogs 页面 provider。");
    Register();
}

void RemoteCatalogsPanelBootstrap::OnDestroyed() {
    // The manager may be gone before the bootstrap. If it is there, the provider is taken out of
    // it before losing its registry.
    UIManager* manager = UIManager::Instance();
    if (manager && manager->UnregisterPanelAssetProvider(provider))
        Log::Info("RemoteCatalogsPanelBootstrap: 注销 RemoteCatalogs 页面 provider。");
    provider->SetLoadedRegistry({});
}

// Joins a registration that is under way, so several callers cost one load and are answered
// together. During a reload the request is refused, and its false comes inside the call.
void RemoteCatalogsPanelBootstrap::Register(Callback onCompleted) {
    if (reloading.Running()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: 注册流程已在进行中，本次 Register 请求被拒绝。");
        return onCompleted(false);
    }
    pendingCompletions.push_back(std::move(onCompleted));
    if (!registering.Running()) registering = Start(RunRegister());
}

// Unlike Register, this does not join: while either task runs, the request is refused at once with
// false.
void RemoteCatalogsPanelBootstrap::ReloadRegistry(bool updateCatalogs, Callback onCompleted) {
    if (registering.Running() || reloading.Running()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: 初始化或重载流程已在进行中，本次 ReloadRegistry 请求被拒绝。");
        return onCompleted(false);
    }
    pendingCompletions.push_back(std::move(onCompleted));
    reloading = Start(RunReload(updateCatalogs));
}

Task RemoteCatalogsPanelBootstrap::RunRegister() {
    const bool loaded = co_await LoadRegistry(false);
    UIManager* manager = UIManager::Instance();
    if (loaded && manager) {
        manager->RegisterPanelAssetProvider(provider);
        Log::Info("RemoteCatalogsPanelBootstrap: RemoteCatalogs 页面 provider 注册完成。");
    } else if (!manager) {
        Log::Warning("RemoteCatalogsPanelBootstrap: UIManager 不存在，无法注册 RemoteCatalogs 页面 provider。");
    }
    // Cleared before the callbacks run. One that calls Register again must start a new task; if it
    // joined this one, whose callbacks are already being served, it would wait without an answer.
    registering = {};
    NotifyCompletion(loaded && manager, false);
}

// Replaces the provider's registry but does not register the provider. One that the manager
// already has uses the new entries from its next lookup on.
Task RemoteCatalogsPanelBootstrap::RunReload(bool updateCatalogs) {
    const bool loaded = co_await LoadRegistry(updateCatalogs);
    if (loaded) Log::Info("RemoteCatalogsPanelBootstrap: registry 热重载完成。");
    reloading = {};
    NotifyCompletion(loaded, true);
}

void RemoteCatalogsPanelBootstrap::NotifyCompletion(bool success, bool isReload) {
    Log::Info("RemoteCatalogsPanelBootstrap: 完成通知 success={}, isReload={}。", TrueOrFalse(success),
              TrueOrFalse(isReload));
    // The list is emptied first, so a callback that asks again adds to a fresh list and not to the
    // one being walked.
    for (const Callback& completed : std::exchange(pendingCompletions, {})) completed(success);
    RegistryLoadCompleted(success, isReload);
}

TaskOf<bool> RemoteCatalogsPanelBootstrap::LoadRegistry(bool updateCatalogs) {
    co_await NextFrame();  // answers never come inside the call that asked
    if (!registryReference.HasValidKey()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: registryReference 未配置或无效。");
        co_return false;
    }
    if (updateCatalogs && !co_await UpdateCatalogs()) co_return false;
    Log::Info("RemoteCatalogsPanelBootstrap: 开始加载 RemoteCatalogPanelRegistry。");
    const auto loading = Application::Current().Service<Catalog>().Load(registryReference);
    co_await loading.Wait();
    if (!loading.Result()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: 无法加载 RemoteCatalogPanelRegistry。");
        co_return false;
    }
    // Each failure returns before this line, so the provider keeps the registry it had until a new
    // one has loaded.
    provider->SetLoadedRegistry(loading);
    Log::Info("RemoteCatalogsPanelBootstrap: RemoteCatalogPanelRegistry 加载成功，条目数={}。",
              loading.Result()->EntryCount());
    co_return true;
}

TaskOf<bool> RemoteCatalogsPanelBootstrap::UpdateCatalogs() {
    Log::Info("RemoteCatalogsPanelBootstrap: 开始检查 catalog 更新。");
    auto& catalog = Application::Current().Service<Catalog>();
    const auto check = catalog.CheckForUpdates();
    co_await check.Wait();
    if (!check.Succeeded()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: catalog 更新检查失败。");
        co_return false;
    }
    // Having nothing to update counts as success, so LoadRegistry goes on to load the registry
    // from the catalogs at hand.
    if (check.Result()->empty()) {
        Log::Info("RemoteCatalogsPanelBootstrap: 当前没有可更新的 catalog。");
        co_return true;
    }
    Log::Info("RemoteCatalogsPanelBootstrap: 检测到 {} 个 catalog 需要更新。", check.Result()->size());
    const Operation update = catalog.UpdateCatalogs(*check.Result());
    co_await update.Wait();
    if (!update.Succeeded()) {
        Log::Warning("RemoteCatalogsPanelBootstrap: catalog 更新失败。");
        co_return false;
    }
    Log::Info("RemoteCatalogsPanelBootstrap: catalog 更新完成。");
    co_return true;
}

REGISTER(RemoteCatalogsPanelBootstrap)

}  // namespace ReZazerove
