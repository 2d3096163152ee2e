#pragma once

#include "contentbuild/Package.h"

namespace content {

// From the levels in content/ropes: the corner store's catalog and level table, and the pier's published series for the
// local server. Fails for a level that is missing, not as pinned, or not fit to be published.
std::vector<Job> RopeJobs(const std::filesystem::path& content);

}  // namespace content
