/*
 * Compares the whole code exactly, case included, so "zh" and "zh-cn" give the empty answer just
 * as an unknown language does.
 */
#include "GameServerApi/Account/ServerLanguageMapper.h"

namespace ReZazerove::ServerLanguageMapper {

std::string_view MapToServerLanguageCode(std::string_view clientLanguageCode) {
    if (clientLanguageCode == "zh-CN") return "zh";
    if (clientLanguageCode == "en-US") return "en";
    if (clientLanguageCode == "zh-HK") return "zh-Hant";
    return "";
}

}  // namespace ReZazerove::ServerLanguageMapper
