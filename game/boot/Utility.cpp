/*
 * Small helpers for platform names, MD5 sums, files and "key=value" text. The file functions work
 * out a folder and a name, and leave reading and writing to Files. What cannot be read, written or
 * matched comes back as an empty string or false, without a reason.
 */
#include "boot/Utility.h"

#include <algorithm>
#include <stdexcept>

#include "core/Log.h"
#include "crypto/Crypto.h"
#include "device/Device.h"
#include "storage/Files.h"

namespace Boot::Utility {

std::string GetPlatformName() {
    return GetPlatformName(Device::Current().Info().platform);
}

std::string GetPlatformName(std::string_view system) {
    static constexpr std::pair<std::string_view, std::string_view> Names[] = {
        {"macOS", "OSX"}, {"Mac OS X", "OSX"},    {"Windows", "Windows"},
        {"iOS", "iOS"},   {"Android", "Android"}, {"Emscripten", "WebGL"}};
    // The match is exact: "macos" finds nothing, and UpdateScene then keeps its own value.
    for (const auto& [running, name] : Names)
        if (running == system) return std::string(name);
    return {};
}

std::string MD5(std::string_view bytes) {
    return crypto::Hex(crypto::Md5(bytes));
}

static std::pair<std::string, std::string> FolderAndName(const std::string& path) {
    // "a/b.txt" gives "a" and "b.txt", and a bare name lies in ".". Only "/" divides, so a path
    // with backslashes has to go through AdjustPath first.
    const size_t slash = path.rfind('/');
    return slash == path.npos ? std::pair(std::string("."), path)
                              : std::pair(path.substr(0, slash), path.substr(slash + 1));
}

std::string MD5OfFile(const std::string& fileFullPath) {
    const auto [folder, name] = FolderAndName(fileFullPath);
    const auto bytes = Files(folder).Read(name);
    // Empty means that the file could not be read; a file without content still has a sum.
    return bytes ? MD5(*bytes) : "";
}

bool CopyFilesToDirectory(const std::vector<std::string>& filenames, const std::string& fromDirectory,
                          const std::string& toDirectory, const std::string& editSufffix) {
    const Files from(fromDirectory);
    Files to(toDirectory);
    bool copiedAll = true;
    for (const std::string& name : filenames) {
        std::string newName = name;
        // Characters are counted, not extensions: with ".bin", "map.txt" becomes "map.bin" but
        // "a.json" becomes "a..bin". The min keeps the position from falling below zero when the
        // suffix is longer than the name.
        if (!editSufffix.empty())
            newName.replace(name.size() - std::min(name.size(), editSufffix.size()), name.npos, editSufffix);
        const auto bytes = from.Read(name);
        // A file that fails does not stop the others; the false is kept to the end.
        copiedAll &= bytes && to.Write(newName, *bytes);
    }
    Log::Info("复制资源 {} : {} -> {}", filenames.size(), fromDirectory, toDirectory);
    return copiedAll;
}

bool WriteToFile(const std::string& path, std::string_view text) {
    const auto [folder, name] = FolderAndName(path);
    return Files(folder).Write(name, text);
}

std::string AdjustPath(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::string ConvertDictionaryToString(const OrderedMap<std::string>& dict) {
    std::string text;
    // Nothing is escaped, so keys and values must be free of "=" and line breaks to be read back
    // as they were.
    for (const auto& [key, value] : dict) text += key + "=" + value + "\n";
    return text;
}

OrderedMap<std::string> ConvertStringToDictionary(std::string_view content) {
    OrderedMap<std::string> dict;
    while (!content.empty()) {
        const std::string_view line = content.substr(0, content.find('\n'));
        // The last line may have no line break, and one step more would then go past the end.
        content.remove_prefix(std::min(line.size() + 1, content.size()));
        // "a=" is kept with an empty value, while "a" and "a=b=c" are skipped.
        if (std::count(line.begin(), line.end(), '=') != 1) continue;
        const size_t equals = line.find('=');
        const std::string_view key = line.substr(0, equals);
        if (dict.Find(key)) throw std::invalid_argument("the key " + std::string(key) + " comes twice");
        dict[key] = line.substr(equals + 1);
    }
    return dict;
}

}  // namespace Boot::Utility
