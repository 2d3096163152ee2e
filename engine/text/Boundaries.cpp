/*
 * Asks ICU where text may be divided and translates its answers, which count UTF-16 units, into
 * one flag per character. Chinese lines then get a second pass that takes back breaks inside short
 * titles.
 */
#include "text/Boundaries.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include <unicode/ubrk.h>
#include <unicode/utf16.h>

namespace engine {

namespace {

// In the order of Boundary.
constexpr struct {
    UBreakIteratorType type;
    const char* language;
} Rules[] = {{UBRK_LINE, "en"}, {UBRK_LINE, "zh"}, {UBRK_WORD, "zh"}, {UBRK_CHARACTER, "en"}};

// Opening an iterator takes far longer than using it, so each thread keeps its own.
UBreakIterator* IteratorFor(Boundary kind) {
    thread_local icu::LocalUBreakIteratorPointer iterators[std::size(Rules)];
    auto& iterator = iterators[static_cast<int>(kind)];
    if (iterator.isNull()) {
        UErrorCode status = U_ZERO_ERROR;
        const auto& [type, language] = Rules[static_cast<int>(kind)];
        iterator.adoptInstead(ubrk_open(type, language, nullptr, 0, &status));
        // The iterator stays null after a failure, so the next call tries again.
        if (U_FAILURE(status)) throw std::runtime_error(std::string("ICU has no break rules: ") + u_errorName(status));
    }
    return iterator.getAlias();
}

// 《隐私政策》 stands on one line.
void KeepTitles(std::span<const char32_t> text, std::vector<char>& behind) {
    // Counts both brackets, so a title of up to 8 characters is kept whole.
    constexpr size_t Longest = 10;
    for (size_t first = 0; first < text.size(); ++first) {
        if (text[first] != U'《') continue;
        const auto title = text.subspan(first, std::min(Longest, text.size() - first));
        const auto length = std::ranges::find(title, U'》') - title.begin();
        // `length` is the closing bracket's index, or the size if there is none in reach. For
        // 《隐私政策》 it is 5: flags 0 to 4 are cleared, and the one behind 》 stays as ICU set it.
        if (static_cast<size_t>(length) < title.size())
            std::fill_n(behind.begin() + static_cast<ptrdiff_t>(first), length, false);
    }
}

}  // namespace

void FindBoundaries(std::span<const char32_t> text, Boundary kind, std::vector<char>& behind) {
    behind.assign(text.size(), false);
    if (text.empty()) return;
    // ICU refers to this text without copying it, so it must stay unchanged until the loop below
    // is through.
    thread_local std::u16string units;
    units.clear();
    for (const char32_t code : text) {
        if (code > 0xFFFF) units.push_back(U16_LEAD(code));
        units.push_back(code > 0xFFFF ? U16_TRAIL(code) : static_cast<char16_t>(code));
    }
    UBreakIterator* iterator = IteratorFor(kind);
    UErrorCode status = U_ZERO_ERROR;
    ubrk_setText(iterator, units.data(), static_cast<int32_t>(units.size()), &status);
    int32_t end = 0, next = 0;
    for (size_t i = 0; i < text.size(); i++) {
        // `end` is where this character stops in units: an "a" and then an emoji beyond U+FFFF
        // stop at 1 and 3. `next` only moves forward to catch up, so a boundary at 2 would be
        // passed over, and one at 3 sets the emoji's flag.
        end += U16_LENGTH(text[i]);
        while (next != UBRK_DONE && next < end) next = ubrk_next(iterator);
        behind[i] = next == end;
    }
    if (kind == Boundary::ChineseLine) KeepTitles(text, behind);
}

}  // namespace engine
