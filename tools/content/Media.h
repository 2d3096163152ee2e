#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// Sounds and music: every score below content/sounds, synthesised and compressed.
std::vector<Job> SoundJobs(const std::filesystem::path& content);

}  // namespace content
