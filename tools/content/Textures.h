#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"
#include "contentbuild/Studio.h"

namespace content {

// The textures that art.xml asks for: atlases of small pictures, and single big ones.
std::vector<Job> TextureJobs(Studio& studio, const std::filesystem::path& art);

}  // namespace content
