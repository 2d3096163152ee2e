/*
 * Decodes and encodes UTF-8 and answers questions about characters: blanks, case, digits,
 * ideographs. Reading rests on Decode, either directly or through the iterator of Characters, and
 * a byte that fits no character counts as one U+FFFD, so a walk goes on after damage. Case mapping
 * looks up one table in both directions, and MapAll carries it over to whole texts. The trimming
 * functions and FirstCharacters return views into the caller's text, which has to outlive them.
 */
#include "core/formats/Unicode.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace engine {

namespace {

constexpr char32_t Damaged = 0xFFFD;

struct Decoded {
    char32_t character;
    size_t size;
    // Tells damage from a U+FFFD that really stands in the text.
    bool valid;
};

// `text` is not empty.
Decoded Decode(std::string_view text) {
    // Past the end this gives 0, which is no continuation byte, so a character cut short is found
    // damaged without reading beyond the text.
    auto byte = [&](size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
    unsigned lead = byte(0);
    if (lead < 0x80) return {lead, 1, true};
    size_t size = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    // Keeps the payload of the lead byte: five, four or three bits for sizes 2, 3 and 4. E6 9C 88
    // starts with 6 and grows to 0x19C and 0x6708.
    char32_t character = lead & (0x7Fu >> size);
    for (size_t i = 1; i < size; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return {Damaged, 1, false};
        character = character << 6 | (byte(i) & 0x3F);
    }
    // Indexed by size. A character written with more bytes than it needs is refused, as E0 80 80
    // would be for 0.
    constexpr char32_t Smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    bool surrogate = character >= 0xD800 && character <= 0xDFFF;
    if (lead < 0xC2 || lead > 0xF4 || character < Smallest[size] || character > 0x10FFFF || surrogate)
        return {Damaged, 1, false};
    return {character, size, true};
}

// Small letters first to last, each `toCapital` away from its capital; alphabets that alternate have step 2.
struct Letters {
    uint16_t first, last;
    int16_t toCapital;
    uint8_t step;
};
// The ranges must not overlap, because ToUpper stops at the first that holds the character. Gaps
// are letters without a partner here, such as 0x00DF and 0x03C2, and signs such as 0x00F7; they
// stay as they are.
constexpr Letters Alphabets[] = {
    {0x0061, 0x007A, -32, 1}, {0x00E0, 0x00F6, -32, 1}, {0x00F8, 0x00FE, -32, 1}, {0x00FF, 0x00FF, 121, 1},
    {0x0101, 0x012F, -1, 2},  {0x0133, 0x0137, -1, 2},  {0x013A, 0x0148, -1, 2},  {0x014B, 0x0177, -1, 2},
    {0x017A, 0x017E, -1, 2},  {0x03AC, 0x03AC, -38, 1}, {0x03AD, 0x03AF, -37, 1}, {0x03B1, 0x03C1, -32, 1},
    {0x03C3, 0x03CB, -32, 1}, {0x03CC, 0x03CC, -64, 1}, {0x03CD, 0x03CE, -63, 1}, {0x0430, 0x044F, -32, 1},
    {0x0450, 0x045F, -80, 1}, {0x0461, 0x0481, -1, 2},  {0x048B, 0x04BF, -1, 2},  {0x04C2, 0x04CE, -1, 2},
    {0x04CF, 0x04CF, -15, 1}, {0x04D1, 0x052F, -1, 2},  {0xFF41, 0xFF5A, -32, 1},
};

template <char32_t (*Map)(char32_t)>
std::string MapAll(std::string_view text) {
    std::string result;
    // Only a first guess: a damaged byte grows to the three bytes of U+FFFD.
    result.reserve(text.size());
    for (char32_t character : Characters(text)) Append(result, Map(character));
    return result;
}

}  // namespace

void Characters::Iterator::Read() {
    // Decode needs at least one byte; at the end `character` and `size` keep their former values.
    if (rest.empty()) return;
    auto decoded = Decode(rest);
    character = decoded.character;
    size = decoded.size;
}

// Surrogates and values above 0x10FFFF become U+FFFD, so what is added is valid UTF-8. 0xE9 gives
// C3 A9.
void Append(std::string& text, char32_t c) {
    if (c > 0x10FFFF || (c >= 0xD800 && c <= 0xDFFF)) c = Damaged;
    auto add = [&](char32_t byte) { text.push_back(static_cast<char>(byte)); };
    if (c < 0x80) return add(c);
    if (c < 0x800) return add(0xC0 | c >> 6), add(0x80 | (c & 0x3F));
    if (c < 0x10000) return add(0xE0 | c >> 12), add(0x80 | (c >> 6 & 0x3F)), add(0x80 | (c & 0x3F));
    add(0xF0 | c >> 18), add(0x80 | (c >> 12 & 0x3F)), add(0x80 | (c >> 6 & 0x3F)), add(0x80 | (c & 0x3F));
}

size_t CharacterCount(std::string_view text) {
    Characters all(text);
    return static_cast<size_t>(std::count_if(all.begin(), all.end(), [](char32_t) { return true; }));
}

// Cuts between characters, never inside one; a larger `count` gives the whole text.
std::string_view FirstCharacters(std::string_view text, size_t count) {
    size_t bytes = 0;
    for (Characters::Iterator it(text); count > 0 && bytes < text.size(); --count, ++it) bytes += it.Bytes().size();
    return text.substr(0, bytes);
}

size_t Utf16Length(std::string_view text) {
    size_t length = 0;
    // Characters above 0xFFFF take a surrogate pair.
    for (char32_t character : Characters(text)) length += character > 0xFFFF ? 2 : 1;
    return length;
}

bool IsValidUtf8(std::string_view text) {
    while (!text.empty()) {
        auto decoded = Decode(text);
        if (!decoded.valid) return false;
        text.remove_prefix(decoded.size);
    }
    return true;
}

bool IsWhiteSpace(char32_t c) {
    return (c >= 0x09 && c <= 0x0D) || c == 0x20 || c == 0x85 || c == 0xA0 || c == 0x1680 ||
           (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

std::string_view TrimStart(std::string_view text) {
    // The text and the iterator move in step: the current character's bytes go before the iterator
    // leaves it.
    for (Characters::Iterator it(text); !text.empty() && IsWhiteSpace(*it); ++it) text.remove_prefix(it.Bytes().size());
    return text;
}

std::string_view TrimEnd(std::string_view text) {
    while (!text.empty()) {
        size_t last = text.size() - 1;
        while (last > 0 && text.size() - last < 4 && (text[last] & 0xC0) == 0x80) --last;
        auto decoded = Decode(text.substr(last));
        // The character found must reach exactly to the end. After a blank followed by a stray
        // continuation byte it does not, and trimming stops.
        if (last + decoded.size != text.size() || !IsWhiteSpace(decoded.character)) break;
        text.remove_suffix(decoded.size);
    }
    return text;
}

std::string_view Trim(std::string_view text) {
    return TrimEnd(TrimStart(text));
}
bool IsBlank(std::string_view text) {
    return TrimStart(text).empty();
}

// In ranges of step 2 an odd distance from `first` means a capital, which is returned unchanged.
// The negative distance wraps around as unsigned, so the sum still comes out right: 0x61 gives
// 0x41.
char32_t ToUpper(char32_t c) {
    for (const auto& letters : Alphabets)
        if (c >= letters.first && c <= letters.last)
            return (c - letters.first) % letters.step == 0 ? c + static_cast<char32_t>(letters.toCapital) : c;
    return c;
}

char32_t ToLower(char32_t c) {
    for (const auto& letters : Alphabets) {
        // The small letter that would have `c` as its capital; it counts only if the row really
        // holds it. 0x0100 leads to 0x0101, while 0x0101 leads to 0x0102, which is off the step.
        char32_t small = c - static_cast<char32_t>(letters.toCapital);
        if (small >= letters.first && small <= letters.last && (small - letters.first) % letters.step == 0)
            return small;
    }
    return c;
}

std::string ToUpper(std::string_view text) {
    // The parameter type of MapAll selects the overload for single characters, so this does not
    // call itself.
    return MapAll<ToUpper>(text);
}
std::string ToLower(std::string_view text) {
    return MapAll<ToLower>(text);
}

bool EqualsIgnoreCase(std::string_view a, std::string_view b) {
    Characters left(a), right(b);
    return std::equal(left.begin(), left.end(), right.begin(), right.end(),
                      [](char32_t x, char32_t y) { return x == y || ToUpper(x) == ToUpper(y); });
}

// Ideographs up to 0xFFFF only; kana and Hangul do not count.
bool IsCjk(char32_t c) {
    return (c >= 0x3400 && c <= 0x4DBF) || (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0xF900 && c <= 0xFAFF);
}

int DigitValue(char32_t c) {
    constexpr char32_t Zeros[] = {
        0x30,    0x660,   0x6F0,   0x7C0,   0x966,   0x9E6,   0xA66,   0xAE6,   0xB66,   0xBE6,   0xC66,
        0xCE6,   0xD66,   0xDE6,   0xE50,   0xED0,   0xF20,   0x1040,  0x1090,  0x17E0,  0x1810,  0x1946,
        0x19D0,  0x1A80,  0x1A90,  0x1B50,  0x1BB0,  0x1C40,  0x1C50,  0xA620,  0xA8D0,  0xA900,  0xA9D0,
        0xA9F0,  0xAA50,  0xABF0,  0xFF10,  0x104A0, 0x10D30, 0x11066, 0x110F0, 0x11136, 0x111D0, 0x112F0,
        0x11450, 0x114D0, 0x11650, 0x116C0, 0x11730, 0x118E0, 0x11950, 0x11C50, 0x11D50, 0x11DA0, 0x16A60,
        0x16AC0, 0x16B50, 0x1D7CE, 0x1D7D8, 0x1D7E2, 0x1D7EC, 0x1D7F6, 0x1E140, 0x1E2F0, 0x1E950, 0x1FBF0,
    };
    // Needs the zeros in ascending order. For 0x665 the next zero is 0x6F0 and the one before it
    // 0x660, so the value is 5; 0x41 is 17 past 0x30 and gives -1.
    auto after = std::upper_bound(std::begin(Zeros), std::end(Zeros), c);
    return after != std::begin(Zeros) && c - after[-1] < 10 ? static_cast<int>(c - after[-1]) : -1;
}

}  // namespace engine
