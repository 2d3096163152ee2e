#pragma once
#include <list>
#include <map>
#include <string>
#include <unordered_map>

#include "ReZazerove/Engine.h"
#include "graphics/Sprite.h"

namespace ReZazerove {

// Pictures by address; the one that was not used for the longest time goes first. Whoever shows a picture keeps it.
class PropertiedCache {
public:
    explicit PropertiedCache(size_t maxEntries = 10) : MaxEntries(maxEntries) {}
    size_t MaxEntries;
    size_t Count() const { return images.size(); }

    void AddOrUpdate(const std::string& key, SpriteRef image);
    SpriteRef TryGetValue(const std::string& key, bool touch = true);
    bool Remove(const std::string& key);
    bool RemoveOldest();
    bool RemoveLatest();
    void Touch(const std::string& key) { TryGetValue(key); }
    void Clear() { images.clear(), order.clear(); }

private:
    using Order = std::list<std::pair<std::string, SpriteRef>>;
    Order order;  // the least recently used first
    std::unordered_map<std::string, Order::iterator> images;
};

// One pool for each priority, 100 pictures in all. The lower the number, the more a pool holds and the longer.
class AvatarCache {
public:
    static constexpr size_t GlobalMaxEntries = 100;
    static constexpr int AnyPool = -1;

    void Add(const std::string& url, SpriteRef avatar, int property);
    SpriteRef GetCache(const std::string& url, int property = AnyPool);  // that pool first, then the others
    bool Remove(const std::string& url, int property = AnyPool);
    void Clear() { pools.clear(); }
    size_t TotalEntries() const;

private:
    bool TryEvict();
    std::map<int, PropertiedCache> pools;
};

}  // namespace ReZazerove
