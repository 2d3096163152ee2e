#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// Sounds and music: every score below content/sounds, synthesised and compressed.
std::vector<Job> SoundJobs(const std::filesystem::path& content);

// Films: every scene below content/videos, drawn picture by picture. Such a file holds a score and an <svg> with things
// that move.
std::vector<Job> FilmJobs(const std::filesystem::path& content);

}  // namespace content
