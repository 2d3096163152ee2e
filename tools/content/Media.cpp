/*
 * Turns scores into compressed sounds and animated scenes into films, as jobs that RunJobs carries
 * out later and side by side. Each job has a source text, whose hash decides whether it must run
 * again, and a function that writes one file below the workshop and adds its entry to the index.
 * For films the language variants are worked out while the jobs are listed, so that every variant
 * is a job of its own. MakeFilm then feeds a MediaFile with the sound first and the pictures after
 * it.
 */
#include "contentbuild/Media.h"

#include <fmt/format.h>

#include <sstream>

#include "contentbuild/Dictionary.h"
#include "contentbuild/MediaFile.h"

namespace content {
namespace fs = std::filesystem;

std::vector<Job> SoundJobs(const fs::path& content) {
    std::vector<Job> jobs;
    for (const fs::path& file : FilesBelow(content / "sounds")) {
        const std::string name = file.lexically_relative(content / "sounds").replace_extension().generic_string();
        // Holds copies of the path and the name, since it runs after this loop has ended. The name
        // keeps its folders: "sounds/ui/click.xml" becomes "ui/click" and is written to
        // "sounds/ui/click.ogg".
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
        // The first line is hashed along with the score, so another number there makes every sound
        // anew although no score has changed.
        jobs.push_back({"sound " + name, "sound 7\n" + ReadFile(file), make, true});
    }
    return jobs;
}

namespace {

struct Film {
    std::string name;
    // Keeps the parsed file alive: root is only a handle into it, and copies of a Film share both.
    std::shared_ptr<const Document> file;
    pugi::xml_node root;
    std::shared_ptr<Studio> studio;
};

void MakeFilm(const Film& film, const fs::path& workshop, pugi::xml_node index) {
    const Document& file = *film.file;
    const double seconds = file.Number(film.root, "seconds", 6);
    const MediaFile::Picture picture{int(file.Number(film.root, "width", 720)),
                                     int(file.Number(film.root, "height", 1280)),
                                     int(file.Number(film.root, "fps", 24))};
    Sound sound = Synthesize(ReadScore(file, film.root.child("score")));
    for (auto* channel : {&sound.left, &sound.right}) {
        // The sound is cut, or filled up with silence, to the length of the film, and its last
        // half second fades out. At i = 0 the very last sample becomes 0, and further back the
        // factor rises towards 1. The smaller of fade and length keeps the index from running
        // below 0 in a very short film.
        const size_t length = size_t(seconds * SampleRate), fade = SampleRate / 2;
        channel->resize(length);
        for (size_t i = 0; i < std::min(fade, length); ++i) (*channel)[length - 1 - i] *= float(i) / float(fade);
    }
    const std::string target = fmt::format("videos/{}.mp4", film.name);
    MediaFile out(workshop / target, &picture);
    out.AddSound(sound);

    // Drawn at the canvas's own size, or at just half of it: there the pieces of nine-slices meet on whole pixels.
    const pugi::xml_node scene = film.root.child("svg");
    const auto box = file.Numbers(scene, "viewBox");
    // For a picture of 720 x 1280 a viewBox of 1440 x 2560 is drawn at half its size, which fits
    // exactly. One of 1080 x 1920 is drawn at that size, and AddFrame scales it down.
    const int share = box[2] == 2 * picture.width && box[3] == 2 * picture.height ? 2 : 1;
    std::string shown;
    Image image;
    // Six seconds at 24 pictures a second give frames 0 to 143. A scene that has not changed is
    // not drawn again, but its picture still goes out as a frame, or the film would run short.
    for (int frame = 0; frame < seconds * picture.framesPerSecond; ++frame) {
        std::string svg = film.studio->Compose(film.file, scene, double(frame) / picture.framesPerSecond);
        if (svg != shown) image = Draw(svg, int(box[2]) / share, int(box[3]) / share);
        shown = std::move(svg);
        out.AddFrame(image);
    }
    out.Close();
    pugi::xml_node node = index.append_child("video");
    node.append_attribute("name") = film.name.c_str();
    node.append_attribute("file") = target.c_str();
    node.append_attribute("size") = fmt::format("{} {}", picture.width, picture.height).c_str();
    node.append_attribute("seconds") = seconds;
}

// Takes out of a scene what only readers of another language see.
void KeepLanguage(pugi::xml_node scene, std::string_view language) {
    for (pugi::xml_node child = scene.first_child(), next; child; child = next) {
        // Taken before the child may be removed, because a removed node can no longer tell its
        // sibling.
        next = child.next_sibling();
        const std::string_view its = child.attribute("lang").value();
        its.empty() || its == language ? KeepLanguage(child, language) : void(scene.remove_child(child));
    }
}

}  // namespace

std::vector<Job> FilmJobs(const fs::path& content) {
    std::vector<Film> films;
    for (const fs::path& path : FilesBelow(content / "videos")) {
        std::vector<std::string> names;
        const auto addAll = [&](const std::string& text, const std::string& prefix, std::string_view language) {
            // Parsed anew for each language, because KeepLanguage cuts elements out of the tree.
            const auto file = std::make_shared<const Document>(path, text);
            const bool isAlone = std::string_view(file->Root().name()) == "film";
            const std::string itsName =
                path.lexically_relative(content / "videos").replace_extension().generic_string();
            const auto family = isAlone ? std::vector{std::pair(itsName, file)} : file->Family("film");
            for (size_t at = 0; at < family.size(); ++at) {
                const auto& [name, filled] = family[at];
                // The simplified text comes first and settles the names; the later variants take
                // them over by position and only put their prefix before them.
                if (names.size() == at) names.push_back(name);  // in Traditional Chinese it would be another
                const pugi::xml_node film = isAlone ? filled->Root() : filled->Root().child("film");
                KeepLanguage(film, language);
                films.push_back({prefix + names[at], filled, film,
                                 std::make_shared<Studio>(content / "art", content / "tokens.xml")});
            }
        };
        const std::string simplified = ReadFile(path);
        addAll(simplified, "", "zh");
        if (simplified.find("lang=\"en\"") != simplified.npos) addAll(simplified, "English ", "en");

        std::string traditional = Traditional(simplified);
        // Where the conversion changes nothing, a twin would be the same film.
        if (traditional == simplified) continue;
        constexpr std::string_view Font = "Noto Sans CJK SC", ItsFont = "Noto Sans CJK TC";
        // The search may go on from the same place, since the new name no longer matches the old
        // one.
        for (size_t at = 0; (at = traditional.find(Font, at)) != traditional.npos;)
            traditional.replace(at, Font.size(), ItsFont);
        addAll(traditional, "繁體 ", "zh");
    }

    std::vector<Job> jobs;
    for (const Film& film : films) {
        // The last picture holds every part that is used.
        std::ostringstream source;
        film.root.print(source);
        // At a time far beyond the end. What the Studio puts in from the art and the tokens thus
        // enters the hash, and a change there makes the film again.
        source << film.studio->Compose(film.file, film.root.child("svg"), 1e9);
        jobs.push_back({"film " + film.name, "film 8\n" + source.str(),
                        [film](const fs::path& workshop, pugi::xml_node index) { MakeFilm(film, workshop, index); },
                        true});
    }
    return jobs;
}

}  // namespace content
