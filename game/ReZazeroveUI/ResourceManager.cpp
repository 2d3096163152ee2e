/*
 * Loads packaged assets by path, with a cache that can keep them alive. Load and LoadLater both
 * ask FromCache first and FromPackage second, and the latter fills the cache when the path and the
 * flag allow it. Assets travel as untyped pointers, and the header's templates cast them back.
 */
#include "ReZazeroveUI/ResourceManager.h"

#include "assets/Assets.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

std::shared_ptr<void> ResourceManager::FromCache(const AssetType& type, const std::string& path) const {
    const auto cached = resourceCache.find(path);
    // The type must match, because the cast back to it is unchecked; a mismatch counts as not
    // cached.
    return cached != resourceCache.end() && cached->second.type == type.key ? cached->second.asset : nullptr;
}

std::shared_ptr<void> ResourceManager::FromPackage(const AssetType& type, const std::string& path, bool cacheResult) {
    Assets& assets = Application::Current().Service<Assets>();
    auto asset = assets.Has(path) ? assets.Load(type, path) : nullptr;
    // One entry per path: loading it as another type replaces the former entry.
    if (asset && ShouldUseStrongCache(path, cacheResult)) resourceCache[path] = {type.key, asset};
    return asset;
}

std::shared_ptr<void> ResourceManager::Load(const AssetType& type, const std::string& path, bool cacheResult) {
    if (IsBlank(path)) return Log::Warning("ResourceManager.Load: path 为空"), nullptr;
    auto asset = FromCache(type, path);
    if (!asset) asset = FromPackage(type, path, cacheResult);
    if (!asset) Log::Warning("ResourceManager: 无法加载资源 {}", path);
    return asset;
}

// Type and path are taken by value, since they are used again a frame later, when the caller's own
// may be gone.
Task ResourceManager::LoadLater(AssetType type, std::string path, bool cacheResult,
                                std::function<void(std::shared_ptr<void>)> answer) {
    if (IsBlank(path)) {
        Log::Warning("ResourceManager.LoadAsync: path 为空");
        co_return answer(nullptr);
    }
    if (const auto cached = FromCache(type, path)) co_return answer(cached);
    co_await NextFrame();
    const auto asset = FromPackage(type, path, cacheResult);
    if (!asset) Log::Warning("ResourceManager: 异步无法加载资源 {}", path);
    answer(asset);
}

Node* ResourceManager::Instantiate(const std::string& path, Node* parent, bool cacheResult) {
    const TemplateRef screen = Load<Template>(path, cacheResult);
    // A missing screen gives null, after Load has logged the warning.
    return screen ? &screen->Instantiate(parent ? *parent : Application::Current().world.Scene()) : nullptr;
}

void ResourceManager::ClearCacheIfInitialized() {
    if (auto* manager = Application::Current().world.First<ResourceManager>()) manager->ClearCache();
}

}  // namespace ReZazerove
