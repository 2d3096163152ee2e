#pragma once
#include <map>
#include <string>
#include <vector>

#include "ReZazerove/PersistentServices.h"
#include "ReZazeroveUI/Panels/PanelAssets.h"
#include "assets/Catalog.h"

namespace ReZazerove {

struct RemoteCatalogPanelEntry {
    std::string panelKey;
    AssetReference<Template> templateReference;
    bool IsValid() const;
    DESCRIBE(RemoteCatalogPanelEntry, Record, panelKey, templateReference)
};

// Which panels come from the remote catalog, and what they are called there.
struct RemoteCatalogPanelRegistry {
    std::vector<RemoteCatalogPanelEntry> entries;
    void OnLoaded();  // looks through the entries: of a repeated key the first one counts
    const RemoteCatalogPanelEntry* TryGetEntry(const std::string& panelKey) const;
    size_t EntryCount() const { return entryLookup.size(); }
    DESCRIBE(RemoteCatalogPanelRegistry, Record, entries)

private:
    std::map<std::string, RemoteCatalogPanelEntry> entryLookup;
};

// Takes the panels of its registry, and none before it has one.
class RemoteCatalogsPanelAssetProvider : public IPanelAssetProvider {
public:
    explicit RemoteCatalogsPanelAssetProvider(int priority) : priority(priority) {}
    using Registry = AssetHandle<RemoteCatalogPanelRegistry>;
    void SetLoadedRegistry(Registry handle) { registry = std::move(handle); }  // takes the place of the last one
    bool IsReady() const { return registry.Succeeded(); }

    std::string_view Name() const override { return "RemoteCatalogsPanelAssetProvider"; }
    int Priority() const override { return priority; }
    bool CanLoad(const std::string& panelKey) const override;
    PanelAssetHandle TryLoadSync(const std::string&) override { return nullptr; }
    PanelAssetHandle LoadAsync(const std::string& panelKey) override;

private:
    int priority;
    Registry registry;
};

// Loads the registry and makes its panels known to the panel manager. It lives as long as the game does, wherever it
// was first asked for.
class RemoteCatalogsPanelBootstrap : public Singleton<RemoteCatalogsPanelBootstrap> {
public:
    using Callback = Delegate<void(bool success)>;
    AssetReference<RemoteCatalogPanelRegistry> registryReference{"RemoteCatalogPanelRegistry"};
    bool registerOnStart = true;

    // Joins a registration that is under way.
    void Register(Callback onCompleted = {});
    // Takes in a new registry, of the newest catalog if wanted. Refused while another one is on its way.
    void ReloadRegistry(bool updateCatalogs = true, Callback onCompleted = {});
    Event<bool, bool> RegistryLoadCompleted;  // success, and whether it was a reload

    DESCRIBE(RemoteCatalogsPanelBootstrap, Component, registryReference, registerOnStart)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    Task RunRegister();
    Task RunReload(bool updateCatalogs);
    TaskOf<bool> LoadRegistry(bool updateCatalogs);
    TaskOf<bool> UpdateCatalogs();
    void NotifyCompletion(bool success, bool isReload);

    std::shared_ptr<RemoteCatalogsPanelAssetProvider> provider =
        std::make_shared<RemoteCatalogsPanelAssetProvider>(100);
    TaskHandle registering, reloading;
    std::vector<Callback> pendingCompletions;
};

}  // namespace ReZazerove
