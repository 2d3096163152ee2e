/*
 * Tests the playing of figures and the loading of their data with small figures written as text
 * right here. Load looks names up in Files, which is also how the second figure there gets at the
 * one it is like. Time moves only through Advance, so the expected places, pictures and
 * completions can be worked out from the keys.
 */
#include "motion/Figure.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/Log.h"
#include "core/reflection/Template.h"
#include "testing/Stage.h"

using namespace engine;
using testing::ElementsAre;

namespace {

const std::map<std::string, std::string> Files = {
    {"person", R"(<Figure width="100" height="200" start="待机">
        <bones>
          <bone name="body" x="50" y="200"/>
          <bone name="head" parent="body" x="50" y="100"/>
        </bones>
        <parts> <part name="coat" bone="body"/> <part name="face" bone="head" picture="calm"/> </parts>
        <animations>
          <animation name="待机" seconds="2"> <bones> <bone name="body" y="0 0, 1 -10 linear, 2 0 linear"/> </bones> </animation>
          <animation name="鞠躬" seconds="1">
            <bones> <bone name="head" turn="0 0, 1 90 linear"/> </bones>
            <parts> <part name="face" picture="0.5 smile" color="0 #FFFFFF, 1 #FFFFFF00"/> </parts>
          </animation>
        </animations>
      </Figure>)"},
    {"小满", R"(<Figure like="person" pictures="people/xiaoman/">
        <animations> <animation name="待机" seconds="4"> <bones> <bone name="body" x="0 8"/> </bones> </animation> </animations>
      </Figure>)"},
};

std::shared_ptr<const FigureData> Load(const std::string& name) {
    return FigureData::Load(name, [](const std::string& file) { return Files.at(file); });
}

// Part 1 is the face in both figures, as the second one takes over the parts of the first. Needs a
// picture to be showing, since -1 is no index.
std::string FaceOf(const Figure& figure) {
    return figure.Pictures()[figure.Pose().parts[1].picture];
}

}  // namespace

TEST(Figure, BonesCarryWhatHangsOnThem) {
    Figure figure(Load("person"));
    EXPECT_EQ(figure.Place(1, {50, 80}), glm::vec2(50, 80));  // at rest everything is where it was drawn
    figure.Advance(0.5f);
    // The body goes from 0 to -10 within the first second, so at 0.5 it has carried the head up by
    // 5.
    EXPECT_EQ(figure.Place(1, {50, 80}), glm::vec2(50, 75));
    figure.Advance(10);
    // 10.5 seconds are five rounds of 2 and another 0.5, the same moment as above.
    EXPECT_NEAR(figure.Place(1, {50, 80}).y, 75, 1e-3);  // loops for ever

    // With no blend the body is back at rest at once, so the turn of the head is all that moves
    // the face.
    figure.Play("鞠躬", {.blend = 0});
    figure.Advance(1);
    // Turned clockwise about the neck: what was above it is now to its right.
    EXPECT_NEAR(figure.Place(1, {50, 80}).x, 70, 1e-3);
    EXPECT_NEAR(figure.Place(1, {50, 80}).y, 100, 1e-3);
    EXPECT_EQ(FaceOf(figure), "smile");
    // The animation has ended exactly on its last key, whose alpha is 0.
    EXPECT_EQ(figure.Pose().parts[1].color.a, 0);
    EXPECT_EQ(figure.Place(0, {40, 100}), glm::vec2(40, 100));  // the coat hangs on the body
}

TEST(Figure, PlaysOneThingAfterAnother) {
    Stage stage;
    Figure figure(Load("person"));
    std::vector<std::string> heard;
    const auto listen = [&](const std::shared_ptr<FigurePlay>& play) {
        play->completed.Add({&stage.application, [&heard, name = play->animation->name] { heard.push_back(name); }});
    };
    listen(figure.Play("鞠躬"));
    listen(figure.Queue("待机", {.loops = true}));
    figure.Advance(0.9f);
    EXPECT_THAT(heard, ElementsAre());
    // 1.1 seconds in all: the first has ended after 1, and the queued one stands at 0.1.
    figure.Advance(0.2f);
    EXPECT_THAT(heard, ElementsAre("鞠躬"));
    figure.speed = 0;
    figure.Advance(5);
    figure.speed = 2;
    // Double speed makes this 2 seconds, from 0.1 to 2.1, just past the end of the round. The 5
    // frozen seconds count for nothing.
    figure.Advance(1);
    EXPECT_THAT(heard, ElementsAre("鞠躬", "待机"));
    // The second animation has no picture keys, so the face is back to its resting picture.
    EXPECT_EQ(FaceOf(figure), "calm");

    const LogCapture log;
    EXPECT_EQ(figure.Play("跳舞"), nullptr);
    EXPECT_EQ(log.Count(Severity::Warning, "跳舞"), 1u);
}

TEST(Figure, NeverJumpsBetweenPoses) {
    Figure figure(Load("person"));
    figure.Play("鞠躬", {.blend = 0.5f});
    // This point is 100 above the neck, so losing a whole turn of 90 degrees at once would throw
    // it about 141 units, far over the limit of 8.
    glm::vec2 before = figure.Place(1, {50, 0});
    for (int frame = 0; frame < 200; frame++) {
        if (frame == 40) figure.Play("待机", {.loops = true, .blend = 0.5f});
        // Ten frames into a blend of thirty, so the pose being left is itself a mixture.
        if (frame == 50) figure.Play("鞠躬", {.blend = 0.5f});  // in the middle of going back
        // 80 frames are 1.33 seconds: the animation is over and holds at 90 degrees, and the same
        // one must blend from there back to its start.
        if (frame == 130) figure.Play("鞠躬", {.blend = 0.5f});
        figure.Advance(1 / 60.f);
        const glm::vec2 now = figure.Place(1, {50, 0});
        EXPECT_LT(std::hypot(now.x - before.x, now.y - before.y), 8) << frame;
        before = now;
    }
}

TEST(Figure, MayBeLikeAnother) {
    Figure figure(Load("小满"));
    // Its own animation of that name wins over the 2 seconds of the other file.
    EXPECT_EQ(figure.Data().Find("待机")->seconds, 4);
    EXPECT_NE(figure.Data().Find("鞠躬"), nullptr);
    // The picture's name is inherited, but its own folder stands before it.
    EXPECT_EQ(FaceOf(figure), "people/xiaoman/calm");
    // The animation is replaced whole: x shifts by 8, and the other file's keys for y are gone, so
    // y stays 80.
    EXPECT_EQ(figure.Place(1, {50, 80}), glm::vec2(58, 80));
}

TEST(Figure, NamesWhatIsWrongInItsFile) {
    const std::pair<const char*, const char*> cases[] = {
        {R"(<Figure><bones><bone name="a"/></bones></Figure>)", "needs bones and parts"},
        {R"(<Figure><bones><bone name="a" parent="b"/></bones><parts><part name="p" bone="a"/></parts></Figure>)",
         "parent \"b\""},
        {R"(<Figure><bones><bone name="a"/></bones><parts><part name="p" bone="b"/></parts></Figure>)", "bone \"b\""},
        {R"(<Figure start="跑"><bones><bone name="a"/></bones><parts><part name="p" bone="a"/></parts></Figure>)",
         "跑"},
        {R"(<Figure like="x"/>)", "like itself"},
        {R"(<Figure><animations><animation name="a"><bones><bone turn="0 one"/></bones></animation></animations></Figure>)",
         "0 one"},
    };
    // The reader returns the same text for whatever name it is asked, which is how the figure that
    // is like "x" meets itself. The last case has no bones either, yet must complain of its key:
    // reading fails before the check for bones.
    for (const auto& [text, reason] : cases) {
        try {
            FigureData::Load("x", [&](const std::string&) { return text; });
            ADD_FAILURE() << reason;
        } catch (const ContentError& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr(reason));
        }
    }
}
