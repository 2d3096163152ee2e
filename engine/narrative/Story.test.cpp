/*
 * Compiles small scripts, plays them, and compares what the reader meets with the expected text.
 * Reading gathers lines, tags, choices, calls of ring and reports into one string, in the order in
 * which they happen, so the tests check the order too. Further tests save and load states, or
 * alter the text of a state or a document, some with the hash made to fit again, and expect a
 * refusal.
 */
#include "narrative/Story.h"

#include <gtest/gtest.h>

#include "narrative/Compiler.h"
#include "narrative/Sealed.h"

namespace engine::narrative {
namespace {

std::string Printed(const std::string& script) {
    const Compilation compiled = Compile(script, {{"ring", 1}});
    // A mistake in the script fails the test without ending it, so all of them are listed with
    // their lines.
    for (const auto& mistake : compiled.mistakes) ADD_FAILURE() << mistake.line << ": " << mistake.what;
    return compiled.document.Print();
}

// A story, and all that its reader has met.
struct Reading {
    explicit Reading(const std::string& script)
        : story(Document::Read(Printed(script), error),
                [this](Story::Trouble, const std::string& message) { met += "<" + message + "> "; }) {
        story.Bind("ring", [this](std::span<const Value> arguments) {
            met += "(" + ToText(arguments[0]) + ") ";
            // Handing the argument back lets a script use ring in a condition, where ring(3)
            // counts as true.
            return arguments[0];
        });
    }
    // To the end, or to the first choice for which there is no answer left.
    std::string Read(std::vector<size_t> answers = {}) {
        for (size_t taken = 0;; ++taken) {
            while (story.CanContinue()) {
                const Story::Line line = story.Continue();
                met += line.text;
                for (const std::string& tag : line.tags) met += "#" + tag;
                met += " ";
            }
            for (const Choice& choice : story.Choices()) met += "[" + choice.text + "] ";
            // At an end there are no choices, so Choose refuses a surplus answer and the loop
            // stops there too. Emptying met lets the next Read return only what is new.
            if (taken == answers.size() || !story.Choose(answers[taken])) return std::exchange(met, "");
        }
    }
    // Both must be declared before story: members are initialised in this order, and constructing
    // the story already fills error and may report into met.
    std::string error, met;
    Story story;
};

const std::string Cafe = R"(
# mood:calm
VAR cups = 0
VAR 心情 = fine
VAR bill = 0.0
-> counter
=== street ===
rain
-> DONE
=== counter ===
# bg:cafe
{ visits("counter") == 1:
    @ann welcome # loud
- else:
    again
}
* [coffee]
    ~ cups++
    ~ bill += 2.5
    * [milk]
        white
    * [black]
    poured
* [leave] -> street
{ cups < 2 ? -> counter }
~ ring(心情 + bill)
enough
-> DONE
)";

TEST(Story, AnswersChoicesAndMeetsAgain) {
    EXPECT_EQ(Reading(Cafe).story.GlobalTags(), std::vector<std::string>{"mood:calm"});
    EXPECT_EQ(Reading(Cafe).Read({1}), "welcome#speaker:ann#loud#bg:cafe [coffee] [leave] rain ");
    Reading reading(Cafe);
    // Each coffee adds 1 to cups and 2.5 to bill. After the first, cups < 2 leads back to the
    // counter; after the second, cups is 2 and bill is 5.0, which is printed as 5, so ring gets
    // fine5.
    EXPECT_EQ(reading.Read({0, 0, 0, 1}),
              "welcome#speaker:ann#loud#bg:cafe [coffee] [leave] [milk] [black] white poured "
              "again#bg:cafe [coffee] [leave] [milk] [black] poured (fine5) enough ");
    EXPECT_EQ(reading.story.Visits("counter"), 2);
    // At the end, current is the end itself and previous is the line "enough". Its path lies in
    // counter, so the count of that section comes back.
    EXPECT_EQ(reading.story.Visits(reading.story.PreviousPath()), 2);
    EXPECT_EQ(reading.story.Visits("street") + reading.story.Visits("cellar"), 0);
}

TEST(Story, CallsTheGameOnlyWhenTheReaderGetsThere) {
    // In the condition, false && ring(2) is settled by its left side, so only ring(3) is called.
    // Its 3 is true, and the story goes to DONE instead of back to a.
    Reading reading("=== a ===\none\n~ ring(1)\ntwo\n{ false && ring(2) || ring(3) ? -> DONE }\n-> a");
    EXPECT_EQ(reading.story.Continue().text, "one");
    EXPECT_EQ(reading.met, "");
    EXPECT_EQ(reading.story.Continue().text, "two");
    EXPECT_EQ(reading.met, "(1) ");
    // The story rests at the condition because a call stands in it. Whether a line follows is not
    // known before that call is made, so the next Continue may come back empty.
    EXPECT_TRUE(reading.story.CanContinue());
    EXPECT_EQ(reading.story.Continue().text, "");
    EXPECT_EQ(reading.met, "(1) (3) ");
    EXPECT_FALSE(reading.story.CanContinue());
}

TEST(Story, Calculates) {
    // Each result goes through ring, which puts it in brackets. The first is 1 + 6 + 1 = 8, and 1
    // < 2 == !false compares true with true. Two whole numbers divide to a whole one, so 7 / 2 is
    // 3. In the last three the report comes first, and ring then gets the 0 that replaces the
    // failed result.
    const std::pair<const char*, const char*> cases[] = {
        {"1 + 2 * 3 - -1", "(8)"},
        {"(1 + 2) * 3", "(9)"},
        {"10 - 3 - 2", "(5)"},
        {"7 / 2", "(3)"},
        {"7 / 2.0", "(3.5)"},
        {"1 < 2 == !false", "(true)"},
        {"true || false && false", "(true)"},
        {"2 >= 2.5 || \"a\" != \"a\"", "(false)"},
        {"\"x, \" + 1", "(x, 1)"},
        {"1 / 0", "<a.1: division by zero> (0)"},
        {"2147483647 + 1", "<a.1: the result is too large> (0)"},
        {"\"a\" * 2", "<a.1: \"a\" is no number> (0)"},
    };
    for (const auto& [code, met] : cases)
        EXPECT_EQ(Reading(std::string("=== a ===\n~ ring(") + code + ")\nz\n-> DONE").Read(), met + std::string(" z "));
}

TEST(Story, GoesOnOrEndsAfterTrouble) {
    // In the first two cases the report stands before x, because Continue runs ahead beyond the
    // line before it returns it. In the last, n refuses the text and keeps its 1, which ring then
    // shows.
    const std::pair<const char*, const char*> cases[] = {
        {"=== a ===\nx", "<a.2: the story has run out without \"-> DONE\"> x "},
        {"=== a ===\nx\n-> b\n=== b ===\n-> b", "<b.1: the story goes round without a line, and is ended> x "},
        {"EXTERNAL f()\n=== a ===\n~ f()\nx\n-> DONE", "<a.1: nothing is bound to f> x "},
        {"VAR n = 1\n=== a ===\n~ n = \"z\"\n~ ring(n)\nx\n-> DONE", "<a.1: n cannot hold \"z\"> (1) x "},
    };
    for (const auto& [script, met] : cases) EXPECT_EQ(Reading(script).Read(), met);
}

TEST(Story, CannotBeMovedFromInsideACall) {
    Reading reading("=== a ===\n~ ring(1)\none\ntwo\n-> DONE");
    // A state that would load at any other time, so the refusal below comes from the running call
    // alone.
    const std::string atStart = reading.story.SaveState();
    // Bind does not replace a function, so the one bound by Reading has to go first.
    reading.story.Unbind("ring");
    reading.story.Bind("ring", [&](auto) -> Value {
        // Removes the very function that is running; Call works on its own copy, so what the
        // lambda has captured stays alive.
        reading.story.Unbind("ring");
        EXPECT_EQ(reading.story.Continue().text, "");
        EXPECT_FALSE(reading.story.LoadState(atStart, reading.error));
        throw std::runtime_error("no bell");
    });
    // The failed call is reported once, and both lines still follow. No "(1)" appears, as the new
    // function writes nothing into met.
    EXPECT_EQ(reading.Read(), "<a.1: ring has failed: no bell> one two ");
}

TEST(Story, ResumesWithItsVariablesAndVisits) {
    Reading first(Cafe), second(Cafe);
    // Ends at the second visit to the counter with cups at 1, so a single further coffee in the
    // other story brings it to 2 and leads out of the loop.
    first.Read({0, 1});
    ASSERT_TRUE(second.story.LoadState(first.story.SaveState(), second.error));
    EXPECT_EQ(second.story.CurrentPath(), first.story.CurrentPath());
    EXPECT_EQ(second.story.Visits("counter"), 2);
    EXPECT_EQ(second.Read({0, 1}), "[coffee] [leave] [milk] [black] poured (fine5) enough ");
}

// With a hash that fits, as somebody who edits the file on purpose would leave it.
std::string Forged(const std::string& text, std::string_view name, const std::string& from, const std::string& to) {
    std::string content = Unseal(text, name).content.Print(), error;
    // Only the first place where the text occurs is replaced, so it must be long enough to hit the
    // intended one.
    EXPECT_NE(content.find(from), content.npos) << from << " in " << content;
    return Seal(*ParseJson(content.replace(content.find(from), from.size(), to), error), name);
}

TEST(Story, RefusesADamagedStateWhole) {
    Reading other(Cafe), reading(Cafe);
    other.Read({0, 1});
    const std::string good = other.story.SaveState(), before = reading.story.SaveState();
    // The forged states get past the hash and reach the checks behind it: a text for a whole
    // number, half a visit, an unknown section, an unknown step, and a step where the story never
    // rests.
    std::vector<std::string> bad{"",
                                 "[]",
                                 Reading("=== counter ===\n-> DONE").story.SaveState(),
                                 Forged(good, "state", "\"cups\":1", "\"cups\":\"1\""),
                                 Forged(good, "state", "\"street\":0", "\"street\":0.5"),
                                 Forged(good, "state", "\"next\":\"counter.", "\"next\":\"cellar."),
                                 Forged(good, "state", "\"next\":\"counter.", "\"next\":\"counter.9"),
                                 Forged(good, "state", "\"next\":\"counter.5", "\"next\":\"counter.0")};
    // Every shorter beginning of the state, and every copy in which the lowest bit of one byte is
    // flipped.
    for (size_t i = 0; i < good.size(); ++i) {
        bad.push_back(good.substr(0, i));
        bad.push_back(good);
        bad.back()[i] ^= 1;
    }
    for (const std::string& state : bad) {
        EXPECT_FALSE(reading.story.LoadState(state, reading.error)) << state;
        // Stops at the first change, since later comparisons would start from a state that is
        // already spoilt.
        ASSERT_EQ(reading.story.SaveState(), before);
    }
}

TEST(Document, IsRefusedWhenDamaged) {
    const std::string good = Printed("VAR n = 1\n=== a ===\n* [x]\n  ~ n++\n-> DONE");
    // These have a hash that fits, so it cannot be what gives them away. The last names a variable
    // m, which the script does not declare.
    std::vector<std::string> bad{
        Forged(good, "story", "\"start\":0", "\"start\":6"), Forged(good, "story", "\"target\":2", "\"target\":6"),
        Forged(good, "story", "\"target\":4", "\"target\":6"), Forged(good, "story", "\"first\":0", "\"first\":1"),
        Forged(good, "story", "n++", "m++")};
    for (size_t i = 0; i < good.size(); ++i) {
        bad.push_back(good);
        bad.back()[i] ^= 1;
    }
    std::string error;
    // The unchanged text has to be accepted, or the refusals below would prove nothing.
    EXPECT_TRUE(Document::Read(good, error));
    for (const std::string& text : bad) EXPECT_FALSE(Document::Read(text, error)) << text;
}

}  // namespace
}  // namespace engine::narrative
