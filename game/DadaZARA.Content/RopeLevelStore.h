#pragma once
#include "DadaZARA.Levels/Legacy/RopeLevel.h"
#include "storage/Files.h"
#include "storage/Preferences.h"

namespace DadaZARA {

// Developers' level files on this device, and which of them was used last. Paths are absolute.
class RopeLevelStore {
public:
    static constexpr std::string_view Extension = ".json", LastSavedKey = "DadaZARA.LastLevelPath";

    RopeLevelStore(engine::Files& files, engine::Preferences& preferences) : files(files), preferences(preferences) {}

    std::string Directory() const;
    std::string LastSavedPath() const { return preferences.Text(LastSavedKey); }
    void SetLastSavedPath(std::string_view path);

    // Gives its path. It replaces a level of the same name, and no other.
    std::optional<std::string> TrySave(const RopeLevel& level, std::string& error);
    std::optional<RopeLevel> TryLoad(const std::string& path, std::string& error);
    std::optional<RopeLevel> TryLoadLast(std::string& error);

    std::vector<std::string> ListLevelFiles() const;
    // So many files on, around the end; none without a file.
    std::optional<std::string> CycleLevelFile(std::string_view currentPath, int delta) const;

    static std::string SuggestedFileName(std::string_view name);  // without the extension
    static std::string DisplayName(std::string_view path);
    // A relative path starts in the folder that the game was started in. Empty stays empty.
    static std::string ToAbsolute(std::string_view assetPath);

private:
    engine::Files& files;
    engine::Preferences& preferences;
};

}  // namespace DadaZARA
