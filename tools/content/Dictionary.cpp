/*
 * Makes one table per language from the rows of content/words, and checks those rows against the
 * texts that the game asks for. For the tables, DictionaryJobs returns jobs whose `make` reads the
 * rows again and picks a wording by language. For the check, CheckDictionary first collects the
 * rows, then lets walkers over screens, code and data fill one shared Uses, and compares the two
 * at the end. Both sides take the Chinese text as the key, so the two must agree to the character.
 */
#include "contentbuild/Dictionary.h"

#include <fmt/format.h>
#include <opencc.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <regex>
#include <set>
#include <sstream>

#include "contentbuild/Source.h"
#include "core/formats/Nearest.h"

namespace content {
namespace fs = std::filesystem;
namespace {

// `code` names the table that is written, `attribute` the place of the wording in a row.
struct Language {
    const char* code;
    const char* attribute;
};
constexpr std::string_view Simplified = "zh", Hongkong = "hk", English = "en";
// The check accepts these attributes in a row, and CheckGaps counts by the length of this list. A
// language added here also needs a branch in StoryWording, which throws for those it does not
// know.
constexpr Language Languages[] = {{"zh-CN", "zh"}, {"zh-HK", "hk"}, {"en-US", "en"}};

std::vector<fs::path> Files(const fs::path& folder, std::string_view ending) {
    std::vector<fs::path> files = FilesBelow(folder);
    std::erase_if(files, [&](const fs::path& file) { return !file.string().ends_with(ending); });
    return files;
}

// Who asks for which key, and where.
struct Uses {
    std::map<std::string, std::string> places;  // by key: "file:line"
    std::set<std::string> mentioned;            // texts that stand somewhere and may be asked for later
    void Add(const std::string& key, const std::string& place) {
        // A text without Chinese is passed over, so it needs no row. emplace keeps the first place
        // where a key was seen; later ones do not replace it.
        if (IsChinese(key)) places.emplace(key, place);
    }
    // The whole of each attribute, and its members if it is a list.
    void MentionAttributes(pugi::xml_node node) {
        for (const pugi::xml_attribute attribute : node.attributes()) {
            std::string list = attribute.value();
            mentioned.insert(list);
            // The separator has several bytes in UTF-8, hence its length by strlen. "a、b|c" is
            // noted whole first, then becomes "a|b|c" and gives the members a, b and c.
            for (size_t at; (at = list.find("、")) != list.npos;) list.replace(at, std::strlen("、"), "|");
            std::istringstream members(list);
            for (std::string member; std::getline(members, member, '|');) mentioned.insert(member);
        }
    }
};

// Collects the keys of one screen or scene. It holds references to `uses` and `file`, so both must
// outlive the walk, and its own copy of the source, because pugixml tells only a byte offset and
// no line.
struct Screen : pugi::xml_tree_walker {
    Uses& uses;
    const fs::path& file;
    const std::string source;
    Screen(Uses& uses, const fs::path& file) : uses(uses), file(file), source(ReadFile(file)) {}
    bool for_each(pugi::xml_node& node) override {
        // Returning true goes on with the walk, so the children of such an element are still
        // looked at; only its own attributes are passed over.
        if (std::string_view(node.attribute("keyed").value()) == "false") return true;
        uses.MentionAttributes(node);
        for (const char* name : {"text", "hint", "title", "LocalizedText.zhKey", "zhKey"})
            if (const auto attribute = node.attribute(name))
                uses.Add(attribute.value(),
                         fmt::format("{}:{}", file.string(),
                                     1 + std::count(source.begin(), source.begin() + node.offset_debug(), '\n')));
        return true;
    }
};

int LineOf(const std::string& source, size_t place) {
    return 1 + static_cast<int>(std::count(source.begin(), source.begin() + std::ptrdiff_t(place), '\n'));
}

// What the literal at `at` stands for, with those that follow it: a long text may stand in several. Moves on past them.
std::string ReadLiterals(const std::string& source, size_t& at) {
    std::string text;
    while (at < source.size() && source[at] == '"') {
        // A line break ends the literal as well, so a quotation mark without a partner cannot
        // swallow the rest of the file.
        for (++at; at < source.size() && source[at] != '"' && source[at] != '\n'; ++at) {
            const bool escaped = source[at] == '\\' && at + 1 < source.size();
            // The escaped character is taken here, so an escaped quotation mark joins the text
            // instead of ending it. Of the escapes, \n alone gets another meaning.
            if (escaped) ++at;
            text += escaped && source[at] == 'n' ? '\n' : source[at];
        }
        // Steps over the closing mark, blanks and line breaks. If another literal follows, the
        // loop goes on: "ab" and "c" on two lines give "abc". At the end of the source, npos is
        // brought down to its size, so the caller's next search starts within range.
        at = std::min(source.find_first_not_of(" \n", at + 1), source.size());
    }
    return text;
}

// Whether the code ends in a call whose first argument is a text's key.
bool AsksForText(std::string_view code) {
    constexpr std::string_view Calls[] = {"GetText(",      "SetKey(",  "Localized(", "Toast(",
                                          "UpdateStatus(", "StepsTo(", "Refused("};
    // Blanks and line breaks after the bracket are cut off, so a key on the line below its call is
    // found, too. If nothing but blanks is left, npos + 1 wraps to 0 and the code is empty.
    code = code.substr(0, code.find_last_not_of(" \n") + 1);
    return std::any_of(std::begin(Calls), std::end(Calls), [&](std::string_view call) { return code.ends_with(call); });
}

void ReadCode(Uses& uses, const fs::path& file) {
    const std::string source = ReadFile(file);
    for (size_t at = 0; (at = source.find('"', at)) != source.npos;) {
        // ReadLiterals moves `at` past the text. The start is kept to look at the code before it
        // and to count the line.
        const size_t start = at;
        const std::string text = ReadLiterals(source, at);
        uses.mentioned.insert(text);
        if (IsChinese(text) && AsksForText(std::string_view(source).substr(0, start)))
            uses.Add(text, fmt::format("{}:{}", file.string(), LineOf(source, start)));
    }
}

// Names and descriptions in tables and data are keys, too.
struct Table : pugi::xml_tree_walker {
    // Unlike Screen, this walker only mentions texts. One that stands in a table keeps its row
    // from being called unused, but raises no mistake when it has no row.
    Uses& uses;
    explicit Table(Uses& uses) : uses(uses) {}
    bool for_each(pugi::xml_node& node) override {
        uses.MentionAttributes(node);
        // Text between tags is a node of its own in pugixml, with the text as its value; elements
        // have an empty one.
        uses.mentioned.insert(node.value());
        return true;
    }
};

// What the game fills in: "{0}" and "{{hold}}".
std::set<std::string> Gaps(const std::string& text) {
    // One or two braces around letters, digits or underscores. A gap with anything else inside,
    // such as "{0:d}", is not taken for one.
    static const std::regex gap("\\{\\{?\\w+\\}?\\}");
    return {std::sregex_token_iterator(text.begin(), text.end(), gap), {}};
}

// A gap that the Chinese does not have stays as it is written, before the player's eyes. One that some languages leave
// out has been forgotten there; where none of them has it, that is meant so.
void CheckGaps(const Document& words, pugi::xml_node word, Mistakes& mistakes) {
    const std::set<std::string> known = Gaps(word.attribute("zh").value());
    for (const pugi::xml_attribute wording : word.attributes())
        for (const std::string& gap : Gaps(wording.value()))
            if (!known.contains(gap))
                mistakes.Add(words.Complaint(word, fmt::format("{} has {}, which zh has not{}", wording.name(), gap,
                                                               engine::Suggest(gap, {known.begin(), known.end()}))));
    for (const std::string& gap : known) {
        std::vector<std::string_view> without;
        // A language whose attribute is missing from the row does not count as lacking the gap:
        // without `hk` the text is derived, and the gap comes along.
        for (const Language& language : Languages)
            if (const auto wording = word.attribute(language.attribute);
                wording && !Gaps(wording.value()).contains(gap))
                without.push_back(language.attribute);
        // zh is never in `without`, as the gaps come from it. With three languages, one that lacks
        // the gap gives 1 + 1 < 3 and a complaint; if both others lack it, 2 + 1 < 3 is false and
        // nothing is said.
        if (!without.empty() && without.size() + 1 < std::size(Languages))
            mistakes.Add(words.Complaint(word, fmt::format("{} lacks {}", fmt::join(without, " and "), gap)));
    }
}

// Traditional characters have several shapes; a text written by hand has those of the derived ones beside it.
std::string AsHongKongWrites(const std::string& traditional) {
    // Static, so that the converter's dictionaries are loaded once and not for each text.
    static const opencc::SimpleConverter converter("t2hk.json");
    return converter.Convert(traditional);
}

std::string Wording(const Document& words, pugi::xml_node word, const char* language) {
    // Where the game calls a text by other words than the player reads, `cn` has the player's.
    const std::string simplified = words.Text(word, word.attribute("cn") ? "cn" : "zh");
    if (language == Simplified) return simplified;
    // Derived from `simplified`, so the words of `cn` reach the Traditional text as well. A text
    // written in `hk` goes through AsHongKongWrites instead and is spared the corrections in
    // Traditional.
    if (language == Hongkong && !word.attribute("hk")) return Traditional(simplified);
    if (language == Hongkong) return AsHongKongWrites(words.Text(word, language));
    return words.Text(word, language);
}

// Stories have only the English beside them.
std::string StoryWording(const std::string& chinese, const std::string& english, std::string_view language) {
    if (language == Simplified) return chinese;
    if (language == Hongkong) return Traditional(chinese);
    if (language == English) return english;
    throw Mistake(fmt::format("content/stories:1: error: the stories have no words in the language \"{}\"", language));
}

}  // namespace

std::string Traditional(const std::string& simplified) {
    static const opencc::SimpleConverter converter("s2hk.json");
    // Where the converter takes the wrong one of two characters, and where Hong Kong has another word.
    static constexpr std::pair<std::string_view, std::string_view> Corrections[] = {
        {"鍾", "鐘"},         {"揹包", "背包"},
        {"籤個", "簽個"},     {"籤了", "簽了"},
        {"飛行表", "飛行錶"}, {"鏤空表", "鏤空錶"},
        {"一眼表", "一眼錶"}, {"一杆", "一桿"},
        {"定製", "訂製"},     {"折成", "摺成"},
        {"衝一杯", "沖一杯"}, {"衝的咖啡", "沖的咖啡"},
        {"釐米", "厘米"},     {"啓", "啟"},
        {"“", "「"},          {"”", "」"},
        {"有姜，", "有薑，"}, {"迴音", "回音"},
        {"視頻", "影片"},     {"退出登錄", "登出"},
        {"登錄", "登入"},     {"設置", "設定"},
        {"加載", "載入"},     {"信息", "資料"},
        {"消息", "訊息"},     {"賬號", "帳號"},
        {"聯繫", "聯絡"},     {"倒計時", "倒數"},
        {"概率", "機會率"},   {"應用商店", "應用程式商店"},
        {"出租車", "的士"},   {"自行車", "單車"},
        {"站台", "月台"},     {"冰淇淋", "雪糕"},
        {"黃油", "牛油"},     {"巧克力", "朱古力"},
        {"草莓", "士多啤梨"}, {"土豆", "薯仔"},
        {"沙拉", "沙律"},     {"披薩", "薄餅"},
        {"甜甜圈", "冬甩"},   {"可頌", "牛角包"},
        {"塑料", "塑膠"},     {"馬甲", "背心"},
        {"圖紙", "圖則"},     {"兑換券", "換領券"},
        {"積攢", "累積"},     {"攢點膽子", "壯壯膽子"},
        {"攢", "儲"},         {"拐兩個彎", "轉兩個彎"},
        {"挪", "移"},         {"面很筋道", "麪很彈牙"},
        {"俯卧撐", "掌上壓"}, {"引體向上", "引體上升"},
        {"跑調", "走音"},     {"屏幕", "螢幕"},
        {"小票", "收據"},     {"晚點一分鐘", "誤點一分鐘"}};
    std::string text = converter.Convert(simplified);
    // The pairs run in the order of the list, each over what the earlier ones left, so a longer
    // phrase must stand before a shorter one within it. "退出登錄" becomes "登出" only because its pair
    // comes before "登錄"; the other way round it would end as "退出登入". The search goes on behind
    // each replacement, so a pair does not work on its own result.
    for (const auto& [wrong, right] : Corrections)
        for (size_t at = text.find(wrong); at != std::string::npos; at = text.find(wrong, at + right.size()))
            text.replace(at, wrong.size(), right);
    return text;
}

std::vector<Job> DictionaryJobs(const fs::path& content, const std::map<std::string, std::string>& further) {
    const std::vector<fs::path> files = Files(content / "words", ".xml");
    // All that the tables are made of goes into the source, and each language gets the same one. A
    // change to a single English wording therefore changes the source of all three jobs.
    std::string source = "dictionary 9\n";
    for (const fs::path& file : files) source += ReadFile(file);
    for (const auto& [chinese, english] : further) source += chinese + "\n" + english + "\n";
    std::vector<Job> jobs;
    for (const auto& [code, attribute] : Languages) {
        const std::string name = fmt::format("Localization/{}", code), path = "data/" + name + ".xml";
        // Captures by value, since the jobs are returned and this function's variables are gone
        // when `make` runs later. For "zh-CN" the name is "Localization/zh-CN" and the path
        // "data/Localization/zh-CN.xml".
        const auto make = [=](const fs::path& workshop, pugi::xml_node index) {
            pugi::xml_document table;
            pugi::xml_node entries = table.append_child("LocalizationKeyValueSO").append_child("entries");
            std::set<std::string> known;
            const auto add = [&](const std::string& key, const std::string& value) {
                // The first value for a key stays. This settles rows repeated in several files,
                // and lets a row win over `further`, which is added after them.
                if (!known.insert(key).second) return;
                pugi::xml_node entry = entries.append_child("entry");
                entry.append_attribute("key") = key.c_str();
                entry.append_attribute("value") = value.c_str();
            };
            for (const fs::path& file : files) {
                const Document words(file);
                for (const pugi::xml_node word : words.Root().children("word"))
                    add(words.Text(word, "zh"), Wording(words, word, attribute));
            }
            for (const auto& [chinese, english] : further) add(chinese, StoryWording(chinese, english, attribute));
            struct Writer : pugi::xml_writer {
                std::string text;
                // pugixml may hand over the document in several pieces, so they are appended.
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

// Mistakes are gathered over all stages and thrown together near the end, so one run can tell
// many. Notes go to stderr and do not fail the check.
void CheckDictionary(const fs::path& content) {
    std::set<std::string> rows;
    Mistakes mistakes;
    std::vector<std::string> wordings{"cn"};
    for (const Language& language : Languages) wordings.emplace_back(language.attribute);
    for (const fs::path& file : Files(content / "words", ".xml")) {
        const Document words(file);
        mistakes.None([&] { words.Expect(words.Root(), {{"words", {}}, {"word", wordings}}); });
        std::set<std::string> own;
        for (const pugi::xml_node word : words.Root().children("word")) {
            const std::string key = words.Text(word, "zh");
            CheckGaps(words, word, mistakes);
            // `own` starts empty for each file and `rows` runs through all of them. The same key
            // twice in one file is thus a mistake, and in two files only a note.
            if (!own.insert(key).second)
                mistakes.Add(words.Complaint(word, fmt::format("\"{}\" has a row already", key)));
            // Two branches may bring the same word; their merge still builds, with the first file's row.
            else if (!rows.insert(key).second)
                fmt::print(stderr, "note: {} repeats the text \"{}\"\n", file.filename().string(), key);
        }
    }
    // Whoever cannot read one file still tells what is wrong in the others.
    const auto open = [&](const fs::path& file) -> std::unique_ptr<Document> {
        try {
            return std::make_unique<Document>(file);
        } catch (const Mistake& mistake) {
            mistakes.Add(mistake.what());
            return nullptr;
        }
    };
    Uses uses;
    for (const char* folder : {"screens", "scenes"})
        for (const fs::path& file : Files(content / folder, ".xml")) {
            if (file.filename().string().starts_with("gallery") || file.string().find("Gallery") != std::string::npos)
                continue;  // samples
            const auto screen = open(file);
            if (!screen) continue;
            Screen walker(uses, file);
            // traverse does not visit the node it is called on. Starting at the root's parent, the
            // document, brings the root element's own attributes into the walk.
            screen->Root().parent().traverse(walker);
        }
    // "Shop.cpp" has the stem "Shop" and is read; "Shop.test.cpp" has the stem "Shop.test", which
    // still has an extension, and is passed over.
    for (const char* ending : {".cpp", ".h"})
        for (const fs::path& file : Files(content.parent_path() / "game", ending))
            if (!file.stem().has_extension()) ReadCode(uses, file);  // not tests and roads

    for (const char* folder : {"tables", "data", "videos"})
        for (const fs::path& file : Files(content / folder, ".xml")) {
            const auto table = open(file);
            if (!table) continue;
            Table walker(uses);
            table->Root().parent().traverse(walker);
        }

    for (const auto& [key, place] : uses.places)
        if (!rows.contains(key))
            mistakes.Add(fmt::format("{}: error: \"{}\" has no translation in content/words", place, key));
    mistakes.Throw();
    // A row counts as used if a place asks for it by key or if its text merely stands in a
    // literal, an attribute or a table. Code may keep a key in a variable first, where AsksForText
    // does not see it.
    for (const std::string& key : rows)
        if (!uses.places.contains(key) && !uses.mentioned.contains(key))
            fmt::print(stderr, "note: nobody uses the text \"{}\"\n", key);
}

}  // namespace content
