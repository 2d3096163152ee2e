/*
 * Checks MakeChart on one short tune, read by ReadScore as real scores are, by comparing one field
 * of the blocks at a time under different rules.
 */
#include "contentbuild/sound/Charts.h"

#include <gmock/gmock.h>

namespace content {
namespace {
using testing::ElementsAre;

TEST(Charts, KeepTheWeightiestNotesAndDrawTheTuneNoFasterThanAHandCan) {
    // The notes begin at beats 4, 4.5, 5, 6, 7, 8, 10 and 11. Tempo 120 is 0.5 seconds a beat, the
    // default in ChartRules.
    const Document file("tune.xml",
                        "<score tempo='120'><voice play='bell'>"
                        "-:4 | C4:.5 D4 E4:1 G4 !C5 | G4:2 C4+E4:1 E4 |</voice></score>");
    const std::vector<Note> tune = ReadScore(file, file.Root()).parts[0].notes;
    const auto column = [&](const ChartRules& rules, auto field) {
        std::vector<double> values;
        for (const ChartBlock& block : MakeChart(tune, rules)) values.push_back(block.*field);
        return values;
    };
    EXPECT_THAT(column({.gap = 0.5}, &ChartBlock::beat), ElementsAre(4, 4.5, 5, 6, 7, 8, 10, 11))
        << "a chord is one block";
    EXPECT_THAT(column({.gap = 0.5}, &ChartBlock::kind), ElementsAre(0, 3, 0, 0, 1, 2, 0, 0));
    EXPECT_THAT(column({.gap = 2}, &ChartBlock::beat), ElementsAre(4, 7, 10))
        << "the stressed note before its neighbours";
    EXPECT_THAT(column({.gap = 2, .rush = 0.5}, &ChartBlock::beat), ElementsAre(4, 5, 6, 7, 10))
        << "one bar in two is livelier";
    EXPECT_THAT(column({.gap = 2, .pace = 9}, &ChartBlock::place), ElementsAre(0, 1, 0));
    // From beat 4 to 7 are 1.5 seconds, which at .25 of the stage a second allows 0.375.
    EXPECT_THAT(column({.gap = 2, .pace = 0.25}, &ChartBlock::place), ElementsAre(0, 0.375, 0));
}

}  // namespace
}  // namespace content
