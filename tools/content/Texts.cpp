/*
 * Turns text files of the content folder into jobs that write them out and list them in the index.
 * TextJobs gathers the files, has JSON and XML parsed and splits a family into a job for each
 * screen; TextJob builds the job, and its closure does the writing when it is run. CheckPictures
 * works from the index instead: it compares picture names in the sources with the sprites listed
 * there, so those must be in the index before it is called.
 */
#include "contentbuild/Texts.h"

#include <fmt/format.h>

#include <map>
#include <set>
#include <sstream>

#include "contentbuild/Source.h"
#include "core/formats/Json.h"

namespace content {
namespace fs = std::filesystem;
namespace {

// Screens, scenes and data assets are asked for by what they are; the rest as text, by its whole path.
std::pair<std::string, std::string> KindAndName(const fs::path& path) {
    // "screens/shop/main.xml" gives the folder "screens" and the name "shop/main", which end as
    // {"screen", "shop/main"}; "tokens.xml" has no folder and ends as {"text", "tokens"}.
    const std::string folder = path.begin()->string(), name = fs::path(path).replace_extension().generic_string();
    for (const std::string kind : {"screens", "scenes", "data"}) {
        if (folder == kind)
            return {kind == "data" ? kind : kind.substr(0, kind.size() - 1), name.substr(kind.size() + 1)};
    }
    return {"text", name};
}

// Parses only to find mistakes: the value is dropped, and the file is later packaged as its own
// text.
void CheckJson(const fs::path& file) {
    std::string error;
    if (!engine::ParseJson(ReadFile(file), error)) throw Mistake(fmt::format("{}:1: error: {}", file.string(), error));
}

// A file <screens> stands for one screen for each of its rows.
bool IsFamily(const Document& file) {
    return std::string_view(file.Root().name()) == "screens";
}

void AddFamily(const Document& file, std::vector<Job>& jobs) {
    for (const auto& [name, member] : file.Family("screen")) {
        const pugi::xml_node screen = member->Root().child("screen").first_child();
        // A missing <screen>, an empty one, or one that begins with plain text all end here, since
        // a null node is no element either.
        if (screen.type() != pugi::node_element)
            file.Fail(file.Root(), "<screens> needs a <screen> with an element in it");
        std::ostringstream text;
        screen.print(text, "  ");
        // The path is made up so that KindAndName files the row as a screen: a row "shop" becomes
        // "screens/shop.xml", wherever the family's own file lies.
        jobs.push_back(TextJob("screens/" + name + ".xml", text.str()));
    }
}

}  // namespace

Job TextJob(const fs::path& path, const std::string& text) {
    // Captures copies, because the job outlives the arguments of this call.
    const auto make = [path, text](const fs::path& workshop, pugi::xml_node index) {
        WriteFile(workshop / path, text);
        const auto [kind, name] = KindAndName(path);
        pugi::xml_node node = index.append_child(kind.c_str());
        node.append_attribute("name") = name.c_str();
        node.append_attribute("file") = path.generic_string().c_str();
    };
    // The source carries a version line before the text, so a change in how texts are made can
    // show even where the text is the same.
    return {path.generic_string(), "text 1\n" + text, make};
}

std::vector<Job> TextJobs(const fs::path& content) {
    std::vector<fs::path> files;
    for (const char* folder : {"screens", "scenes", "data", "tables", "texts", "shaders", "shapes", "materials"}) {
        for (fs::path& file : FilesBelow(content / folder)) files.push_back(std::move(file));
    }
    for (const char* file : {"tokens.xml", "styles.xml"}) {
        if (fs::exists(content / file)) files.push_back(content / file);
    }

    std::vector<Job> jobs;
    const auto add = [&](const fs::path& file) {
        const fs::path path = file.lexically_relative(content);
        // Leaves before any parsing, so these tables are neither checked nor packaged.
        if (path.generic_string().starts_with("tables/server/")) return;  // the server's own business
        if (path.extension() == ".json") CheckJson(file);
        // Every XML file that gets here is read as a Document, even if its text is then copied
        // unchanged; only a family is replaced by its screens.
        if (const auto xml = path.extension() == ".xml" ? std::make_unique<Document>(file) : nullptr;
            xml && IsFamily(*xml))
            AddFamily(*xml, jobs);
        else
            jobs.push_back(TextJob(path, ReadText(file)));
    };
    Mistakes mistakes;
    for (const fs::path& file : files) mistakes.None([&] { add(file); });
    mistakes.Throw();
    return jobs;
}

void CheckPictures(const fs::path& content, const pugi::xml_document& index) {
    // The empty name counts as known, so an attribute left empty is no mistake.
    std::set<std::string> pictures{""};
    for (const pugi::xml_node sprite : index.document_element().children("sprite")) {
        pictures.insert(sprite.attribute("name").value());
    }
    struct Walker : pugi::xml_tree_walker {
        const std::set<std::string>& pictures;
        const Document* file = nullptr;
        std::vector<std::string> mistakes;

        explicit Walker(const std::set<std::string>& pictures) : pictures(pictures) {}
        void Check(const Document& document, pugi::xml_node below) {
            // Complaints need the document a node came from. They are kept as strings, since the
            // document is gone before the next file is read.
            file = &document;
            below.traverse(*this);
        }
        bool for_each(pugi::xml_node& node) override {
            for (const pugi::xml_attribute attribute : node.attributes()) {
                const std::string_view name = attribute.name();
                // "icon" must match whole, while "sprite" and "backSprite" match by their ending.
                const bool shows = name == "icon" || name.ends_with("sprite") || name.ends_with("Sprite");
                if (!shows || pictures.contains(attribute.value())) continue;
                mistakes.push_back(file->Complaint(node, fmt::format("there is no picture \"{}\"", attribute.value())));
            }
            // Going on after a mistake lets one run report them all.
            return true;
        }
    } walker(pictures);

    std::vector<fs::path> files{content / "styles.xml"};
    for (const char* folder : {"screens", "scenes", "data"}) {
        for (const fs::path& file : FilesBelow(content / folder)) files.push_back(file);
    }
    for (const fs::path& path : files) {
        if (path.extension() != ".xml" || !fs::exists(path)) continue;
        const Document file(path);
        // A traversal skips the node it starts from. Starting at the root's parent therefore
        // includes the root's own attributes; for a family's member, only what lies inside
        // <screen> is looked at.
        if (!IsFamily(file))
            walker.Check(file, file.Root().parent());
        else
            for (const auto& [name, member] : file.Family("screen"))
                walker.Check(*member, member->Root().child("screen"));
    }
    if (!walker.mistakes.empty()) throw Mistake(fmt::format("{}", fmt::join(walker.mistakes, "\n")));
}

}  // namespace content
