#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "storage/Disk.h"

namespace engine {

// The files of the application in its data folder.
//
// Names are relative, with "/" between folders ("saves/level-3.json"). A name that would leave the folder, or
// that is not one (empty, absolute, "..", "\", an ending ".tmp"), finds nothing and writes nothing, so names made from
// data are safe. What fails is logged; a missing file is no failure.
class Files {
public:
    explicit Files(std::string folder, std::unique_ptr<Disk> disk = SystemDisk());

    // None when the file is missing or cannot be read; `Exists` tells the two apart.
    std::optional<std::string> Read(std::string_view name) const;

    // Replaces the file as a whole, whatever happens meanwhile: after a crash either the old content is there or
    // the new one, and after `true` the new one has reached the disk. Missing folders are made.
    bool Write(std::string_view name, std::string_view bytes);

    bool Exists(std::string_view name) const;
    std::uint64_t Size(std::string_view name) const;
    bool SetWrittenAt(std::string_view name, std::int64_t milliseconds);  // since 1970, UTC

    // The files (not folders) in `folder` ("" is the data folder itself) that match `pattern`, where "*" stands
    // for any characters and "?" for one byte; sorted, with their folder, so that each can be read as it is.
    std::vector<std::string> List(std::string_view folder, std::string_view pattern = "*") const;

    // Takes away what writes into `folder` have left that were cut short by a crash. Nobody may be writing there.
    void Tidy(std::string_view folder);

    // True when the file, or the folder with all that it holds, is gone afterwards.
    bool Delete(std::string_view name);
    bool Rename(std::string_view from, std::string_view to);  // replaces `to`

    // Where a file lies, for libraries that open it themselves; none for a name that is not allowed.
    std::optional<std::string> Path(std::string_view name) const;

private:
    bool Fail(const char* what, std::string_view name) const;
    bool MakeFolders(const std::string& path);
    bool DeletePath(const std::string& path);

    std::string root;
    std::unique_ptr<Disk> disk;
};

}  // namespace engine
