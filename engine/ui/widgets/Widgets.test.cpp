/*
 * Checks the widgets from outside: each test builds a small screen, mostly from markup, works it
 * with taps, drags, keys and frames, and compares values, calls, statistics or pixels. In the
 * Widgets fixture every test has a stage of its own. Markup names Note as the function to call,
 * Page gathers those calls in a string, and Log() hands it over. The tests outside the fixture
 * make their own stages, because they need one that draws or a log capture that is there before
 * the stage.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/Log.h"
#include "core/maths/Random.h"
#include "core/reflection/Template.h"
#include "testing/Allocations.h"
#include "ui/Canvas.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/TextField.h"
#include "ui/widgets/Toggle.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

class Page : public Element {
public:
    std::string log;
    // Each entry ends with a space, which is why the expected logs do too.
    void Note(const std::string& what) { log += what + " "; }
    DESCRIBE(Page, Element, Note)
};

// With a material of its own a picture looks the same, and is taken to hide nothing.
TEST(Image, HidesOnlyWhatNobodyWouldSee) {
    const std::string screen = R"(
        <Image MATERIAL sprite="cows/pasture" fit="Cover">
          <Image MATERIAL sprite="places/mall" anchor="topLeft" left="20" top="20" width="300" height="200" fit="Contain"/>
          <Image MATERIAL sprite="places/mall" anchor="topLeft" left="180" top="60" width="300" height="300" flipped="true"/>
          <Image MATERIAL sprite="places/mall" anchor="topRight" right="20" top="20" width="300" height="90" fit="Cover"/>
          <Image MATERIAL color="ink 0.5" anchor="fill"/>
          <Image MATERIAL sprite="ui/board" anchor="topLeft" left="40" top="300" width="700" height="500">
            <Image MATERIAL sprite="ui/card" angle="8" anchor="center" width="300" height="200"/>
            <Image MATERIAL sprite="ui/card" anchor="topLeft" left="-30" top="-20" width="60" height="36"/>
            <Node anchor="bottomFill" height="150" ClipMask.margin="0">
              <Image MATERIAL sprite="ui/card" anchor="topLeft" left="-50" top="40" width="300" height="300"/>
              <Image MATERIAL color="sun" angle="30" anchor="center" width="200" height="90"/>
            </Node>
          </Image>
          <Image MATERIAL sprite="ui/plate/sun" fillFrom="Left" fill="0.4" anchor="topLeft" left="40" top="900" width="700" height="130"/>
          <Image MATERIAL sprite="places/cafe" fillFrom="Clockwise" fill="0.6" anchor="topRight" right="20" top="900" width="300" height="300"/>
          <Node anchor="fill" CanvasGroup.alpha="0.5"><Image MATERIAL sprite="ui/board" anchor="bottomFill" height="300"/></Node>
        </Image>)";
    // Both arrays are indexed by `hides`: 0 is the run in which each picture has a material of its
    // own, 1 the run without.
    Bitmap pictures[2];
    uint32_t drawn[2];
    for (const bool hides : {false, true}) {
        InterfaceStage stage({.draws = true});
        std::string text = screen;
        // The loop ends because neither replacement contains the word in capitals; 8 is its
        // length.
        for (size_t at; (at = text.find("MATERIAL")) != text.npos;)
            text.replace(at, 8, hides ? "" : "material='UI/Default'");
        stage.ShowText(text);
        pictures[hides] = stage.Screenshot();
        drawn[hides] = stage.Draw().triangles;
    }
    // Equal counts would mean that nothing was left out in either run, and equal pictures would
    // then prove nothing.
    EXPECT_NE(drawn[false], drawn[true]) << "or this compares nothing";
    int worst = 0;
    for (size_t at = 0; at < pictures[0].pixels.size(); ++at)
        worst = std::max(worst, std::abs(pictures[0].pixels[at] - pictures[1].pixels[at]));
    // A small difference per colour value is allowed, so that blending may round differently. A
    // picture wrongly left out would differ by far more.
    EXPECT_LE(worst, 3);
}

struct Widgets : testing::Test {
    InterfaceStage stage;
    // The type must be known before a test shows markup with a Page in it.
    Widgets() { stage.application.types.Add<Page>(""); }
    // Reading empties the log, so every check sees only the calls since the one before. It needs a
    // Page named "page" on the screen.
    std::string Log() { return std::exchange(stage["page"].As<Page>().log, {}); }
};

TEST_F(Widgets, TogglesOfAGroupTakeTurns) {
    stage.ShowText(R"(
        <Page name='page'><Row name='tabs' with='ToggleGroup' anchor='top' width='900' height='100'>
          <Toggle name='a' width='200' height='100' on='true' change='Note'/>
          <Toggle name='b' width='200' height='100' change='Note' mark='tick'><Image name='tick' anchor='fill'/></Toggle>
        </Row></Page>)");
    auto &a = stage["a"].As<Toggle>(), &b = stage["b"].As<Toggle>();
    // The tick is the mark of `b`, and a mark is active only while its toggle is on.
    EXPECT_FALSE(stage.Has("tick"));
    stage.Tap("b");
    EXPECT_TRUE(b.On() && !a.On() && stage.Has("tick"));
    EXPECT_EQ(Log(), "true ") << "the one that lost its turn tells its listeners, not the screen";
    stage.Tap("b");
    EXPECT_TRUE(b.On()) << "one stays on";
    stage["tabs"].As<ToggleGroup>().allowsNone = true;
    stage.Tap("b");
    EXPECT_EQ(stage["tabs"].As<ToggleGroup>().ChosenPlace(), -1);
    // The log was last emptied before the second tap, so a lone "false" also shows that the
    // refused tap called nothing.
    EXPECT_EQ(Log(), "false ");
    // Switching on silently makes neither the toggle's own call nor one for the others.
    a.SetOnSilently(true);
    EXPECT_EQ(Log(), "");
}

TEST_F(Widgets, ASliderFollowsTheFinger) {
    stage.ShowText(
        "<Page name='page'><Slider name='s' width='500' height='20' most='10' whole='true' change='Note'/></Page>");
    auto& slider = stage["s"].As<Slider>();
    // From the middle of a track of 500 the finger goes 150 to the right: 400 of 500, with 10 at
    // the end, is 8. The 200 upwards leave the track, which is only 20 high, and must not matter.
    stage.Drag("s", {150, 200});
    EXPECT_EQ(slider.Value(), 8);
    EXPECT_EQ(Log(), "5 6 7 8 ") << "whole steps, each once, wherever the finger strays";
    // A value set by code is held to the range as well. The empty log below covers this silent
    // change together with the drag on the disabled slider.
    slider.SetValueSilently(99);
    EXPECT_EQ(slider.Value(), 10);
    slider.interactable = false;
    stage.Drag("s", {-100, 0});
    EXPECT_EQ(Log(), "");
}

TEST_F(Widgets, ABarEndsWithItsTrackUnlessItIsToldOtherwise) {
    for (const bool reverse : {false, true}) {
        Node& node = stage.ShowText(fmt::format("<ProgressBar width='500' height='20' reverse='{}'/>", reverse));
        auto& bar = *node.Get<ProgressBar>();
        const Node& part = *bar.node.Find("part");
        // SetProgress may go beyond the track, 1.2 of 500 being 600, where SetValue stops at 500.
        // Setting both in turn shows that the first leaves nothing behind.
        bar.SetProgress(1.2f);
        EXPECT_EQ(part.Size().x, 600);
        bar.SetValue(1.2f);
        EXPECT_EQ(part.Size().x, 500) << "a value keeps to the track again";
        bar.SetValue(0.5f);
        // The half-filled part has its middle left of the bar's middle, or right of it when
        // reversed.
        EXPECT_EQ(part.WorldPosition().x > bar.node.WorldPosition().x, reverse) << "which end it grows from";
        bar.SetValue(-1);
        EXPECT_FALSE(part.Active());
    }
}

TEST_F(Widgets, ABadgeIsASmallDotForOneThingAndHasRoomForItsNumber) {
    Node& bag = stage.ShowText("<Image width='200' height='200'><Badge name='dot'/></Image>");
    auto& badge = *bag.Find("dot")->Get<Badge>();
    // Sums up what can be seen in one string: sprite and words, a note if the words are wider than
    // their label, or "nothing" while the badge is hidden.
    const auto look = [&](int count) {
        badge.SetCount(count);
        stage.Frame();
        if (!stage.Has("dot")) return std::string("nothing");
        Label* words = badge.FaceLabel();
        const bool fits = !words || words->Measure().x <= words->node.Size().x + 0.01f;
        return badge.Background()->sprite + " " + badge.text + (fits ? "" : " is cut");
    };
    EXPECT_EQ(look(0), "nothing");
    EXPECT_EQ(look(150), "ui/badge 99+");
    EXPECT_EQ(look(99), "ui/badge 99");
    // The single dot comes after the wide numbers on purpose: the badge has to shrink back, not
    // only start out round.
    EXPECT_EQ(look(1), "ui/dot ");
    EXPECT_EQ(badge.node.Size().x, badge.node.Size().y) << "round again";
    // With 0 as the limit the number is written out in full, however long.
    EXPECT_EQ(Badge::Words(2000000000, 0), "2000000000");
}

TEST_F(Widgets, ATextFieldTakesWhatFitsIt) {
    stage.ShowText(R"(
        <Page name='page'><Column anchor='top' width='600'>
          <TextField name='phone' height='112' hint='请输入手机号' keyboard='phone' longest='11'/>
          <TextField name='chat' height='112'/>
          <Button name='elsewhere' height='112'/>
        </Column></Page>)");
    std::vector<bool> shown;
    std::string sent;
    // Collects when the keyboard is asked to come and to go; the last check of this test compares
    // the whole sequence.
    stage.ui.keyboard.wished.Add({&stage.ui, [&](const Keyboard::Wish& wish) { shown.push_back(wish.shown); }});
    auto& phone = stage["phone"].As<TextField>();
    phone.submitted.Add({&stage.ui, [&](const std::string& text) { sent = text; }});
    // While the field is empty its visible text is the hint, though `Text()` of the field itself
    // would be empty.
    EXPECT_EQ(stage["phone"].Text(), "请输入手机号");
    stage.Type("phone", "1３8-abc");  // a full-width digit too
    EXPECT_EQ(phone.Text(), "138");
    // Three characters are there and 11 are allowed, so of these 13 only the first 8 zeros get in.
    stage.Type("phone", "0000000099999");
    EXPECT_EQ(stage["phone"].Text(), "13800000000") << "the hint is gone and the rest does not fit";
    Keyboard& keyboard = stage.ui.keyboard;
    // Backspace takes the last zero, Delete after Home takes the leading 1: from 13800000000 to
    // 380000000.
    keyboard.Press(EditKey::Backspace);
    keyboard.Press(EditKey::Home);
    keyboard.Press(EditKey::Delete);
    EXPECT_EQ(phone.Text(), "380000000");
    // Typing replaces the selection, so one digit is left instead of ten.
    keyboard.Press(EditKey::SelectAll);
    keyboard.Type("7");
    EXPECT_EQ(phone.Text(), "7");
    keyboard.Press(EditKey::Enter);
    EXPECT_EQ(sent, "7");
    EXPECT_EQ(keyboard.Focus(), nullptr);
    stage.Type("chat", "晚上\n一起\u2028散步吗😀");  // as copied from a page
    // One press removes the whole emoji, which is four bytes in UTF-8. The line break and the
    // separator have become spaces.
    keyboard.Press(EditKey::Backspace);
    EXPECT_EQ(stage["chat"].As<TextField>().Text(), "晚上 一起 散步吗") << "one line, and characters, not bytes";
    stage.Tap("elsewhere");
    EXPECT_EQ(keyboard.Focus(), nullptr);
    // Two fields had the focus in turn: the first lost it by Enter, the second by a tap elsewhere.
    // Typing twice into the first asks for the keyboard only once.
    EXPECT_THAT(shown, testing::ElementsAre(true, false, true, false));
}

TEST_F(Widgets, ScrollViewsPassOnWhatIsNotTheirs) {
    stage.ShowText(R"(
        <Page name='page'><ScrollView name='pages' width='600' height='600' horizontal='true' vertical='false'>
          <Row name='content' anchor='leftFill'>
            <ScrollView name='list' width='600'>
              <Column name='content' anchor='topFill'>
                <Button name='first' height='300' click='Note(first)'/><Image height='300'/><Image height='300'/><Image name='last' height='300'/>
              </Column>
            </ScrollView>
            <Image name='second' width='600'/>
          </Row>
        </ScrollView></Page>)");
    // The inner list holds four rows of 300 in a view of 600, so it can travel 600; the pages hold
    // two of 600 and can travel as far sideways.
    auto &pages = stage["pages"].As<ScrollView>(), &list = stage["list"].As<ScrollView>();
    EXPECT_EQ(list.Position(), glm::vec2(0, 1));
    // Starts on a button, so that the drag has to win over the click, and pulls the list down
    // while it is already at its top.
    stage.Drag("first", {0, -200}, 0.5f);
    EXPECT_EQ(Log(), "") << "a drag is no click";
    stage.Run(2);
    EXPECT_NEAR(list.Position().y, 1, 0.001f) << "springs back from beyond the top";
    // Short and quick, so that the list still has speed when the finger lifts.
    stage.Drag("first", {0, 100}, 0.1f);
    const float thrown = list.Position().y;
    EXPECT_LT(thrown, 1);
    EXPECT_FLOAT_EQ(pages.Position().x, 0);
    stage.Run(0.1);
    EXPECT_LT(list.Position().y, thrown) << "it glides on";
    // Long enough for the glide to end, or it would mix with the next drag.
    stage.Run(5);
    // Begins on the list but goes mainly sideways, which the list does not scroll. Of the pages'
    // 600 about 400 are covered, hence more than half.
    stage.Drag("list", {-400, 30});
    EXPECT_GT(pages.Position().x, 0.5f) << "across, so it is the pages' drag";
    pages.SetPosition({0, 1});
    list.ScrollTo(stage["last"].node);
    stage.Frame();
    EXPECT_EQ(list.Position().y, 0);
    stage.ui.pointers.Wheel(stage.ui.ToScreen(list.node, {0, 0}), {0, 1});
    stage.Frame();
    // One step of the wheel moves the content by 160 of the 600 it can travel, here up from the
    // very bottom.
    EXPECT_NEAR(list.Position().y, 160.0f / 600, 0.001f);
}

TEST_F(Widgets, ALongListKeepsItsRows) {
    stage.ShowText(R"(
        <Page name='page'><List name='list' width='600' height='800' spacing='0 20' padding='0 10'>
          <row><Image height='180'><Label name='words' anchor='fill'/></Image></row>
        </List></Page>)");
    auto& list = stage["list"].As<List>();
    std::vector<int> bound;
    list.Fill(1000, [&](Node& row, int index) {
        bound.push_back(index);
        row.Find("words")->Get<Label>()->SetText("第" + std::to_string(index) + "行");
    });
    stage.Frame();
    // Rows of 180 with gaps of 20 begin at 10, 210, 410 and 610. The fifth would begin at 810,
    // below the view of 800, and is not bound.
    EXPECT_THAT(bound, testing::ElementsAre(0, 1, 2, 3));
    // 1000 rows at a pitch of 200, less the gap after the last, plus the padding of 10 at both
    // ends.
    EXPECT_EQ(list.Content()->Size().y, 1000 * 200 - 20 + 20);
    bound.clear();
    // Scrolls down by 250, so 250 to 1050 shows. Row 0 ends at 190 and leaves, row 1 ends at 390
    // and stays; rows 4 and 5, from 810 and 1010, come in. They are bound at once, without a frame
    // between.
    list.SetVertical(1 - 250.0f / (200000 - 800));
    EXPECT_THAT(bound, testing::ElementsAre(4, 5)) << "those that stay are left alone";
    stage.Frame();
    stage.Frame();
    // Only the two rows that were bound again have new text to lay out.
    EXPECT_EQ(stage.ui.Statistics().texts, 2u);
    EXPECT_EQ(list.RowAt(0), nullptr);
    list.ScrollToRow(999);
    stage.Frame();
    EXPECT_EQ(Seen(*list.RowAt(999)).Text(), "第999行");
    // However far the list has jumped, rows are used again and do not pile up; at most five can
    // show at a time.
    EXPECT_LE(list.Content()->Children().size(), 7u);
    // Two rows fill 400 of the 800, so there is nothing to scroll, and rows that showed higher
    // indices must be gone.
    list.Fill(2, [&](Node&, int) {});
    stage.Frame();
    EXPECT_EQ(list.Position().y, 1) << "nothing is left to scroll";
    EXPECT_FALSE(list.RowAt(2));
}

TEST_F(Widgets, AListStaysUnderTheFingerWhenRowsComeOrAnotherFingerDoes) {
    stage.ShowText("<List name='list' width='600' height='800'><row><Image height='200'/></row></List>");
    auto& list = stage["list"].As<List>();
    Pointers& pointers = stage.ui.pointers;
    const auto fill = [&](int count) { list.Fill(count, [](Node&, int) {}); };
    // Moves in steps of 10 with a frame after each. The end itself is not sent: from 0 to 50 the
    // last point is 40. The two ends must be a multiple of 10 apart, or the loop would never meet
    // its end.
    const auto drag = [&](int finger, float from, float to) {
        for (float way = from; way != to; way += to > from ? 10 : -10) {
            pointers.Move(finger, stage.ui.ToScreen(list.node, {0, way}));
            stage.Frame();
        }
    };
    // Follows one row on the screen, so a jump of the content shows at once; -1 if that row is out
    // of sight.
    const auto top = [&] { return list.RowAt(2) ? stage.ui.ToScreen(*list.RowAt(2), {0, 0}).y : -1; };
    fill(20);
    stage.Frame();
    pointers.Down(0, stage.ui.ToScreen(list.node, {0, -200}));
    drag(0, -200, 0);
    const float before = top();
    fill(40);
    // Fills from inside the list's own event. The count is 40 only the first time, so this does
    // not call itself for ever.
    list.scrolled.Add({&list, [&] { list.Count() == 40 ? fill(60) : void(); }});  // as one does that loads its pages
    drag(0, 0, 50);
    // The finger was last at -10 and is now at 40: the row has gone the same 50, although the list
    // was filled twice meanwhile.
    EXPECT_NEAR(top(), before + 50, 1);
    // A second finger comes down while the first still holds the list, and takes the drag over.
    pointers.Down(1, stage.ui.ToScreen(list.node, {100, 300}));
    drag(1, 300, 250);
    const float held = top();
    drag(0, 50, 60);
    EXPECT_EQ(top(), held) << "the first finger trembles";
    pointers.Up(1, stage.ui.ToScreen(list.node, {100, 250}));
    drag(0, 60, 120);
    // The first finger is followed again from its move at 60 to its last at 110. The wide
    // tolerance leaves open exactly where it is picked up.
    EXPECT_NEAR(top(), held + 50, 20) << "and goes on alone";
    const float pinched = top();
    list.canScroll = false;
    drag(0, 120, 220);
    list.canScroll = true;
    drag(0, 220, 240);
    // The finger covered 100 while scrolling was off. Had that way been saved up, the row would
    // now jump far beyond the tolerance.
    EXPECT_NEAR(top(), pinched + 10, 11) << "what the finger did meanwhile was no scrolling";
    // A timed glide starts while the finger is still down, and the next moves of the finger have
    // to end it.
    list.ScrollToRow(0, 0.5f);
    drag(0, 240, 260);
    pointers.Up(0, stage.ui.ToScreen(list.node, {0, 260}));
    stage.Run(3);
    EXPECT_FALSE(list.Moving()) << "what the finger has taken over comes to rest";

    list.ScrollToRow(0);
    // The list is filled anew after 0.2 of the 0.5 seconds; the glide must go on and still reach
    // its row.
    list.ScrollToRow(10, 0.5f);
    stage.Run(0.2);
    fill(80);
    stage.Run(0.5);
    EXPECT_TRUE(list.RowAt(10));
}

TEST_F(Widgets, AListMayLieOnItsSideInSeveralRows) {
    stage.ShowText(R"(
        <Page name='page'><List name='list' width='500' height='210' horizontal='true' columns='2' spacing='10'>
          <row><Image width='90' height='100'/></row>
        </List></Page>)");
    auto& list = stage["list"].As<List>();
    list.Fill(101, [](Node&, int) {});
    stage.Frame();
    // 101 rows in pairs make 51 columns at a pitch of 100, less the last gap. Across, two rows of
    // 100 and the gap of 10 make 210.
    EXPECT_EQ(list.Content()->Size(), glm::vec2(51 * 100 - 10, 210));
    // Index 3 lies in column 3 / 2 = 1, so at 100, and is the second of its pair. Heights count
    // from below, so the lower row begins at 0.
    EXPECT_EQ(Seen(*list.RowAt(3)).Place().min, glm::vec2(100, 0)) << "second column, lower row";
    EXPECT_EQ(Seen(*list.RowAt(3)).Place().Size(), glm::vec2(90, 100));
    list.ScrollToRow(100, 0.3f);
    stage.Run(0.1);
    EXPECT_GT(list.Position().x, 0);
    EXPECT_LT(list.Position().x, 1);
    stage.Run(0.3);
    EXPECT_FLOAT_EQ(list.Position().x, 1);
    // At the end 4590 to 5090 shows. Row 100 is alone in the last column; row 80, in column 40,
    // ended at 4090.
    EXPECT_TRUE(list.RowAt(100) && !list.RowAt(80));
}

TEST_F(Widgets, LinksInATextCanBeTapped) {
    stage.ShowText(
        "<Page name='page'><Label name='terms' text='我已阅读并同意&lt;link=user>《用户协议》&lt;/link>' "
        "link='Note'/></Page>");
    Node& terms = stage["terms"].node;
    const Box area = terms.Area();
    const float middle = area.Centre().y;
    // Both taps reckon with characters 36 wide. This one lands near the first two, before the
    // link.
    stage.TapAt(stage.ui.ToScreen(terms, {area.min.x + 36, middle}));
    EXPECT_EQ(Log(), "");
    // The label fills the page and starts at its left edge; the link begins with the eighth character.
    stage.TapAt(stage.ui.ToScreen(terms, {area.min.x + 36 * 9, middle}));
    EXPECT_EQ(Log(), "user ");
}

TEST_F(Widgets, AStillScreenCostsNothing) {
    std::string screen = "<Page name='page'><Grid cell='100 50' spacing='2' columns='10' anchor='fill'>";
    for (int i = 0; i < 100; ++i) screen += "<Button text='" + std::to_string(i) + "'/>";
    stage.ShowText(screen + "</Grid></Page>");
    // The first frames lay out and build what is new; counting starts only when the screen has
    // settled.
    for (int i = 0; i < 5; ++i) stage.Frame();
    const size_t before = AllocationCount();
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(AllocationCount(), before);
    // A reference, so the check at the end of the test reads the newest numbers.
    const InterfaceStatistics& cost = stage.ui.Statistics();
    EXPECT_EQ(cost.walks + cost.layouts + cost.meshes + cost.texts, 0u);

    // Motion and fading make no mesh, and the tree is not read again.
    stage["page"].node.GetOrAdd<CanvasGroup>();
    // Adding the group is itself a change to the tree and gets a frame of its own, so that only
    // alpha and scale are measured afterwards.
    stage.Frame();
    stage["page"].node.Get<CanvasGroup>()->SetAlpha(0.5f);
    stage["page"].node.SetScale(0.9f);
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(cost.walks + cost.layouts + cost.meshes + cost.texts, 0u);
}

TEST_F(Widgets, GreyAndDisabledReachWholeSubtrees) {
    stage.ShowText(R"(
        <Page name='page'><Node name='group' with='CanvasGroup'>
          <Button name='button' width='300' height='100' click='Note(click)'/>
        </Node></Page>)");
    auto& group = stage["group"].As<CanvasGroup>();
    group.SetInteractable(false);
    EXPECT_FALSE(stage["button"].Interactable());
    stage.Tap("button");
    // A tap aimed straight at the node is refused too, not only one that goes by a place on the
    // screen.
    EXPECT_FALSE(stage.ui.pointers.Tap(stage["button"].node));
    EXPECT_EQ(Log(), "");
    group.SetInteractable(true);
    stage.Tap("button");
    EXPECT_EQ(Log(), "click ");
}

TEST_F(Widgets, WhatCodeWritesOnAControlIsNoKeyEvenTheFirstTime) {
    // Every key now gives "looked up", so a text wrongly taken for a key would show at once.
    stage.application.Service<Theme>().UseTexts([](std::string_view) { return std::string("looked up"); });
    stage.ShowText("<Page name='page'><Button name='empty'/><Plate name='written' text='key'/></Page>");
    // One control has no text before the first SetText, the other has shown a key already; both
    // must take the name literally.
    for (Control* control : {stage["empty"].node.Get<Control>(), stage["written"].node.Get<Control>()}) {
        control->SetText("a player's name");
        EXPECT_EQ(control->FaceLabel()->ShownText(), "a player's name");
    }
}

TEST_F(Widgets, TextsFollowTheLanguageAlsoHiddenOnes) {
    stage.ShowText(
        "<Page name='page'><Label name='a' text='骨直'/><Label name='own' font='Noto Sans CJK SC' text='骨直'/><Label "
        "name='hidden' active='false' text='骨直'/></Page>");
    stage.application.Service<Theme>().UseFont("Noto Sans CJK TC");
    stage.Frame();
    stage.Frame();
    // The label with a font of its own is laid out again as well, but keeps that font, as checked
    // below.
    EXPECT_EQ(stage.ui.Statistics().texts, 2u) << "not the hidden one";
    EXPECT_EQ(stage["a"].As<Label>().Placed().LookAt(0).font, "Noto Sans CJK TC");
    EXPECT_EQ(stage["own"].As<Label>().Placed().LookAt(0).font, "Noto Sans CJK SC");
    Node& hidden = *stage.Scene().FindDeep("hidden");
    // The hidden label catches up when it appears, and it alone: one text, not three.
    hidden.SetActive(true);
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(stage.ui.Statistics().texts, 1u);
    EXPECT_GT(stage.ui.Statistics().meshes, 0u);
}

// A child with the phone: whatever is tapped, dragged and typed, nothing throws and nothing is lost.
TEST(Gallery, BearsAnyTouch) {
    for (const char* page :
         {"gallery", "gallery-buttons", "gallery-controls", "gallery-states", "gallery-texts", "gallery-figures"}) {
        // Declared before the stage, so that it also hears what is logged while the page is built.
        LogCapture log;
        InterfaceStage stage;
        Node& shown = stage.Show(page);
        // A second copy under the same parent, so that one can be destroyed midway while the other
        // goes on being touched.
        Node& twin = Copy(shown, *shown.Parent());
        Pointers& pointers = stage.ui.pointers;
        // A fixed seed: a failure comes back with the same touches in the same order.
        Random random(7);
        const auto anywhere = [&] { return glm::vec2(random.Range(1080), random.Range(1920)); };
        // The steps are not matched to one another: fingers may move or lift without having come
        // down, and keys may arrive without a focused field.
        for (int i = 0; i < 400; ++i) {
            const int finger = random.Range(3);
            switch (random.Range(8)) {
                case 0:
                case 1:
                    pointers.Down(finger, anywhere());
                    break;
                case 2:
                case 3:
                    pointers.Move(finger, anywhere());
                    break;
                case 4:
                    pointers.Up(finger, anywhere());
                    break;
                case 5:
                    pointers.Cancel(finger);
                    break;
                case 6:
                    stage.ui.keyboard.Type("好a");
                    break;
                case 7:
                    stage.ui.keyboard.Press(static_cast<EditKey>(random.Range(8)), random.Chance(0.3));
                    break;
            }
            // Destroyed in the middle of it all, when fingers may still be down on it or one of
            // its fields may have the focus.
            if (i == 200) Destroy(random.Chance(0.5) ? twin : shown);
            // The points are still drawn from 1080 by 1920, so from here on some lie outside the
            // screen.
            if (i == 300) stage.ui.SetScreen({1920, 1080});
            // Not after every step, so that several events can also meet between two frames.
            if (random.Chance(0.7)) stage.Frame();
        }
        EXPECT_EQ(log.Count(Severity::Error, "a call failed"), 0u) << page;
        EXPECT_EQ(log.Count(Severity::Warning, "come to rest"), 0u) << page;
    }
}

TEST(BrokenContent, GivesOneErrorAndLeavesTheRest) {
    LogCapture log;
    InterfaceStage stage;
    // Drops what building the stage has logged, so that the counts below belong to this screen
    // alone.
    log.Clear();
    stage.ShowText(
        "<Column><Image name='a' sprite='ui/lost'/><Image name='b' sprite='ui/lost' height='40'/><Label name='c' "
        "textStyle='huge' text='字'/></Column>");
    stage.Frame();
    // Two images ask for the lost sprite, yet it is reported once.
    EXPECT_EQ(log.Count(Severity::Error, "\"ui/lost\""), 1u);
    EXPECT_EQ(log.Count(Severity::Error, "\"huge\""), 1u);
    EXPECT_EQ(log.Count(Severity::Error), 2u);
    // The label still gets a height, although its style does not exist.
    EXPECT_GT(stage["c"].Size().y, 30);
}

}  // namespace
