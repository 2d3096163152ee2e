#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct FT_LibraryRec_;
struct hb_blob_t;

namespace engine {

class FontFace;
class GlyphAtlas;

// What a font is made of: one line of fonts.xml.
struct FontSource {
    struct Face {
        int weight = 400;
        std::string file;  // name only; the library knows the folders
        int index = 0;     // within a collection
    };
    std::string name;
    std::vector<Face> faces;
    std::vector<std::string> fallbacks;  // asked in this order for characters that the font lacks; opened before it
    bool isSystem = false;               // only ever a fallback, and empty where its files are missing
};

// A typeface in its weights. Comes from the FontLibrary, is shared and never changes.
class Font {
public:
    const std::string& Name() const { return name; }
    const std::vector<std::shared_ptr<const Font>>& Fallbacks() const { return fallbacks; }
    // Whether the font itself or one of its fallbacks can show the character.
    bool Has(char32_t character) const;
    // The nearest weight that there is; with a character the nearest one that has it, or none.
    const std::shared_ptr<const FontFace>& Face(int weight) const;
    const std::shared_ptr<const FontFace>* Face(int weight, char32_t character) const;
    const std::shared_ptr<GlyphAtlas>& Atlas() const { return atlas; }
    // Chinese has no blanks between words. Whether these two, side by side, are of one word that the game uses.
    bool IsWithinWord(char32_t before, char32_t behind) const;

private:
    friend class FontLibrary;
    struct WordPairs;
    std::string name;
    std::vector<std::shared_ptr<const FontFace>> faces;
    std::vector<std::shared_ptr<const Font>> fallbacks;
    std::shared_ptr<GlyphAtlas> atlas;
    std::shared_ptr<const WordPairs> words;
};

// Finds and opens fonts, and owns the one glyph atlas that they share.
class FontLibrary {
public:
    // Files that the package lacks are looked for in these folders and everything below them.
    explicit FontLibrary(std::vector<std::filesystem::path> folders = {"/usr/share/fonts", "/system/fonts"});
    ~FontLibrary();

    // The bytes of a packaged file: "fonts/NAME", and "fonts/words.txt" with all pairs of characters within words:
    // "现在交叉…". None at first.
    std::function<std::optional<std::string>(const std::string& path)> package;

    // The font of this name, opened now if it is not yet. Throws std::runtime_error that names font and file.
    std::shared_ptr<const Font> Open(const FontSource& source);
    // Opens every font that an XML text in the form of content/fonts.xml lists.
    void OpenAll(std::string_view xml);

    // None if no font of this name is open. An empty name means the first font that was opened, the system's aside.
    std::shared_ptr<const Font> Find(std::string_view name) const;

    GlyphAtlas& Atlas() { return *atlas; }

private:
    void ReadWords();
    std::shared_ptr<hb_blob_t> Read(const std::string& file);
    std::filesystem::path Locate(const std::string& file);

    std::vector<std::filesystem::path> folders;
    std::map<std::string, std::filesystem::path> files;  // by name; filled when first needed
    std::shared_ptr<FT_LibraryRec_> freetype;
    std::shared_ptr<GlyphAtlas> atlas;
    std::shared_ptr<Font::WordPairs> words;
    std::vector<std::shared_ptr<const Font>> fonts;
    std::shared_ptr<const Font> first;
    int faceCount = 0;
};

}  // namespace engine
