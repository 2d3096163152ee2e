/*
 * Pins down the exact output of formatting, filling and parsing. Tables of values, forms and
 * expected texts cover the number forms; other tests cover malformed formats, markup in filled
 * values and reading written numbers back. The last test compares ReadReal from Scan.h with
 * std::from_chars on fixed and generated texts.
 */
#include "core/formats/Format.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "core/formats/Scan.h"
#include "core/formats/Time.h"

namespace engine {

TEST(Format, WritesNumbersInEveryForm) {
    // Several rows are ties: 12.5 goes down to 12 and 13.5 up to 14, as both end even. 0.35f gives
    // 0.4 because its shortest digits are an exact half; widened to double it would lie just below
    // and give 0.3. In 999.999 the separator appears only through rounding, so grouping must look
    // at the rounded value.
    struct {
        FormatValue value;
        const char* form;
        const char* text;
    } cases[] = {
        {3, "", "3"},
        {INT_MIN, "", "-2147483648"},
        {UINT64_MAX, "", "18446744073709551615"},
        {0.1f, "", "0.1"},
        {1e20, "", "1E+20"},
        {12.5, "F0", "12"},
        {13.5, "F0", "14"},
        {0.145, "F2", "0.14"},
        {0.155, "F2", "0.16"},
        {9.996, "F2", "10.00"},
        {0.04, "F1", "0.0"},
        {-0.04, "F1", "0.0"},
        {0.5, "F0", "0"},
        {0.51, "F0", "1"},
        {-2.5, "F1", "-2.5"},
        {7, "F1", "7.0"},
        {1e22, "F0", "10000000000000000000000"},
        {0.35f, "F1", "0.4"},
        {1234567.891, "N1", "1,234,567.9"},
        {0.255, "P0", "26 %"},
        {0.125, "P1", "12.5 %"},
        {5, "D2", "05"},
        {-5, "D3", "-005"},
        {123, "D2", "123"},
        {255, "X4", "00FF"},
        {-1, "x", "ffffffffffffffff"},
        {1.0 / 3, "G3", "0.333"},
        {1200, "G2", "1.2E+03"},
        {2.0, "0.#", "2"},
        {2.25, "0.#", "2.2"},
        {0.96, "0.#", "1"},
        {0.5, "0.##", "0.5"},
        {0.5, "#.##", ".5"},
        {7, "00", "07"},
        {12.345, "0.00", "12.34"},
        {1234567, "#,0", "1,234,567"},
        {999.999, "#,0.##", "1,000"},
        {1234.5, "#,0.##", "1,234.5"},
        {0, "#,0", "0"},
        {12, "#,000", "012"},
        {-1234, "#,0", "-1,234"},
        {0.42, "0%", "42%"},
        {1500, "0,.0K", "1.5K"},
        {5, "第0关", "第5关"},
        {5, "+0;-0;none", "+5"},
        {-5, "+0;-0;none", "-5"},
        {0, "+0;-0;none", "none"},
        {12, "0'0'0", "102"},
        {NAN, "F2", "NaN"},
        {-INFINITY, "0.#", "-Infinity"},
    };
    for (const auto& [value, form, text] : cases) EXPECT_EQ(FormatNumber(value, form), text) << form;
}

TEST(Format, PutsValuesIntoTexts) {
    DateTime date{.year = 2026, .month = 3, .day = 1, .hour = 9, .minute = 5};
    // 12.45 is a tie in decimal digits and goes to the even 4. The triple braces must come out as
    // a brace around the value.
    EXPECT_EQ(Format("第{0}关 {1:F1}% {{{0}}}", 3, 12.45), "第3关 12.4% {3}");
    // 2.5 without decimals is 2, padded to six places by blanks behind it.
    EXPECT_EQ(Format("[{0,6:F1}|{0,-6:0}|{1,4}]", 2.5, "小镇"), "[   2.5|2     |  小镇]");
    EXPECT_EQ(Format("{0:yyyy-MM-dd HH:mm} {1}", date, true), "2026-03-01 09:05 True");
    EXPECT_EQ(Format("nothing"), "nothing");
}

// A translator's slip shows the raw text; it neither crashes nor hides the rest.
TEST(Format, LeavesMalformedFormatsAsTheyAre) {
    // The value is 1.5, so "{1}" asks for one too many and "{0:D2}" for a form that whole numbers
    // alone have.
    for (const char* broken : {"{", "}", "{0", "{0}}", "{}", "{x}", "{-1}", "{1}", "{0:D2}", "{0:Q}", "{0,99999}",
                               "{0,}", "{0:F{0}}", "{99999999999999999999}"}) {
        std::string error;
        FormatValue value = 1.5;
        EXPECT_EQ(Format(broken, 1.5), broken);
        EXPECT_FALSE(TryFormat(broken, {&value, 1}, error)) << broken;
        EXPECT_FALSE(error.empty()) << broken;
    }
}

TEST(Format, WhatIsFilledInCannotActAsMarkup) {
    // The name contains both kinds of placeholder as well as a tag, so the results also show that
    // filled values are not scanned again.
    std::string nickname = "<size=90>{0}{{name}}";
    std::string harmless = "<\u2060size=90>{0}{{name}}";
    EXPECT_EQ(Fill("<b>{0}</b>", nickname), "<b>" + harmless + "</b>");
    EXPECT_EQ(Fill("<b>{{name}}</b> {{name}}{{other}}", {{"name", nickname}}),
              "<b>" + harmless + "</b> " + harmless + "{{other}}");
    // The marked text keeps its tags, and a "<" with a blank behind it stays as it is, both in the
    // format and in a value.
    EXPECT_EQ(Fill("{0} < {1}", FormatValue::Markup("<b>2</b>"), "3 < 4"), "<b>2</b> < 3 < 4");
    EXPECT_EQ(Fill("{0}{1}", "<", "size=500>x"), "<\u2060size=500>x") << "two harmless halves";
    // A width beyond the limit makes the format malformed, so it comes back whole.
    EXPECT_EQ(Fill("{0,-2147483648}", 1), "{0,-2147483648}");
    // "{seconds" is no known name, so the first brace is written and the search starts again at
    // the second.
    EXPECT_EQ(Fill("{{{seconds}}", {{"seconds", 3}}), "{3");
    EXPECT_EQ(Fill("{{time", {{"time", 3}}), "{{time");
}

TEST(Format, WritesNumbersForFilesAndReadsThemBack) {
    // 0.13f arrives as a double, so nine digits show the float's error and seven hide it.
    // 1234567890 has ten digits, one more than allowed, and so gets an exponent.
    struct {
        double value;
        int digits;
        const char* text;
    } cases[] = {
        {-0.0, 9, "0"},        {0.13f, 9, "0.129999995"}, {0.13f, 7, "0.13"}, {1234567890, 9, "1.23456789E+09"},
        {0.00001, 9, "1E-05"}, {0.0001, 9, "0.0001"},     {150, 9, "150"}};
    for (auto [value, digits, text] : cases) EXPECT_EQ(General(value, digits), text);
    // Includes the smallest number above zero in size, negated, and one with more digits than a
    // double holds exactly.
    for (double value : {0.1, 1e300, -5e-324, 123456789012345678.0, 1 / 3.0})
        EXPECT_EQ(ParseDouble(Shortest(value)), value);
    EXPECT_EQ(Shortest(0.1f), "0.1");

    // The blank behind the number is the wide one of Chinese text, which must be trimmed too.
    EXPECT_EQ(ParseInt(" +12　"), 12);
    EXPECT_EQ(ParseInt("-2147483648"), INT_MIN);
    // 2147483648 is one above the largest 32-bit value.
    for (const char* text : {"", "+", "+-1", "1 2", "2147483648", "1.0", "0x1", "1,000"})
        EXPECT_FALSE(ParseInt(text)) << text;
    EXPECT_EQ(ParseDouble(" -1.5e2 "), -150);
    for (const char* text : {"", "1,5", "nan", "inf", "1e999", "1.5x"}) EXPECT_FALSE(ParseDouble(text)) << text;
}

// Figures of content, saves and answers of the server must be the same numbers on every device.
TEST(Format, ReadsFractionsAsTheStandardLibraryDoes) {
    // A fixed seed makes each run use the same texts. The multiplication wraps in 64 bits, and the
    // shift keeps the upper 31, as the low bits of such a generator repeat quickly.
    uint64_t seed = 1;
    const auto next = [&] { return (seed = seed * 6364136223846793005 + 1442695040888963407) >> 33; };
    // Beside fragments and values out of range, these hold 2^53 + 1 and 2^24 + 1, the first whole
    // numbers that a double and a float cannot hold, so rounding decides.
    std::vector<std::string> texts{"0",
                                   "-0",
                                   "-.5",
                                   "5.",
                                   ".",
                                   "-",
                                   "e5",
                                   "1e",
                                   "1e+",
                                   "2e-x",
                                   "1e400",
                                   "-1e-400",
                                   "4.9e-324",
                                   "9007199254740993",
                                   "0.000000000000000000000000012345678901234567890",
                                   "16777217",
                                   "3.4028236e38",
                                   "+1",
                                   "123456789012345678901234567890e-20"};
    for (int i = 0; i < 20000; ++i) {
        // Every third number is a product of two and has up to 19 digits.
        std::string text = std::to_string(next() * (i % 3 ? 1 : next()));
        // The point may land in front of the digits or behind the last.
        text.insert(next() % (text.size() + 1), ".");
        // Every second text gets an exponent from -45 to 44, which takes some of them past the
        // range of float.
        if (i % 2) text += "e" + std::to_string(static_cast<int>(next() % 90) - 45);
        texts.push_back(text);
    }
    const auto compare = [](const std::string& text, auto value) {
        // Both start from the same value, so where from_chars leaves it untouched on failure,
        // ReadReal must do so too.
        auto other = value;
        const char *first = text.data(), *last = first + text.size();
        const auto [end, error] = ReadReal(first, last, value);
        const auto [otherEnd, otherError] = std::from_chars(first, last, other);
        // The end counts as well: "1e+" must stop at the same character in both.
        EXPECT_TRUE(end == otherEnd && error == otherError && value == other) << text << ": " << value;
    };
    // Each text is read as double and as float, since the two round at different places.
    for (const std::string& text : texts) compare(text, 7.0), compare(text, 7.0f);
}

}  // namespace engine
