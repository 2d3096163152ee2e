#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "ReZazerove/PersistentServices.h"
#include "assets/AssetType.h"
#include "core/Event.h"

namespace ReZazerove {

// What came with the game, by path: "UI/Toast" is a screen, "Audio/Town" a data file. An asset lives as long as
// somebody holds it. With `cacheResult` the manager is such a holder, but only for paths below "UI/".
class ResourceManager : public Singleton<ResourceManager> {
public:
    // None, and a warning, when there is no such thing.
    template <class T>
    AssetPtr<T> Load(const std::string& path, bool cacheResult = false) {
        return As<T>(Load(AssetTypeOf<T>(), path, cacheResult));
    }
    template <class T>
    bool TryLoad(const std::string& path, AssetPtr<T>& asset, bool cacheResult = false) {
        return (asset = Load<T>(path, cacheResult)) != nullptr;
    }
    // Answers at once from the cache, else in the next frame.
    template <class T>
    TaskHandle LoadAsync(const std::string& path, Delegate<void(AssetPtr<T>)> onLoaded, bool cacheResult = false) {
        return Start(LoadLater(AssetTypeOf<T>(), path, cacheResult,
                               [onLoaded](std::shared_ptr<void> asset) { onLoaded(As<T>(std::move(asset))); }));
    }
    template <class T>
    void Preload(const std::vector<std::string>& paths, bool cacheResult = false) {
        for (const std::string& path : paths) Load<T>(path, cacheResult);
    }

    // Builds a screen below `parent`, or in the scene.
    Node* Instantiate(const std::string& path, Node* parent = nullptr, bool cacheResult = false);
    template <class T>
    T* Instantiate(const std::string& path, Node* parent = nullptr, bool cacheResult = false) {
        Node* made = Instantiate(path, parent, cacheResult);
        return made ? made->Get<T>() : nullptr;
    }

    bool Unload(const std::string& path) { return resourceCache.erase(path) > 0; }
    void ClearCache() { resourceCache.clear(); }
    static void ClearCacheIfInitialized();
    static bool ShouldUseStrongCache(const std::string& path, bool cacheResult) {
        return cacheResult && path.starts_with("UI/");
    }

    DESCRIBE(ResourceManager, Component)

private:
    struct Cached {
        const void* type;
        std::shared_ptr<void> asset;
    };
    template <class T>
    static AssetPtr<T> As(std::shared_ptr<void> asset) {
        return std::static_pointer_cast<typename AssetPtr<T>::element_type>(std::move(asset));
    }
    std::shared_ptr<void> Load(const AssetType& type, const std::string& path, bool cacheResult);
    Task LoadLater(AssetType type, std::string path, bool cacheResult,
                   std::function<void(std::shared_ptr<void>)> answer);
    std::shared_ptr<void> FromCache(const AssetType& type, const std::string& path) const;
    std::shared_ptr<void> FromPackage(const AssetType& type, const std::string& path, bool cacheResult);

    std::map<std::string, Cached> resourceCache;
};

}  // namespace ReZazerove
