#pragma once

#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <glm/vec2.hpp>
#include "core/maths/Color.h"

#include "core/maths/Box.h"
#include "text/ShapedText.h"
#include "text/TextStyle.h"

namespace engine {

// One glyph to draw: a rectangle of an atlas page.
struct TextQuad {
    glm::vec2 low, high;                // lower left and upper right corner
    float lean;                         // how far an italic's upper edge is moved to the right
    glm::vec2 textureLow, textureHigh;  // the same corners on the page
    Color color;
    float unitsPerPixel;  // of the page: turns its distances into units
    int character;
};

// Sets one text into a box: shapes it when text or font change, breaks its lines when the width changes, and makes
// quads. Each step is skipped when nothing changed, and an object that gets a new text keeps its memory. All points
// count from the box's upper left corner, y up, so most heights are negative.
//
//     layout.SetText("我已阅读并同意<link=agreement>《用户协议》</link>", style);
//     layout.Place({width, layout.Measure(width).y});
//     for (const auto& batch : layout.Batches()) Draw(batch.page, TextLayout::Visible(batch.quads, shownCharacters));
class TextLayout {
public:
    static constexpr float Unlimited = std::numeric_limits<float>::infinity();

    // `style.font` must be set. True if anything changed.
    bool SetText(std::string_view text, const TextStyle& style);

    // Width of the widest line and height of all lines at full size, wrapped to `width` if the style wraps. An empty
    // text has the height of one line.
    glm::vec2 Measure(float width = Unlimited) const;

    // Lays the lines into a box of this size and makes the quads. True if they changed.
    bool Place(glm::vec2 box);

    // ---- What Place made

    struct Batch {
        int page;
        std::vector<TextQuad> quads;  // in the order of their characters
    };
    std::span<const Batch> Batches() const { return {batches.data(), batchCount}; }
    // The part of a batch that shows the first `characters` characters, for texts that appear letter by letter.
    static std::span<const TextQuad> Visible(std::span<const TextQuad> quads, int characters);

    std::span<const TextLine> Lines() const { return lines; }
    float Scale() const { return scale; }         // below 1 if the text had to shrink
    bool Shortened() const { return shortened; }  // something was cut off

    // ---- Characters: what a player sees, tags left out, line feeds counted

    int CharacterCount() const { return shaped.Count(); }
    std::size_t ByteOffset(int character) const;  // in the source; its length for the place behind the last one

    // The place before `character`, as a box without width. CharacterCount() is the end of the text.
    Box Caret(int character) const;
    // The place between two characters that is nearest to the point.
    int CaretAt(glm::vec2 point) const;
    // What stands in the <link=…> under the point, or nothing.
    std::string_view LinkAt(glm::vec2 point) const;

    // What a character looks like, for tools that hunt faults.
    struct Drawn {
        bool visible = false;  // has ink and was not cut off; the rest only holds then
        int line = 0;
        float left = 0, right = 0;  // of its ink
        std::string_view font;
    };
    Drawn LookAt(int character) const;

private:
    static glm::vec2 SizeOf(std::span<const TextLine> lines);
    bool Fits(glm::vec2 room) const;
    float FittingScale(glm::vec2 room) const;
    void Shorten(glm::vec2 room);
    void ShortenLine(TextLine& line, float width);
    void Align(glm::vec2 room);
    void AddQuads();
    void AddGlyph(const std::shared_ptr<const FontFace>& face, std::uint32_t id, int character, glm::vec2 pen);
    void AddUnderline(int character, glm::vec2 pen, float right);
    void Add(int page, const TextQuad& quad);
    Color ColorOf(int character) const;
    const TextLine& LineOf(int character) const;
    float PlaceIn(const TextLine& line, int character) const;

    std::string source;
    TextStyle style;
    ShapedText shaped;
    glm::vec2 box{-1};
    bool isPlaced = false;

    std::vector<TextLine> lines;
    mutable std::vector<TextLine> trial;  // lines that are only measured
    std::vector<Batch> batches;
    std::size_t batchCount = 0;
    float scale = 1;
    bool shortened = false;
    std::vector<int> ellipses;   // lines that end in "…"
    std::uint32_t ellipsis = 0;  // its glyph
    float ellipsisWidth = 0;
};

}  // namespace engine
