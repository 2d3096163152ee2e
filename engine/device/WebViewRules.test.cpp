/*
 * Checks the conversion of areas and the gesture filter with worked numbers, including halves, the
 * edge of the slop and a density of zero.
 */
#include "device/WebViewRules.h"

#include <gtest/gtest.h>

using namespace engine;

TEST(WebViewRules, AnAreaIsTurnedOverAndScaledToTheDisplay) {
    // The upper edge is at 200 + 1500 = 1700, so 220 pixels lie above it; times 2340 / 1920 that
    // is 268.125, hence 268.
    EXPECT_EQ(ToDisplay(Rect::FromSize({100, 200}, {880, 1500}), {1080, 1920}, {1080, 2340}),
              (DisplayArea{100, 268, 880, 1828}));
    // The scale is 2.5 across: 2.5 becomes 2 and 7.5 becomes 8, both to the even neighbour.
    EXPECT_EQ(ToDisplay(Rect::FromSize({1, 0}, {3, 10}), {10, 10}, {25, 10}), (DisplayArea{2, 0, 8, 10}));  // halves
}

TEST(WebViewRules, APageThatIsOnlyReadGetsNothingButDragsUpAndDown) {
    using enum ReadOnlyGestures::Touch;
    const struct {
        float density;
        glm::vec2 way;
        bool moveSwallowed, upSwallowed;
    } cases[] = {{1, {12, 20}, false, false},
                 {1, {20, 10}, true, true},
                 {1, {0, 0}, false, true},
                 {2.75f, {0, 22}, false, true},
                 {0, {0, 9}, false, false}};
    // At density 2.75 the slop is exactly 22, so a way of 22 is still a tap. Density 0 counts as
    // 1.
    for (const auto& [density, way, moveSwallowed, upSwallowed] : cases) {
        SCOPED_TRACE(testing::Message() << way.x << " " << way.y);
        ReadOnlyGestures gestures(density);
        EXPECT_FALSE(gestures.Swallows(Down, {50, 50}));
        EXPECT_EQ(gestures.Swallows(Move, glm::vec2(50) + way), moveSwallowed);
        EXPECT_EQ(gestures.Swallows(Up), upSwallowed);
    }

    ReadOnlyGestures gestures(1);
    gestures.Swallows(Down);
    EXPECT_FALSE(gestures.Swallows(Move, {0, 20}));
    EXPECT_FALSE(gestures.Swallows(Move, {300, 20}));  // decided once
    EXPECT_TRUE(gestures.Swallows(OtherFinger));
    EXPECT_TRUE(gestures.Swallows(Move, {0, 90}));
}
