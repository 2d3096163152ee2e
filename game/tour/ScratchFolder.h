#pragma once
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace Tour {

// A new, empty folder that goes with this object. In memory where that can be had: a save waits for the disk.
class ScratchFolder {
public:
    ScratchFolder() {
        const std::filesystem::path memory = "/dev/shm";
        std::string name =
            (access(memory.c_str(), W_OK) == 0 ? memory : std::filesystem::temp_directory_path()) / "town-XXXXXX";
        if (!mkdtemp(name.data())) throw std::runtime_error("cannot make the folder " + name);
        path = name;
    }
    ~ScratchFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    std::filesystem::path path;
};

}  // namespace Tour
