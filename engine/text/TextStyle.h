#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "core/maths/Color.h"

namespace engine {

class Font;

enum class TextAlign { Left, Center, Right };
enum class TextAnchor { Top, Middle, Bottom };
// What happens to lines below the box's lower edge and, without wrapping, to characters beyond its right one.
enum class TextOverflow { Show, Cut, Ellipsis };

// How a text is set. Lengths are units of the canvas.
struct TextStyle {
    std::shared_ptr<const Font> font;
    float size = 36;
    float lineHeight = 54;
    int weight = 400;
    Color color{255};
    float letterSpacing = 0;  // added behind every character

    TextAlign align = TextAlign::Left;
    TextAnchor anchor = TextAnchor::Top;
    bool wrap = true;
    TextOverflow overflow = TextOverflow::Show;
    // Above 0, a text that does not fit its box shrinks, lines and inner sizes with it, until it fits or `size` has
    // come down to this. It wraps first and never breaks a word to stay larger.
    float smallestSize = 0;
    bool markup = true;  // off for everything that players or servers write
};

// The <text> elements of a token file by name, all set in `font`. Throws std::runtime_error if it is no XML.
std::map<std::string, TextStyle, std::less<>> ReadTextStyles(std::string_view tokens, std::shared_ptr<const Font> font);

}  // namespace engine
