#pragma once
#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {

// The assets that are in memory, for those who look for leaks. It keeps none of them alive. A service.
class Inventory {
public:
    void Note(std::string name, std::weak_ptr<const void> asset) {
        if (entries.size() == entries.capacity()) DropWhatHasGone();
        entries.emplace_back(std::move(name), std::move(asset));
    }

    std::vector<std::string> Names() {
        DropWhatHasGone();
        std::vector<std::string> names;
        for (const auto& [name, asset] : entries) names.push_back(name);
        return names;
    }

private:
    void DropWhatHasGone() {
        std::erase_if(entries, [](const auto& entry) { return entry.second.expired(); });
    }

    std::vector<std::pair<std::string, std::weak_ptr<const void>>> entries;
};

}  // namespace engine
