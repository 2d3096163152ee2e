#include "contentbuild/Stories.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <sstream>

#include "contentbuild/Source.h"
#include "contentbuild/Texts.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "narrative/Compiler.h"

namespace content {
namespace fs = std::filesystem;
namespace {

using engine::narrative::Compilation;
using Names = std::set<std::string, std::less<>>;

// What the dialogue's board holds in three lines, and a choice in one, in characters.
constexpr size_t LongestLine = 66, LongestEnglishLine = 130, LongestChoice = 17, LongestEnglishChoice = 36;
constexpr std::string_view Nickname = "{{nickname}}";

Names Attributes(const fs::path& file, const char* xpath) {
    Names names;
    if (!fs::exists(file)) return names;
    const Document document(file);
    for (const pugi::xpath_node& found : document.Root().select_nodes(xpath)) names.insert(found.attribute().value());
    return names;
}

// What stories may name.
struct Known {
    explicit Known(const fs::path& content) {
        const fs::path settings = content / "data/Stories/StorySystemSettings.xml";
        byTag["speaker"] = Attributes(settings, "speakers/*/@id");
        byTag["bg"] = Attributes(settings, "backgrounds/*/@id");
        byTag["bg"].insert("");
        byTag["showItem"] = Attributes(content / "tables/ItemData.xml", "//@ItemCode");
    }
    std::map<std::string, Names, std::less<>> byTag;
};

std::pair<std::string, std::string> KeyAndValue(std::string_view tag) {
    const size_t colon = tag.find(':');
    return {std::string(engine::Trim(tag.substr(0, colon))),
            std::string(colon == tag.npos ? "" : engine::Trim(tag.substr(colon + 1)))};
}

class Shelf {
public:
    explicit Shelf(const fs::path& content) : content(content), known(content) {
        packages = versions.append_child("StoryVersionMapSO").append_child("packages");
    }

    void Add(const fs::path& source) {
        file = source;
        if (file.extension() != ".story") return Fail(1, "the files of stories end in .story");
        if (!titles.insert(file.stem().string()).second) Fail(1, "another folder has a story of this title");
        std::string text;
        try {
            text = ReadText(file);
        } catch (const Mistake& mistake) {
            return mistakes.push_back(mistake.what());
        }
        Compilation story = engine::narrative::Compile(text, {{"grant_reward", 1}, {"ui_load", 1}});
        for (const auto& remarks : {story.mistakes, story.doubts})
            for (const auto& remark : remarks) Fail(remark.line, remark.what);
        const bool translated = std::ranges::count(story.document.tags, "localization:off") == 0;
        for (const Compilation::Text& text : story.texts) {
            for (const std::string& tag : text.tags) CheckTag(text.line, tag);
            CheckWording(text);
            if (translated) TakeTranslation(text);
        }
        ListAtTop(story, "speaker", "cast");
        ListAtTop(story, "bg", "bg");

        const std::string name = fs::path(file).replace_extension().lexically_relative(content).generic_string();
        const std::string printed = story.document.Print();
        stories.jobs.push_back(TextJob(name + ".json", printed));
        ListVersion(story.document.tags, printed);
    }

    Stories Finish() {
        if (!mistakes.empty()) throw Mistake(fmt::format("{}", fmt::join(mistakes, "\n")));
        std::ostringstream map;
        versions.save(map, " ");
        if (!titles.empty()) stories.jobs.push_back(TextJob("data/StoryVersionMap.xml", map.str()));
        return std::move(stories);
    }

private:
    void Fail(int line, std::string_view what) {
        mistakes.push_back(fmt::format("{}:{}: error: {}", file.string(), line, what));
    }

    void CheckTag(int line, const std::string& tag) {
        const auto [key, value] = KeyAndValue(tag);
        if (const auto names = known.byTag.find(key); names != known.byTag.end()) {
            if (!names->second.contains(value))
                Fail(line, fmt::format("there is no {} \"{}\"",
                                       key == "bg"         ? "background"
                                       : key == "showItem" ? "item"
                                                           : key,
                                       value));
        } else if (key == "hideConversation") {
            if (engine::ParseDouble(value).value_or(0) <= 0) Fail(line, "hideConversation wants seconds above 0");
        } else if (tag != "continue" && key != "reward") {
            Fail(line, fmt::format("there is no tag \"{}\"", tag));
        }
    }

    void CheckWording(const Compilation::Text& text) {
        // What a Chinese keyboard writes in place of the signs that mean something here.
        for (const auto& [typed, sign] : {std::pair("＃", '#'), std::pair("＠", '@')})
            if (text.text.find(typed) != text.text.npos)
                Fail(text.line, fmt::format("write {} in place of {}", sign, typed));
        const auto check = [&](std::string wording, size_t longest) {
            for (size_t at; (at = wording.find(Nickname)) != wording.npos;)
                wording.replace(at, Nickname.size(), "nickname");
            if (wording.find("{{") != wording.npos) Fail(text.line, fmt::format("only {} is filled in", Nickname));
            if (engine::CharacterCount(wording) > longest)
                Fail(text.line, fmt::format("\"{}\" is longer than the {} characters that fit", wording, longest));
        };
        check(text.text, text.isChoice ? LongestChoice : LongestLine);
        check(text.translation, text.isChoice ? LongestEnglishChoice : LongestEnglishLine);
    }

    // The Chinese text is the key, so it has one translation in all stories.
    void TakeTranslation(const Compilation::Text& text) {
        if (text.translation.empty()) {
            if (IsChinese(text.text))
                Fail(text.line, "the English is missing: it follows on a line that begins with |");
            return;
        }
        const auto [row, isNew] = stories.english.emplace(text.text, text.translation);
        if (!isNew && row->second != text.translation)
            Fail(text.line,
                 fmt::format("elsewhere this text is \"{}\"; word it the same, or the Chinese otherwise", row->second));
    }

    // "cast:self,zsf", for loading ahead; unless the script has its own list.
    static void ListAtTop(Compilation& story, std::string_view lineKey, const std::string& topKey) {
        for (const std::string& tag : story.document.tags)
            if (KeyAndValue(tag).first == topKey) return;
        std::vector<std::string> ids;
        for (const Compilation::Text& text : story.texts)
            for (const std::string& tag : text.tags)
                if (const auto [key, id] = KeyAndValue(tag);
                    key == lineKey && !id.empty() && std::ranges::count(ids, id) == 0)
                    ids.push_back(id);
        if (!ids.empty()) story.document.tags.push_back(fmt::format("{}:{}", topKey, fmt::join(ids, ",")));
    }

    void ListVersion(const std::vector<std::string>& tags, const std::string& printed) {
        const std::string folder = file.parent_path().filename().string();
        pugi::xml_node package = packages.find_child_by_attribute("packageName", folder.c_str());
        if (!package) {
            package = packages.append_child("package");
            package.append_attribute("packageName") = folder.c_str();
            package.append_child("entries");
        }
        pugi::xml_node entry = package.child("entries").append_child("entry");
        entry.append_attribute("storyId") = file.stem().c_str();
        entry.append_attribute("contentHash") = Hash(printed).substr(0, 16).c_str();
        const auto version =
            std::ranges::find_if(tags, [](const auto& tag) { return KeyAndValue(tag).first == "version"; });
        const auto number = version == tags.end() ? 1 : engine::ParseInt(KeyAndValue(*version).second);
        if (!number) Fail(1, "a version is a whole number");
        entry.append_attribute("version") = number.value_or(1);
    }

    const fs::path content;
    const Known known;
    fs::path file;  // the one that is being added
    Names titles;
    std::vector<std::string> mistakes;
    pugi::xml_document versions;
    pugi::xml_node packages;
    Stories stories;
};

}  // namespace

Stories CompileStories(const fs::path& content) {
    Shelf shelf(content);
    for (const fs::path& file : FilesBelow(content / "stories")) shelf.Add(file);
    return shelf.Finish();
}

}  // namespace content
