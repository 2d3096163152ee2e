#include "contentbuild/Dictionary.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <regex>
#include <set>

#include "contentbuild/Source.h"

namespace content {
namespace fs = std::filesystem;
namespace {

struct Language {
    const char* code;
    const char* attribute;
};
constexpr Language Languages[] = {{"zh-CN", "zh"}, {"zh-HK", "hk"}, {"en-US", "en"}};

std::vector<fs::path> Files(const fs::path& folder, std::string_view ending) {
    std::vector<fs::path> files = FilesBelow(folder);
    std::erase_if(files, [&](const fs::path& file) { return !file.string().ends_with(ending); });
    return files;
}

bool IsChinese(std::string_view text) {
    // U+4E00 to U+9FFF take three bytes that begin with E4 to E9.
    return std::any_of(text.begin(), text.end(), [](char byte) {
        return static_cast<unsigned char>(byte) >= 0xE4 && static_cast<unsigned char>(byte) <= 0xE9;
    });
}

// Who asks for which key, and where.
struct Uses {
    std::map<std::string, std::string> places;  // by key: "file:line"
    std::set<std::string> mentioned;            // texts that stand somewhere and may be asked for later
    void Add(const std::string& key, const std::string& place) {
        if (IsChinese(key)) places.emplace(key, place);
    }
};

struct Screen : pugi::xml_tree_walker {
    Uses& uses;
    const fs::path& file;
    const std::string source;
    Screen(Uses& uses, const fs::path& file) : uses(uses), file(file), source(ReadFile(file)) {}
    bool for_each(pugi::xml_node& node) override {
        if (std::string_view(node.attribute("keyed").value()) == "false") return true;
        for (const char* name : {"text", "hint", "title", "LocalizedText.zhKey", "zhKey"})
            if (const auto attribute = node.attribute(name))
                uses.Add(attribute.value(),
                         fmt::format("{}:{}", file.string(),
                                     1 + std::count(source.begin(), source.begin() + node.offset_debug(), '\n')));
        return true;
    }
};

// What a literal stands for.
std::string Unescaped(const std::string& literal) {
    std::string text;
    for (size_t i = 0; i < literal.size(); ++i) {
        const bool escaped = literal[i] == '\\' && i + 1 < literal.size();
        if (escaped) ++i;
        text += escaped && literal[i] == 'n' ? '\n' : literal[i];
    }
    return text;
}

int LineOf(const std::string& source, std::ptrdiff_t place) {
    return 1 + static_cast<int>(std::count(source.begin(), source.begin() + place, '\n'));
}

void ReadCode(Uses& uses, const fs::path& file) {
    // A long text may stand in several literals, one after the other.
    static const std::regex call(
        R"re(\b(?:GetText|SetKey|ShowToast|Localized|Toast|UpdateStatus|StepsTo)\(\s*("(?:[^"\\\n]|\\.)*"(?:\s*"(?:[^"\\\n]|\\.)*")*))re");
    static const std::regex literal(R"re("(?:[^"\\\n]|\\.)*"(?:\s*"(?:[^"\\\n]|\\.)*")*)re");
    static const std::regex seam(R"re("\s*")re");
    const auto joined = [](const std::string& literals) {
        const std::string whole = std::regex_replace(literals, seam, "");
        return Unescaped(literals == "\"\"" ? "" : whole.substr(1, whole.size() - 2));
    };
    const std::string source = ReadFile(file);
    const std::sregex_iterator end;
    for (std::sregex_iterator found(source.begin(), source.end(), call); found != end; ++found)
        uses.Add(joined((*found)[1].str()), fmt::format("{}:{}", file.string(), LineOf(source, found->position())));
    for (std::sregex_iterator found(source.begin(), source.end(), literal); found != end; ++found)
        if (IsChinese(found->str())) uses.mentioned.insert(joined(found->str()));
}

// Names and descriptions in tables and data are keys, too.
struct Table : pugi::xml_tree_walker {
    Uses& uses;
    explicit Table(Uses& uses) : uses(uses) {}
    bool for_each(pugi::xml_node& node) override {
        for (const pugi::xml_attribute attribute : node.attributes()) uses.mentioned.insert(attribute.value());
        return true;
    }
};

}  // namespace

std::vector<Job> DictionaryJobs(const fs::path& content) {
    const std::vector<fs::path> files = Files(content / "words", ".xml");
    std::string source = "dictionary 1\n";
    for (const fs::path& file : files) source += ReadFile(file);
    std::vector<Job> jobs;
    for (const auto& [code, attribute] : Languages) {
        const std::string name = fmt::format("Localization/{}", code), path = "data/" + name + ".xml";
        const auto make = [=](const fs::path& workshop, pugi::xml_node index) {
            pugi::xml_document table;
            pugi::xml_node entries = table.append_child("LocalizationKeyValueSO").append_child("entries");
            std::set<std::string> known;
            for (const fs::path& file : files) {
                const Document words(file);
                for (const pugi::xml_node word : words.Root().children("word")) {
                    const std::string key = words.Text(word, "zh");
                    if (!known.insert(key).second) words.Fail(word, fmt::format("\"{}\" has a row already", key));
                    pugi::xml_node entry = entries.append_child("entry");
                    entry.append_attribute("key") = key.c_str();
                    // Where the game calls a text by other words than the player reads, `cn` has the player's.
                    const bool hasOwn = std::string_view(attribute) == "zh" && word.attribute("cn");
                    entry.append_attribute("value") = words.Text(word, hasOwn ? "cn" : attribute).c_str();
                }
            }
            struct Writer : pugi::xml_writer {
                std::string text;
                void write(const void* data, size_t size) override {
                    text.append(static_cast<const char*>(data), size);
                }
            } writer;
            table.save(writer, " ");
            WriteFile(workshop / path, writer.text);
            pugi::xml_node node = index.append_child("data");
            node.append_attribute("name") = name.c_str();
            node.append_attribute("file") = path.c_str();
        };
        jobs.push_back({path, source, make});
    }
    return jobs;
}

void CheckDictionary(const fs::path& content) {
    std::set<std::string> rows;
    for (const fs::path& file : Files(content / "words", ".xml")) {
        const Document words(file);
        for (const pugi::xml_node word : words.Root().children("word")) rows.insert(words.Text(word, "zh"));
    }
    Uses uses;
    for (const char* folder : {"screens", "scenes"})
        for (const fs::path& file : Files(content / folder, ".xml")) {
            if (file.filename().string().starts_with("gallery") || file.string().find("Gallery") != std::string::npos)
                continue;  // samples
            const Document screen(file);
            Screen walker(uses, file);
            screen.Root().parent().traverse(walker);
        }
    for (const char* ending : {".cpp", ".h"})
        for (const fs::path& file : Files(content.parent_path() / "game", ending))
            if (!file.string().ends_with(".test.cpp")) ReadCode(uses, file);

    for (const char* folder : {"tables", "data"})
        for (const fs::path& file : Files(content / folder, ".xml")) {
            const Document table(file);
            Table walker(uses);
            table.Root().parent().traverse(walker);
        }

    std::vector<std::string> mistakes;
    for (const auto& [key, place] : uses.places)
        if (!rows.contains(key))
            mistakes.push_back(fmt::format("{}: error: \"{}\" has no translation in content/words", place, key));
    if (!mistakes.empty()) throw Mistake(fmt::format("{}", fmt::join(mistakes, "\n")));
    for (const std::string& key : rows)
        if (!uses.places.contains(key) && !uses.mentioned.contains(key))
            fmt::print(stderr, "note: nobody uses the text \"{}\"\n", key);
}

}  // namespace content
