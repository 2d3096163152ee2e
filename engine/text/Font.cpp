/*
 * Opens fonts by name and answers which of their faces suits a weight or a character. The library
 * reads each face's file from the package or else from the font folders, and gives all its fonts
 * the same glyph atlas and the same set of word pairs. A list in XML opens its fonts in order and
 * then fills the word pairs. Fallbacks are looked up among the fonts already open, so they must
 * come before the fonts that name them.
 */
#include "text/Font.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <unordered_set>

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>
#include <pugixml.hpp>

#include "core/formats/Unicode.h"
#include "text/FontFace.h"
#include "text/GlyphAtlas.h"

namespace engine {

// The weight of 0 doesn't matter here, since any face with the character will do. The search
// through fallbacks ends because a font can only name fonts opened before it, which rules out
// circles.
bool Font::Has(char32_t character) const {
    return Face(0, character) ||
           std::any_of(fallbacks.begin(), fallbacks.end(), [=](const auto& font) { return font->Has(character); });
}

// Of two equally near weights the first listed wins: asked for 550, faces of 400 and 700 are both
// 150 away.
const std::shared_ptr<const FontFace>& Font::Face(int weight) const {
    return *std::min_element(faces.begin(), faces.end(), [=](const auto& one, const auto& other) {
        return std::abs(one->Weight() - weight) < std::abs(other->Weight() - weight);
    });
}

// Faces without the character are passed over even if their weight fits better; null if no face
// has it. The pointer leads into this font's own list, so it must not outlive the font.
const std::shared_ptr<const FontFace>* Font::Face(int weight, char32_t character) const {
    const std::shared_ptr<const FontFace>* nearest = nullptr;
    for (const auto& face : faces)
        if (face->GlyphFor(character) &&
            (!nearest || std::abs(face->Weight() - weight) < std::abs((*nearest)->Weight() - weight)))
            nearest = &face;
    return nearest;
}

struct Font::WordPairs {
    // The first character fills the upper 32 bits and the second the lower, so AB and BA are
    // different pairs.
    static std::uint64_t Key(char32_t before, char32_t behind) { return std::uint64_t(before) << 32 | behind; }
    std::unordered_set<std::uint64_t> keys;
};

bool Font::IsWithinWord(char32_t before, char32_t behind) const {
    return words->keys.contains(WordPairs::Key(before, behind));
}

FontLibrary::FontLibrary(std::vector<std::filesystem::path> folders)
    : folders(std::move(folders)), atlas(std::make_shared<GlyphAtlas>()), words(std::make_shared<Font::WordPairs>()) {
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library)) throw std::runtime_error("FreeType does not start");
    // FreeType closes when the last holder of this pointer lets go.
    freetype.reset(library, FT_Done_FreeType);
}

FontLibrary::~FontLibrary() = default;

std::shared_ptr<const Font> FontLibrary::Open(const FontSource& source) {
    if (source.name.empty() || source.faces.empty())
        throw std::runtime_error("Font \"" + source.name + "\" needs a name and a face");
    // A name that is open already returns its font, and the rest of the new source is ignored.
    if (auto open = Find(source.name)) return open;
    auto font = std::make_shared<Font>();
    font->name = source.name;
    font->atlas = atlas;
    font->words = words;
    for (const FontSource::Face& face : source.faces) {
        try {
            font->faces.push_back(
                std::make_shared<FontFace>(freetype, Read(face.file), face.index, face.weight, faceCount, source.name));
            // Counts on across all fonts of the library, and only after success, so no two faces
            // share a number and a skipped one leaves no gap.
            faceCount++;
        } catch (const std::runtime_error& error) {
            // Faces of a system font may be missing on this machine; for other fonts that is an
            // error, passed on with the names of font and file.
            if (source.isSystem) continue;
            throw std::runtime_error("Font \"" + source.name + "\": the file \"" + face.file + "\" " + error.what());
        }
    }
    for (const std::string& name : source.fallbacks) {
        auto fallback = Find(name);
        if (!fallback)
            throw std::runtime_error("Font \"" + source.name + "\": its fallback \"" + name + "\" is not open");
        font->fallbacks.push_back(std::move(fallback));
    }
    // The first font that is not the system's is the one Find returns for an empty name.
    if (!first && !source.isSystem) first = font;
    // Joins the list only now, so a source that throws above leaves no half-built font to be
    // found.
    return fonts.emplace_back(std::move(font));
}

void FontLibrary::OpenAll(std::string_view xml) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(xml.data(), xml.size()); !result)
        throw std::runtime_error(std::string("The list of fonts is no XML: ") + result.description());
    for (const pugi::xml_node font : document.document_element().children("font")) {
        FontSource source;
        source.name = font.attribute("name").value();
        source.isSystem = font.attribute("system").as_bool();
        for (const pugi::xml_node face : font.children("face"))
            source.faces.push_back({face.attribute("weight").as_int(400), face.attribute("file").value(),
                                    face.attribute("index").as_int()});
        for (const pugi::xml_node fallback : font.children("fallback"))
            source.fallbacks.emplace_back(fallback.attribute("name").value());
        Open(source);
    }
    ReadWords();
}

void FontLibrary::ReadWords() {
    const std::string pairs = package ? package("fonts/words.txt").value_or("") : "";
    char32_t before = 0;
    // Characters are taken two at a time, with nothing between the pairs: "ABCD" gives AB and CD
    // but not BC. A `before` of 0 means that the next one starts a pair.
    for (const char32_t character : Characters(pairs)) {
        if (before) words->keys.insert(Font::WordPairs::Key(before, character));
        before = before ? 0 : character;
    }
}

std::shared_ptr<const Font> FontLibrary::Find(std::string_view name) const {
    if (name.empty()) return first;
    const auto found =
        std::ranges::find(fonts, name, [](const auto& font) -> std::string_view { return font->Name(); });
    return found == fonts.end() ? nullptr : *found;
}

std::shared_ptr<hb_blob_t> FontLibrary::Read(const std::string& file) {
    hb_blob_t* blob = nullptr;
    if (auto bytes = package ? package("fonts/" + file) : std::nullopt) {
        // The blob points at these bytes instead of copying them, so they move to the heap and are
        // deleted by the blob's own callback.
        auto* const kept = new std::string(std::move(*bytes));
        blob = hb_blob_create(kept->data(), static_cast<unsigned>(kept->size()), HB_MEMORY_MODE_READONLY, kept,
                              [](void* text) { delete static_cast<std::string*>(text); });
    } else {
        blob = hb_blob_create_from_file_or_fail(Locate(file).c_str());
    }
    // This message and those of Locate are endings: Open puts the font and the file in front.
    if (!blob) throw std::runtime_error("cannot be read");
    return {blob, hb_blob_destroy};
}

std::filesystem::path FontLibrary::Locate(const std::string& file) {
    // The folders are walked at the first search that needs them, and the result is kept, so files
    // added later go unnoticed once any have been found.
    if (files.empty()) {
        constexpr auto Options = std::filesystem::directory_options::skip_permission_denied;
        for (const auto& folder : folders) {
            std::error_code missing;  // a folder that is not there holds no fonts
            for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, Options, missing))
                files.try_emplace(entry.path().filename(), entry.path());
        }
    }
    const auto found = files.find(file);
    if (found == files.end()) throw std::runtime_error("is in none of the font folders");
    return found->second;
}

}  // namespace engine
