#pragma once

#include <filesystem>
#include <string>

namespace content {

// Turns the content folder into what the game loads. Only what changed since the last time is made again; what was
// made stays in a folder beside the package. Returns all mistakes in the sources, a line each. What they name is left
// out or wrong, but the game can read the rest and tell more; when there is no package at all, they come as a Mistake.
std::string Build(const std::filesystem::path& content, const std::filesystem::path& package,
                  const std::filesystem::path& store = {});

}  // namespace content
