/*
 * Turns a styled text into placed lines and textured quads, with one batch for each atlas page.
 * SetText shapes the text; Place then finds the scale, breaks and shortens the lines, aligns them
 * and makes the quads, and carets, links and LookAt read those lines. SetText leaves the old lines
 * and quads as they are, so Place has to follow before anything is drawn or looked up. Shaped
 * positions stay at full size, while Align turns the lines into box units, so later code
 * multiplies positions by the scale.
 */
#include "text/TextLayout.h"

#include <algorithm>
#include <cmath>

#include "text/Font.h"
#include "text/FontFace.h"
#include "text/GlyphAtlas.h"

namespace engine {

namespace {

constexpr float Tolerance = 0.01f;  // for sums of rounded lengths
constexpr float Slant = 0.2f;       // an italic's lean per unit of height
constexpr float UnderlineBelowBaseline = 0.17f;
constexpr char32_t Ellipsis = 0x2026;

// Together with LaysOutAlike this covers every field of TextStyle. A new field has to join one of
// the two, or SetText will not notice its change.
bool ShapesAlike(const TextStyle& one, const TextStyle& other) {
    return one.font == other.font && one.size == other.size && one.lineHeight == other.lineHeight &&
           one.weight == other.weight && one.letterSpacing == other.letterSpacing && one.markup == other.markup;
}

bool LaysOutAlike(const TextStyle& one, const TextStyle& other) {
    return one.color == other.color && one.align == other.align && one.anchor == other.anchor &&
           one.wrap == other.wrap && one.overflow == other.overflow && one.smallestSize == other.smallestSize;
}

float ShareBefore(TextAlign align) {
    return align == TextAlign::Left ? 0 : align == TextAlign::Center ? 0.5f : 1;
}
float ShareAbove(TextAnchor anchor) {
    return anchor == TextAnchor::Top ? 0 : anchor == TextAnchor::Middle ? 0.5f : 1;
}

}  // namespace

bool TextLayout::SetText(std::string_view text, const TextStyle& newStyle) {
    // Without positions the text counts as unshaped even if it equals the source, as an empty text
    // does at first.
    const bool isShaped = shaped.positions.size() > 0 && text == source && ShapesAlike(style, newStyle);
    if (isShaped && LaysOutAlike(style, newStyle)) return false;
    style = newStyle;
    // A new colour alone keeps the shaping but still needs new quads, so Place must run again even
    // for the same box.
    isPlaced = false;
    if (isShaped) return true;
    source = text;
    shaped.Shape(source, style);
    return true;
}

glm::vec2 TextLayout::Measure(float width) const {
    shaped.BreakLines(width, style, trial);
    return SizeOf(trial);
}

glm::vec2 TextLayout::SizeOf(std::span<const TextLine> lines) {
    float width = 0;
    for (const TextLine& line : lines) width = std::max(width, line.width);
    return {width, lines.empty() ? 0 : -lines.back().bottom};
}

bool TextLayout::Place(glm::vec2 newBox) {
    if (isPlaced && box == newBox) return false;
    box = newBox;
    isPlaced = true;
    scale = FittingScale(box);
    // Everything up to the quads is laid out at full size, in a box that is larger instead.
    const glm::vec2 room = box / scale;
    shaped.BreakLines(room.x, style, lines);
    ellipses.clear();
    shortened = false;
    if (style.overflow != TextOverflow::Show) Shorten(room);
    Align(room);
    AddQuads();
    return true;
}

bool TextLayout::Fits(glm::vec2 room) const {
    const bool wordsHold = shaped.BreakLines(room.x, style, trial);
    const glm::vec2 size = SizeOf(trial);
    return wordsHold && size.x <= room.x + Tolerance && size.y <= room.y + Tolerance;
}

// Bisects between the smallest scale and 1, which has just failed. With size 36 and smallestSize
// 18 it tries 0.75 first, then 0.625 or 0.875, and seven steps narrow the gap to 0.5 / 128. The
// smallest scale itself is not tested, so it is returned even if the text overflows there.
float TextLayout::FittingScale(glm::vec2 room) const {
    if (style.smallestSize <= 0 || style.smallestSize >= style.size || Fits(room)) return 1;
    float fits = style.smallestSize / style.size, fails = 1;
    for (int i = 0; i < 7; i++) {
        const float middle = (fits + fails) / 2;
        (Fits(room / middle) ? fits : fails) = middle;
    }
    return fits;
}

// The first line always stays, even in a box that is lower than a line.
void TextLayout::Shorten(glm::vec2 room) {
    const auto below = [=](const TextLine& line) { return -line.bottom > room.y + Tolerance; };
    const auto cut = std::find_if(std::next(lines.begin()), lines.end(), below);
    if (cut != lines.end()) {
        shortened = true;
        lines.erase(cut, lines.end());
        if (style.overflow == TextOverflow::Ellipsis) ShortenLine(lines.back(), room.x);
    }
    for (TextLine& line : lines) {
        if (line.end > line.begin && line.width > room.x + Tolerance) ShortenLine(line, room.x);
    }
}

void TextLayout::ShortenLine(TextLine& line, float width) {
    shortened = true;
    const bool hasEllipsis = style.overflow == TextOverflow::Ellipsis;
    // An empty list means the first ellipsis since Place cleared it, so the glyph is looked up
    // once per Place.
    if (hasEllipsis && ellipses.empty()) {
        const FontFace& face = *style.font->Face(style.weight);
        ellipsis = face.GlyphAmong(shaped.isChinese, Ellipsis);
        ellipsisWidth = face.WidthOf(ellipsis) * style.size;
    }
    // With a width of 100 and an ellipsis of 20, the characters may take 80. Where not even the
    // ellipsis fits, the line loses all its characters and the ellipsis sticks out.
    const float room = width - (hasEllipsis ? ellipsisWidth : 0) + Tolerance;
    while (line.end > line.begin && shaped.WidthOf(line.begin, line.end) > room) line.end--;
    if (hasEllipsis) {
        while (line.end > line.begin && shaped.IsPause(line.end - 1)) line.end--;
        ellipses.push_back(static_cast<int>(&line - lines.data()));
    }
    line.width = shaped.WidthOf(line.begin, line.end) + (hasEllipsis ? ellipsisWidth : 0);
}

void TextLayout::Align(glm::vec2 room) {
    // Bottoms are negative: a room of 100 with the last bottom at -60 leaves 40, and Middle moves
    // all lines down by 20. Unlimited room counts as none to spare, since infinity times a share
    // of 0 is not a number.
    const float spareHeight = std::isfinite(room.y) ? room.y + lines.back().bottom : 0;
    const float down = spareHeight * ShareAbove(style.anchor);
    for (TextLine& line : lines) {
        // Taken before the width is scaled, as both lengths must be at full size. It is negative
        // for a line that is too wide, so centred text sticks out equally on both sides.
        const float spareWidth = std::isfinite(room.x) ? room.x - line.width : 0;
        line.left = spareWidth * ShareBefore(style.align) * scale;
        line.width *= scale;
        line.top = (line.top - down) * scale;
        line.baseline = (line.baseline - down) * scale;
        line.bottom = (line.bottom - down) * scale;
    }
}

void TextLayout::AddQuads() {
    for (Batch& batch : batches) batch.quads.clear();
    batchCount = 0;
    auto nextEllipsis = ellipses.begin();
    auto glyph = shaped.glyphs.begin();
    for (const TextLine& line : lines) {
        for (int i = line.begin; i < line.end; i++) {
            const glm::vec2 pen(PlaceIn(line, i), line.baseline);
            // Glyphs and lines both run in character order, so one pass is enough. Glyphs of
            // characters that were cut off lie before i and are stepped over.
            for (; glyph != shaped.glyphs.end() && static_cast<int>(glyph->character) <= i; ++glyph) {
                if (static_cast<int>(glyph->character) == i)
                    AddGlyph(shaped.faces[glyph->face], glyph->id, i, pen + glyph->offset * scale);
            }
            if (shaped.SpanOf(i).underlined)
                AddUnderline(i, pen, std::min(PlaceIn(line, i + 1), line.left + line.width));
        }
        if (nextEllipsis == ellipses.end() || &lines[*nextEllipsis] != &line) continue;
        const glm::vec2 pen(line.left + line.width - ellipsisWidth * scale, line.baseline);
        // The ellipsis counts as the last character that remains, so Visible shows the two
        // together and the quads stay in order. An emptied line uses its begin.
        AddGlyph(style.font->Face(style.weight), ellipsis, std::max(line.begin, line.end - 1), pen);
        ++nextEllipsis;
    }
}

void TextLayout::AddGlyph(const std::shared_ptr<const FontFace>& face, std::uint32_t id, int character, glm::vec2 pen) {
    const float size = shaped.SizeOf(character) * scale;
    const GlyphAtlas::Glyph& glyph = style.font->Atlas()->Find(face, id, size);
    if (glyph.page < 0) return;
    const float slant = shaped.SpanOf(character).italic ? Slant * size : 0;
    // The lean is zero at the baseline, not at the lower edge. At size 50 the slant is 10: a glyph
    // from -0.2 to 0.8 starts 2 to the left, and a lean of 10 brings its upper edge 8 to the
    // right.
    pen.x += slant * glyph.low.y;
    Add(glyph.page, {pen + glyph.low * size, pen + glyph.high * size, slant * (glyph.high.y - glyph.low.y),
                     glyph.textureLow, glyph.textureHigh, ColorOf(character), size / glyph.pixelsPerEm, character});
}

void TextLayout::AddUnderline(int character, glm::vec2 pen, float right) {
    if (right <= pen.x) return;
    const float size = shaped.SizeOf(character) * scale;
    const GlyphAtlas::Glyph& bar = style.font->Atlas()->Underline(size);
    pen.y -= UnderlineBelowBaseline * size;
    Add(bar.page, {pen + bar.low * size,
                   {right, pen.y + bar.high.y * size},
                   0,
                   bar.textureLow,
                   bar.textureHigh,
                   ColorOf(character),
                   size / bar.pixelsPerEm,
                   character});
}

Color TextLayout::ColorOf(int character) const {
    return shaped.SpanOf(character).color.value_or(style.color);
}

void TextLayout::Add(int page, const TextQuad& quad) {
    std::size_t i = 0;
    while (i < batchCount && batches[i].page != page) i++;
    // Batches from batchCount on are left from an earlier Place with their quads cleared. The next
    // one is taken over with a new page before another is added.
    if (i == batchCount) {
        batchCount++;
        if (batches.size() < batchCount) batches.emplace_back();
        batches[i].page = page;
    }
    batches[i].quads.push_back(quad);
}

// Bisects, so the quads must be ordered by character, as AddQuads makes them.
std::span<const TextQuad> TextLayout::Visible(std::span<const TextQuad> quads, int characters) {
    const auto end = std::partition_point(quads.begin(), quads.end(),
                                          [=](const TextQuad& quad) { return quad.character < characters; });
    return {quads.begin(), end};
}

std::size_t TextLayout::ByteOffset(int character) const {
    return character < CharacterCount() ? shaped.text.characters[std::max(character, 0)].offset : source.size();
}

// Finds the last line that begins at or before the character: with begins 0, 5 and 9, character 7
// is in the second. Needs at least one line, so Place must have run.
const TextLine& TextLayout::LineOf(int character) const {
    const auto next =
        std::partition_point(lines.begin(), lines.end(), [=](const TextLine& line) { return line.begin <= character; });
    return next == lines.begin() ? *next : *std::prev(next);
}

float TextLayout::PlaceIn(const TextLine& line, int character) const {
    return line.left +
           (shaped.positions[std::clamp(character, line.begin, line.end)] - shaped.positions[line.begin]) * scale;
}

Box TextLayout::Caret(int character) const {
    const TextLine& line = LineOf(character);
    const float place = PlaceIn(line, character);
    return {{place, line.bottom}, {place, line.top}};
}

// A point above the text takes the first line, one below it the last. The caret steps behind a
// character once the point is past its middle: for one from 0 to 20, x = 12 lands behind it.
int TextLayout::CaretAt(glm::vec2 point) const {
    const auto line = std::find_if(lines.begin(), std::prev(lines.end()),
                                   [=](const TextLine& candidate) { return point.y >= candidate.bottom; });
    int character = line->begin;
    // The place behind a line feed, or behind a wrapped line's last blank, is the next line's.
    const int last = std::next(line) == lines.end() ? line->end : line->end - 1;
    while (character < last && (PlaceIn(*line, character) + PlaceIn(*line, character + 1)) / 2 < point.x) character++;
    return character;
}

std::string_view TextLayout::LinkAt(glm::vec2 point) const {
    for (const TextLine& line : lines) {
        if (point.y > line.top || point.y < line.bottom) continue;
        for (int i = line.begin; i < line.end; i++) {
            if (point.x < PlaceIn(line, i) || point.x >= PlaceIn(line, i + 1)) continue;
            const int link = shaped.SpanOf(i).link;
            return link < 0 ? std::string_view() : shaped.text.links[link];
        }
    }
    return {};
}

TextLayout::Drawn TextLayout::LookAt(int character) const {
    // Finds the character's first glyph. Only that one's ink is measured, without the lean of an
    // italic.
    const auto glyph = std::partition_point(shaped.glyphs.begin(), shaped.glyphs.end(), [=](const auto& candidate) {
        return static_cast<int>(candidate.character) < character;
    });
    if (glyph == shaped.glyphs.end() || static_cast<int>(glyph->character) != character) return {};
    const TextLine& line = LineOf(character);
    const FontFace& face = *shaped.faces[glyph->face];
    const FontFace::Box ink = face.InkOf(glyph->id);
    if (character >= line.end || ink.Empty()) return {};
    const float pen = PlaceIn(line, character) + glyph->offset.x * scale, size = shaped.SizeOf(character) * scale;
    return {true, static_cast<int>(&line - lines.data()), pen + ink.low.x * size, pen + ink.high.x * size,
            face.FontName()};
}

}  // namespace engine
