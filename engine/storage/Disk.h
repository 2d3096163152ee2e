#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// The few operations of the system's file system that `Files` is made of. Tests replace it to fail each in turn
// and to cut the power between two of them. Paths are absolute; false or none means that the operation failed,
// and `LastError` says why.
class Disk {
public:
    enum class Kind { Missing, File, Folder };
    struct Status {
        Kind kind = Kind::Missing;
        std::uint64_t size = 0;
    };

    virtual ~Disk() = default;
    virtual Status Look(const std::string& path) = 0;
    virtual std::optional<std::string> Read(const std::string& path) = 0;
    virtual std::optional<std::vector<std::string>> List(const std::string& folder) = 0;  // names, in no order
    // Makes or empties the file. What it writes may be lost with the power until `Flush`.
    virtual bool Write(const std::string& path, std::string_view bytes) = 0;
    virtual bool Flush(const std::string& path) = 0;  // a file's bytes, or the names in a folder
    virtual bool Rename(const std::string& from, const std::string& to) = 0;  // replaces `to`
    virtual bool Delete(const std::string& path) = 0;                         // a file or an empty folder
    virtual bool MakeFolder(const std::string& path) = 0;
    virtual bool SetWrittenAt(const std::string& path, std::int64_t milliseconds) = 0;  // since 1970, UTC
    virtual std::string LastError() = 0;
};

std::unique_ptr<Disk> SystemDisk();

}  // namespace engine
