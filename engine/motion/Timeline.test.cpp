/*
 * Plays a small cut-scene frame by frame and checks what can be seen and heard of it: active
 * nodes, places, alpha, cues and the stopped event. The tests share a fixture that builds the
 * scene anew for each of them.
 */
#include "motion/Timeline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/reflection/Template.h"
#include "testing/Stage.h"

using namespace engine;
using testing::ElementsAre;

namespace {

// Serves as something that fades and as a target for cues, and records both. Ring must be in
// DESCRIBE, because cues look methods up by name.
struct Curtain : Component, Fading {
    float alpha = 1;
    std::vector<std::string> heard;
    void SetAlpha(float value) override { alpha = value; }
    void Ring(const std::string& what) { heard.push_back(what); }
    DESCRIBE(Curtain, Component, Ring)
};

// The first cue names no node, so its search climbs from the timeline to the outer curtain. The
// last key, at 3, gives the duration.
constexpr const char* CutScene = R"xml(
    <Curtain>
      <Timeline name="timeline">
        <shows> <show node="first" to="2"/> <show node="second" from="2"/> </shows>
        <moves> <move node="second" x="2 -100, 3 0 linear" alpha="2 0, 3 1 linear"/> </moves>
        <cues> <cue run="Ring(begin)"/> <cue at="2.5" node="second" run="Ring(bell)"/> </cues>
      </Timeline>
      <Node name="first"/>
      <Curtain name="second" x="30"/>
    </Curtain>)xml";

struct Scene : testing::Test {
    Stage stage;
    Node* root;
    Timeline* timeline;
    Curtain* curtain;
    int stops = 0;

    // Frames of 0.25 stay below the longest step of a third of a second, so no time is cut off.
    void Wait(double seconds) {
        for (; seconds > 0; seconds -= 0.25) stage.Frame(0.25);
    }

    Scene() {
        stage.application.types.Add<Timeline, Curtain>("");
        root = &stage.application.Service<Templates>().Parse(CutScene, "scene.xml")->Instantiate(stage.Scene());
        timeline = root->InSubtree<Timeline>();
        curtain = root->FindDeep("second")->Get<Curtain>();
        timeline->stopped.Add({&stage.application, [this] { stops++; }});
    }
};

}  // namespace

TEST_F(Scene, PlaysFromBeginToEnd) {
    EXPECT_FLOAT_EQ(timeline->Duration(), 3);
    timeline->speed = 0.5f;
    timeline->Play();
    EXPECT_FALSE(curtain->node.Active());
    EXPECT_THAT(root->Get<Curtain>()->heard, ElementsAre("begin"));
    // 18 frames at half speed bring the timeline to 2.25: a quarter of the way from key 2 to key
    // 3, so alpha is 0.25 and the shift -75.
    Wait(4.5);
    EXPECT_TRUE(curtain->node.Active());
    EXPECT_FALSE(root->FindDeep("first")->Active());
    EXPECT_FLOAT_EQ(curtain->alpha, 0.25f);
    EXPECT_FLOAT_EQ(curtain->node.Position().x, 30 - 75);
    // Reaches 2.75 and so passes the bell at 2.5, but not the end at 3.
    Wait(1);
    EXPECT_THAT(curtain->heard, ElementsAre("bell"));
    EXPECT_EQ(stops, 0);
    Wait(2);
    EXPECT_FALSE(timeline->Playing());
    EXPECT_EQ(stops, 1);
    EXPECT_EQ(curtain->node.Position().x, 30);
    // The timeline stands at its end, so Play begins again from 0.
    timeline->Play();
    EXPECT_EQ(timeline->Time(), 0);
}

TEST_F(Scene, SkippingShowsTheEndAndTellsOnce) {
    timeline->Play();
    stage.Frame(0.5);
    // Jumps from 0.5 at most to 3, past the bell. Evaluate shows the end, and of the two calls to
    // Stop only the first is told to listeners.
    timeline->SetTime(timeline->Duration());
    timeline->Evaluate();
    timeline->Stop();
    timeline->Stop();
    stage.Frame(1);
    EXPECT_EQ(curtain->alpha, 1);
    EXPECT_THAT(curtain->heard, ElementsAre());  // nobody rings a bell that was skipped
    EXPECT_EQ(stops, 1);
}

TEST_F(Scene, ASlowFrameHidesNoLine) {
    timeline->Play();
    // Ten seconds count as a third of one, far from the 2 at which "first" would vanish.
    stage.Frame(10);
    EXPECT_TRUE(root->FindDeep("first")->Active());
    EXPECT_TRUE(timeline->Playing());
}
