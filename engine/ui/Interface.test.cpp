/*
 * Tests the interface as a whole: screens are built from markup or by code, frames are run, and
 * the resulting sizes, pixels, draws and clicks are compared. The stage brings the application,
 * the screen and the finger. Most changes take effect with the next frame, while a new screen size
 * and LayoutNow act at once, and some tests rely on that difference. The later tests share a
 * fixture whose screen element logs the clicks.
 */
#include <gtest/gtest.h>

#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

#include "core/reflection/Template.h"
#include "graphics/Texture.h"
#include "ui/BeforeCamera.h"
#include "ui/Canvas.h"
#include "ui/CanvasCamera.h"
#include "ui/Layout.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

TEST(Canvas, KeepsTheLookOnEveryPhone) {
    // The wanted units are the pixels divided by one scale. For 1080 x 2400 the ratios to 1080 x
    // 1920 are 1 and 1.25, and the scale is the root of their product, 1.118, which gives 966 x
    // 2147. For 768 x 1024 they are 0.711 and 0.533; there the smaller one counts and the full
    // height of 1920 is kept.
    for (const auto [screen, units] : {std::pair{glm::vec2(1080, 1920), glm::vec2(1080, 1920)},
                                       {glm::vec2(720, 1280), glm::vec2(1080, 1920)},
                                       {glm::vec2(1080, 2400), glm::vec2(965.98f, 2146.63f)},
                                       {glm::vec2(768, 1024), glm::vec2(1440, 1920)}}) {
        InterfaceStage stage({.screen = screen});
        Node& node = stage.ShowText(
            "<Canvas name='root'><Image name='corner' anchor='topRight' width='10' height='10'/></Canvas>");
        (void)node;
        const Node& canvas = *stage.application.world.First<Canvas>()->node.FindDeep("canvas");
        EXPECT_NEAR(canvas.Size().x, units.x, 0.1f);
        EXPECT_NEAR(canvas.Size().y, units.y, 0.1f);
        glm::vec3 corners[4];
        stage["corner"].node.WorldCorners(corners);
        // Corner 2 is the upper right one. The image is anchored there, so it has to meet the
        // corner of the screen.
        EXPECT_NEAR(corners[2].x, screen.x, 0.01f) << "world units are pixels";
        EXPECT_NEAR(corners[2].y, screen.y, 0.01f);
        // No frame is run after turning the screen: SetScreen fits the canvases before it returns.
        stage.ui.SetScreen({screen.y, screen.x});
        stage["corner"].node.WorldCorners(corners);
        EXPECT_NEAR(corners[2].x, screen.y, 0.01f) << "turned";
    }
}

TEST(Canvas, KeepsFreeOfNotchesAndBars) {
    InterfaceStage stage({.screen = {720, 1280}});
    // At 720 pixels for 1080 units a pixel is 1.5 units. The 80 at the top become 120, so the safe
    // part ends at 1800, and the 40 at the bottom become 60.
    stage.ui.SetScreen({720, 1280}, {.top = 80, .bottom = 40});
    stage.ShowText(
        "<Image name='background'><Node name='safe' with='SafeArea'><Image name='bar' anchor='topFill' "
        "height='96'/></Node></Image>");
    EXPECT_EQ(stage["background"].Size(), glm::vec2(1080, 1920));
    EXPECT_EQ(stage["safe"].Place().max.y, 1800);
    EXPECT_EQ(stage["safe"].Place().min.y, 60);
    // The new insets replace the old ones. Top and bottom are free again, so the width alone
    // shrinks.
    stage.ui.SetScreen({1280, 720}, {.left = 80});
    EXPECT_FLOAT_EQ(stage["safe"].Size().y, stage["background"].Size().y) << "turned: the notch is at the side now";
    EXPECT_LT(stage["safe"].Size().x, stage["background"].Size().x);
}

TEST(Canvas, IsDrawnIntoATextureByACameraOfItsOwn) {
    InterfaceStage stage({.draws = true});
    stage.ShowText(
        "<Image color='#0000FF'><RawImage name='shown' anchor='bottomRight' width='400' height='400'/></Image>");
    // Added to the scene beside the shown screen. It can be seen solely through the texture of its
    // camera.
    Node& apart = stage.Scene().AddChild("apart", Node::Shape::Rectangle);
    const auto& camera = apart.Add<CanvasCamera>();
    Node& red = apart.AddChild("red", Node::Shape::Rectangle);
    red.Stretch(0, 0, 540, 960);  // the upper left quarter
    red.Add<Image>().SetColor(Color::Hex(0xFF0000));
    stage["shown"].As<RawImage>().SetTexture(camera.Picture());

    // The image of 400 x 400 fills the columns from 680 and the rows from 1520, counted from the
    // top. (780, 1620) is a quarter of the way in from its upper left and falls on red; (980,
    // 1820) is three quarters in, where the texture is clear and the blue behind it shows.
    const Bitmap picture = stage.Screenshot();
    EXPECT_EQ(picture.At(780, 1620), Color::Hex(0xFF0000));
    EXPECT_EQ(picture.At(980, 1820), Color::Hex(0x0000FF)) << "where nothing is drawn the texture is clear";
    EXPECT_EQ(picture.At(100, 100), Color::Hex(0x0000FF)) << "and nothing of it is on the screen itself";
    // Touches count from the bottom of the screen, so this is the upper left, where the red
    // quarter would be if its canvas were on the screen.
    EXPECT_NE(stage.ui.pointers.TopAt({100, 1800}), &red);
}

TEST(Canvas, FollowsItsCameraAndIsDrawnInItsPartOfTheScreen) {
    InterfaceStage stage({.draws = true});
    auto& camera = stage.Scene().AddChild("camera").Add<Camera>();
    camera.isMain = camera.orthographic = true;
    Node& node = stage.Scene().AddChild("world", Node::Shape::Rectangle);
    node.Add<BeforeCamera>();
    Node& red = node.AddChild("red", Node::Shape::Rectangle);
    red.Stretch();
    red.Add<Image>().SetColor(Color::Hex(0xFF0000));
    // Checked before any frame has run, so adding the component must have fitted the node already.
    EXPECT_NEAR(node.Size().y * node.Scale().y, 10, 1e-3) << "as high as the camera's view, at once";

    // Unlike the first fit, following the camera takes a frame.
    camera.node.SetPosition({7, 0, 0});
    // The left half of the screen ends at column 540, between the two pixels compared below.
    camera.viewport = {{0, 0}, {0.5f, 1}};
    stage.Frame();
    EXPECT_NEAR(node.WorldPosition().x, 7, 1e-3);
    const Bitmap picture = stage.Screenshot();
    EXPECT_EQ(picture.At(500, 900), Color::Hex(0xFF0000));
    EXPECT_NE(picture.At(580, 900), Color::Hex(0xFF0000));
}

TEST(Canvas, StandsBeforeACamera) {
    InterfaceStage stage;
    Node& node = stage.Scene().AddChild("world", Node::Shape::Rectangle);
    auto& canvas = node.Add<Canvas>();
    canvas.space = CanvasSpace::Camera;
    canvas.planeDistance = 10;
    const Rect viewport{{0, 960}, {1080, 1920}};  // the upper half of the screen
    // The proportions are those of the viewport, 1080 to 960, so the view is not distorted.
    const glm::mat4 view = glm::perspective(1.0f, 1080.0f / 960, 0.1f, 100.0f) *
                           glm::lookAt(glm::vec3(3, 2, 5), glm::vec3(0), glm::vec3(0, 1, 0));
    canvas.SetView(view, viewport);
    // Two opposite corners and a point inside, each taken from the node to the screen and back
    // again. Errors in one direction would show in the first comparison, errors in the other in
    // the second.
    for (const glm::vec2 share : {glm::vec2(0, 0), glm::vec2(1, 1), glm::vec2(0.25f, 0.5f)}) {
        const glm::vec2 seen = stage.ui.ToScreen(node, node.Area().At(share)), wanted = viewport.At(share);
        EXPECT_NEAR(seen.x, wanted.x, 0.1f) << "fills the camera's view";
        EXPECT_NEAR(seen.y, wanted.y, 0.1f);
        glm::vec2 back;
        ASSERT_TRUE(stage.ui.ToLocal(node, wanted, back));
        EXPECT_NEAR(back.x, node.Area().At(share).x, 0.1f);
    }
    // Tilted in the world, it is touched where it is seen.
    canvas.space = CanvasSpace::World;
    node.SetRotation(glm::quat(glm::vec3(0.3f, 0.5f, 0.2f)));
    node.SetScale(0.002f);
    Node& button = node.AddChild("button", Node::Shape::Rectangle);
    button.Add<Button>();
    button.SetAnchoredPosition({200, 300});
    stage.Frame();
    // The stage's frame has written the button into the order, and the screen place comes from the
    // tilted matrix, so this fails if hits ignored the rotation.
    EXPECT_EQ(stage.ui.pointers.TopAt(stage.ui.ToScreen(button, {0, 0})), &button);
    // 80 units above its middle is past the button's edge, and the canvas has nothing else there
    // to touch.
    EXPECT_EQ(stage.ui.pointers.TopAt(stage.ui.ToScreen(button, {0, 80})), nullptr);
}

TEST(Interface, NeedsDrawingOnlyWhenThePictureWouldBeAnother) {
    InterfaceStage stage({.screen = {108, 192}, .draws = true});
    stage.ShowText(
        "<Column name='all' with='CanvasGroup GreyOut'><Label name='words' text='你好'/><Image width='100' "
        "height='100'/>"
        "<RawImage name='film' width='100' height='100'/>"
        "<Image name='mist' material='MusicSword/UI/NoiseBG' width='100' height='100' active='false'/></Column>");
    Node& all = stage["all"].node;
    const auto film = Texture::Solid(Color::Hex(0));
    stage["film"].As<RawImage>().SetTexture(film);
    // Counts how many of five frames had to be drawn.
    const auto framesDrawn = [&] {
        int drawn = 0;
        for (int frame = 0; frame < 5; ++frame) stage.Frame(), drawn += stage.DrawIfChanged();
        return drawn;
    };
    // Showing the screen takes some draws of its own. They are made here and not counted.
    framesDrawn();
    EXPECT_EQ(framesDrawn(), 0);
    // Every kind of change has to give exactly one new picture, followed by four frames of rest.
    // The label is destroyed last because the first change still needs it.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"text", [&] { stage["words"].As<Label>().SetText("再见"); }},
        {"place", [&] { all.SetAnchoredPosition({5, 0}); }},
        {"alpha", [&] { all.Get<CanvasGroup>()->SetAlpha(0.5f); }},
        {"material", [&] { all.Get<GreyOut>()->SetAmount(0.5f); }},
        {"pixels", [&] { film->Write({0, 0}, Bitmap({1, 1}, Color::Hex(0xFFFFFF))); }},
        {"node", [&] { Destroy(stage["words"].node); }}};
    for (const auto& [what, change] : changes) {
        change();
        EXPECT_EQ(framesDrawn(), 1) << what;
    }
    all.Get<GreyOut>()->SetAmount(0);
    // Hidden until now, as its moving shader would have spoilt the counts above.
    all.Find("mist")->SetActive(true);
    int drawn = 0;
    // Twelve times five frames make 60. About 15 draws mean that such a shader is redrawn on every
    // fourth frame and not on each.
    for (int part = 0; part < 12; ++part) drawn += framesDrawn();
    EXPECT_NEAR(drawn, 15, 1) << "a shader that moves with the time, a second long";
}

TEST(Interface, RestsWhileOnlyWhatIsCoveredOrPleasesMoves) {
    InterfaceStage stage({.screen = {108, 192}, .draws = true});
    stage.ShowText(
        "<Node anchor='fill'><Node name='town' anchor='fill' with='CanvasGroup'>"
        "<Image name='cloud' color='sand' width='90' height='90' Drift.speed='30'/><Label name='gold' text='1'/></Node>"
        "<Image name='page' color='sky' anchor='fill' with='CanvasGroup' active='false'/></Node>");
    Node &town = stage["town"].node, &page = *town.Parent()->Find("page");
    const auto framesDrawnOfSixty = [&] {
        int drawn = 0;
        for (int frame = 0; frame < 60; ++frame) stage.Frame(), drawn += stage.DrawIfChanged();
        return drawn;
    };
    // Gets the draws of the first frames out of the way, so that `drifting` holds the cloud's
    // motion alone.
    framesDrawnOfSixty();
    const int drifting = framesDrawnOfSixty();
    EXPECT_LE(drifting, 15);
    // Ten units make a pixel on a screen of 108, so a second of drifting moves the cloud by 3
    // pixels. The lower bound shows that it moves at all.
    EXPECT_GE(drifting, 2) << "30 units are 3 pixels here";

    // The flag stops the calm motion but not the drawing of the town, as the changed label shows
    // next.
    town.Get<CanvasGroup>()->covered = true;
    EXPECT_EQ(framesDrawnOfSixty(), 0) << "below a window the cloud stands still";
    stage["gold"].As<Label>().SetText("2");
    EXPECT_EQ(framesDrawnOfSixty(), 1) << "but what the player is told is seen at once";

    town.Get<CanvasGroup>()->covered = false;
    page.SetActive(true);
    // The one draw is for the page itself. From then on it hides the drifting cloud.
    EXPECT_EQ(framesDrawnOfSixty(), 1) << "a page that fills the screen leaves nothing to see below it";
    stage["gold"].As<Label>().SetText("1");
    // A label that changes below the full page gives the same picture, so nothing is drawn.
    EXPECT_EQ(framesDrawnOfSixty(), 0);
    // At 0.9 the page lets the town through, and what moves there counts again.
    page.Get<CanvasGroup>()->SetAlpha(0.9f);
    EXPECT_GE(framesDrawnOfSixty(), drifting) << "it fades, and the town shows";
}

TEST(Interface, LetsGoOfAPictureThatWasTakenFromAHiddenImage) {
    InterfaceStage stage;
    stage.ShowText("<Image name='portrait' width='100' height='100'/>");
    Image& image = stage["portrait"].As<Image>();
    auto texture = Texture::Blank({4, 4}, 4);
    // Watches without owning. The texture is then moved into the sprite, so the test itself does
    // not keep it alive.
    const std::weak_ptr watched = texture;
    image.SetSprite(std::make_shared<Sprite>(Sprite{.texture = std::move(texture), .size = {4, 4}}));
    stage.Frame();
    // Hidden first and emptied afterwards: the image is not built while it is hidden, so its old
    // texture has to be taken out of its draw items separately.
    image.node.SetActive(false);
    image.SetSprite(SpriteRef());
    // That happens in the refresh of a frame, not in SetSprite.
    stage.Frame();
    EXPECT_TRUE(watched.expired());
}

TEST(Layout, CatchesUpWithATextThatChangedWhileItWasHidden) {
    InterfaceStage stage;
    stage.ShowText("<Row name='row' anchor='topLeft' width='600'><Label name='words' text='你好'/></Row>");
    const Seen row = stage["row"], words = stage["words"];
    const float before = words.Size().x;
    // The text grows while its row is out of the tree's active part, where no layout runs. The row
    // must remember that it is due and catch up in the frame that shows it again.
    row.node.SetActive(false);
    words.As<Label>().SetText("你好你好");
    stage.Frame();
    row.node.SetActive(true);
    stage.Frame();
    // Twice the characters, so about twice the width; the 2 units leave room for rounding.
    EXPECT_NEAR(words.Size().x, 2 * before, 2);
}

TEST(Layout, GivesTheFirstScreenItsSizesToo) {
    InterfaceStage stage;
    stage.ShowText(R"(<Node anchor="fill"><WaitingSign name="clock" anchor="center"/></Node>)");
    // The test runs no frame of its own, so the size has to be right as soon as the screen is
    // shown.
    EXPECT_EQ(stage["clock"].node.Size().x, WaitingSign::PageSize);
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
    // The tallest member has 80, and the padding adds 10 above and below.
    EXPECT_EQ(row.Size().y, 100);
    EXPECT_EQ(Seen(*row.Find("fixed")).Place().min, glm::vec2(20, 10));
    // From 600 go the padding of 20 on both sides, two gaps of 30, the fixed 100 and the words.
    // With words of 68 wide, 332 are left. The fourth image is ignored by the row and takes
    // neither a gap nor room.
    EXPECT_NEAR(stage["rest"].Size().x, 600 - 40 - 60 - 100 - words, 0.01f);
    EXPECT_EQ(stage["rest"].Size().y, 80) << "without a size of its own it fills the row";
    // Its anchor places it in the row's own corner, outside the padding.
    EXPECT_EQ(Seen(*row.Find("apart")).Place().max, glm::vec2(600, 100));

    stage["words"].As<Label>().SetText("你好，世界");
    // Two characters became five. LayoutNow gives the label its new width without waiting for a
    // frame.
    stage.ui.LayoutNow(row);
    EXPECT_GT(stage["words"].Size().x, words * 2) << "at once when asked";
    // The words move up to the left padding, and the gap behind the hidden image goes with it.
    row.Find("fixed")->SetActive(false);
    stage.Frame();
    EXPECT_EQ(Seen(*row.Find("words")).Place().min.x, 20) << "what is gone leaves its place";
}

TEST(Layout, GrowsAroundWrappedTextAndInnerGroups) {
    InterfaceStage stage;
    stage.ShowText(R"(
        <Column name='card' anchor='top' width='400' padding='gap'>
          <Label name='text' text='一二三四五六七八九十一二三四五六七八九十'/>
          <Row name='inner' spacing='10'><Image name='a' width='50' height='60'/><Image name='b' width='50' height='30'/></Row>
          <Grid name='grid' cell='80 40' spacing='10' columns='3'><Image/><Image/><Image/><Image name='last'/></Grid>
        </Column>)");
    // The padding `gap` is 24, so 400 leave 352 for the content. The text breaks into three lines
    // of 54 there.
    EXPECT_EQ(stage["text"].Size().x, 352);
    EXPECT_EQ(stage["text"].Size().y, 3 * 54);
    EXPECT_EQ(stage["inner"].Size().y, 60);
    // Four cells in three columns need two lines: 2 * 40 and a gap of 10.
    EXPECT_EQ(stage["grid"].Size().y, 90);
    // The padding above and below, then the text, the inner row and the grid, 360 in all. The
    // column has no spacing.
    EXPECT_EQ(stage["card"].Size().y, 48 + 162 + 60 + 90);
    // A full line is 3 * 80 + 2 * 10 = 260 wide, so the grid starts 46 from the left. The single
    // cell of the second line stands at that same 46 and is not centred by itself.
    EXPECT_EQ(stage["last"].Place().min, glm::vec2((352 - 260) / 2, 0)) << "lines are centred as a whole";
    // SetSize takes both sides, so the old height is passed along. The column replaces it: with
    // 800 for the text the sum drops from 360 to 252.
    stage["card"].node.SetSize({848, stage["card"].Size().y});
    stage.Frame();
    EXPECT_EQ(stage["card"].Size().y, 48 + 54 + 60 + 90) << "wider, so one line is enough";
}

// Collects the clicks of a screen in their order. Note is described, so the markup can name it, as
// in click='Note(low)'.
class Screen : public Element {
public:
    std::string log;
    void Note(const std::string& what) { log += what + " "; }
    DESCRIBE(Screen, Element, Note)
};

struct Touches : testing::Test {
    InterfaceStage stage;
    // Registered before any test shows its markup, which uses the class as a tag.
    Touches() { stage.application.types.Add<Screen>(""); }
    // A reference to the log itself, so the tests can clear it between two steps.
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
    // All three buttons are centred at (540, 960), and `top` with its order of 45 takes the first
    // tap. 80 to the right is past its half width of 50 but within the 100 of `high`, whose
    // picture passes the click on to it. 130 to the right leaves `low` alone. The veil fills the
    // screen but lies below them with -5.
    stage.Tap("low").TapAt({540 + 80, 960}).TapAt({540 + 130, 960});
    EXPECT_EQ(Log(), "top high low ");
    Log().clear();
    // Above the 45 of `top`, so the veil takes every touch, though it has nothing to click.
    stage["veil"].node.Get<Canvas>()->SetOrder(50);
    stage.Tap("low");
    EXPECT_EQ(Log(), "") << "the veil is above all now";
    // The veil stays on top but lets touches through to what is below.
    stage["veil"].node.Add<CanvasGroup>().takesHits = false;
    stage.Tap("low");
    EXPECT_EQ(Log(), "top ");
    Log().clear();
    stage["top"].node.SetActive(false);
    // Moved before `low` among its siblings, so `low` is now drawn over it and gets the tap in the
    // middle.
    stage["high"].node.SetPlace(0);
    stage.Tap("low");
    EXPECT_EQ(Log(), "low ") << "later siblings are above";
}

TEST_F(Touches, StopAtMasksButNotAtThoseOfOtherCanvases) {
    stage.ShowText(R"(
        <Screen name='screen'><Node name='view' width='200' height='200' with='ClipMask'>
          <Button name='wide' width='600' height='100' click='Note(wide)'/>
          <Button name='free' y='400' width='300' height='100' Canvas.order='3' click='Note(free)'/>
        </Node></Screen>)");
    // The mask is 200 wide and ends 100 from the middle. The button reaches 300 but is hit at 90
    // and not at 110, so one `wide` is logged. `free` lies wholly outside the mask and can be
    // tapped, because its order gives it a turn of its own.
    stage.TapAt({540 + 90, 960}).TapAt({540 + 110, 960}).Tap("free");
    EXPECT_EQ(Log(), "wide free ");
}

TEST_F(Touches, ArePolledWithWhoTookThem) {
    using Phase = Pointers::Phase;
    stage.ShowText("<Screen name='screen'><Button name='button' width='300' height='100'/></Screen>");
    // Writes every pointer as its number, a sign for its phase (+ began, - ended, = otherwise) and
    // a ! if something took it.
    const auto list = [&] {
        std::string all;
        for (const auto& pointer : stage.ui.pointers.All())
            all += std::to_string(pointer.id) +
                   (pointer.phase == Phase::Began   ? "+"
                    : pointer.phase == Phase::Ended ? "-"
                                                    : "=") +
                   (pointer.taken ? "!" : "") + " ";
        return all;
    };
    Pointers& pointers = stage.ui.pointers;
    // All four events come before the first frame, yet none may be lost. They are spread out: the
    // first frame shows the tap's beginning, the second its end together with the beginning of the
    // other finger, the third the movement.
    pointers.Down(0, {540, 960});
    pointers.Up(0, {540, 960});  // a quick tap, both within one frame
    pointers.Down(1, {10, 10});
    pointers.Move(1, {20, 30});  // a flick
    stage.Frame();
    EXPECT_EQ(list(), "0+! ");
    stage.Frame();
    // The second finger has no ! because (10, 10) is far from the button in the middle.
    EXPECT_EQ(list(), "0-! 1+ ");
    EXPECT_EQ(pointers.All()[1].position, glm::vec2(10, 10)) << "it begins where the finger came down";
    stage.Frame();
    EXPECT_EQ(list(), "1= ");
    EXPECT_EQ(pointers.All()[0].position, glm::vec2(20, 30));
    EXPECT_EQ(pointers.All()[0].delta, glm::vec2(10, 20));
    pointers.Up(1, {20, 30});
    // One frame reports the end, and after the next the pointer is gone from the list.
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(list(), "");
}

TEST_F(Touches, ClickOnlyWhatCanBeClickedAtTheEnd) {
    stage.ShowText(R"(
        <Screen name='screen'>
          <Button name='button' width='300' height='100' click='Note(click)'/>
          <Image name='cover' anchor='fill' active='false'/>
        </Screen>)");
    // Presses the button, does something while the finger is down, lifts it and returns what was
    // logged. The result is a copy, so the next press may clear the log.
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
    // Each step undoes its change before the next one, so that a missing click has a single cause.
    button.SetInteractable(true);
    // The cover comes later among the siblings and fills the screen, so at the end the finger is
    // over it and no longer over the button.
    EXPECT_EQ(press([&] { stage.Scene().FindDeep("cover")->SetActive(true); }), "") << "covered meanwhile";
    stage["cover"].node.SetActive(false);
    EXPECT_EQ(press([&] { button.node.SetActive(false); }), "");
    button.node.SetActive(true);
    // Needs no finger. The log was left empty by the press before, so it holds this click alone.
    EXPECT_TRUE(stage.ui.pointers.Tap(button.node));
    EXPECT_EQ(Log(), "click ") << "by code";
    auto& group = stage["screen"].node.Add<CanvasGroup>();
    // The lock comes after the press and still prevents the click, so it is looked at when the
    // finger lifts.
    EXPECT_EQ(press([&] { group.locked = true; }), "") << "the screen began to move";
    EXPECT_TRUE(stage["button"].Interactable()) << "and looks as before";
}

}  // namespace
