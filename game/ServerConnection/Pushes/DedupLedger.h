#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <set>
#include <stdexcept>

#include "ReZazerove/Engine.h"
#include "core/Log.h"

namespace ReZazerove {

enum class DedupResult : int32_t { Applied, Duplicate, StaleVersion };

// Tells events that were applied before. It remembers `cap` keys and forgets all of them when there is one too many;
// what is older than the highest version stays out for good.
template <class TKey>
class DedupLedger {
public:
    explicit DedupLedger(size_t cap) : cap(cap) {
        if (cap < 1) throw std::out_of_range("台账容量必须 >= 1");
    }

    DedupResult TryApply(const TKey& key, std::optional<int64_t> entityVersion = {}) {
        if (entityVersion && *entityVersion < maxVersion) return DedupResult::StaleVersion;
        bool isNewer = entityVersion && *entityVersion > maxVersion;
        if (!isNewer && keys.contains(key)) return DedupResult::Duplicate;
        if (isNewer) maxVersion = *entityVersion;
        AddKey(key);
        return DedupResult::Applied;
    }

    bool Knows(const TKey& key) const { return keys.contains(key); }

    void AddKey(const TKey& key) {
        if (keys.size() >= cap) {
            Log::Warning(
                "[DedupLedger] 容量已满（cap={}），清空 key "
                "集合重建去重窗口（版本水位保留）；若此后出现重复应用请排查推送量",
                cap);
            keys.clear();
        }
        keys.insert(key);
    }

    void Clear() {
        keys.clear();
        maxVersion = std::numeric_limits<int64_t>::min();
    }

private:
    size_t cap;
    std::set<TKey> keys;
    int64_t maxVersion = std::numeric_limits<int64_t>::min();
};

}  // namespace ReZazerove
