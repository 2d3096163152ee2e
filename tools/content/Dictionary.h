#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// The language tables, from the rows of content/words: <word zh="登录" en="Log in"/>. The Chinese text is the
// key. Traditional Chinese is derived from it, unless the row has `hk`. `further` has the English of texts that bring
// their own, as stories do; a row comes first.
std::vector<Job> DictionaryJobs(const std::filesystem::path& content,
                                const std::map<std::string, std::string>& further);

// In the characters, words and quotation marks of Hong Kong.
std::string Traditional(const std::string& simplified);

// Fails at a Chinese text that has no row: in screens and scenes, and in the game's code where it asks for a text by
// its key. Names the rows that nobody uses.
void CheckDictionary(const std::filesystem::path& content);

}  // namespace content
