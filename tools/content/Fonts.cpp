// A pan-Asian font has 65,000 glyphs for four languages; the game shows a quarter of them. What is left out, a player
// may still have in his name: his system's fonts stand behind ours.
#include "contentbuild/Fonts.h"

#include <fmt/format.h>
#include <fontconfig/fontconfig.h>
#include <hb-ot.h>
#include <hb-subset.h>
#include <iconv.h>

#include <map>
#include <memory>
#include <set>
#include <sstream>

#include "contentbuild/Dictionary.h"
#include "contentbuild/Source.h"
#include "contentbuild/Texts.h"
#include "contentbuild/WordPairs.h"
#include "core/formats/Unicode.h"

namespace content {
namespace fs = std::filesystem;
namespace {

// The font entry of this name has no files of ours. FontJobs sets it behind each font that names
// no other fallback.
constexpr const char* SystemFont = "system";
using CharacterSet = std::set<char32_t>;

// Makes a C library's release function the deleter's type, so the pointers below need no function
// passed in and release their object at the end of scope.
template <class Type, auto Free>
struct Freer {
    void operator()(Type* value) const { Free(value); }
};
using Face = std::unique_ptr<hb_face_t, Freer<hb_face_t, hb_face_destroy>>;
using Font = std::unique_ptr<hb_font_t, Freer<hb_font_t, hb_font_destroy>>;
using Wishes = std::unique_ptr<hb_subset_input_t, Freer<hb_subset_input_t, hb_subset_input_destroy>>;
using Blob = std::unique_ptr<hb_blob_t, Freer<hb_blob_t, hb_blob_destroy>>;

// All of the system's fonts, by file name.
std::map<std::string, fs::path> InstalledFonts() {
    std::map<std::string, fs::path> files;
    // The font set and the file names in it belong to the configuration, so it must live until the
    // loop has copied the paths.
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
    const FcFontSet* fonts = FcConfigGetFonts(config.get(), FcSetSystem);
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        FcChar8* file = nullptr;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) != FcResultMatch) continue;
        const fs::path path = reinterpret_cast<const char*>(file);
        // Of two installed files with the same name, the first one found stays.
        files.emplace(path.filename(), path);
    }
    return files;
}

// ---- CharacterSet

// Letters and marks that every font has itself, so that a line seldom changes fonts.
CharacterSet Everyday() {
    CharacterSet all;
    constexpr std::pair<char32_t, char32_t> Ranges[] = {{0x20, 0x24F},    {0x2000, 0x206F}, {0x2190, 0x21FF},
                                                        {0x25A0, 0x25FF}, {0x3000, 0x303F}, {0xFF00, 0xFFEF}};
    // Both ends of a range are included.
    for (const auto& [first, last] : Ranges)
        for (char32_t code = first; code <= last; ++code) all.insert(code);
    return all;
}

// A national set whose characters have two bytes: "GB2312", "BIG5", or "BIG5-common", the half of it that is in daily
// use and stands before the other. False for another name.
bool AddSet(const std::string& wanted, CharacterSet& all) {
    constexpr int LastCommon = 0xC67E;
    const bool isCommon = wanted.ends_with("-common");
    // "BIG5-common" gives "BIG5". For a name without the ending, find returns npos and the whole
    // name is kept.
    const std::string name = wanted.substr(0, wanted.find("-common"));
    const iconv_t converter = iconv_open("UTF-32LE", name.c_str());
    if (converter == iconv_t(-1)) return false;
    // Tries each number as two bytes, the high one first: 0xA440 becomes A4 40. Pairs that the set
    // does not have fail in iconv and are left out, so the gaps between its rows need no list.
    for (int pair = 0x8140; pair <= (isCommon ? LastCommon : 0xFEFE); ++pair) {
        char from[] = {char(pair >> 8), char(pair)};
        // There is room for two characters so that a pair which gives two can be told apart. One
        // character leaves four of the eight bytes free, and only then is it taken.
        char32_t to[2];
        char *source = from, *target = reinterpret_cast<char*>(to);
        size_t sourceLeft = sizeof from, targetLeft = sizeof to;
        // Sets the converter back to its start, so that a failed pair leaves nothing behind for
        // the next.
        iconv(converter, nullptr, nullptr, nullptr, nullptr);
        const bool isOne =
            iconv(converter, &source, &sourceLeft, &target, &targetLeft) != size_t(-1) && sourceLeft == 0;
        if (isOne && targetLeft == sizeof(char32_t)) all.insert(to[0]);
    }
    iconv_close(converter);
    return true;
}

// All files with texts of the game, in both scripts.
std::vector<std::string> TextsOfTheGame(const fs::path& content) {
    std::vector<std::string> texts;
    for (const char* folder : {"words", "stories", "tables", "texts", "data", "screens", "scenes"})
        for (const fs::path& file : FilesBelow(content / folder)) {
            texts.push_back(ReadText(file));
            // The derived characters may stand in no file at all; without this the cut fonts would
            // lack them.
            texts.push_back(Traditional(texts.back()));
        }
    return texts;
}

// ---- Cutting

struct Cut {
    fs::path file;
    // The second face is the one in the fallback font that comes from the same file; -1 means that
    // there is none.
    int index = 0, lookalike = -1;  // within a collection; what looks the same in the second one is left out
    CharacterSet characters;
};

Face Open(const Blob& file, int index) {
    // The face holds its own reference to the blob, and a font made from it one to the face.
    // Callers may therefore pass on the temporary Face that this returns.
    return Face(hb_face_create(file.get(), unsigned(index)));
}

void LeaveOutLookalikes(const Cut& cut, const Blob& file, CharacterSet& characters) {
    const Font own(hb_font_create(Open(file, cut.index).get())), other(hb_font_create(Open(file, cut.lookalike).get()));
    const CharacterSet everyday = Everyday();
    // Compares glyph numbers, which works because both faces are in one collection file and may
    // share glyphs. If a character has glyph 7 in both, the fallback shows the same shape and it
    // can go. One that both lack is 0 in both and goes, too. The everyday characters stay in spite
    // of that.
    std::erase_if(characters, [&](char32_t code) {
        hb_codepoint_t glyph = 0, otherGlyph = 0;
        hb_font_get_nominal_glyph(own.get(), code, &glyph);
        hb_font_get_nominal_glyph(other.get(), code, &otherGlyph);
        return glyph == otherGlyph && !everyday.contains(code);
    });
}

std::string Make(const Cut& cut) {
    const Blob file(hb_blob_create_from_file(cut.file.c_str()));
    CharacterSet characters = cut.characters;
    if (cut.lookalike >= 0) LeaveOutLookalikes(cut, file, characters);
    const Wishes wishes(hb_subset_input_create_or_fail());
    hb_subset_input_set_flags(wishes.get(), HB_SUBSET_FLAGS_NO_HINTING);
    for (const char32_t code : characters) hb_set_add(hb_subset_input_unicode_set(wishes.get()), code);
    // The forms that texts ask for; those of other languages would bring all their glyphs along.
    hb_set_t* features = hb_subset_input_set(wishes.get(), HB_SUBSET_SETS_LAYOUT_FEATURE_TAG);
    // HarfBuzz starts with a set of features of its own choice; it must be emptied first, or the
    // list below would only add to it.
    hb_set_clear(features);
    for (const char* form : {"ccmp", "kern", "mark", "mkmk", "halt", "pwid"})
        hb_set_add(features, hb_tag_from_string(form, 4));
    const Face small(hb_subset_or_fail(Open(file, cut.index).get(), wishes.get()));
    if (!small) throw std::runtime_error(fmt::format("the font {} cannot be cut", cut.file.filename().string()));
    // The bytes belong to this blob, so it has to live until the returned string has copied them.
    const Blob result(hb_face_reference_blob(small.get()));
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(result.get(), &length);
    return {bytes, length};
}

Job CutJob(const std::string& name, Cut cut) {
    Job job{
        "font " + name, fmt::format("font 2 {} {} {}\n", fs::file_size(cut.file), cut.index, cut.lookalike), {}, true};
    // The characters belong to the source, so a new one in any text changes the job. This has to
    // come before the next statement, which moves `cut` away.
    for (const char32_t code : cut.characters) engine::Append(job.source, code);
    job.make = [name, cut = std::move(cut)](const fs::path& workshop, pugi::xml_node index) {
        WriteFile(workshop / "fonts" / name, Make(cut));
        pugi::xml_node node = index.append_child("font");
        node.append_attribute("name") = name.c_str();
        node.append_attribute("file") = ("fonts/" + name).c_str();
    };
    return job;
}

}  // namespace

std::vector<Job> FontJobs(const fs::path& content) {
    if (!fs::exists(content / "fonts.xml")) return {};
    const Document list(content / "fonts.xml");
    const auto installed = InstalledFonts();
    // What each face gets: the everyday characters and those found in the game's texts. Sets named
    // by a face are added to its own copy further down.
    CharacterSet always = Everyday();
    const std::vector<std::string> texts = TextsOfTheGame(content);
    for (const std::string& text : texts)
        for (const char32_t code : engine::Characters(text)) always.insert(code);

    std::vector<Job> jobs{TextJob("fonts/words.txt", WordPairs(texts))};
    pugi::xml_document packaged;
    pugi::xml_node fonts = packaged.append_child("fonts");
    pugi::xml_node system = fonts.append_child("font");
    system.append_attribute("name") = SystemFont;
    system.append_attribute("system") = true;
    for (const pugi::xml_node font : list.Root().children("font")) {
        pugi::xml_node copy = fonts.append_copy(font);
        const pugi::xml_node fallback =
            list.Root().find_child_by_attribute("font", "name", font.child("fallback").attribute("name").value());
        // A font may do without a fallback; it is a mistake only to name one that is not in the
        // list.
        if (font.child("fallback") && !fallback) list.Fail(font.child("fallback"), "there is no such font");
        for (const pugi::xml_node face : font.children("face")) {
            const std::string file = list.Text(face, "file"), weight = list.Text(face, "weight"),
                              name = fmt::format("{}-{}.otf", list.Text(font, "name"), weight);
            const auto found = installed.find(file);
            if (found == installed.end()) list.Fail(face, fmt::format("the font {} is not installed", file));
            Cut cut{.file = found->second, .index = int(list.Number(face, "index")), .characters = always};
            for (const std::string& set : Words(face.attribute("characters").value()))
                if (!AddSet(set, cut.characters)) list.Fail(face, fmt::format("there is no set of characters {}", set));
            // The characters in `names` go only to faces that ask for a set, not to those that are
            // cut down to the game's own texts.
            if (face.attribute("characters"))
                for (const char32_t code : engine::Characters(list.Root().attribute("names").value()))
                    cut.characters.insert(code);
            // If `fallback` is empty, pugixml finds nothing in it and `lookalike` stays -1. The
            // same file in both fonts means two faces of one collection.
            if (const auto other = fallback.find_child_by_attribute("face", "file", file.c_str()))
                cut.lookalike = int(list.Number(other, "index"));
            jobs.push_back(CutJob(name, std::move(cut)));

            // The system font gets the face as the list has it, with the installed file and its
            // index. The changes below touch only `own`, which points to the cut file.
            if (!fallback) system.append_copy(face);
            // Found by weight, which also makes the file's name, so a font needs a different
            // weight for each face. The index goes because the cut file holds a single face.
            pugi::xml_node own = copy.find_child_by_attribute("face", "weight", weight.c_str());
            own.attribute("file") = name.c_str();
            own.remove_attribute("index");
        }
        // Fonts with a fallback keep it, so a chain runs from the font over its fallback to the
        // system's fonts.
        if (!fallback) copy.append_child("fallback").append_attribute("name") = SystemFont;
    }
    std::ostringstream text;
    packaged.print(text, "  ");
    jobs.push_back(TextJob("fonts.xml", text.str()));
    return jobs;
}

}  // namespace content
