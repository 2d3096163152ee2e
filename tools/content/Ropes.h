#pragma once

#include "contentbuild/Package.h"

namespace content {

// From the levels in content/ropes: the game's catalog and level table, and the same levels as a published series for
// the local server. Fails for a level that is missing, not as pinned, or not fit to be published.
std::vector<Job> RopeJobs(const std::filesystem::path& content);

}  // namespace content
