#pragma once

namespace MainGame {

// The first entry whose `field` has this value, or none. Catalogs and caches are a few dozen entries long and keep no
// index.
template <class Entries, class Field, class Value>
auto FirstWith(Entries& entries, Field field, const Value& value) -> decltype(entries.data()) {
    for (auto& entry : entries)
        if (entry.*field == value) return &entry;
    return nullptr;
}

}  // namespace MainGame
