#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// Puts a text into the package as if it lay at `path` below the content's folder.
Job TextJob(const std::filesystem::path& path, const std::string& text);

// Screens, scenes, data, tables, texts and shaders: copied as they are, once they are readable.
std::vector<Job> TextJobs(const std::filesystem::path& content);

// Fails when a screen, a style or a data asset shows a picture that the index does not have.
void CheckPictures(const std::filesystem::path& content, const pugi::xml_document& index);

}  // namespace content
