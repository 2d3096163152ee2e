#pragma once

#include <filesystem>

#include "localserver/State.h"

namespace localserver {

// The file that remembers the state. Whoever reads it, also after a crash, finds it whole. Without a path nobody
// remembers anything.
class StateFile {
public:
    explicit StateFile(std::filesystem::path path) : path(std::move(path)) {}

    bool IsKept() const { return !path.empty(); }

    // Nothing when there is no file yet. Throws when there is one without players.
    void Read(State& state);

    // Throws when the disk does not take it.
    void Write(const State& state);

private:
    std::filesystem::path path;
    std::string written;
};

}  // namespace localserver
