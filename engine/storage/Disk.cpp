/*
 * Carries out the file operations through POSIX calls and keeps no state between them: reading,
 * writing and flushing each open the path anew and close it on return. A failure comes back as
 * false or none while its reason stays in `errno`, from which `LastError` makes a text. So the
 * reason has to be asked for right after the failure, before another system call replaces it.
 */
#include "storage/Disk.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <system_error>

namespace engine {
namespace {

// Owns one open descriptor and closes it on every way out of a method. It can't be copied, as two
// owners would close the same number twice.
class Descriptor {
public:
    // The mode 0600 counts only when `O_CREAT` makes the file; `O_CLOEXEC` keeps the descriptor
    // out of programs started with exec.
    Descriptor(const std::string& path, int flags) : number(::open(path.c_str(), flags | O_CLOEXEC, 0600)) {}
    ~Descriptor() {
        if (number >= 0) ::close(number);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    explicit operator bool() const { return number >= 0; }
    operator int() const { return number; }

private:
    int number;
};

class PosixDisk : public Disk {
public:
    Status Look(const std::string& path) override {
        struct stat found{};
        // `stat` follows links, so a link to a folder is a folder here. Whatever makes it fail,
        // the answer is `Missing`.
        if (::stat(path.c_str(), &found) != 0) return {};
        return {.kind = S_ISDIR(found.st_mode) ? Kind::Folder : Kind::File,
                .size = static_cast<std::uint64_t>(found.st_size)};
    }

    std::optional<std::string> Read(const std::string& path) override {
        Descriptor file(path, O_RDONLY);
        if (!file) return std::nullopt;
        std::string bytes;
        std::size_t length = 0;
        struct stat found{};
        // The byte more leaves room for the read that finds the end: a file of 10 bytes gets 11,
        // the first read fills 10 and the second returns 0 without growing the buffer.
        if (::fstat(file, &found) == 0) bytes.resize(static_cast<std::size_t>(found.st_size) + 1);
        while (true) {
            // Reached when `fstat` failed or the file is longer than it said; 0 bytes grow to
            // 4096, and 1 to 4098.
            if (length == bytes.size()) bytes.resize(bytes.size() * 2 + 4096);
            ssize_t count = ::read(file, bytes.data() + length, bytes.size() - length);
            if (count < 0 && errno == EINTR) continue;
            if (count < 0) return std::nullopt;
            if (count == 0) break;
            length += static_cast<std::size_t>(count);
        }
        bytes.resize(length);
        return bytes;
    }

    std::optional<std::vector<std::string>> List(const std::string& folder) override {
        DIR* open = ::opendir(folder.c_str());
        if (open == nullptr) return std::nullopt;
        std::vector<std::string> names;
        while (const dirent* entry = ::readdir(open)) {
            std::string name = entry->d_name;
            if (name != "." && name != "..") names.push_back(std::move(name));
        }
        ::closedir(open);
        return names;
    }

    bool Write(const std::string& path, std::string_view bytes) override {
        Descriptor file(path, O_WRONLY | O_CREAT | O_TRUNC);
        if (!file) return false;
        while (!bytes.empty()) {
            ssize_t count = ::write(file, bytes.data(), bytes.size());
            if (count < 0 && errno == EINTR) continue;
            if (count < 0) return false;
            bytes.remove_prefix(static_cast<std::size_t>(count));
        }
        return true;
    }

    bool Flush(const std::string& path) override {
        Descriptor file(path, O_RDONLY);
        // `O_RDONLY` is enough for `fsync` and, unlike a writing mode, also opens a folder.
        return file && ::fsync(file) == 0;
    }

    bool Rename(const std::string& from, const std::string& to) override {
        return std::rename(from.c_str(), to.c_str()) == 0;
    }

    bool Delete(const std::string& path) override { return std::remove(path.c_str()) == 0; }

    bool MakeFolder(const std::string& path) override { return ::mkdir(path.c_str(), 0700) == 0 || errno == EEXIST; }

    bool SetWrittenAt(const std::string& path, std::int64_t milliseconds) override {
        // 1700000000123 ms become 1700000000 s and 123000000 ns.
        timespec written{.tv_sec = milliseconds / 1000, .tv_nsec = milliseconds % 1000 * 1000000};
        // The first entry is the time of last access, which `UTIME_OMIT` leaves alone.
        timespec times[] = {{.tv_sec = 0, .tv_nsec = UTIME_OMIT}, written};
        return ::utimensat(AT_FDCWD, path.c_str(), times, 0) == 0;
    }

    std::string LastError() override { return std::generic_category().message(errno); }
};

}  // namespace

std::unique_ptr<Disk> SystemDisk() {
    return std::make_unique<PosixDisk>();
}

}  // namespace engine
