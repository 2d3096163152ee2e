/*
 * Checks that the ids which content files mention are defined somewhere, as the lines of links.xml
 * ask. The constructor of Links gathers the known ids by kind, from the index, the stories, the
 * words and the "ids" lines; Mistakes then holds the "link", "needed" and "never" lines against
 * the content. A search picks places by XPath and cuts ids out of them by regular expression, and
 * hands them on as Mentions that point into cached Documents. Complaints pile up in one list,
 * which CheckLinks throws as a single Mistake.
 */
#include "contentbuild/Links.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <ranges>
#include <regex>
#include <set>

#include "contentbuild/Package.h"
#include "contentbuild/Source.h"
#include "core/formats/Nearest.h"

namespace content {
namespace fs = std::filesystem;
namespace {

// An id where it stands.
struct Mention {
    std::string id;
    // Points into the map of Documents that Links keeps, as does the element, so a Mention must
    // not outlive the Links object that found it.
    const Document* file;
    pugi::xml_node element;
};

// UTF-8 writes characters outside ASCII with bytes from 0x80 up, so text made only of smaller
// bytes holds no Chinese. The cast matters where char is signed: the byte 0xE4 would be -28 there
// and pass as small.
bool NeedsNoTranslation(std::string_view text) {
    return std::ranges::all_of(text, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; });
}

class Links {
public:
    Links(const fs::path& content, const pugi::xml_document& index) : content(content), list(content / "links.xml") {
        for (const pugi::xml_node asset : index.document_element().children())
            known[asset.name()].insert(asset.attribute("name").value());
        for (const fs::path& file : FilesBelow(content / "stories")) known["story"].insert(file.stem().string());
        for (const fs::path& file : FilesBelow(content / "words"))
            for (const pugi::xml_node word : Open(file).Root().children("word"))
                known["word"].insert(word.attribute("zh").value());
        // These run last and in the order of the file, because a line with "of" copies the ids
        // that its source kind has at that moment.
        for (const pugi::xml_node line : list.Root().children("ids")) Define(line);
    }

    std::vector<std::string> Mistakes() {
        for (const pugi::xml_node line : list.Root().children("link")) {
            const std::string kind = list.Text(line, "to");
            for (const auto& [id, file, element] : Find(line)) {
                if (id.empty() || known[kind].contains(id) || (kind == "word" && NeedsNoTranslation(id))) continue;
                // Bytes are counted, not characters: one Chinese character has three bytes in
                // UTF-8 and gets no suggestion, while two have six and do.
                const bool isCode = id.size() < 5;  // those are all alike, and a new one is no misspelt old one
                mistakes.push_back(file->Complaint(
                    element, fmt::format("there is no {} \"{}\"{}{}", kind, id, Homes(kind),
                                         isCode ? "" : engine::Suggest(id, {known[kind].begin(), known[kind].end()}))));
            }
        }
        for (const pugi::xml_node line : list.Root().children("needed")) CheckNeeded(line);
        for (const pugi::xml_node line : list.Root().children("never"))
            for (const Mention& found : Search(line))
                mistakes.push_back(found.file->Complaint(found.element, line.child_value()));
        return mistakes;
    }

private:
    void Define(pugi::xml_node line) {
        std::set<std::string>& ids = known[list.Text(line, "name")];
        if (line.attribute("code"))
            ReadCode(line, "find", ids);
        else if (!line.attribute("of"))
            for (const auto& [id, file, element] : Find(line))
                if (!ids.insert(id).second && line.attribute("unique"))
                    mistakes.push_back(file->Complaint(
                        element, fmt::format("there is another {} \"{}\"", line.attribute("name").value(), id)));
        for (const char* home : {"in", "code"})
            if (line.attribute(home)) homes[list.Text(line, "name")].insert(line.attribute(home).value());
        const std::string of = line.attribute("of").value();
        homes[list.Text(line, "name")].insert(homes[of].begin(), homes[of].end());
        // Without a slash rfind gives npos, and npos + 1 is 0, so "knight" stays whole while
        // "heroes/knight" becomes "knight".
        for (const std::string& id : known[of]) ids.insert(id.substr(id.rfind('/') + 1));
    }

    // What the code names by itself.
    void ReadCode(pugi::xml_node line, const char* expression, std::set<std::string>& ids) const {
        const std::string pattern = (content.parent_path() / list.Text(line, "code")).generic_string();
        const std::regex find(list.Text(line, expression));
        const size_t before = ids.size();
        for (const fs::path& file : FilesBelow(pattern.substr(0, pattern.find('*')))) {
            // The stem of "Shop.test.cpp" is "Shop.test", which still has an extension; "Shop.cpp"
            // leaves "Shop", which has none.
            const bool isTest = file.stem().has_extension();
            if (isTest || !Matches(pattern, file.generic_string())) continue;
            const std::string text = ReadFile(file);
            for (std::sregex_iterator match(text.begin(), text.end(), find), end; match != end; ++match)
                ids.insert(match->str(1));
        }
        // The set may have held ids before, and only new ones count: a line that finds nothing but
        // known ids fails as well.
        if (ids.size() == before) list.Fail(line, "this finds nothing");
    }

    // A misspelt one is told where it stands, a lost one at the head of its file.
    void CheckNeeded(pugi::xml_node line) {
        std::set<std::string> asked, there;
        ReadCode(line, "asks", asked);
        std::map<std::string, const Mention*> others;
        // This vector stays unchanged until the end, because others keeps pointers into it. Where
        // a stray id stands in several places, the last one is kept.
        const std::vector<Mention> mentions = Find(line);
        for (const Mention& mention : mentions)
            asked.contains(mention.id) ? void(there.insert(mention.id)) : void(others[mention.id] = &mention);
        const auto names = std::views::keys(others);
        for (const std::string& id : asked) {
            if (there.contains(id)) continue;
            const std::string near = engine::Nearest(id, {names.begin(), names.end()});
            // front() relies on Find having refused an empty result.
            const Mention& place = near.empty() ? mentions.front() : *others[near];
            mistakes.push_back(
                place.file->Complaint(near.empty() ? place.file->Root() : place.element,
                                      fmt::format("the {} \"{}\" is missing{}", list.Text(line, "name"), id,
                                                  near.empty() ? "" : fmt::format("; is \"{}\" meant for it?", near))));
        }
    }

    // Where one of this kind would have to be.
    std::string Homes(const std::string& kind) const {
        const auto found = homes.find(kind);
        return found == homes.end() ? "" : fmt::format(" in {}", fmt::join(found->second, " or "));
    }

    // Reads a file at its first use and then hands out the same Document. A std::map does not move
    // its elements, so pointers in Mentions hold while further files are opened.
    const Document& Open(const fs::path& file) { return files.try_emplace(file, file).first->second; }

    // A line that finds nothing would check nothing: a file or a column has been renamed.
    std::vector<Mention> Find(pugi::xml_node line) {
        const std::vector<Mention> mentions = Search(line);
        if (mentions.empty()) list.Fail(line, "this finds nothing");
        return mentions;
    }

    std::vector<Mention> Search(pugi::xml_node line) {
        std::vector<Mention> mentions;
        try {
            for (const std::string& pattern : Words(list.Text(line, "in"))) {
                bool isThere = false;
                for (const fs::path& file : FilesBelow(content / pattern.substr(0, pattern.find('/'))))
                    if (Matches(pattern, file.lexically_relative(content).generic_string())) {
                        Collect(line, Open(file), mentions);
                        isThere = true;
                    }
                if (!isThere) list.Fail(line, fmt::format("there is no file {}", pattern));
            }
        } catch (const pugi::xpath_exception& error) {
            // A broken XPath or regular expression is an error in links.xml, so it is told at the
            // line that holds it.
            list.Fail(line, error.what());
        } catch (const std::regex_error& error) {
            list.Fail(line, error.what());
        }
        return mentions;
    }

    void Collect(pugi::xml_node line, const Document& file, std::vector<Mention>& mentions) const {
        const pugi::xpath_query key(line.attribute("key").as_string("."));
        // The default takes the whole text as one id, line breaks included, since [^] matches any
        // character. The id is the first group, so an expression given in "find" needs one.
        const std::regex find(line.attribute("find").as_string("^([^]*)$"));
        for (const pugi::xpath_node& place : file.Root().select_nodes(list.Text(line, "at").c_str())) {
            const std::string text = key.evaluate_string(place);
            for (std::sregex_iterator match(text.begin(), text.end(), find), end; match != end; ++match)
                mentions.push_back({match->str(1), &file, place.attribute() ? place.parent() : place.node()});
        }
    }

    const fs::path content;
    const Document list;
    std::map<fs::path, Document> files;
    std::map<std::string, std::set<std::string>> known;  // by kind
    std::vector<std::string> mistakes;
    std::map<std::string, std::set<std::string>> homes{
        {"sprite", {"art/"}},   {"screen", {"screens/"}}, {"scene", {"scenes/"}},  {"data", {"data/"}},
        {"sound", {"sounds/"}}, {"video", {"videos/"}},   {"story", {"stories/"}}, {"word", {"words/"}}};
};

}  // namespace

void CheckLinks(const fs::path& content, const pugi::xml_document& index) {
    if (!fs::exists(content / "links.xml")) return;
    const std::vector<std::string> mistakes = Links(content, index).Mistakes();
    if (!mistakes.empty()) throw Mistake(fmt::format("{}", fmt::join(mistakes, "\n")));
}

}  // namespace content
