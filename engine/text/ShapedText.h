#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include <glm/vec2.hpp>

#include "text/Markup.h"
#include "text/TextStyle.h"

struct hb_buffer_t;

namespace engine {

class FontFace;

struct TextLine {
    int begin, end;  // characters; a line feed belongs to the line that it ends
    float left, width;
    float top, baseline, bottom;
};

// What follows from text and font alone: the glyphs as if all stood in one endless line, and where it may break.
// TextLayout keeps one and lays it out as often as boxes change.
class ShapedText {
public:
    struct Glyph {
        std::uint32_t id;
        std::uint32_t face;  // index into `faces`
        std::uint32_t character;
        glm::vec2 offset;  // from the character's place
    };

    void Shape(std::string_view source, const TextStyle& style);

    int Count() const { return static_cast<int>(text.characters.size()); }
    const TextSpan& SpanOf(int character) const { return text.spans[text.characters[character].span]; }
    float SizeOf(int character) const { return SpanOf(character).size.value_or(size); }

    // Breaks into lines from 0 downwards, the first line's top; each starts at x = 0. False if a word had to be broken:
    // it alone is wider than `width`, or would have taken one more line.
    bool BreakLines(float width, const TextStyle& style, std::vector<TextLine>& lines) const;
    // Whether the character is a blank, a comma or the like, which do not stand before an ellipsis.
    bool IsPause(int character) const;
    // Width of the characters up to `end` without blanks at the end.
    float WidthOf(int begin, int end) const;

    MarkedText text;
    std::vector<float> positions;  // of each character, and of the end
    std::vector<Glyph> glyphs;     // in the order of their characters
    std::vector<std::shared_ptr<const FontFace>> faces;
    bool isChinese = false;  // at least one character is

private:
    struct Run {
        std::uint32_t begin, end, face;
        float size;
    };

    class Paragraph;

    std::uint32_t FaceFor(char32_t character, const Font& font, int weight);
    void ShapeRun(const Run& run, hb_buffer_t* buffer);
    void SetHeight(TextLine& line) const;

    std::vector<char32_t> codes;
    std::vector<char> breaks;  // whether a line may end behind each character
    float size = 36, lineHeight = 54, letterSpacing = 0;
};

}  // namespace engine
