#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "ReZazerove/DebugLogger.h"
#include "core/Reflect.h"

namespace ReZazerove {

// The packaged data files, each read once: "Guide/welcome" is content/data/Guide/welcome.xml.
class ConfigRegistry {
public:
    // None, and an error line, when the file is missing or is no T.
    template <class T>
    static std::shared_ptr<const T> Get(std::string_view resourcesPath) {
        return std::static_pointer_cast<const T>(
            Load(resourcesPath, T::StaticType(), []() -> std::shared_ptr<void> { return std::make_shared<T>(); }));
    }
    static void Clear();

private:
    static std::shared_ptr<const void> Load(std::string_view path, const TypeInfo& type,
                                            std::shared_ptr<void> (*make)());
    struct Asset {
        const void* type;
        std::shared_ptr<const void> data;
    };
    std::map<std::string, Asset, std::less<>> cache;
};

// How this build of the game behaves: "GameConfigs".
struct GameConfigs : Record {
    int32_t TargetFrameRate = 60;
    LogLevel logLevel = LogLevel::Verbose;
    bool isDebug = false;               // shows what only developers need
    bool newPlatformTestDebug = false;  // the trace of the server connection
    bool apiEnvelopeStrict = true;      // an answer with "success": false is a failure, whatever its code says
    DESCRIBE(GameConfigs, Record, TargetFrameRate, logLevel, isDebug, newPlatformTestDebug, apiEnvelopeStrict)
};

}  // namespace ReZazerove
