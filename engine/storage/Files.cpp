#include "storage/Files.h"

#include <algorithm>

#include "core/Log.h"

// Replacing a file takes four steps, each of which may be the last one before the battery dies:
//
//     write NAME.tmp → flush NAME.tmp → rename to NAME → flush the folder
//
// Until the renaming, NAME is untouched; the file system renames as a whole; and because the bytes are on the
// disk before their name changes, NAME never shows an empty or half-written file. The temporary file is never listed:
// a write that fails takes its own away, so that a full disk is no fuller than before, and the next write or `Tidy`
// that of a crash.

namespace engine {
namespace {

constexpr std::string_view Temporary = ".tmp";

bool IsAllowed(std::string_view name) {
    if (name.ends_with(Temporary) || name.find_first_of(std::string_view("\\\0", 2)) != name.npos) return false;
    while (true) {
        std::size_t end = name.find('/');
        std::string_view part = name.substr(0, end);
        if (part.empty() || part == "." || part == "..") return false;
        if (end == name.npos) return true;
        name.remove_prefix(end + 1);
    }
}

std::string FolderOf(const std::string& path) {
    return path.substr(0, path.rfind('/'));
}

// Greedy with one step back: on a mismatch the last "*" swallows one more byte.
bool Matches(std::string_view name, std::string_view pattern) {
    std::size_t at = 0, rule = 0, star = pattern.npos, starAt = 0;
    while (at < name.size()) {
        if (rule < pattern.size() && pattern[rule] == '*') {
            star = rule++;
            starAt = at;
        } else if (rule < pattern.size() && (pattern[rule] == '?' || pattern[rule] == name[at])) {
            ++rule;
            ++at;
        } else if (star != pattern.npos) {
            rule = star + 1;
            at = ++starAt;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', rule) == pattern.npos;
}

}  // namespace

Files::Files(std::string folder, std::unique_ptr<Disk> disk) : root(std::move(folder)), disk(std::move(disk)) {
    while (root.size() > 1 && root.back() == '/') root.pop_back();
    if (root.empty()) root = ".";
}

std::optional<std::string> Files::Path(std::string_view name) const {
    if (!IsAllowed(name)) return std::nullopt;
    return root + "/" + std::string(name);
}

bool Files::Fail(const char* what, std::string_view name) const {
    Log::Warning("[Files] cannot {} \"{}\": {}", what, name, disk->LastError());
    return false;
}

std::optional<std::string> Files::Read(std::string_view name) const {
    std::optional<std::string> path = Path(name);
    if (!path || disk->Look(*path).kind != Disk::Kind::File) return std::nullopt;
    std::optional<std::string> bytes = disk->Read(*path);
    if (!bytes) Fail("read", name);
    return bytes;
}

bool Files::Write(std::string_view name, std::string_view bytes) {
    std::optional<std::string> path = Path(name);
    if (!path) {
        Log::Warning("[Files] \"{}\" is no name for a file", name);
        return false;
    }
    std::string temporary = *path + std::string(Temporary);
    bool done = MakeFolders(FolderOf(*path)) && disk->Write(temporary, bytes) && disk->Flush(temporary) &&
                disk->Rename(temporary, *path) && disk->Flush(FolderOf(*path));
    if (done) return true;
    Fail("write", name);
    if (disk->Look(temporary).kind == Disk::Kind::File) disk->Delete(temporary);
    return false;
}

void Files::Tidy(std::string_view folder) {
    const std::optional<std::string> path = Path(folder);
    if (!path || disk->Look(*path).kind != Disk::Kind::Folder) return;
    for (const std::string& name : disk->List(*path).value_or(std::vector<std::string>()))
        if (name.ends_with(Temporary)) disk->Delete(*path + "/" + name);
}

// From the top down; a new folder's own name must reach the disk as well.
bool Files::MakeFolders(const std::string& path) {
    if (disk->Look(path).kind == Disk::Kind::Folder) return true;
    std::string parent = FolderOf(path);
    bool isTop = parent == path || parent.empty();
    if (!isTop && !MakeFolders(parent)) return false;
    return disk->MakeFolder(path) && (isTop || disk->Flush(parent));
}

bool Files::Exists(std::string_view name) const {
    std::optional<std::string> path = Path(name);
    return path && disk->Look(*path).kind != Disk::Kind::Missing;
}

std::uint64_t Files::Size(std::string_view name) const {
    std::optional<std::string> path = Path(name);
    return path ? disk->Look(*path).size : 0;
}

bool Files::SetWrittenAt(std::string_view name, std::int64_t milliseconds) {
    std::optional<std::string> path = Path(name);
    return path && (disk->SetWrittenAt(*path, milliseconds) || Fail("date", name));
}

std::vector<std::string> Files::List(std::string_view folder, std::string_view pattern) const {
    std::optional<std::string> path = folder.empty() ? root : Path(folder);
    if (!path || disk->Look(*path).kind != Disk::Kind::Folder) return {};
    std::optional<std::vector<std::string>> names = disk->List(*path);
    if (!names) {
        Fail("list", folder);
        return {};
    }
    std::vector<std::string> found;
    for (const std::string& name : *names) {
        if (name.ends_with(Temporary) || !Matches(name, pattern)) continue;
        if (disk->Look(*path + "/" + name).kind != Disk::Kind::File) continue;
        found.push_back(folder.empty() ? name : std::string(folder) + "/" + name);
    }
    std::ranges::sort(found);
    return found;
}

bool Files::Delete(std::string_view name) {
    std::optional<std::string> path = Path(name);
    if (!path) return false;
    std::string left = *path + std::string(Temporary);  // by a crash; whoever deletes a secret means it too
    bool done = true;
    for (const std::string& each : {left, *path}) {
        if (disk->Look(each).kind == Disk::Kind::Missing) continue;
        done = DeletePath(each) && disk->Flush(FolderOf(each)) && done;
    }
    return done || Fail("delete", name);
}

// A link is deleted itself, never what it leads to: only what cannot be deleted at once is looked into.
bool Files::DeletePath(const std::string& path) {
    if (disk->Delete(path)) return true;
    if (disk->Look(path).kind != Disk::Kind::Folder) return false;
    for (const std::string& name : disk->List(path).value_or(std::vector<std::string>())) {
        if (!DeletePath(path + "/" + name)) return false;
    }
    return disk->Delete(path);
}

bool Files::Rename(std::string_view from, std::string_view to) {
    std::optional<std::string> source = Path(from);
    std::optional<std::string> target = Path(to);
    if (!source || !target) return false;
    bool done = MakeFolders(FolderOf(*target)) && disk->Rename(*source, *target) && disk->Flush(FolderOf(*target)) &&
                (FolderOf(*source) == FolderOf(*target) || disk->Flush(FolderOf(*source)));
    return done || Fail("rename", from);
}

}  // namespace engine
