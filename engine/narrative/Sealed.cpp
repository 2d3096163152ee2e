/*
 * Wraps JSON content in an envelope with a format number and a hash of its printed form, and opens
 * such an envelope only when both agree.
 */
#include "narrative/Sealed.h"

#include "core/formats/Format.h"
#include "narrative/Value.h"

namespace engine::narrative {
namespace {

constexpr int FormatVersion = 1;

std::string HashOf(std::string_view text) {
    return FormatNumber(Checksum(text), "X8");
}

}  // namespace

// FNV-1a.
uint32_t Checksum(std::string_view text) {
    uint32_t hash = 2166136261u;
    // Without the cast, bytes above 127 would be sign-extended where char is signed, and the hash
    // would differ between platforms.
    for (const char byte : text) hash = (hash ^ static_cast<unsigned char>(byte)) * 16777619u;
    return hash;
}

std::string Seal(const Json& content, std::string_view name) {
    return Json::Of({{"v", FormatVersion}, {"hash", HashOf(content.Print())}, {name, content}}).Print();
}

Unsealed Unseal(std::string_view text, std::string_view name) {
    std::string error;
    const auto json = ParseJson(text, error);
    if (!json) throw Mistake(error);
    if (!(*json)[name].AsObject()) throw Mistake(Format("this is no {0}", name));
    if ((*json)["v"] != Json(FormatVersion)) throw Mistake("it has another format");
    // Hashes the parsed content printed again, not the raw text, so Print must give the same text
    // for a value that was parsed back.
    const std::string hash = HashOf((*json)[name].Print());
    if ((*json)["hash"] != Json(hash)) throw Mistake("it is damaged");
    return {(*json)[name], hash};
}

}  // namespace engine::narrative
