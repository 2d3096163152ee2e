#pragma once
#include <vector>

namespace MainGame {

// The first entry whose `field` has this value, or none. Catalogs are a few dozen entries long and keep no index.
template <class Entry, class Field, class Value>
const Entry* FirstWith(const std::vector<Entry>& entries, Field field, const Value& value) {
    for (const Entry& entry : entries)
        if (entry.*field == value) return &entry;
    return nullptr;
}

}  // namespace MainGame
