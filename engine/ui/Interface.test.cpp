#include <gtest/gtest.h>

#include "core/Template.h"
#include "ui/Canvas.h"
#include "ui/Control.h"
#include "ui/Image.h"
#include "ui/Layout.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

Box Place(const Node& node) {  // in its parent's space, from the lower left corner
    const glm::vec2 corner = glm::vec2(node.Position()) + node.Area().min - node.Parent()->Area().min;
    return {corner, corner + node.Size()};
}

TEST(Canvas, KeepsTheLookOnEveryPhone) {
    for (const auto [screen, units] : {std::pair{glm::vec2(1080, 1920), glm::vec2(1080, 1920)},
                                       {glm::vec2(720, 1280), glm::vec2(1080, 1920)},
                                       {glm::vec2(1080, 2400), glm::vec2(965.98f, 2146.63f)}}) {
        InterfaceStage stage({.screen = screen});
        Node& node = stage.ShowText("<Canvas name='root'><Image name='corner' anchor='topRight' width='10' height='10'/></Canvas>");
        (void)node;
        const Node& canvas = *stage.application.world.First<Canvas>()->node.FindDeep("canvas");
        EXPECT_NEAR(canvas.Size().x, units.x, 0.1f);
        EXPECT_NEAR(canvas.Size().y, units.y, 0.1f);
        glm::vec3 corners[4];
        stage["corner"].node.WorldCorners(corners);
        EXPECT_NEAR(corners[2].x, screen.x, 0.01f) << "world units are pixels";
        EXPECT_NEAR(corners[2].y, screen.y, 0.01f);
        stage.ui.SetScreen({screen.y, screen.x});
        stage["corner"].node.WorldCorners(corners);
        EXPECT_NEAR(corners[2].x, screen.y, 0.01f) << "turned";
    }
}

TEST(Layout, SharesARowAndFollowsItsTexts) {
    InterfaceStage stage;
    stage.ShowText(R"(
        <Row name='row' anchor='topLeft' width='600' padding='20 10' spacing='30'>
          <Image name='fixed' width='100' height='80'/>
          <Label name='words' textStyle='label' text='你好'/>
          <Image name='rest' LayoutSize.growX='1'/>
          <Image name='apart' anchor='topRight' width='7' height='7' LayoutSize.ignore='true'/>
        </Row>)");
    Node& row = stage["row"].node;
    const float words = stage["words"].Size().x;
    EXPECT_NEAR(words, 68, 2);
    EXPECT_EQ(row.Size().y, 100);
    EXPECT_EQ(Place(*row.Find("fixed")).min, glm::vec2(20, 10));
    EXPECT_NEAR(stage["rest"].Size().x, 600 - 40 - 60 - 100 - words, 0.01f);
    EXPECT_EQ(stage["rest"].Size().y, 80) << "without a size of its own it fills the row";
    EXPECT_EQ(Place(*row.Find("apart")).max, glm::vec2(600, 100));

    stage["words"].As<Label>().SetText("你好，世界");
    stage.ui.LayoutNow(row);
    EXPECT_GT(stage["words"].Size().x, words * 2) << "at once when asked";
    row.Find("fixed")->SetActive(false);
    stage.Frame();
    EXPECT_EQ(Place(*row.Find("words")).min.x, 20) << "what is gone leaves its place";
}

TEST(Layout, GrowsAroundWrappedTextAndInnerGroups) {
    InterfaceStage stage;
    stage.ShowText(R"(
        <Column name='card' anchor='top' width='400' padding='gap'>
          <Label name='text' text='一二三四五六七八九十一二三四五六七八九十'/>
          <Row name='inner' spacing='10'><Image name='a' width='50' height='60'/><Image name='b' width='50' height='30'/></Row>
          <Grid name='grid' cell='80 40' spacing='10' columns='3'><Image/><Image/><Image/><Image name='last'/></Grid>
        </Column>)");
    EXPECT_EQ(stage["text"].Size().x, 352);
    EXPECT_EQ(stage["text"].Size().y, 3 * 54);
    EXPECT_EQ(stage["inner"].Size().y, 60);
    EXPECT_EQ(stage["grid"].Size().y, 90);
    EXPECT_EQ(stage["card"].Size().y, 48 + 162 + 60 + 90);
    EXPECT_EQ(Place(stage["last"].node).min, glm::vec2((352 - 260) / 2, 0)) << "lines are centred as a whole";
    stage["card"].node.SetSize({848, stage["card"].Size().y});
    stage.Frame();
    EXPECT_EQ(stage["card"].Size().y, 48 + 54 + 60 + 90) << "wider, so one line is enough";
}

class Screen : public Element {
public:
    std::string log;
    void Note(const std::string& what) { log += what + " "; }
    DESCRIBE(Screen, Element, Note)
};

struct Touches : testing::Test {
    InterfaceStage stage;
    Touches() { stage.application.types.Add<Screen>(""); }
    std::string& Log() { return stage["screen"].As<Screen>().log; }
};

TEST_F(Touches, MeetWhatIsDrawnOnTop) {
    stage.ShowText(R"(
        <Screen name='screen'>
          <Button name='low' width='300' height='300' click='Note(low)'/>
          <Button name='high' width='200' height='200' click='Note(high)'><Image name='picture' anchor='fill'/></Button>
          <Node name='window' anchor='fill'>
            <Image name='veil' anchor='fill' Canvas.order='-5'/>
          </Node>
          <Button name='top' width='100' height='100' click='Note(top)' Canvas.order='45'/>
        </Screen>)");
    stage.Tap("low").TapAt({540 + 80, 960}).TapAt({540 + 130, 960});
    EXPECT_EQ(Log(), "top high low ");
    Log().clear();
    stage["veil"].node.Get<Canvas>()->SetOrder(50);
    stage.Tap("low");
    EXPECT_EQ(Log(), "") << "the veil is above all now";
    stage["veil"].node.Add<CanvasGroup>().takesHits = false;
    stage.Tap("low");
    EXPECT_EQ(Log(), "top ");
    Log().clear();
    stage["top"].node.SetActive(false);
    stage["high"].node.SetPlace(0);
    stage.Tap("low");
    EXPECT_EQ(Log(), "low ") << "later siblings are above";
}

TEST_F(Touches, ClickOnlyWhatCanBeClickedAtTheEnd) {
    stage.ShowText(R"(
        <Screen name='screen'>
          <Button name='button' width='300' height='100' click='Note(click)'/>
          <Image name='cover' anchor='fill' active='false'/>
        </Screen>)");
    const auto press = [&](auto&& meanwhile) {
        Log().clear();
        stage.PressDown("button");
        meanwhile();
        stage.LiftUp();
        return Log();
    };
    auto& button = stage["button"].As<Button>();
    EXPECT_EQ(press([&] { stage.Run(3); }), "click ") << "however long it took";
    EXPECT_EQ(press([&] { button.SetInteractable(false); }), "");
    button.SetInteractable(true);
    EXPECT_EQ(press([&] { stage.Scene().FindDeep("cover")->SetActive(true); }), "") << "covered meanwhile";
    stage["cover"].node.SetActive(false);
    EXPECT_EQ(press([&] { button.node.SetActive(false); }), "");
    button.node.SetActive(true);
    EXPECT_TRUE(stage.ui.pointers.Tap(button.node));
    EXPECT_EQ(Log(), "click ") << "by code";
    auto& group = stage["screen"].node.Add<CanvasGroup>();
    EXPECT_EQ(press([&] { group.locked = true; }), "") << "the screen began to move";
    EXPECT_TRUE(stage["button"].Interactable()) << "and looks as before";
}

}  // namespace
