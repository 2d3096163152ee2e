/*
 * Checks the layout functions with numbers that can be worked out by hand, from the flipped safe
 * area through callout placement to the choice between a rope's name and its number.
 */
#include "DadaZARA.View/RopeHudLayout.h"

#include <gmock/gmock.h>

namespace DadaZARA::RopeHudLayout {
namespace {

TEST(RopeHudLayout, TheSafeAreaIsMeasuredFromTheTopAndGivesTheUnit) {
    EXPECT_EQ(SafeAreaGui({{0, 60}, {1080, 2300}}, 1080, 2400), (GuiRect{0, 100, 1080, 2240}));
    EXPECT_EQ(SafeAreaGui({}, 720, 0), (GuiRect{0, 0, 720, 1}));
    // The unit has limits at both ends: 300 / 360 would be 0.83 but gives 1, and 4000 / 360 would
    // be 11.1 but gives 8.
    for (const auto [side, unit] : {std::pair{300.0f, 1}, {720, 2}, {4000, 8}})
        EXPECT_EQ(PixelsPerLogicalUnit({0, 0, side, 5000}), unit);
}

TEST(RopeHudLayout, ACalloutKeepsClearOfTheFingerAndOfTheEdges) {
    // One case for each outcome: right, left, below, above and none. In the fourth, the place
    // below is clamped from 430 to 360 and covers the finger at 390, so the callout goes above, to
    // 370 - 60 = 310.
    const struct {
        glm::vec2 finger, size;
        bool placed;
        glm::vec2 corner;
    } cases[] = {{{50, 200}, {100, 40}, true, {90, 180}},
                 {{350, 200}, {100, 40}, true, {210, 180}},
                 {{100, 200}, {300, 40}, true, {0, 240}},
                 {{200, 390}, {300, 40}, true, {50, 310}},
                 {{200, 200}, {300, 300}, false, {100, 50}}};
    for (const auto& [finger, size, placed, corner] : cases) {
        GuiRect rect;
        EXPECT_EQ(TryPlaceCallout(finger, size, {0, 0, 400, 400}, 30, 10, rect), placed);
        EXPECT_EQ(rect, (GuiRect{corner.x, corner.y, size.x, size.y})) << rect.x << " " << rect.y;
    }
}

TEST(RopeHudLayout, CodesAreNoNames) {
    for (const char* code : {"  ", "Rope", "rope12", "R7", "blue", "0123456789abcdef0123456789ABCDEF"})
        EXPECT_EQ(HumanRopeName(code, "blue", 2), "绳3") << code;
    // The comparison with the rope's id is exact, so "Blue" is a name although "blue" is the id.
    // The space put in front must be trimmed away.
    for (const char* name : {"Ropes", "Red rope", "Rope 1", "R", "Blue"})
        EXPECT_EQ(HumanRopeName(std::string(" ") + name, "blue", 2), name);
}

}  // namespace
}  // namespace DadaZARA::RopeHudLayout
