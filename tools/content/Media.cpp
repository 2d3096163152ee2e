#include "contentbuild/Media.h"

#include <fmt/format.h>

#include "contentbuild/MediaFile.h"

namespace content {
namespace fs = std::filesystem;

std::vector<Job> SoundJobs(const fs::path& content) {
    std::vector<Job> jobs;
    for (const fs::path& file : FilesBelow(content / "sounds")) {
        const std::string name = file.lexically_relative(content / "sounds").replace_extension().generic_string();
        const auto make = [file, name](const fs::path& workshop, pugi::xml_node index) {
            const Score score = ReadScore(file);
            const Sound sound = Synthesize(score);
            const std::string target = fmt::format("sounds/{}.ogg", name);
            MediaFile out(workshop / target);
            out.AddSound(sound);
            out.Close();
            pugi::xml_node node = index.append_child("sound");
            node.append_attribute("name") = name.c_str();
            node.append_attribute("file") = target.c_str();
            node.append_attribute("seconds") = double(sound.left.size()) / SampleRate;
        };
        jobs.push_back({"sound " + name, "sound 2\n" + ReadFile(file), make});
    }
    return jobs;
}

}  // namespace content
