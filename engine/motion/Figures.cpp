/*
 * Loads a figure when its name is first asked for and answers later calls from the map, failures
 * included.
 */
#include "motion/Figures.h"

#include <stdexcept>

#include "core/Log.h"

namespace engine {

std::shared_ptr<const FigureData> Figures::Find(const std::string& name) {
    // The empty entry goes in before loading, so a name that fails keeps its null and is neither
    // read nor logged again.
    const auto [entry, isNew] = known.try_emplace(name);
    if (!isNew) return entry->second;
    const auto text = [this](const std::string& figure) {
        const std::string path = "data/figures/" + figure + ".xml";
        auto found = read ? read(path) : std::nullopt;
        if (!found) throw std::runtime_error("there is no file \"" + path + "\"");
        return *found;
    };
    try {
        entry->second = FigureData::Load(name, text);
    } catch (const std::exception& error) {
        Log::Error("[Figures] The figure \"{}\" cannot be shown: {}", name, error.what());
    }
    return entry->second;
}

}  // namespace engine
