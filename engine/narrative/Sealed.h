#pragma once
#include <string>
#include <string_view>

#include "core/formats/Json.h"

// Documents and saved states travel with the version of their format and a hash of their content, so that a changed
// letter is noticed as surely as a missing end:  {"v":1,"hash":"9A3F02C1","story":{…}}
namespace engine::narrative {

// It tells damage; it is no protection against intent.
uint32_t Checksum(std::string_view text);

std::string Seal(const Json& content, std::string_view name);

struct Unsealed {
    Json content;
    std::string hash;
};
Unsealed Unseal(std::string_view text, std::string_view name);  // throws Mistake

}  // namespace engine::narrative
