#include "text/ShapedText.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include <hb.h>
#include <unicode/uchar.h>

#include "core/Changes.h"
#include "core/formats/Unicode.h"
#include "text/Boundaries.h"
#include "text/Font.h"
#include "text/FontFace.h"

namespace engine {

namespace {

constexpr int BoldWeight = 700;
constexpr char32_t Invisible = 0x200B;
// The look's rule for the baseline: this far below the line's middle, per unit of text size.
constexpr float BaselineBelowMiddle = 0.37f;

bool IsLetter(char32_t code) {
    return (code | 0x20) >= 'a' && (code | 0x20) <= 'z';
}
bool IsCurlyQuote(char32_t code) {
    return code == 0x2018 || code == 0x2019 || code == 0x201C || code == 0x201D;
}

// Tabs are spaces, other control characters show nothing.
char32_t WithoutControl(char32_t code) {
    if (code >= ' ' || code == '\n') return code;
    return code == '\t' ? ' ' : Invisible;
}

// What no font has shows as one box, however many characters it is made of.
void ReplaceMissing(std::vector<char32_t>& codes, const Font& font) {
    const auto isMissing = [&](char32_t code) {
        return !font.Has(code) && !IsWhiteSpace(code) &&
               !u_hasBinaryProperty(static_cast<UChar32>(code), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
    };
    if (std::none_of(codes.begin(), codes.end(), isMissing)) return;
    std::vector<char> signEnds;
    FindBoundaries(codes, Boundary::Sign, signEnds);
    bool hasBox = false;
    for (size_t i = 0; i < codes.size(); i++) {
        if (isMissing(codes[i])) codes[i] = !First(hasBox) ? Invisible : U'□';
        if (signEnds[i]) hasBox = false;
    }
}

// Chinese punctuation stands in one half of its square; the other half is blank.
enum class Mark { None, Opening, Closing };
Mark MarkOf(char32_t code) {
    constexpr std::u32string_view Opening = U"《〈「『（【〔〖［｛“‘", Closing = U"》〉」』）】〕〗］｝”’、。，．";
    if (Opening.find(code) != Opening.npos) return Mark::Opening;
    return Closing.find(code) != Closing.npos ? Mark::Closing : Mark::None;
}

hb_feature_t Feature(const char (&tag)[5], std::uint32_t character) {
    return {HB_TAG(tag[0], tag[1], tag[2], tag[3]), 1, character, character + 1};
}

// Where two marks meet, one of the blank halves between them goes; quotes among Latin letters get Latin width.
void ChooseForms(const std::vector<char32_t>& codes, std::uint32_t begin, std::uint32_t end, bool chinese,
                 std::vector<hb_feature_t>& features) {
    for (std::uint32_t i = begin; i < end; i++) {
        const char32_t code = codes[i], before = i > 0 ? codes[i - 1] : 0,
                       after = i + 1 < codes.size() ? codes[i + 1] : 0;
        if (code < 0x2000) continue;
        if (IsCurlyQuote(code) && (!chinese || (IsLetter(before) && IsLetter(after)))) {
            features.push_back(Feature("pwid", i));
            continue;
        }
        const Mark mark = MarkOf(code);
        const bool meets = (mark == Mark::Opening && MarkOf(before) != Mark::None) ||
                           (mark == Mark::Closing && MarkOf(after) == Mark::Closing);
        if (meets) features.push_back(Feature("halt", i));
    }
}

}  // namespace

void ShapedText::Shape(std::string_view source, const TextStyle& style) {
    size = style.size;
    lineHeight = style.lineHeight;
    letterSpacing = style.letterSpacing;
    ReadMarkup(source, style.markup, text);
    faces.clear();
    glyphs.clear();
    positions.assign(text.characters.size() + 1, 0);
    codes.clear();
    for (const auto& character : text.characters) codes.push_back(WithoutControl(character.code));
    isChinese = std::any_of(codes.begin(), codes.end(), IsCjk);
    FindBoundaries(codes, isChinese ? Boundary::ChineseLine : Boundary::Line, breaks);
    ReplaceMissing(codes, *style.font);

    // A run is what one face can shape in one go.
    hb_buffer_t* buffer = hb_buffer_create();
    Run run{0, 0, 0, 0};
    for (std::uint32_t i = 0; i < codes.size(); i++) {
        const TextSpan& span = SpanOf(static_cast<int>(i));
        const std::uint32_t face =
            FaceFor(codes[i], *style.font, span.bold ? std::max(style.weight, BoldWeight) : style.weight);
        const float runSize = span.size.value_or(size);
        if (i > run.begin && (face != run.face || runSize != run.size)) {
            ShapeRun(run, buffer);
            run.begin = i;
        }
        run = {run.begin, i + 1, face, runSize};
    }
    if (run.end > run.begin) ShapeRun(run, buffer);
    hb_buffer_destroy(buffer);

    // Up to here `positions` held the width of each character.
    float pen = 0;
    for (float& position : positions) pen += std::exchange(position, pen);
}

std::uint32_t ShapedText::FaceFor(char32_t character, const Font& font, int weight) {
    const auto* chosen = &font.Face(weight);
    if (!IsWhiteSpace(character) && !(*chosen)->GlyphFor(character)) {
        // Another weight of the font comes before another font.
        if (const auto* other = font.Face(weight, character))
            chosen = other;
        else
            for (const auto& fallback : font.Fallbacks()) {
                if (!fallback->Has(character)) continue;
                return FaceFor(character, *fallback, weight);
            }
    }
    const auto known = std::find(faces.begin(), faces.end(), *chosen);
    const auto index = static_cast<std::uint32_t>(known - faces.begin());
    if (known == faces.end()) faces.push_back(*chosen);
    return index;
}

void ShapedText::ShapeRun(const Run& run, hb_buffer_t* buffer) {
    // No ligatures: every character keeps a place of its own, for carets and for texts that appear letter by letter.
    std::vector<hb_feature_t> features = {
        {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END}};
    ChooseForms(codes, run.begin, run.end, isChinese, features);
    hb_buffer_clear_contents(buffer);
    hb_buffer_add_codepoints(buffer, reinterpret_cast<const hb_codepoint_t*>(codes.data()),
                             static_cast<int>(codes.size()), run.begin, static_cast<int>(run.end - run.begin));
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer, isChinese ? HB_SCRIPT_HAN : HB_SCRIPT_LATIN);
    const FontFace& face = *faces[run.face];
    hb_shape(face.Shaper(), buffer, features.data(), static_cast<unsigned>(features.size()));

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, nullptr);
    const float scale = run.size / static_cast<float>(face.UnitsPerEm());
    for (unsigned i = 0; i < count; i++) {
        const std::uint32_t character = infos[i].cluster;
        float& width = positions[character];
        if (codes[character] == '\n') continue;
        if (!IsWhiteSpace(codes[character])) {
            const glm::vec2 offset(width + places[i].x_offset * scale, places[i].y_offset * scale);
            glyphs.push_back({infos[i].codepoint, run.face, character, offset});
        }
        width += places[i].x_advance * scale;
        if (i + 1 == count || infos[i + 1].cluster != character) width += letterSpacing;
    }
}

bool ShapedText::IsPause(int character) const {
    constexpr std::u32string_view Pauses = U"，、。；：·,.;:";
    return IsWhiteSpace(codes[character]) || Pauses.find(codes[character]) != Pauses.npos;
}

float ShapedText::WidthOf(int begin, int end) const {
    while (end > begin && IsWhiteSpace(codes[end - 1])) end--;
    return end > begin ? positions[end] - positions[begin] - letterSpacing : 0;
}

// ---- Lines

// There are as few lines as can be. Each then ends where it reads best between two places: where it is full, and where
// all below it are.
//
//     今天第一次见面，先|慢慢认识一下吧。        the first line is full
//     今天第|一次见面，先慢慢认识一下吧。        the last line is full
//     今天第一次见面，|先慢慢认识一下吧。        between words, here after a comma
class ShapedText::Paragraph {
public:
    Paragraph(const ShapedText& text, int begin, int stop, float width, const TextStyle& style)
        : text(text),
          stop(stop),
          width(style.wrap ? width : std::numeric_limits<float>::infinity()),
          isEven(style.align == TextAlign::Center),
          font(*style.font) {
        const int count = CountFrom(begin);
        if (count < 2) return;
        splitsWords = false;
        splitsWords = CountFrom(begin) > count;  // where that saves a line
        isShort = count <= LinesOfAGlance;
        for (int below = 1, end = stop; below < count; below++) earliest.push_back(end = BeginOfFull(end));
    }

    int EndOfNext(int begin) {
        if (earliest.empty()) return stop;
        const int end = BestEnd(begin);
        earliest.pop_back();
        return end;
    }

    // Chinese has no blanks between words; the font knows those of the game.
    bool EndsWord(int end) const {
        return end == stop || (text.breaks[end - 1] && !font.IsWithinWord(text.codes[end - 1], text.codes[end]));
    }

private:
    static constexpr int ShortestLine = 4;     // for a last one
    static constexpr int LinesOfAGlance = 4;   // longer English reads better with a smooth edge
    static constexpr float Tolerance = 0.01f;  // so that a box of the measured width holds the text

    bool MayEnd(int end) const { return text.breaks[end - 1] && (splitsWords || EndsWord(end)); }

    int CountFrom(int begin) const {
        int count = 0;
        for (; begin < stop; count++) begin = EndOfFull(begin);
        return count;
    }

    // Blanks may hang over a line's end. What is wider than a line is split, a Chinese word first.
    int EndOfFull(int begin) const {
        const auto place = text.positions.begin();
        const float right = place[begin] + text.letterSpacing + width + Tolerance;
        const auto tooFar = std::upper_bound(place + begin + 1, place + stop + 1, right);
        int full = std::max(begin + 1, static_cast<int>(tooFar - place) - 1);
        while (full < stop && IsWhiteSpace(text.codes[full])) full++;
        if (full == stop) return stop;
        for (int end = full; end > begin; end--)
            if (MayEnd(end)) return end;
        for (int end = full; end > begin; end--)
            if (text.breaks[end - 1]) return end;
        return full;
    }

    int BeginOfFull(int end) const {
        const auto place = text.positions.begin();
        end = WithoutBlanks(end);
        const float left = place[end] - text.letterSpacing - width - Tolerance;
        int begin = std::max(1, static_cast<int>(std::lower_bound(place, place + end, left) - place));
        while (begin < end && !MayEnd(begin)) begin++;
        return begin;
    }

    int BestEnd(int begin) const {
        const auto place = text.positions.begin();
        const int full = EndOfFull(begin);
        const float share = (place[stop] - place[begin]) / static_cast<float>(earliest.size() + 1),
                    ideal = isEven ? place[begin] + share : place[full], shortest = 0.4f * width;
        int best = full;
        float leastFlaw = FlawOf(full, ideal);
        for (int end = full - 1; end >= earliest.back() && place[end] - place[begin] >= shortest; end--) {
            if (!text.breaks[end - 1]) continue;
            const float flaw = FlawOf(end, ideal);
            if (flaw < leastFlaw && MayEnd(end)) best = end, leastFlaw = flaw;
        }
        return best;
    }

    // How far the place is from the ideal one, in widths of the line, and what else speaks against it.
    float FlawOf(int end, float ideal) const {
        float flaw = std::abs(text.positions[end] - ideal) / width;
        if (EndsClause(end)) flaw -= 0.25f;
        if (splitsWords && !EndsWord(end)) flaw += 4;
        if (earliest.size() == 1 && !isEven) flaw += static_cast<float>(LackFrom(end));
        return flaw;
    }

    bool EndsClause(int end) const {
        constexpr std::u32string_view Chinese = U"，、。；：！？…", English = U",.;:!?";
        const char32_t mark = text.codes[WithoutBlanks(end) - 1];
        return Chinese.find(mark) != Chinese.npos || (isShort && English.find(mark) != English.npos);
    }

    // How many characters a last line from `begin` on is too short. A single word lacks another one.
    int LackFrom(int begin) const {
        const int end = WithoutBlanks(stop);
        int wordEnd = begin + 1;
        while (wordEnd < end && !EndsWord(wordEnd)) wordEnd++;
        const bool isWord = wordEnd >= end && u_isalpha(static_cast<UChar32>(text.codes[begin]));
        return std::max(ShortestLine - (end - begin), isWord ? 1 : 0);
    }

    int WithoutBlanks(int end) const {
        while (end > 1 && IsWhiteSpace(text.codes[end - 1])) end--;
        return end;
    }

    const ShapedText& text;
    const int stop;
    const float width;
    const bool isEven;
    const Font& font;
    bool splitsWords = true, isShort = false;
    std::vector<int> earliest;  // where the lines below the next one may begin, the last one first
};

bool ShapedText::BreakLines(float width, const TextStyle& style, std::vector<TextLine>& lines) const {
    const int count = Count();
    bool wordsHold = true;
    const auto add = [&](int begin, int end) {
        TextLine line{begin, end, 0, WidthOf(begin, end), lines.empty() ? 0 : lines.back().bottom, 0, 0};
        SetHeight(line);
        lines.push_back(line);
    };
    lines.clear();
    for (int begin = 0; begin < count;) {
        const auto feed = std::find(codes.begin() + begin, codes.end(), U'\n');
        const int stop = static_cast<int>(feed - codes.begin()) + (feed != codes.end());
        for (Paragraph paragraph(*this, begin, stop, width, style); begin < stop; begin = lines.back().end) {
            add(begin, paragraph.EndOfNext(begin));
            wordsHold &= paragraph.EndsWord(lines.back().end);
        }
    }
    if (count == 0 || codes.back() == '\n') add(count, count);
    return wordsHold;
}

// All sizes in a line share its baseline; each asks for its own line height around it.
void ShapedText::SetHeight(TextLine& line) const {
    float above = 0, below = 0;
    const auto add = [&](float textSize) {
        const float half = lineHeight / 2 * textSize / size;
        above = std::max(above, half + BaselineBelowMiddle * textSize);
        below = std::max(below, half - BaselineBelowMiddle * textSize);
    };
    if (line.begin == line.end) add(size);
    for (int i = line.begin; i < line.end; i++) {
        if (i == line.begin || text.characters[i].span != text.characters[i - 1].span) add(SizeOf(i));
    }
    line.baseline = line.top - above;
    line.bottom = line.baseline - below;
}

}  // namespace engine
