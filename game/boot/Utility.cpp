#include "boot/Utility.h"

#include "crypto/Crypto.h"
#include "device/Device.h"

namespace Boot::Utility {

std::string GetPlatformName() { return GetPlatformName(Device::Current().Info().platform); }

std::string GetPlatformName(std::string_view system) {
    static constexpr std::pair<std::string_view, std::string_view> Names[] = {
        {"macOS", "OSX"}, {"Mac OS X", "OSX"}, {"Windows", "Windows"}, {"iOS", "iOS"}, {"Android", "Android"}, {"Emscripten", "WebGL"}};
    for (const auto& [running, name] : Names) if (running == system) return std::string(name);
    return {};
}

std::string MD5(std::string_view bytes) { return crypto::Hex(crypto::Md5(bytes)); }

}  // namespace Boot::Utility
