#include "text/ShapedText.h"

#include <algorithm>
#include <optional>
#include <span>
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

constexpr int ShortestLine = 4;  // neither a paragraph's last line nor what spares some for it

// The end of the paragraph, if it ends before a line from `begin` on has its least.
static std::optional<int> EndOfOrphan(std::span<const char32_t> codes, int begin) {
    const int count = static_cast<int>(codes.size());
    if (codes[begin] == '\n') return std::nullopt;
    for (int end = begin; end < begin + ShortestLine; end++)
        if (end == count || codes[end] == '\n') return end;
    return std::nullopt;
}

// Where a line ends early for the sake of the paragraph's last one: so that this has its least, or after a pause near
// by.
static int EndForOrphan(const ShapedText& text, std::span<const char> breaks, int begin, int end, int paragraphEnd,
                        float width) {
    constexpr int Near = 2 * ShortestLine;
    for (int earlier = end - 1; earlier - begin >= ShortestLine && paragraphEnd - earlier <= Near; earlier--) {
        if (!breaks[earlier - 1] || text.WidthOf(earlier, paragraphEnd) > width) continue;
        if (text.IsPause(earlier - 1)) return earlier;
        if (paragraphEnd - end < ShortestLine) end = earlier;
    }
    return end;
}

bool ShapedText::BreakLines(float width, bool wrap, std::vector<TextLine>& lines) const {
    constexpr float Tolerance = 0.01f;  // so that a box of the measured width holds the text
    const int count = Count();
    bool wordsHold = true;
    lines.clear();
    for (int begin = 0; begin < count || lines.empty() || codes[begin - 1] == '\n';) {
        int end = begin, lastBreak = begin;
        for (; end < count; end++) {
            const bool isTooWide = wrap && WidthOf(begin, end + 1) > width + Tolerance;
            if (isTooWide && end > begin) {
                wordsHold &= lastBreak > begin;
                end = lastBreak > begin ? lastBreak : end;
                // A last line of a syllable or two looks lost: the one before it gives what it can spare.
                if (const auto rest = EndOfOrphan(codes, end))
                    end = EndForOrphan(*this, breaks, begin, end, *rest, width);
                break;
            }
            if (isTooWide) wordsHold = false;
            if (breaks[end]) lastBreak = end + 1;
            if (codes[end] == '\n') {
                end++;
                break;
            }
        }
        TextLine line{begin, end, 0, WidthOf(begin, end), lines.empty() ? 0 : lines.back().bottom, 0, 0};
        SetHeight(line);
        lines.push_back(line);
        if (end == begin) break;  // the empty line behind a last line feed, or no text at all
        begin = end;
    }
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
