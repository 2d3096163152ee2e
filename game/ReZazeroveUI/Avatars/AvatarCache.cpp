/*
 * Keeps pictures in pools by priority number, each pool ordered by last use. A pool pairs a list,
 * which holds the order and the pictures, with a map from key to list position, and both must
 * change together. Adding a new address first makes room in its own pool and then under the common
 * limit, while a lookup may find the picture in another pool and refreshes it there.
 */
#include "ReZazeroveUI/Avatars/AvatarCache.h"

#include "core/Log.h"

namespace ReZazerove {

// ---- One pool

void PropertiedCache::AddOrUpdate(const std::string& key, SpriteRef image) {
    // An old entry is erased first, or its list node would stay behind without a key in the map.
    Remove(key);
    images[key] = order.emplace(order.end(), key, std::move(image));
}

SpriteRef PropertiedCache::TryGetValue(const std::string& key, bool touch) {
    const auto found = images.find(key);
    if (found == images.end()) return nullptr;
    // Splicing moves the node without copying it, so the iterator in the map stays valid.
    if (touch) order.splice(order.end(), order, found->second);
    return found->second->second;
}

bool PropertiedCache::Remove(const std::string& key) {
    const auto found = images.find(key);
    if (found == images.end()) return false;
    order.erase(found->second);
    images.erase(found);
    return true;
}

bool PropertiedCache::RemoveOldest() {
    // The key is copied because Remove erases the node that holds it.
    return !order.empty() && Remove(std::string(order.front().first));
}

bool PropertiedCache::RemoveLatest() {
    return !order.empty() && Remove(std::string(order.back().first));
}

// ---- All of them

static size_t CapacityOf(int property) {
    // For example, 5 gives 100, 6 gives 10 and 11 gives 1.
    return property <= 5 ? 100 : property <= 10 ? 10 : 1;
}

size_t AvatarCache::TotalEntries() const {
    size_t total = 0;
    for (const auto& [property, pool] : pools) total += pool.Count();
    return total;
}

void AvatarCache::Add(const std::string& url, SpriteRef avatar, int property) {
    if (url.empty() || !avatar) return;
    PropertiedCache& pool = pools.try_emplace(property, CapacityOf(property)).first->second;
    // A known address is only replaced, which needs no room and evicts nothing.
    if (!pool.TryGetValue(url, false)) {
        if (pool.Count() >= pool.MaxEntries) pool.RemoveOldest();
        while (TotalEntries() >= GlobalMaxEntries && TryEvict()) continue;
        Log::Info("AvatarCache: 添加缓存 url={} property={}", url, property);
    }
    pool.AddOrUpdate(url, std::move(avatar));
}

// What matters least goes first: the pool with the highest number.
bool AvatarCache::TryEvict() {
    // The map is sorted by number, so walking it backwards starts at the least important pool and
    // passes over empty ones.
    for (auto pool = pools.rbegin(); pool != pools.rend(); ++pool)
        if (pool->second.RemoveOldest()) return true;
    return false;
}

SpriteRef AvatarCache::GetCache(const std::string& url, int property) {
    if (const auto own = pools.find(property); own != pools.end())
        if (SpriteRef avatar = own->second.TryGetValue(url)) return avatar;
    for (auto& [other, pool] : pools)
        if (SpriteRef avatar = pool.TryGetValue(url)) return avatar;
    return nullptr;
}

bool AvatarCache::Remove(const std::string& url, int property) {
    // At most one entry goes, from the lowest numbered pool that matches.
    for (auto& [other, pool] : pools)
        if ((property == AnyPool || other == property) && pool.Remove(url)) return true;
    return false;
}

}  // namespace ReZazerove
