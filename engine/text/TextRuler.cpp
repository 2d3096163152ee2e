/*
 * Answers size questions from two generations of remembered results and lays a text out only when
 * both miss. One layout and one key string are shared by all calls, so their memory is reused.
 */
#include "text/TextRuler.h"

#include <utility>

namespace engine {

namespace {

template <class Value>
void AppendBytes(std::string& key, const Value& value) {
    key.append(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

glm::vec2 TextRuler::Measure(std::string_view text, const TextStyle& style, float width) {
    key.clear();
    AppendBytes(key, style.font.get());
    for (const float number : {style.size, style.lineHeight, style.letterSpacing, width}) AppendBytes(key, number);
    AppendBytes(key, style.weight);
    // Colour, alignment, anchor, overflow and smallestSize are left out, so styles that differ
    // only there share an answer. The text comes last because its length varies.
    key += {style.wrap ? 'w' : ' ', style.markup ? 'm' : ' '};
    key += text;

    if (const auto known = recent.find(key); known != recent.end()) return known->second;
    glm::vec2 size;
    if (const auto known = older.find(key); known != older.end()) {
        size = known->second;
    } else {
        layout.SetText(text, style);
        size = layout.Measure(width);
    }
    // At 512 answers the recent ones become the older ones and the previous older ones are
    // dropped. An answer found in `older` is entered again below, so what is still asked for
    // survives.
    if (recent.size() >= MostRecent) {
        std::swap(recent, older);
        recent.clear();
    }
    recent.emplace(key, size);
    return size;
}

void TextRuler::Prepare(std::string_view text, const TextStyle& style) {
    layout.SetText(text, style);
    // Without limits nothing is cut off, so AddGlyph asks the atlas for the whole text.
    layout.Place({TextLayout::Unlimited, TextLayout::Unlimited});
}

}  // namespace engine
