#pragma once
#include <string>
#include <string_view>

namespace engine {

// "<?xml …?> <!-- … --> <GameConfigs …": the class that a data file is written for.
inline std::string_view RootName(std::string_view text) {
    size_t at = 0;
    while ((at = text.find('<', at)) != text.npos && at + 1 < text.size()) {
        if (text.substr(at).starts_with("<!--"))
            at = text.find("-->", at);
        else if (text[at + 1] == '?' || text[at + 1] == '!')
            at = text.find('>', at);
        else
            return text.substr(at + 1, text.find_first_of(" \t\r\n/>", at) - at - 1);
        if (at == text.npos) break;
    }
    return {};
}

// "screens/MiniGames/TopBar.xml" belongs to MiniGames.
inline std::string ModuleOf(const std::string& file) {
    const size_t from = file.find('/') + 1, to = file.find('/', from);
    return to == file.npos ? "" : file.substr(from, to - from);
}

}  // namespace engine
