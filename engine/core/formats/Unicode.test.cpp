/*
 * Runs the UTF-8 helpers on short literal texts, damaged ones included, and compares counts, cuts,
 * trimmed ends, case and digits with fixed answers. The tests share no state, so each can run
 * alone.
 */
#include "core/formats/Unicode.h"

#include <gtest/gtest.h>

namespace engine {

// An emoji lies above U+FFFF and takes two 16-bit units, so "a😀b" has 3 characters but a UTF-16
// length of 4.
TEST(Unicode, CountsWhatAPlayerSeesAndSurvivesDamage) {
    struct {
        const char* text;
        size_t characters, utf16;
        bool valid;
    } cases[] = {
        {"", 0, 0, true},
        {"小镇 a", 4, 4, true},
        {"a😀b", 3, 4, true},
        {"a\xE5\xB0", 3, 3, false},         // cut in the middle of a character
        {"\xC0\xAF", 2, 2, false},          // overlong
        {"\xED\xA0\x80", 3, 3, false},      // a surrogate
        {"\xF4\x90\x80\x80", 4, 4, false},  // beyond the last character
        {"\x80x", 2, 2, false},
    };
    for (const auto& expected : cases) {
        EXPECT_EQ(CharacterCount(expected.text), expected.characters) << expected.text;
        EXPECT_EQ(Utf16Length(expected.text), expected.utf16) << expected.text;
        EXPECT_EQ(IsValidUtf8(expected.text), expected.valid) << expected.text;
    }
    EXPECT_EQ(FirstCharacters("小镇😀a", 3), "小镇😀");
    EXPECT_EQ(FirstCharacters("小", 3), "小");
    // Reading and appending must give back the same bytes for characters of one, two, three and
    // four bytes.
    std::string copy;
    for (char32_t character : Characters("aé小😀")) Append(copy, character);
    EXPECT_EQ(copy, "aé小😀");
}

TEST(Unicode, TrimsTheBlanksOfEveryScript) {
    EXPECT_EQ(Trim("\t 　小 镇　\u00A0\n"), "小 镇");
    EXPECT_EQ(TrimEnd(" a　"), " a");
    // A stray byte is no white space, so trimming stops at it and keeps it.
    EXPECT_EQ(Trim("\x80 "), "\x80");
    EXPECT_TRUE(IsBlank("　 \r\n"));
    EXPECT_TRUE(IsBlank(""));
    EXPECT_FALSE(IsBlank("　.　"));
}

TEST(Unicode, CaseIsTheSameInEveryLanguage) {
    // The ß stays, because its capital form "SS" would be two characters.
    EXPECT_EQ(ToUpper("i straße ÿ жёѓ αώ ž ｚ小"), "I STRAßE Ÿ ЖЁЃ ΑΏ Ž Ｚ小");
    EXPECT_EQ(ToLower("I ÀÖ×Ø Ÿ ЖЁЃ ΑΏ Ž Ｚ小"), "i àö×ø ÿ жёѓ αώ ž ｚ小");
    EXPECT_TRUE(EqualsIgnoreCase("Ид É", "иД é"));
    EXPECT_FALSE(EqualsIgnoreCase("abc", "ab"));
    // These two are 32 apart in ASCII, just like 'A' and 'a', so flipping that bit without
    // checking for a letter would make them equal.
    EXPECT_FALSE(EqualsIgnoreCase("[", "{"));
}

TEST(Unicode, KnowsDigitsAndIdeographs) {
    EXPECT_EQ(DigitValue(U'7'), 7);
    EXPECT_EQ(DigitValue(U'３'), 3);
    EXPECT_EQ(DigitValue(U'٤'), 4);
    EXPECT_EQ(DigitValue(U'/'), -1);
    EXPECT_EQ(DigitValue(U'三'), -1);
    EXPECT_TRUE(IsCjk(U'镇'));
    EXPECT_FALSE(IsCjk(U'あ'));
}

}  // namespace engine
