/*
 * Runs whole scripts through Compile and compares the remarks and texts that come back. Remarks
 * are joined into one string, so one too many, one missing or one out of order fails the test as
 * well.
 */
#include "narrative/Compiler.h"

#include <gtest/gtest.h>

namespace engine::narrative {
namespace {

std::string Told(const std::vector<Compilation::Remark>& remarks) {
    std::string told;
    for (const auto& remark : remarks) told += std::to_string(remark.line) + ": " + remark.what + "\n";
    return told;
}

TEST(Compiler, TellsAllMistakesWithTheirLines) {
    const Compilation compiled = Compile(R"(VAR n = 0
VAR n = 1
EXTERNAL ring()
too early
=== a ===
-> b
~ m = 1
~ knock()
~ ring(1, 2)
~ n == 1
* no brackets
    answered all the same
* [x] -> cellar
{ n > :
    inside
}
}
@ann
| one
| two
=== a ===
{ n:
=== DONE ===
)",
                                         {{"ring", 1}});
    // Some lines are missing here for a reason. 12 is the answer to the broken choice in 11, and
    // 16 closes the branch whose condition fails in 14, so both are still read as part of their
    // block; only the } in 17 is left over.
    EXPECT_EQ(Told(compiled.mistakes), R"(2: there is a variable "n" already
3: ring takes 1 argument(s)
4: this belongs into a section, such as === start ===
6: there is no section "b"
7: there is no variable "m"
8: there is no function "knock"
9: ring takes 1 argument(s), not 2
10: this neither sets a variable nor calls a function
11: a choice is written * [text]
13: there is no section "cellar"
14: a value is missing
17: this has no { before it
18: this line says nothing
20: this translates nothing
21: there is a section "a" already
22: this { is never closed
23: a section cannot be called "DONE"
)");
}

TEST(Compiler, DoubtsLinesOutOfReachAndSectionsWithoutAnEnd) {
    // Both choices lead away, so the jumps that close their answers are never reached, and neither
    // is "lost" behind them. For the same reason the end of section a raises no doubt.
    const Compilation compiled = Compile("=== a ===\n* [x] -> b\n* [y] -> DONE\nlost\n=== b ===\nopen end\n");
    EXPECT_EQ(Told(compiled.doubts),
              "4: no way leads to this line\n5: this section can run out: end it with -> DONE\n");
}

TEST(Compiler, KeepsTranslationsBesideTheirTexts) {
    const Compilation compiled = Compile(
        "=== a ===\r\n{{nickname}}，你好\r\n| Hello, {{nickname}}\r\n// a note\r\n* [好] # kind\r\n  | Fine\r\n-> "
        "DONE");
    ASSERT_EQ(compiled.texts.size(), 2u);
    EXPECT_EQ(compiled.texts[0].text, "{{nickname}}，你好");
    EXPECT_EQ(compiled.texts[0].translation, "Hello, {{nickname}}");
    EXPECT_EQ(compiled.texts[1].line, 5);
    EXPECT_EQ(compiled.texts[1].translation, "Fine");
    EXPECT_EQ(compiled.texts[1].tags, std::vector<std::string>{"kind"});
}

TEST(Compiler, GivesEscapedTextsBackAsTheyWere) {
    // Each text would mean something else, or be cut, if it were not escaped, except for "a\b",
    // whose backslash has to survive as it is.
    for (const std::string text : {"-> left", "* stars *", "~ hum", "=== a ===", "@home", "| bar", "// half", "# one",
                                   "room #3 [east]", "a\\b", "- else:"}) {
        const Compilation compiled =
            Compile("=== a ===\n" + EscapeLine(text) + "\n* [" + EscapeChoice(text) + "] -> a");
        ASSERT_EQ(compiled.texts.size(), 2u) << text;
        EXPECT_EQ(compiled.texts[0].text, text);
        EXPECT_EQ(compiled.texts[1].text, text);
    }
}

}  // namespace
}  // namespace engine::narrative
