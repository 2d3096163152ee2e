#pragma once
#include "ServerConnection/Session/Installation.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "storage/Files.h"

namespace DadaZARA {

// Writes among the game's own files, the one place that a phone allows, and tells where that is; none when it failed.
inline std::optional<std::string> WriteToolFile(std::string_view name, std::string_view bytes) {
    const auto& files = ReZazerove::Installation::Current().files;
    return files && files->Write(name, bytes) ? files->Path(name) : std::nullopt;
}

inline std::string UtcNowAs(std::string_view pattern) {
    using namespace engine;
    return DateTime::At(UtcNow(), TimeZone::Utc).Format(pattern);
}

}  // namespace DadaZARA
