/*
 * Plays whole stories through the three rules of the verdict and compares the steps taken with the
 * expected way. WayOf acts as the sender: it keeps the Doubt, feeds it the next scripted answer at
 * a Send, adds time at a Wait and counts the looks. No server or real clock takes part, so a story
 * fails only by the rules or its own script.
 */
#include "MainGame/Core/Verdict.h"

#include <gtest/gtest.h>

namespace MainGame {
namespace {

// One command on a bad line: what each try brings, and at which look at the state it shows (0: at none). Each wait
// takes two seconds.
struct Story {
    const char* name;
    IfLost ifLost;
    std::string tries;  // lost; away: it never left; yes; no
    int shownAtLook;
    std::string way;
};

// Ends at the first step that is not Send, Wait or Look. Names is indexed by the value of Next, so
// it must keep the order of that enum.
std::string WayOf(const Story& story) {
    static constexpr const char* Names[] = {"send", "wait", "look", "answered", "checked", "happened", "give up"};
    std::istringstream tries(story.tries);
    std::string way;
    Doubt doubt;
    int looks = 0;
    // The length limit stops a story that would go round between waiting and looking for ever.
    for (Next next = Next::Send; way.size() < 200;) {
        way += (way.empty() ? "" : ", ") + std::string(Names[static_cast<int>(next)]);
        if (std::string answer; next == Next::Send) {
            // A Send with no scripted answer left is one the story did not allow, and the added
            // words make the comparison fail.
            if (!(tries >> answer)) return way + " once too often";
            doubt.said = answer == "yes" ? Said::Yes : answer == "no" ? Said::No : Said::Nothing;
            // Stays true once set, as a later answer does not tell what the lost try did. "away"
            // brings Said::Nothing too but leaves this alone, since that try never reached the
            // server.
            doubt.wasLost |= answer == "lost";
            next = AfterAnswer(doubt, story.ifLost);
        } else if (next == Next::Wait) {
            doubt.knownSeconds += 2;
            if (doubt.wasLost) doubt.lostSeconds += 2;
            next = AfterWait(doubt, story.ifLost);
        } else if (next == Next::Look) {
            // The first look is number 1, so a shownAtLook of 0 matches none.
            next = AfterLook(doubt, story.ifLost, ++looks == story.shownAtLook);
        } else {
            break;
        }
    }
    return way;
}

TEST(Verdict, FindsOutWhatHasBecomeOfACommand) {
    const IfLost purchase{.twice = Twice::Counts}, claim{.twice = Twice::IsRefused}, draw{.twice = Twice::IsAnswered},
        win{.twice = Twice::IsAnswered, .mustArrive = true},
        forgotten{.twice = Twice::IsAnswered, .rememberedSeconds = 1};
    // An unbought purchase has lostSeconds 2 at its first look, under LateSeconds = 3, and waits
    // again; at the second it has 4 and gives up. `forgotten` is remembered for 1 second, so after
    // one wait of 2 it has to look, where `draw` simply sends again.
    const Story stories[] = {
        {"a good line", purchase, "yes", 0, "send, answered"},
        {"refused", claim, "no", 0, "send, answered"},
        {"no line at all", purchase, "away", 0, "send, answered"},
        {"bought, but nobody said so", purchase, "lost", 1, "send, wait, look, happened"},
        {"bought late", purchase, "lost", 2, "send, wait, look, wait, look, happened"},
        {"not bought, and never sent twice", purchase, "lost", 0, "send, wait, look, wait, look, give up"},
        {"claimed by the lost try", claim, "lost", 1, "send, wait, look, happened"},
        {"claimed by the second try", claim, "lost yes", 0, "send, wait, look, send, checked"},
        {"the second is refused because the first has worked late", claim, "lost no", 2,
         "send, wait, look, send, wait, look, happened"},
        {"both are refused", claim, "lost no", 0, "send, wait, look, send, wait, look, answered"},
        {"drawn by event id", draw, "lost away lost yes", 0, "send, wait, send, wait, send, wait, send, answered"},
        {"refused after a loss", draw, "lost no", 0, "send, wait, send, checked"},
        {"the server has forgotten the id", forgotten, "lost", 1, "send, wait, look, happened"},
        {"a win waits for a line", win, "away away yes", 0, "send, wait, send, wait, send, answered"},
        {"a win is refused", win, "away no", 0, "send, wait, send, answered"},
    };
    for (const Story& story : stories) EXPECT_EQ(WayOf(story), story.way) << story.name;
}

}  // namespace
}  // namespace MainGame
