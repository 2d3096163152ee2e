#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// The language tables, from the rows of content/words: <word zh="登录" hk="登入" en="Log in"/>. The Chinese text is the
// key.
std::vector<Job> DictionaryJobs(const std::filesystem::path& content);

// Fails at a Chinese text that has no row: in screens and scenes, and in the game's code where it asks for a text by
// its key. Names the rows that nobody uses.
void CheckDictionary(const std::filesystem::path& content);

}  // namespace content
