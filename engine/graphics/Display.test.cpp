/*
 * Draws one turned square under several qualities and counts the shades along its edges to see
 * whether they were smoothed.
 */
#include "graphics/Display.h"

#include <gtest/gtest.h>

#include <set>

#include "graphics/TestSurface.h"

namespace engine {
namespace {

TEST(Quality, ChangesTheEdgesOfThePictureAndNothingElse) {
    TestSurface surface;
    const DrawItem turned = surface.Square(24, TestSurface::Red, TestSurface::At(44, 44, 20));
    surface.list.Begin();
    surface.list.Draw(turned);
    surface.list.End();
    const struct {
        Quality quality;
        // The plain quality stands at both ends, so the last case shows that smoothing is given up
        // again.
        bool smooth;
    } cases[] = {{{}, false},
                 {{.samples = 4}, true},
                 {{.samples = 0}, false},
                 {{.renderScale = 2}, true},
                 {{.samples = 8, .renderScale = 0.5f}, true},
                 {{}, false}};
    for (const auto& [quality, smooth] : cases) {
        surface.renderer.SetQuality(quality);
        const Bitmap picture = surface.Frame();
        // 64 - 44 = 20, so a picture mirrored along one side would put the square on a point that
        // must be empty.
        EXPECT_EQ(TestSurface::Colors(picture, {{44, 44}, {44, 20}, {20, 44}, {48, 48}}), "r..r");
        std::set<uint8_t> reds;
        for (size_t at = 0; at < picture.pixels.size(); at += 4) reds.insert(picture.pixels[at]);
        // Sharp edges leave two values of red, the square's and the ground's.
        EXPECT_EQ(reds.size() > 2, smooth) << quality.renderScale;
    }
}

}  // namespace
}  // namespace engine
