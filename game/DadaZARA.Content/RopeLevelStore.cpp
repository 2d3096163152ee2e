/*
 * Saves and loads levels as JSON files and keeps the path used last in the preferences. TrySave
 * writes through the engine's files into one folder, whereas TryLoad reads any absolute or
 * relative path from the system disk. Both record the path only after they have succeeded, and
 * TryLoadLast starts from that record. The listing and the cycling work on the folder alone and
 * leave the record as it is.
 */
#include "DadaZARA.Content/RopeLevelStore.h"

#include <filesystem>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "core/formats/Unicode.h"

namespace DadaZARA {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view Folder = "RopeLevels";

// The file holds a level whose name only comes to the same file name: "a/b" and "a_b".
bool HoldsNamesake(const engine::Files& files, const std::string& file, const std::string& name) {
    // A file that does not parse as a level is no namesake, so TrySave writes over it.
    std::string error;
    const auto held = RopeLevel::TryParse(files.Read(file).value_or(""), error);
    return held && held->name != name &&
           RopeLevelStore::SuggestedFileName(held->name) == RopeLevelStore::SuggestedFileName(name);
}

}  // namespace

std::string RopeLevelStore::Directory() const {
    return ToAbsolute(files.Path(Folder).value_or(""));
}

void RopeLevelStore::SetLastSavedPath(std::string_view path) {
    if (path.empty())
        preferences.Delete(LastSavedKey);
    else
        preferences.Set(LastSavedKey, path);
    // Both branches need this, the removal too.
    preferences.Save();
}

std::optional<std::string> RopeLevelStore::TrySave(const RopeLevel& level, std::string& error) {
    return TryMake(error, [&] {
        const std::string stem = engine::Format("{0}/{1}", Folder, SuggestedFileName(level.name));
        std::string file = stem + std::string(Extension);
        // With "a/b" already in a_b.json, a level named "a_b" goes to a_b-2.json. Saved again, it
        // finds its own name there, and the loop stops at the same file.
        for (int copy = 2; HoldsNamesake(files, file, level.name); ++copy)
            file = engine::Format("{0}-{1}{2}", stem, copy, Extension);
        Demand(files.Write(file, level.ToJson(true)), "写盘失败：{0}", file);
        SetLastSavedPath(ToAbsolute(*files.Path(file)));
        return LastSavedPath();
    });
}

std::optional<RopeLevel> RopeLevelStore::TryLoad(const std::string& path, std::string& error) {
    return TryMake(error, [&] {
        Demand(!path.empty(), "路径为空");
        const auto disk = engine::SystemDisk();
        Demand(disk->Look(path).kind == engine::Disk::Kind::File, "文件不存在：{0}", path);
        const auto text = disk->Read(path);
        Demand(text.has_value(), "读取失败：{0}", text ? "" : disk->LastError());
        std::string reason;
        // A byte order mark takes three bytes in UTF-8 and is cut off before parsing.
        auto level =
            RopeLevel::TryParse(std::string_view(*text).substr(text->starts_with("\xEF\xBB\xBF") ? 3 : 0), reason);
        Demand(level.has_value(), "{0}", reason);
        // Comes after the parse, so a broken file never becomes the one used last.
        SetLastSavedPath(path);
        return std::move(*level);
    });
}

std::optional<RopeLevel> RopeLevelStore::TryLoadLast(std::string& error) {
    if (!LastSavedPath().empty()) return TryLoad(LastSavedPath(), error);
    error = "还没有保存过任何关卡";
    return std::nullopt;
}

std::vector<std::string> RopeLevelStore::ListLevelFiles() const {
    std::vector<std::string> paths;
    for (const std::string& file : files.List(Folder, "*" + std::string(Extension)))
        if (const auto path = files.Path(file)) paths.push_back(ToAbsolute(*path));
    // Sorts without regard to case; paths that differ only in case keep the order in which they
    // were listed.
    std::ranges::stable_sort(paths, {}, [](const std::string& path) { return engine::ToUpper(path); });
    return paths;
}

std::optional<std::string> RopeLevelStore::CycleLevelFile(std::string_view currentPath, int delta) const {
    const std::vector<std::string> paths = ListLevelFiles();
    if (paths.empty()) return std::nullopt;
    const auto current = std::ranges::find_if(
        paths, [&](const std::string& path) { return engine::EqualsIgnoreCase(path, currentPath); });
    // From a path that is not in the list, a step back starts at the last file and any other at
    // the first.
    if (current == paths.end()) return delta < 0 ? paths.back() : paths.front();
    const int64_t count = std::ssize(paths);
    // The remainder of a negative delta is negative, hence the added count. With 3 files, -4 from
    // the first gives 0 - 1 + 3 = 2, the last one.
    return paths[(current - paths.begin() + delta % count + count) % count];
}

std::string RopeLevelStore::SuggestedFileName(std::string_view name) {
    std::string file(name.empty() ? "level" : name);
    // A slash would otherwise lead into another folder. Going byte by byte is fine in UTF-8, where
    // these values never occur inside a longer character.
    std::ranges::replace_if(file, [](char byte) { return byte == '/' || byte == '\\' || byte == '\0'; }, '_');
    return file;
}

std::string RopeLevelStore::DisplayName(std::string_view path) {
    return path.empty() ? "程序化摆法" : fs::path(path).stem().string();
}

std::string RopeLevelStore::ToAbsolute(std::string_view assetPath) {
    return assetPath.empty() ? "" : fs::absolute(assetPath).string();
}

}  // namespace DadaZARA
