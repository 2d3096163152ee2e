#pragma once
#include <string_view>

#include "ReZazerove/Engine.h"

namespace ReZazerove::ServerLanguageMapper {

// The server's name for a language of the client: "zh" for "zh-CN". Empty for any other.
std::string_view MapToServerLanguageCode(std::string_view clientLanguageCode);

}  // namespace ReZazerove::ServerLanguageMapper
