#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// All of content/stories, compiled: content/stories/README.md says what they look like.
struct Stories {
    // A text asset for each, "stories/FOLDER/TITLE", and the data asset "StoryVersionMap" that lists them.
    std::vector<Job> jobs;
    std::map<std::string, std::string> english;  // by the Chinese text, for the language tables
};

// Fails with all that is wrong in any of them: in the script, or a speaker, face, background, item or tag that
// the game does not have, or a translation that is missing.
Stories CompileStories(const std::filesystem::path& content);

}  // namespace content
