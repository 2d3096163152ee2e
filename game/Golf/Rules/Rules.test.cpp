/*
 * Checks the rules of course, score and sign without a scene. Table builds small land with one
 * raised square, so that the expected points, distances and weights can be counted by hand.
 */
#include <gtest/gtest.h>

#include "Golf/Rules/Round.h"
#include "core/Log.h"

namespace Golf {
namespace {

// 64 x 64 with a sample at every unit: a level square at height 40 from `first` to `last`, in lowland.
std::shared_ptr<TerrainData> Table(int first, int last) {
    Samples<float> heights({65, 65}), weights({129, 129}, 2);
    for (int y = first; y <= last; ++y)
        for (int x = first; x <= last; ++x) heights.At(x, y) = 0.8f;
    // A sample's two weights lie side by side, so each even place is grass; all the land starts as
    // grass.
    for (size_t at = 0; at < weights.values.size(); at += 2) weights.values[at] = 1;
    return std::make_shared<TerrainData>(glm::vec3(64, 50, 64), heights, std::vector<std::string>{"grass", "green"},
                                         weights);
}

TEST(Course, UsesOnlyPointsThatAreHighFlatAndAmongFlatOnes) {
    const auto count = [](int first, int last, CourseSettings settings) {
        return Course(Table(first, last), {0, 0, 0}, settings).ScanTerrainForValidPoints().size();
    };
    // The square has 11 samples a side. The outermost ones lean towards the lowland, which leaves
    // 9.
    EXPECT_EQ(count(10, 20, {.minFlatNeighborCount = 0}), 9u * 9);  // its rim is steep
    // A radius of 3 gives 7 x 7 samples, 48 without the point itself. Only points 3 away from the
    // edge of the 9 x 9 have them all flat.
    EXPECT_EQ(count(10, 20, {.minFlatNeighborCount = 48}), 3u * 3);
    // A corner sees 4 x 4 samples less itself; the point beside it already sees 4 x 5 less itself,
    // 19.
    EXPECT_EQ(count(10, 20, {.minFlatNeighborCount = 16}), 9u * 9 - 4);  // a corner has 15
    EXPECT_EQ(count(0, 64, {.minFlatNeighborCount = 0}), 63u * 63);      // the border never is flat
    EXPECT_EQ(count(10, 20, {.minWorldHeight = 41}), 0u);
}

TEST(Course, AHoleAtTheFarEdgeMovesInAndItsGreenIsClipped) {
    const auto land = Table(0, 64);
    const auto before = land->GetAlphamaps({0, 0}, {129, 129});
    Course course(land, {100, 1, 200}, {.greenTerrainLayer = "green", .greenBrushRadius = 10});
    // There are 64 cells a side, so a hole of 2 cells can begin at 62 at the latest. Its middle is
    // then at (63, 31), to which the origin adds (100, 200).
    course.PaintHoleOnHeightmap({64, 30});
    EXPECT_EQ(course.CalculateHoleCenterWorld(), glm::vec3(163, 41, 231));
    EXPECT_TRUE(land->IsHole({62, 30}) && land->IsHole({63, 31}) && !land->IsHole({61, 30}));
    // The green's centre is weight sample (128, 60). Height sample (59, 30) is weight sample (118,
    // 60), just 10 away; (59, 31) is (118, 62), and 100 + 4 is more than 10 squared.
    EXPECT_EQ(land->DominantLayerAt({59, 30}), 1);
    EXPECT_EQ(land->DominantLayerAt({59, 31}), 0);

    course.RestoreTerrainHeightmap();
    EXPECT_FALSE(land->IsHole({62, 30}));
    EXPECT_TRUE(land->GetAlphamaps({0, 0}, {129, 129}) == before);
}

TEST(Course, TakesAShorterHoleWhereNoneFitsAndSaysWhenThereIsNoneAtAll) {
    LogCapture log;
    Random random(1);
    // The flat points run from 11 to 29, at most 25.5 apart. Hard wants 0.4 of the diagonal of
    // 90.5, about 36, but the second try is content with 9. A layer that isn't there costs the
    // green, not the course.
    EXPECT_TRUE(Course(Table(10, 30), {0, 0, 0}, {.greenTerrainLayer = "moss"}).LayOut(Difficulty::Hard, random));
    EXPECT_EQ(log.Count(Severity::Warning, "找不到合适的发球点与终点配对"), 1u);
    EXPECT_EQ(log.Count(Severity::Warning, "greenTerrainLayer 未添加"), 1u);
    // 16 points are left here, at most 4.2 apart, too close even for the second try. So the
    // warning about too few points comes from the next line alone.
    EXPECT_FALSE(Course(Table(10, 15), {0, 0, 0}, {}).LayOut(Difficulty::Hard, random));
    // The lowered origin brings the square from 40 down to 20, under the default least height of
    // 30.
    EXPECT_FALSE(Course(Table(10, 30), {0, -20, 0}, {}).LayOut(Difficulty::Easy, random));
    EXPECT_EQ(log.Count(Severity::Warning, "可用点不足"), 1u);
}

TEST(Round, IsRatedAgainstPar) {
    using enum ScoreResult;
    // One shot is Perfect at any par, although at par 3 it would otherwise count as Eagle. The
    // cases with 2 and 40 shots go beyond the limits of 3 either way.
    const std::tuple<Difficulty, int, ScoreResult> cases[] = {
        {Difficulty::Easy, 1, Perfect}, {Difficulty::Hard, 1, Perfect}, {Difficulty::Hard, 2, Albatross},
        {Difficulty::Medium, 3, Eagle}, {Difficulty::Easy, 2, Birdie},  {Difficulty::Hard, 6, Par},
        {Difficulty::Easy, 4, Bogey1},  {Difficulty::Easy, 5, Bogey2},  {Difficulty::Easy, 6, Fail},
        {Difficulty::Easy, 40, Fail}};
    for (const auto& [difficulty, shots, result] : cases) EXPECT_EQ(Rate(shots, ParOf(difficulty)), result) << shots;
}

TEST(HoleTip, StandsBesideAHoleInSightAndOnTheBorderTowardsAnyOther) {
    const std::tuple<HoleTip::Sight, glm::vec2, float> cases[] = {
        {{{0, -100}, {20, 0}, true}, {20, 60}, 90},      // above it, pointing down
        {{{0, -100}, {20, 180}, true}, {20, 120}, 270},  // no room above
        {{{0, 0}, {400, 0}, true}, {100, 0}, 180},       // off to the right
        {{{0, 0}, {0, -50}, false}, {0, -200}, 90},      // behind the camera
        {{{300, 0}, {400, 0}, true}, {100, 0}, 180}};    // the line never meets the border
    // The area is 200 wide and 400 high around the origin. An angle of 90 turns the left-pointing
    // arrow down, 180 to the right and 270 up.
    for (const auto& [sight, position, angle] : cases) {
        const HoleTip tip = HoleTip::For(sight, {{-100, -200}, {100, 200}}, {0, 60});
        EXPECT_EQ(tip.position, position) << sight.hole.y;
        EXPECT_NEAR(tip.arrowAngle, angle, 0.01f) << sight.hole.y;
    }
    HoleTip tip{{0, 0}, 350};
    tip.Approach({{0, 0}, 10}, 0.5f);
    // Half of the 20 degrees from 350 to 10; the plain mean of the two would have been 180.
    EXPECT_EQ(tip.arrowAngle, 360);
}

}  // namespace
}  // namespace Golf
