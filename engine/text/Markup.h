#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/maths/Color.h"

namespace engine {

// How a stretch of text differs from the style around it.
struct TextSpan {
    std::optional<Color> color;
    std::optional<float> size;
    bool bold = false, italic = false, underlined = false;
    int link = -1;  // index into MarkedText::links
    bool operator==(const TextSpan&) const = default;
};

// A text taken apart into the characters that a player sees and their spans.
struct MarkedText {
    struct Character {
        char32_t code;
        std::uint32_t offset;  // of its first byte in the source
        std::uint32_t span;    // index into `spans`
    };
    std::vector<Character> characters;
    std::vector<TextSpan> spans;     // [0] is the plain one
    std::vector<std::string> links;  // what stands behind "link="
};

// Understands, nested in any way:
//     <color=#7EC1FE>  <color=#7EC1FE80>  <size=90>  <b>  <i>  <u>  <link=agreement>     and their ends, "</b>"
// A tag that is none of these, an end without a start and a lone "<" are shown as they stand; a tag that is never
// closed holds to the end of the text, and more than 64 open ones are shown too. Without `markup` everything is shown
// as it stands. Bytes that are no UTF-8 become U+FFFD, line ends of every kind become '\n'. `result` keeps its memory.
void ReadMarkup(std::string_view source, bool markup, MarkedText& result);

}  // namespace engine
