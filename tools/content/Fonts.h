#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// The fonts that fonts.xml names, cut to the characters that it asks for, a list of them for the game, and the words
// between which lines break.
std::vector<Job> FontJobs(const std::filesystem::path& content);

}  // namespace content
