/*
 * Breaks a title into at most two lines by counting units rather than bytes. Format first strips
 * the title to plain text, then counts, and cuts where the unit scan says that the top line ends.
 * Counting and cutting both step through UnitEnd, so they cannot disagree about where a unit
 * stops.
 */
#include "MainGame/Training/TopicTitleFormatter.h"

#include "MainGame/MainGame.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame::TopicTitleFormatter {
namespace {

constexpr size_t NoSplitMaxUnits = 2, ShortTopMaxUnits = 2, SmallLineMaxUnits = 4;
constexpr int SmallFontSize = 42;

// Length in bytes of a size tag at the very start, opening or closing, or 0 if there is none: 9
// for "<size=42>", 7 for "</size>". Other tags give 0 and stay in the title.
size_t SizeTagLength(std::string_view text) {
    const size_t end = text.find('>');
    if (!text.starts_with('<') || end == text.npos) return 0;
    return EqualsIgnoreCase(text.substr(text.starts_with("</") ? 2 : 1, 4), "size") ? end + 1 : 0;
}

}  // namespace

bool IsCjk(char32_t character) {
    constexpr std::pair<char32_t, char32_t> Ranges[] = {
        {0x2E80, 0x9FFF}, {0xAC00, 0xD7AF}, {0xF900, 0xFAFF}, {0xFF00, 0xFFEF}};
    return std::ranges::any_of(Ranges,
                               [&](auto range) { return character >= range.first && character <= range.second; });
}

bool ContainsCjk(std::string_view text) {
    const Characters characters(text);
    return std::any_of(characters.begin(), characters.end(), IsCjk);
}

// Skips white space, then takes one CJK character or a run up to the next CJK character or space.
// "ABC课程" thus has three units. Trailing space alone gives npos, so it never counts as a unit.
size_t UnitEnd(std::string_view text, size_t start) {
    const Characters rest(TrimStart(text.substr(start)));
    auto next = rest.begin();
    if (next == rest.end()) return text.npos;
    const bool isWord = !IsCjk(*next);
    for (++next; isWord && next != rest.end() && !IsCjk(*next) && !IsWhiteSpace(*next);) ++next;
    return next == rest.end() ? text.size() : static_cast<size_t>(next.Bytes().data() - text.data());
}

size_t CountUnits(std::string_view text) {
    size_t count = 0;
    for (size_t end = UnitEnd(text, 0); end != text.npos; end = UnitEnd(text, end)) ++count;
    return count;
}

size_t FindSplitIndex(std::string_view text, size_t unitCount) {
    size_t end = UnitEnd(text, 0);
    for (size_t unit = 1; unit < unitCount && end != text.npos; ++unit) end = UnitEnd(text, end);
    return end;
}

std::string Normalize(std::string_view title) {
    std::string plain;
    while (!title.empty()) {
        const size_t tag = SizeTagLength(title);
        // Of a "\r\n" the first half is dropped and the second becomes the space, so that one line
        // break leaves one space and not two.
        if (tag == 0 && !title.starts_with("\r\n")) plain += title[0] == '\r' || title[0] == '\n' ? ' ' : title[0];
        title.remove_prefix(std::max<size_t>(tag, 1));
    }
    return std::string(Trim(plain));
}

std::string Format(std::string_view title) {
    const std::string plain = Normalize(title);
    const size_t units = CountUnits(plain);
    if (units <= NoSplitMaxUnits || !ContainsCjk(plain)) return plain;
    // Three CJK characters split into two and one; seven into four small ones and three. The count
    // was checked above, so the split is never npos.
    const bool isLong = units > SmallLineMaxUnits;
    const size_t split = FindSplitIndex(plain, isLong ? SmallLineMaxUnits : ShortTopMaxUnits);
    const std::string_view top = std::string_view(plain).substr(0, split),
                           bottom = TrimStart(std::string_view(plain).substr(split));
    return isLong ? fmt::format("<size={}>{}</size>\n{}", SmallFontSize, top, bottom)
                  : fmt::format("{}\n{}", top, bottom);
}

}  // namespace MainGame::TopicTitleFormatter
