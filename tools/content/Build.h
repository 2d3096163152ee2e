#pragma once

#include <filesystem>

namespace content {

// Turns the content folder into what the game loads. Only what changed since the last time is made again; what was
// made stays in a folder beside the package. All mistakes in the sources come in one exception, a line each.
void Build(const std::filesystem::path& content, const std::filesystem::path& package,
           const std::filesystem::path& store = {});

}  // namespace content
