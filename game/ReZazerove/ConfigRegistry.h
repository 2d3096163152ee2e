#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "ReZazerove/Tools/DebugLogger.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// The packaged data files, each read once: "Guide/welcome" is content/data/Guide/welcome.xml.
class ConfigRegistry {
public:
    // None, and an error line, when the file is missing or is no T. A T that derives something from its fields does so
    // in a method OnLoaded.
    template <class T>
    static std::shared_ptr<const T> Get(std::string_view resourcesPath) {
        const auto make = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
        const auto loaded = []([[maybe_unused]] void* data) {
            if constexpr (requires(T asset) { asset.OnLoaded(); }) static_cast<T*>(data)->OnLoaded();
        };
        return std::static_pointer_cast<const T>(Load(resourcesPath, T::StaticType(), make, loaded));
    }
    static void Clear();

private:
    static std::shared_ptr<const void> Load(std::string_view path, const TypeInfo& type,
                                            std::shared_ptr<void> (*make)(), void (*loaded)(void* data));
    struct Asset {
        const void* type;
        std::shared_ptr<const void> data;
    };
    std::map<std::string, Asset, std::less<>> cache;
};

// A field that names another data file by its path: chain="Onboarding/D引导".
template <class T>
struct ConfigLink {
    std::string path;
    // None when it is not set, or the file is missing.
    std::shared_ptr<const T> Get() const { return path.empty() ? nullptr : ConfigRegistry::Get<T>(path); }
};

// A data file that knows which version of it the player has met.
class IVersionedConfig {
public:
    virtual ~IVersionedConfig() = default;
    virtual const std::string& ConfigId() const = 0;
    virtual int32_t ConfigVersion() const = 0;
    virtual std::string ExportToJson() const = 0;
};

// How this build of the game behaves: "GameConfigs".
struct GameConfigs : Record {
    int32_t TargetFrameRate = 60;
    LogLevel logLevel = LogLevel::Verbose;
    bool isDebug = false;               // shows what only developers need
    bool newPlatformTestDebug = false;  // the trace of the server connection
    bool apiEnvelopeStrict = true;      // an answer with "success": false is a failure, whatever its code says
    DESCRIBE(GameConfigs, Record, TargetFrameRate, logLevel, isDebug, newPlatformTestDebug, apiEnvelopeStrict)

    static bool IsDebug();  // false without the asset
};

}  // namespace ReZazerove

template <class T>
struct engine::TextForm<ReZazerove::ConfigLink<T>> {
    static bool Parse(std::string_view text, ReZazerove::ConfigLink<T>& link) {
        link.path = text;
        return true;
    }
    static std::string Print(const ReZazerove::ConfigLink<T>& link) { return link.path; }
};
