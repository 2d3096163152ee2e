#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include <glm/vec2.hpp>

struct FT_LibraryRec_;
struct FT_FaceRec_;
struct hb_blob_t;
struct hb_font_t;

namespace engine {

class DistanceField;

// One weight of a font: its outlines and its shaping rules, over the same mapped file. Used inside this module only.
class FontFace {
public:
    // Throws std::runtime_error with a reason that does not repeat the file's name.
    FontFace(std::shared_ptr<FT_LibraryRec_> freetype, std::shared_ptr<hb_blob_t> file, int index, int weight, int id,
             std::string fontName);
    ~FontFace();
    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

    int Id() const { return id; }
    int Weight() const { return weight; }
    const std::string& FontName() const { return fontName; }
    int UnitsPerEm() const { return unitsPerEm; }
    hb_font_t* Shaper() const { return shaper; }

    // 0 if the face has no such character.
    std::uint32_t GlyphFor(char32_t character) const;

    // The glyph that the character takes among Chinese or among Latin ones: "…" hangs in the middle or stands low.
    std::uint32_t GlyphAmong(bool chinese, char32_t character) const;

    // How far the pen moves, per unit of text size.
    float WidthOf(std::uint32_t glyph) const;

    // The rectangle that holds the glyph's ink, per unit of text size; empty for blanks.
    struct Box {
        glm::vec2 low{0}, high{0};
        bool Empty() const { return low.x >= high.x || low.y >= high.y; }
    };
    Box InkOf(std::uint32_t glyph) const;

    // Gives the outline to `field`, `size` pixels per em, with the glyph's origin at `origin`.
    void Trace(std::uint32_t glyph, float size, glm::vec2 origin, DistanceField& field) const;

private:
    bool Load(std::uint32_t glyph) const;

    std::shared_ptr<FT_LibraryRec_> freetype;
    std::shared_ptr<hb_blob_t> file;
    FT_FaceRec_* outlines = nullptr;
    hb_font_t* shaper = nullptr;
    std::string fontName;
    int id, weight, unitsPerEm = 1000;
};

}  // namespace engine
