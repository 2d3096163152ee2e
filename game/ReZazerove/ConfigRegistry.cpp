/*
 * Loads data files by path and keeps each parsed object for later calls. A call looks in the
 * cache, reads the text through the reader of Templates, fills a new object from it, lets that
 * derive its own values and then stores it. A missing file or a ContentError ends in an error line
 * and null; nothing is cached then, so a later call tries again.
 */
#include "ReZazerove/ConfigRegistry.h"

#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/DataClass.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

REGISTER_DATA(GameConfigs)

std::shared_ptr<const void> ConfigRegistry::Load(std::string_view path, const TypeInfo& type,
                                                 std::shared_ptr<void> (*make)(), void (*loaded)(void* data)) {
    if (path.empty()) {
        Log::Warning("ConfigRegistry.Get: resourcesPath 为空");
        return nullptr;
    }
    auto& cache = Application::Current().Service<ConfigRegistry>().cache;
    // The same path asked for as another type is read again, and the new object takes over the
    // entry.
    if (auto known = cache.find(path); known != cache.end() && known->second.type == type.key)
        return known->second.data;

    std::string file = "data/" + std::string(path) + ".xml", reason;
    try {
        auto& read = Application::Current().Service<Templates>().read;
        if (auto text = read ? read(file) : std::nullopt) {
            auto data = make();
            ReadData(*text, file, type, data.get());
            loaded(data.get());
            cache[std::string(path)] = {type.key, data};
            return data;
        }
    } catch (const ContentError& error) {
        reason = std::string(": ") + error.what();
    }
    Log::Error("ConfigRegistry: 无法加载配置资源 {} (类型 {}){}", path, type.name, reason);
    return nullptr;
}

// Objects that callers still hold stay alive through their shared pointers.
void ConfigRegistry::Clear() {
    Application::Current().Service<ConfigRegistry>().cache.clear();
}

bool GameConfigs::IsDebug() {
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    return configs && configs->isDebug;
}

}  // namespace ReZazerove
