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
            const Document score(file);
            const Sound sound = Synthesize(ReadScore(score, score.Root()));
            const std::string target = fmt::format("sounds/{}.ogg", name);
            MediaFile out(workshop / target);
            out.AddSound(sound);
            out.Close();
            pugi::xml_node node = index.append_child("sound");
            node.append_attribute("name") = name.c_str();
            node.append_attribute("file") = target.c_str();
            node.append_attribute("seconds") = double(sound.left.size()) / SampleRate;
        };
        jobs.push_back({"sound " + name, "sound 4\n" + ReadFile(file), make});
    }
    return jobs;
}

std::vector<Job> FilmJobs(const fs::path& content) {
    std::vector<Job> jobs;
    for (const fs::path& path : FilesBelow(content / "videos")) {
        const std::string name = path.lexically_relative(content / "videos").replace_extension().generic_string();
        const auto film = std::make_shared<const Document>(path);
        const pugi::xml_node scene = film->Root().child("svg");
        const auto studio = std::make_shared<Studio>(content / "art", content / "tokens.xml");
        const auto make = [film, scene, studio, name](const fs::path& workshop, pugi::xml_node index) {
            const pugi::xml_node root = film->Root();
            const double seconds = film->Number(root, "seconds", 6);
            const MediaFile::Picture picture{int(film->Number(root, "width", 720)),
                                             int(film->Number(root, "height", 1280)),
                                             int(film->Number(root, "fps", 24))};
            Sound sound = Synthesize(ReadScore(*film, root.child("score")));
            for (auto* channel : {&sound.left, &sound.right}) {
                const size_t length = size_t(seconds * SampleRate), fade = SampleRate / 2;
                channel->resize(length);
                for (size_t i = 0; i < std::min(fade, length); ++i)
                    (*channel)[length - 1 - i] *= float(i) / float(fade);
            }
            const std::string target = fmt::format("videos/{}.mp4", name);
            MediaFile out(workshop / target, &picture);
            out.AddSound(sound);
            // Drawn at the canvas's own size: there the pieces of nine-slices meet on whole pixels.
            const auto box = film->Numbers(scene, "viewBox");
            for (int frame = 0; frame < seconds * picture.framesPerSecond; ++frame) {
                const std::string svg = studio->Compose(film, scene, double(frame) / picture.framesPerSecond);
                out.AddFrame(Draw(svg, int(box[2]), int(box[3])));
            }
            out.Close();
            pugi::xml_node node = index.append_child("video");
            node.append_attribute("name") = name.c_str();
            node.append_attribute("file") = target.c_str();
            node.append_attribute("size") = fmt::format("{} {}", picture.width, picture.height).c_str();
            node.append_attribute("seconds") = seconds;
        };
        // The last picture holds every part that is used.
        jobs.push_back({"film " + name, "film 4\n" + ReadFile(path) + studio->Compose(film, scene, 1e9), make});
    }
    return jobs;
}

}  // namespace content
