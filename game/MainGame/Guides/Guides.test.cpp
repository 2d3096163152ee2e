/*
 * Plays the forced guide, which darkens the screen and leaves one hole to tap through, and the
 * hand that points at an anchor, over a small stage of three buttons. GuideStage serves two flows
 * of its own and writes clicks and ended flows into one string as they come, so that a test can
 * compare a whole course of events at once. Anchors tie the two sides together: a test gives a
 * node an id, and overlay or hand finds it by that id. A change of layout or anchor is followed by
 * a short run before hole, hint or hand is measured by its box on the screen. The tests of the
 * hand preload its panel before they fetch the instance.
 */
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Guides/Chains/Light.test.h"
#include "MainGame/Guides/GuidanceTipPanel.h"
#include "MainGame/Guides/GuideOverlayPanel.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "motion/NodeTweens.h"
#include "tour/Hands.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Pieces.h"
#include "ui/widgets/ScrollView.h"

using namespace MainGame;
using namespace GuideItemAnchorUtility;

namespace {

// Three buttons, and two flows over the anchors "a" and "b".
struct GuideStage : ToolkitStage {
    // The buttons stand at 400, 0 and -400, so there is free room between them. The wall stays
    // switched off except where a test wants the town behind it covered.
    Node& screen =
        Place(R"(<Node anchor="fill"><Image name="wall" anchor="fill" color="page" hit="false" active="false"/>
        <Button name="one" style="primary" y="400"/><Button name="two" style="primary" y="0"/><Button name="three" style="primary" y="-400"/>
      </Node>)");
    // These are found through `screen`, so it has to be declared before them: members are
    // initialised in the order of their declaration.
    Node *one = screen.Find("one"), *two = screen.Find("two"), *three = screen.Find("three");
    std::string heard;

    // Everything is bound to `gate` and ends up in `heard`, with a space after each entry. A tap
    // on "three" followed by the end of "both" reads "three both done ".
    GuideStage() {
        auto& read = App().Service<Templates>().read;
        // The old reader is copied into the new one before it is replaced, so that all other paths
        // still reach the packaged files and the call does not run into itself.
        read = [packaged = read](const std::string& path) -> std::optional<std::string> {
            // The first step has words and needs a tap in the hole; the second has no words and
            // goes on at a tap beside the hole, too.
            if (path == "data/Guide/both.xml")
                return R"(<Flow flowId="both"><steps><item stepId="first" anchorId="a" hintLocKey="收下"/>
                    <item stepId="second" anchorId="b" advanceOnBackgroundClick="true"/></steps></Flow>)";
            if (path == "data/Guide/short.xml")
                return R"(<Flow flowId="short"><steps><item stepId="first" anchorId="b"/></steps></Flow>)";
            return packaged(path);
        };
        // The lambda takes the pointer by value, since the loop's variable is gone by the time of
        // a click.
        for (Node* button : {one, two, three})
            button->Get<Button>()->clicked.Add({&gate, [this, button] { heard += button->Name() + " "; }});
        SignalBus::Subscribe<GuideFlowEndedSignal>({&gate, [this](const auto& signal) {
                                                        heard +=
                                                            signal.FlowId + (signal.Completed ? " done " : " stopped ");
                                                    }});
    }

    // Runs 0.2 s first, to let the overlay catch up, and so moves the stage's time on with each
    // call. The hole must be the target's box with 8 more on each side, exactly.
    bool HoleIsAround(const Node* target) {
        Run(0.2);
        return Has("hole") && ScreenBox((*this)["hole"].node) == ScreenBox(*target).Grown(8);
    }
    // The overlay's panel is there for as long as a flow holds the player, even while no hole is
    // lit.
    bool Blocked() const { return Has("GuideOverlayPanel"); }

    // Its corner reaches over the little that is left between the two.
    bool HintTouchesHand() {
        // The hand is measured by its own drawing: the line from fingertip to palm is drawn on
        // beyond the palm. With 100 between the two, boxes 120 wide are centred 112 and 188 from
        // the tip, and the hint, with 16 to spare, has to meet one of them.
        const Box hint = ScreenBox((*this)["hint"].node);
        const Node& finger = (*this)["fingertip"].node;
        const glm::vec2 tip = ScreenBox(finger).Centre(), palm = ScreenBox(*finger.Children()[0]).Centre();
        const float width = 1.2f * glm::distance(tip, palm);
        return std::ranges::any_of(std::array{1.12f, 1.88f}, [&](float away) {
            const Box part = Box::Around(glm::mix(tip, palm, away), glm::vec2(width));
            return !hint.Intersection(part.Grown(16)).Empty();
        });
    }
};

}  // namespace

TEST(GuideOverlay, TheOnlyWayIsThroughTheHoleWhichFollowsItsTarget) {
    // Taps that must go nowhere are mixed with those that count; as `heard` is compared whole, a
    // single one let through would show.
    GuideStage stage;
    GuideOverlayPanel::StartFlow("both");
    // There is no anchor "a" yet, hence no hole, and the tap must be swallowed. The second that
    // passes stays below the 2 s after which the flow gives up on its first anchor.
    stage.TapNow(*stage.one).Run(1);
    EnsureAnchor(stage.one, "a");
    EXPECT_TRUE(stage.HoleIsAround(stage.one));
    EXPECT_TRUE(stage.Has("hint"));
    // A tap outside the hole, on a step that does not go on at the background: neither the button
    // nor the flow may take it.
    stage.TapNow(*stage.two);
    stage.one->SetAnchoredPosition({100, 500});
    EXPECT_TRUE(stage.HoleIsAround(stage.one));

    // A list is filled anew, and its cells change places.
    EnsureAnchor(stage.one, "other");
    // This has to follow before a frame is run. A frame in which nobody holds "a" ends the flow,
    // as NeverLeavesThePlayerUnderTheMask shows.
    EnsureAnchor(stage.three, "a");
    EXPECT_TRUE(stage.HoleIsAround(stage.three));
    stage.Tap("hole").Tap("hole");  // the second comes while "b" is awaited
    // One "three " for two taps: the second neither reaches the button again nor skips the step
    // that waits for its anchor.
    EXPECT_EQ(stage.heard, "three ");

    EnsureAnchor(stage.two, "b");
    EXPECT_TRUE(stage.HoleIsAround(stage.two));
    EXPECT_FALSE(stage.Has("hint"));
    // The second step goes on at a tap anywhere, but the button under that tap still hears
    // nothing: "done" is added, and no "one".
    stage.TapNow(*stage.one);
    EXPECT_EQ(stage.heard, "three both done ");
    EXPECT_FALSE(stage.Blocked());
}

TEST(GuideOverlay, ItsAdviceLeavesWordsInTheDarkWhole) {
    // Half a word showing beside the hint is what must not be. Words may lie clear of it or wholly
    // beneath it.
    GuideStage stage;
    EnsureAnchor(stage.one, "a");
    GuideOverlayPanel::StartFlow("both");
    stage.Run(0.3);
    Node& name = stage.Place(R"(<Label text="香薰蜡烛" textStyle="heading" width="180" height="60"/>)");
    // Set 40 below the hint's own place, so that the two would overlap in part if nothing gave
    // way. Then the target moves as well, and the overlay gets 0.3 s to settle.
    name.SetPosition(stage["hint"].node.Position() - glm::vec3(0, 40, 0));
    stage.one->SetAnchoredPosition({30, 400});
    stage.Run(0.3);
    const Box words = ScreenBox(name), hidden = words.Intersection(ScreenBox(stage["hint"].node));
    EXPECT_TRUE(hidden.Empty() || hidden == words) << "they look torn";
}

TEST(GuideOverlay, LightsNothingThatCannotBeTappedYetButLeavesNobodyInTheDark) {
    GuideStage stage;
    EnsureAnchor(stage.one, "a");
    // The button slides for 0.5 s. At 0.4 s it is still moving, so the mask must be there without
    // hole, hint or finger; soon after it has come to rest, all three must be.
    Tween sliding = MoveTo(*stage.one, {0, 200, 0}, 0.5f);
    GuideOverlayPanel::StartFlow("both");
    stage.Run(0.4);
    EXPECT_TRUE(stage.Blocked() && stage.Has("above")) << "it is dark at once";
    EXPECT_FALSE(stage.Has("hole") || stage.Has("hint") || stage.Has("finger"));
    stage.Run(0.1);
    EXPECT_TRUE(stage.HoleIsAround(stage.one));
    EXPECT_TRUE(stage.Has("hint") && stage.Has("finger"));

    // The image covers the target, so the light goes out within a second. Once Aim::Patience has
    // passed as well, the hole comes back though the cover is still there: a player is not left
    // without anything to tap.
    Node& window = stage.Place(R"(<Image color="white" anchor="fill"/>)");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("hole") || stage.Has("hint") || stage.Has("finger"));
    stage.Run(Aim::Patience);
    EXPECT_TRUE(stage.Has("hole"));
    Destroy(window);
    stage.Tap("hole").Run(0.2);

    // The same patience must not light a step that has been tapped already. The wait has to end
    // before the flow gives up on "b", which the test of timeouts sees happen within 8.2 s.
    stage.one->SetActive(false);
    stage.Run(Aim::Patience + 1);
    EXPECT_FALSE(stage.Has("hole")) << "it has been tapped, and the next step is on its way";
    EnsureAnchor(stage.two, "b");
    EXPECT_TRUE(stage.HoleIsAround(stage.two));
    EXPECT_TRUE(stage.Has("finger"));
}

TEST(GuideOverlay, ADarkThatHasNearlyFadedComesBackWithoutAJump) {
    GuideStage stage;
    // The fade is looked at frame by frame, so the frames are made short: 0.02 s each, and the 30
    // below cover 0.6 s.
    stage.frameSeconds = 0.02;
    EnsureAnchor(stage.two, "b");
    GuideOverlayPanel::StartFlow("short");
    stage.Run(1);
    // Ends the flow and lets its dark fade for 0.6 s. More than 0.8 of the light must be back by
    // then, or the restart would not meet a nearly faded mask.
    stage.TapNow("hole").Run(0.6);
    GuideOverlayPanel::StartFlow("short");
    float before = LightOn(stage);
    ASSERT_GT(before, 0.8f);
    // Each frame may change the light by 0.08 at most. A mask that began anew at full dark would
    // drop further than that in one frame.
    for (int frame = 0; frame < 30; ++frame) {
        stage.Frame();
        EXPECT_NEAR(LightOn(stage), before, 0.08f) << frame;
        before = LightOn(stage);
    }
    // Without this a light that never dimmed would pass the loop, too.
    EXPECT_LT(before, 0.65f);
}

TEST(GuideOverlay, NeverLeavesThePlayerUnderTheMask) {
    GuideStage stage;
    stage.Expect("强制引导异常中断").Expect("Guide/missing");
    // Waits for the overlay to go, then wants the reason logged exactly once and the flow ended as
    // stopped. `heard` is emptied for the next case, and only its end is compared, since a tap may
    // come first: the second case gives "one both stopped ".
    const auto givesUp = [&](const char* reason, double seconds) {
        SCOPED_TRACE(reason);
        EXPECT_TRUE(stage.RunUntil([&] { return !stage.Blocked(); }, seconds));
        EXPECT_EQ(stage.log.Count(Severity::Error, reason), 1u);
        EXPECT_TRUE(std::exchange(stage.heard, "").ends_with("both stopped "));
    };
    // No anchor is registered at all. The message itself speaks of 2 s, and the test allows 0.2
    // more.
    GuideOverlayPanel::StartFlow("both");
    givesUp("等待首个步骤 anchor 注册超时（2s）", 2.2);

    EnsureAnchor(stage.one, "a");
    GuideOverlayPanel::StartFlow("both");
    // The first step is done, and nobody in this test ever registers "b".
    stage.Tap("hole");
    givesUp("等待步骤 'second'", 8.2);

    GuideOverlayPanel::StartFlow("both");
    // The button gets another id and thereby gives up "a" while the flow stands on it. That is
    // noticed at once, not after a timeout.
    EnsureAnchor(stage.one, "other");
    givesUp("在重渲后消失（实例换绑守卫）", 0.1);

    EnsureAnchor(stage.one, "a");
    // Registered and active, but far above the screen, where no hole could be tapped.
    stage.one->SetAnchoredPosition({0, 2000});
    GuideOverlayPanel::StartFlow("both");
    givesUp("位于屏幕可视区域之外", 0.6);

    // A flow whose file cannot be found must not raise the mask at all, so this is checked without
    // running a frame.
    GuideOverlayPanel::StartFlow("missing");
    EXPECT_FALSE(stage.Blocked());
}

TEST(GuideOverlay, AFlowThatATargetStartsKeepsItsFirstStep) {
    GuideStage stage;
    EnsureAnchor(stage.one, "a");
    EnsureAnchor(stage.two, "b");
    // A button's own handler ends the running flow and starts another, all within the tap that the
    // overlay is still dealing with.
    const auto takeOver = [] {
        ServiceContainer::Find<IGuideModule>()->StopFlow();
        GuideOverlayPanel::StartFlow("short");
    };
    // Added after the stage's own listener, so "one " is written before the flow is stopped.
    stage.one->Get<Button>()->clicked.Add({&stage.gate, takeOver});
    GuideOverlayPanel::StartFlow("both");
    stage.Tap("hole");
    // The rest of the first tap must not count for "short": its only step also has the id "first",
    // and if it were taken as done the hole would be gone.
    ASSERT_TRUE(stage.HoleIsAround(stage.two));
    stage.Tap("hole");
    EXPECT_EQ(stage.heard, "one both stopped two short done ");
}

TEST(GuidanceTip, TheHandFollowsItsAnchorAndSaysWhenThatIsGone) {
    GuideStage stage;
    int lost = 0;
    // Counts each report of a missing target. Three frames without "a" give three, and the second
    // ShowTip with the same anchor does not double them.
    GuidanceTipPanel::OnTargetLost().Add({&stage.gate, [&] { ++lost; }});
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel& tip = *GuidanceTipPanel::Instance();
    tip.ShowTip("a", "收下");
    tip.ShowTip("a", "收下");
    for (int frame = 0; frame < 3; ++frame) stage.Frame();
    EXPECT_EQ(lost, 3);

    EnsureAnchor(stage.three, "a");
    stage.Run(0.2);
    Node& gesture = *tip.node.FindDeep("gesture");
    EXPECT_EQ(ScreenBox(gesture).Centre(), stage.Middle(*stage.three));
    // The hand lies right over the button and still must let the tap through.
    stage.TapNow(*stage.three);
    EXPECT_EQ(stage.heard, "three ");

    // Hidden before the anchor is cleared: a hand that is not shown has no target to lose, so the
    // count stays at 3.
    tip.HideTip();
    ClearAnchor(stage.three);
    stage.Run(0.1);
    EXPECT_EQ(lost, 3);
    tip.ShowTip("a", "");
    // ShowTip has been called three times by now, and the gesture must still have one child, not
    // one for each call.
    EXPECT_EQ(gesture.Children().size(), 1u);
}

TEST(GuidanceTip, WordsAtTheTopDontBlinkWhenTheHandGoesOn) {
    GuideStage stage;
    EnsureAnchor(stage.one, "a");
    EnsureAnchor(stage.two, "b");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel& tip = *GuidanceTipPanel::Instance();
    const Node& hint = *tip.node.FindDeep("hint");
    // The words are sent to the top anew after each ShowTip, in the same frame, as one who leads
    // the player from anchor to anchor would do.
    const auto point = [&](const char* anchorId) {
        tip.ShowTip(anchorId, "收下");
        tip.MoveHintToTop(200);
    };
    point("a");
    EXPECT_FALSE(hint.ActiveInTree()) << "before there is a hand";
    stage.Run(0.3);
    point("b");
    // The words must last through each frame between the two anchors, until the hand points again.
    // At least one frame is looked at, even if the hand is quick.
    do {
        stage.Frame();
        ASSERT_TRUE(hint.ActiveInTree());
    } while (!tip.IsPointing());
    // An anchor that is registered but switched off cannot be pointed at, and within half a second
    // the words go as well.
    stage.two->SetActive(false);
    point("b");
    stage.Run(0.5);
    EXPECT_FALSE(hint.ActiveInTree()) << "nothing to speak about";
}

TEST(GuidanceTip, ItsAdviceLeavesTheOtherButtonsFree) {
    GuideStage stage;
    // Moved down from 400 to 170, close above the target, so that the room right over it is taken.
    stage.one->SetAnchoredPosition({0, 170});
    EnsureAnchor(stage.two, "a");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel::Instance()->ShowTip("a", "收下");
    stage.Run(0.2);
    const Box hint = ScreenBox(stage["hint"].node);
    for (const Node* button : {stage.one, stage.two, stage.three})
        EXPECT_TRUE(hint.Intersection(ScreenBox(*button)).Empty()) << button->Name();

    Node& slider = stage.Place(R"(<Slider style="slider" width="600" y="-800"/>)");
    // Each of them is put where the hint has just been, but only after ShowTip. A place chosen
    // once in that call would be wrong by then, so the hint must look again and move within 0.2 s.
    for (Node* late : {stage.one, &slider}) {
        const glm::vec3 place = stage["hint"].node.Position();
        GuidanceTipPanel::Instance()->ShowTip("a", "收下");
        late->SetPosition(place);  // as the first layout of a page does
        stage.Run(0.2);
        EXPECT_TRUE(ScreenBox(stage["hint"].node).Intersection(ScreenBox(*late)).Empty()) << late->Name();
    }
}

TEST(GuidanceTip, ItsAdviceCoversNoFaceAndNothingThatIsSaid) {
    GuideStage stage;
    EnsureAnchor(stage.two, "a");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel::Instance()->ShowTip("a", "收下");
    stage.Run(0.2);
    Node& person = stage.Place(R"(<FigureView figure="people/xiaoman" with="Person" width="300" height="400"/>)");
    // The face is taken to be a fifth of the height above the middle, which is 80 of 400. Setting
    // the figure 80 lower brings the face to where the hint was.
    person.SetPosition(stage["hint"].node.Position() - glm::vec3(0, 80, 0));
    GuidanceTipPanel::Instance()->ShowTip("a", "收下");
    stage.Run(0.2);
    const Box figure = ScreenBox(person), hint = ScreenBox(stage["hint"].node);
    // Only this box, three tenths of the figure each way, has to stay free. The hint may lie on
    // the rest of the figure.
    const Box eyes = Box::Around(figure.Centre() + figure.Size() * glm::vec2(0, 0.2f), figure.Size() * 0.3f);
    EXPECT_TRUE(hint.Intersection(eyes).Empty());

    // Words, a portrait and a bar are put on the hint's place one after another. They are not
    // taken away again, so the hint finds less room each time.
    for (const char* drawing :
         {R"(<Label text="你来啦！" align="Center" width="200" height="60"/>)",
          R"(<Portrait width="120" height="126"/>)", R"(<ProgressBar style="progress" width="200"/>)"}) {
        Node& matters = stage.Place(drawing);
        matters.SetPosition(stage["hint"].node.Position());
        GuidanceTipPanel::Instance()->ShowTip("a", "收下");
        stage.Run(0.2);
        EXPECT_TRUE(ScreenBox(stage["hint"].node).Intersection(ScreenBox(matters)).Empty()) << drawing;
    }
}

// On the house next door it would seem to speak of that one.
TEST(GuidanceTip, ItsAdviceCoversNeitherGoodsNorTheHouseNextDoor) {
    GuideStage stage;
    stage.screen.Find("wall")->SetActive(true);  // before the town, whose people and signs would count, too
    for (Node* button : {stage.one, stage.three}) button->SetActive(false);
    // As large as the button in the second drawing, so that target and neighbour look like two
    // houses of one kind.
    stage.two->SetSize({300, 300});
    EnsureAnchor(stage.two, "a");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    // The card lies over the target, but with hit="false" taps pass through it. Otherwise the hand
    // would not point there at all, and there would be no hint to measure.
    for (const char* drawing :
         {R"(<Image sprite="ui/card" hit="false" width="1000" height="1800">
                                     <ItemCell name="kept" icon="items/notebook" y="-600" width="120" height="126"/>
                                   </Image>)",
          R"(<Node anchor="fill"><Button name="kept" y="-600" width="300" height="300"/></Node>)"}) {
        Node& screen = stage.Place(drawing);
        // The first ShowTip finds out which place the hint prefers on this screen. What must be
        // kept free is then moved there, and the second has to find another.
        GuidanceTipPanel::Instance()->ShowTip("a", "收下");
        stage.Run(0.2);
        Node& kept = *screen.Find("kept");
        kept.SetPosition(stage["hint"].node.Position());
        GuidanceTipPanel::Instance()->ShowTip("a", "收下");
        stage.Run(0.2);
        EXPECT_TRUE(ScreenBox(stage["hint"].node).Intersection(ScreenBox(kept)).Empty()) << drawing;
        // Taken away so that the next drawing is judged alone.
        Destroy(screen);
    }
}

TEST(GuidanceTip, ItsAdviceHidesThePagesNameOnlyForTheButtonBesideIt) {
    GuideStage stage;
    for (Node* button : {stage.one, stage.two, stage.three}) button->SetActive(false);
    // From the top, the title takes 20 to 104, the row with the button 128 to 254 and the large
    // bubble 264 to 664. Hardly any bare room is left near the button, which makes the title a
    // tempting place.
    Node& page = stage.Place(R"(<Node anchor="topFill" height="700">
        <Plate name="title" sprite="ui/plate/white" text="甜品店" anchor="top" top="20" width="560" height="84"/>
        <Image sprite="ui/bubble" hit="false" anchor="topLeft" left="20" top="128" width="760" height="126"/>
        <Button name="menu" style="side-plate" anchor="topRight" right="160" top="128"/>
        <Image sprite="ui/bubble" hit="false" anchor="top" top="264" width="1000" height="400"/>
      </Node>)");
    EnsureAnchor(page.Find("menu"), "a");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel& tip = *GuidanceTipPanel::Instance();
    tip.ShowTip("a", "guidance_hint_target");
    stage.Run(1);  // at first the hand itself is still on its way
    tip.HideTip();
    tip.ShowTip("a", "guidance_hint_target");
    stage.Run(0.2);
    EXPECT_TRUE(ScreenBox(stage["hint"].node).Intersection(ScreenBox(*page.Find("title"))).Empty());
}

// As over the hub's tabs: a hand from straight above would lie on the task, and a whole one from aside on the next tab.
TEST(GuidanceTip, TheHandHidesNeitherWordsAboveABarNorTheNextTab) {
    // The bar is 176 high and the words begin at 256, so just 80 lie between them, too little for
    // a hand that comes straight from above.
    GuideStage stage;
    for (Node* button : {stage.one, stage.two, stage.three}) button->SetActive(false);
    Node& screen = stage.Place(R"(<Node anchor="bottomFill" height="400">
        <Label name="task" text="请高远成为顾客，请高远成为顾客，请高远成为顾客" wrap="false" anchor="bottomFill" left="176" bottom="256" height="60"/>
        <Row name="bar" equal="true" anchor="bottomFill" height="176">
          <Tab icon="icons/tab-town" text="小镇"/><Tab icon="icons/tab-map" text="地图"/><Tab icon="icons/tab-people" text="人脉"/>
          <Tab icon="icons/tab-team" text="团队"/><Tab icon="icons/tab-learn" text="学习"/>
        </Row></Node>)");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    const Box words = ScreenBox(*screen.Find("task"));
    // Every tab is tried, as those at the edges leave the hand other ways to come from than those
    // in the middle.
    for (Node* tab : screen.Find("bar")->Children()) {
        SCOPED_TRACE(tab->Get<Tab>()->text);
        EnsureAnchor(tab, "a");
        GuidanceTipPanel::Instance()->ShowTip("a", "");
        stage.Run(0.3);
        const Node& finger = stage["fingertip"].node;
        const glm::vec2 tip = ScreenBox(finger).Centre(), palm = ScreenBox(*finger.Children()[0]).Centre();
        EXPECT_LT(glm::distance(tip, ScreenBox(*tab->Find("sign")).Centre()), 60) << "it points beside the sign";
        // The wrist is taken to be as far beyond the palm as the tip is before it: with the tip at
        // (0, 0) and the palm at (30, 40) this is (60, 80).
        EXPECT_FALSE(words.Grown(20).Contains(2.0f * palm - tip)) << "the wrist lies on the words";
        // The same wrist as a box: with 50 from tip to palm it is centred 85 from the tip and 70
        // wide. It is held against the signs of the other tabs only, so it may lie on the empty
        // parts of a tab.
        const Box wrist = Box::Around(tip + 1.7f * (palm - tip), glm::vec2(1.4f * glm::distance(tip, palm)));
        for (Node* other : screen.Find("bar")->Children())
            EXPECT_TRUE(other == tab || ScreenBox(*other->Find("sign")).Intersection(wrist).Empty())
                << "it lies on " << other->Get<Tab>()->text;
    }
}

// Whatever lies around: a task between the tabs and the free meadow, or a tall slider above a small button.
TEST(GuidanceTip, ItsAdviceTouchesItsHand) {
    GuideStage stage;
    for (Node* button : {stage.one, stage.two, stage.three}) button->SetActive(false);
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    // Moves the one anchor to the next target and asks again, so each answer starts from where
    // hand and hint were before.
    const auto touches = [&](Node& target) {
        EnsureAnchor(&target, "a");
        GuidanceTipPanel::Instance()->ShowTip("a", "认识的人都在“人脉”里");
        stage.Run(0.3);
        return stage.HintTouchesHand();
    };
    // The card reaches from 226 to 374 above the bottom and the bar up to 176. The hint may be
    // drawn to the free room above the card, away from a hand that is down at the tabs.
    Node& screen = stage.Place(R"(<Node anchor="bottomFill" height="400">
        <Image style="card" anchor="bottomFill" left="32" right="32" bottom="226" height="148">
          <Label text="请高远成为顾客，请高远成为顾客，请高远成为顾客" wrap="false" anchor="fill" left="24" right="24"/>
        </Image>
        <Row name="bar" equal="true" anchor="bottomFill" height="176">
          <Tab icon="icons/tab-town" text="小镇"/><Tab icon="icons/tab-people" text="人脉"/><Tab icon="icons/tab-learn" text="学习"/>
        </Row></Node>)");
    for (Node* tab : screen.Find("bar")->Children()) EXPECT_TRUE(touches(*tab)) << tab->Get<Tab>()->text;
    Destroy(screen);

    // The slider spans -450 to 950 and the button below it -660 to -540. Room above the button is
    // thus far away, and the hint has to stay at the hand all the same.
    stage.Place(R"(<Slider style="slider" width="80" height="1400" y="250"/>)");
    stage.three->SetActive(true);
    stage.three->SetAnchoredPosition({0, -600});
    stage.three->SetSize({120, 120});
    EXPECT_TRUE(touches(*stage.three));
}

// It draws back to tap. For so long, too, it must not seem to mean the button beside its target.
TEST(GuidanceTip, TheHandStaysWithItsOwnOfTwoSmallButtons) {
    GuideStage stage;
    for (Node* button : {stage.one, stage.two, stage.three}) button->SetActive(false);
    Node& corner = stage.Place(R"(<Node anchor="topRight" right="32" top="128" width="240" height="126">
        <Button name="menu" style="side-plate" anchor="topLeft"><Image style="side-icon" sprite="dessert/product_12"/><Label style="side-words" text="菜单"/></Button>
        <Button name="notes" style="side-plate" anchor="topRight"><Image style="side-icon" sprite="items/notebook"/><Label style="side-words" text="手记"/></Button>
      </Node>)");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    // Both ways round, since a hand that leans to one side would pass with one of the pair and
    // fail with the other.
    for (const auto& [meant, other] : {std::pair("menu", "notes"), std::pair("notes", "menu")}) {
        EnsureAnchor(corner.Find(meant), "a");
        GuidanceTipPanel::Instance()->ShowTip("a", "");
        stage.Run(0.3);
        const Node& finger = stage["fingertip"].node;
        const glm::vec2 tip = ScreenBox(finger).Centre(), palm = ScreenBox(*finger.Children()[0]).Centre();
        // Nearly half the way from tip to palm: with 100 between them, 47 behind the tip. Even
        // there, it must keep 16 clear of the other button.
        const glm::vec2 back = glm::mix(tip, palm, 0.47f);
        EXPECT_FALSE(ScreenBox(*corner.Find(other)).Grown(16).Contains(back)) << meant;
        // Twelve looks 0.1 s apart, to catch the hand in different moments of its tapping. The
        // message is built only on failure, so the first fault is not asked of an empty list.
        for (int moment = 0; moment < 12; ++moment, stage.Run(0.1))
            ASSERT_TRUE(Tour::FaultsOfHands().empty()) << Tour::FaultsOfHands()[0];
    }
}

// Each pair is what is in the way, and whether the hand may point at it.
TEST(GuidanceTip, PointsAtWhatCanBeTappedAndOnlyThen) {
    GuideStage stage;
    // The button lies below 900 of image in a window 300 high, so it is out of sight at first, and
    // there is as much again beneath it.
    Node& list = stage.Place(R"(<ScrollView width="600" height="300"><Column name="content" anchor="topFill">
        <Image height="900"/><Button name="far" style="primary"/><Image height="900"/></Column></ScrollView>)");
    Node& far = *list.FindDeep("far");
    EnsureAnchor(&far, "a");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    GuidanceTipPanel& tip = *GuidanceTipPanel::Instance();
    // Runs 0.6 s before it looks, which leaves time for scrolling and for the hand to come or go.
    // Hand and hint must both be there; either of them alone counts as no.
    const auto points = [&] { return stage.Run(0.6), tip.IsPointing() && stage.Has("gesture") && stage.Has("hint"); };
    tip.ShowTip("a", "收下");
    stage.Frame();
    EXPECT_FALSE(tip.IsPointing() || stage.Has("gesture") || stage.Has("hint"));
    EXPECT_TRUE(points()) << "the list brings it into sight";
    EXPECT_TRUE(Tour::FaultsOfHands().empty());

    // 1 is the top of the list. The hand has brought its target into view once and must not pull
    // the list back against the player's will.
    list.Get<ScrollView>()->SetVertical(1);
    EXPECT_FALSE(points()) << "the player has scrolled it away";
    list.Get<ScrollView>()->ScrollTo(far);
    EXPECT_TRUE(points());
    // Nothing has moved and nothing is covered here: being unable to take a tap is enough to send
    // the hand away, and it has to come back by itself.
    far.Get<Button>()->SetInteractable(false);
    EXPECT_FALSE(points()) << "it waits for the server";
    far.Get<Button>()->SetInteractable(true);
    Node& window = stage.Place(R"(<Image color="white" anchor="fill"/>)");
    EXPECT_FALSE(points());
    Destroy(window);
    EXPECT_TRUE(points());

    // The forced guide works on another button, and the hand's own target is as good as before. It
    // gives way all the same, until the tap in the hole ends the flow.
    EnsureAnchor(stage.one, "b");
    GuideOverlayPanel::StartFlow("short");
    EXPECT_FALSE(points()) << "a forced guide goes first";
    stage.Tap("hole");
    EXPECT_TRUE(points());
}

TEST(GuideItemAnchors, ACellIsKnownOnceAndScrolledToTheMiddle) {
    GuideStage stage;
    int registrations = 0;
    GuideAnchorRegistry::OnAnchorRegistered().Add({&stage.gate, [&](const std::string&) { ++registrations; }});
    EnsureAnchor(stage.one, "a");
    // Lists that are filled anew ask for the same anchor again. The second call must not report
    // another registration to those who listen.
    EnsureAnchor(stage.one, "a");
    EXPECT_EQ(registrations, 1);
    EXPECT_EQ(TryGetRegisteredAnchorId(stage.one), "a");
    // An id belongs to one node at a time. The new holder takes it from the old one, which is then
    // known by none.
    EnsureAnchor(stage.two, "a");
    EXPECT_EQ(TryGetRegisteredAnchorId(stage.one), std::nullopt);

    std::string rows;
    // Ten rows of 200 in a window of 600. Leaving out any spacing, row 6 has its middle at 1300 of
    // 2000, so there is enough on both sides to centre it.
    for (int row = 0; row < 10; ++row) rows += R"(<Image height="200"/>)";
    auto& list =
        stage.Place<ScrollView>(R"(<ScrollView width="600" height="600"><Column name="content" anchor="topFill">)" +
                                rows + "</Column></ScrollView>");
    const auto cells = list.Content()->Children();
    // A node that is not in the list is refused, rather than scrolled to by chance.
    EXPECT_FALSE(ScrollToCenter(&list, stage.one));
    EXPECT_TRUE(ScrollToCenter(&list, cells[6]));
    stage.Run(0.4);
    EXPECT_NEAR(stage.Middle(*cells[6]).y, stage.Middle(list.node).y, 1);
    // No frame runs between the two calls, so the later one must win. The first row cannot be
    // centred, with its middle at 100 and half a window being 300, and the list stops at its top,
    // which is 1.
    ScrollToCenter(&list, cells[9]);
    ScrollToCenter(&list, cells[0], 0);
    stage.Run(0.4);
    EXPECT_EQ(list.Position().y, 1);
}
