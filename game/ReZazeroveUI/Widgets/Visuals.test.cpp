/*
 * Checks the visual widgets by what can be observed from outside: returned colours and boxes, the
 * shown sprite or pixels, and the objects reported as chosen. Most tests build an InterfaceStage,
 * fill it from markup or with hand-made nodes, let time pass with Frame or Run, and then read the
 * components back. Nothing moves between those calls, so a test has to advance the stage before it
 * looks at anything that depends on time. Where a message is part of the behaviour, a LogCapture
 * is created before the call that logs it.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "ReZazerove/EventCenter.h"
#include "ReZazeroveUI/Widgets/Animators.h"
#include "ReZazeroveUI/Widgets/CameraComponents.h"
#include "ReZazeroveUI/Widgets/ElementTag.h"
#include "ReZazeroveUI/Widgets/MainColorExtractor.h"
#include "ReZazeroveUI/Widgets/NoiseTextureGenerator.h"
#include "core/Log.h"
#include "core/maths/Euler.h"
#include "graphics/Texture.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"
#include "storage/Files.h"
#include "ui/Sprites.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

// ---- Colours

Color MainColor(const Bitmap& picture) {
    // The texture is a temporary that lives until the end of this statement, so the raw pointer is
    // valid for the whole call and must not be kept.
    return MainColorExtractor::GetMainColorFromTexture(Texture::FromBitmap(picture).get());
}
// Each colour channel may be off by less than 2, which leaves room for rounding in a conversion.
// Alpha is not compared.
bool Alike(Color a, Color b) {
    return std::abs(a.red - b.red) < 2 && std::abs(a.green - b.green) < 2 && std::abs(a.blue - b.blue) < 2;
}

TEST(MainColors, TheMiddleCountsThenTheWholeThenTheAverage) {
    LogCapture log;
    const Color white = Color::Hex(0xFFFFFF), red = Color::Hex(0xFF0000), blue = Color::Hex(0x2030C0);
    // Pure red comes back paler and grey comes back tinted. 0x1A is about a tenth of 0xFF, a
    // saturation of 0.9, and 0x66 is about four fifths of 0x80, a saturation of 0.2.
    EXPECT_TRUE(Alike(MainColor(Bitmap({100, 100}, red)), Color::Hex(0xFF1A1A)));
    EXPECT_TRUE(Alike(MainColor(Bitmap({100, 100}, Color::Hex(0x808080))), Color::Hex(0x806666)));
    // Pixels without any alpha do not count, so a picture made of nothing else gives white, not
    // its hidden red.
    EXPECT_EQ(MainColor(Bitmap({100, 100}, Color::Hex(0xFF0000, 0))), white);
    EXPECT_TRUE(Alike(MainColor(Bitmap({3, 2}, red)), Color::Hex(0xFF1A1A)))
        << "smaller than the middle that is looked at";
    EXPECT_EQ(MainColorExtractor::GetMainColorFromTexture(nullptr), white);
    EXPECT_EQ(log.Count(Severity::Error, "Texture is null!"), 1u);

    // The hole covers 30 to 59 both ways, the middle ninth of the picture. Only the blue frame is
    // left to find, with 0xC0 blue against 0x20 red.
    Bitmap framed({90, 90}, blue);
    for (int y = 30; y < 60; ++y)
        for (int x = 30; x < 60; ++x) framed.Set(x, y, Color::Hex(0x000000, 0));
    EXPECT_GT(MainColor(framed).blue, MainColor(framed).red * 2) << "an empty middle says nothing";
    EXPECT_GT(MainColorExtractor::GetMainColorFast(Texture::FromBitmap(framed).get()).blue, 100);
}

// ---- Cameras

TEST(Cameras, AWidePictureIsNarrowedAndShowsTheWantedWidth) {
    // At a height of 1000 an aspect of 0.5 allows a width of 500, and the 500 left over are split
    // evenly, so the box runs from 250 to 750.
    const Box square{{0, 0}, {1000, 1000}};
    EXPECT_EQ(CameraWidthController::CalcMinAspectViewport(square, 0.5f), (Box{{250, 0}, {750, 1000}}));
    // 500 by 1000 has exactly the wanted aspect and keeps its width.
    EXPECT_EQ(CameraWidthController::CalcMinAspectViewport({{0, 0}, {500, 1000}}, 0.5f).Size().x, 500);
    // A wanted aspect of 0 would leave no width at all, and a height of 0 would do the same in the
    // next check. Both end at a width of 10.
    EXPECT_EQ(CameraWidthController::CalcMinAspectViewport(square, 0).Size().x, 10);
    EXPECT_EQ(CameraWidthController::CalcMinAspectViewport({{0, 0}, {10, 0}}, 0.5f).Size().x, 10);

    LogCapture log;
    InterfaceStage stage;
    stage.application.Service<Scenery>().SetScreen({1500, 2000});
    Node& node = stage.Scene().AddChild("camera");
    auto& camera = node.Add<Camera>();
    auto& width = node.Add<CameraWidthController>();
    stage.Frame();
    // The controller's own default aspect is at work here: 1000 of 1500 pixels remain at a height
    // of 2000, with 250 on each side. One bar is therefore a sixth of the whole letterbox.
    EXPECT_EQ(camera.Pixels(), (Rect{{250, 0}, {1250, 2000}}));
    EXPECT_EQ(stage["letterbox/left"].Size().x * 6, stage["letterbox"].Size().x);
    // A width of 10 in a picture half as wide as high means 20 units of height. Half of that, seen
    // from a distance of 10, is the tangent of 45 degrees, so the full angle is 90.
    width.SetCameraWidth(10, 10);
    EXPECT_NEAR(camera.fieldOfView, 90, 0.01f) << "half as wide as high";
    width.SetCameraWidth(10);
    EXPECT_EQ(log.Count(Severity::Warning, "透视相机需要一个正的距离"), 1u);
    // With a fully transparent colour the bars are not shown, but it takes a frame for the change
    // to be picked up.
    width.letterboxColor = Color::Hex(0, 0);
    stage.Frame();
    EXPECT_FALSE(stage.Has("letterbox"));
}

// The smallest selectable component, with a switch that lets a test turn selection off while the
// collider stays in place.
class Stone : public Component, public ISelectableObject {
public:
    bool selectable = true;
    bool Selectable() const override { return selectable; }
    void SetSelectable(bool value) override { selectable = value; }
    DESCRIBE(Stone, Component)
};

// Both stones lie straight ahead of the eye, so a tap at the middle of the 1080 by 1920 screen
// meets the nearer one first. The later taps change one condition at a time and build on the list
// of earlier choices.
TEST(Cameras, ATapPicksWhatIsSeenThere) {
    InterfaceStage stage;
    auto& scenery = stage.application.Service<Scenery>();
    scenery.SetScreen({1080, 1920});
    Node& eye = stage.Scene().AddChild("eye");
    eye.Add<Camera>().isMain = true;
    auto& selector = eye.Add<CameraRaycastSelector>();
    const auto put = [&](float x, float z) -> Stone& {
        Node& node = stage.Scene().AddChild("stone");
        node.SetPosition({x, 0, z});
        node.Add<BoxCollider>();
        return node.Add<Stone>();
    };
    Stone &far = put(0, 20), &near = put(0, 10);
    std::vector<ISelectableObject*> chosen;
    selector.onSelectObject.Add({&selector, [&](ISelectableObject* object) { chosen.push_back(object); }});
    // The same choice is announced twice, by the selector's own event and by the EventCenter. Both
    // listeners write to one list, so each successful tap adds two entries.
    EventCenter::Add<ISelectableObject*>(
        MyEventType::SelectObject, {&selector, [&](ISelectableObject* const& object) { chosen.push_back(object); }});
    stage.TapAt({540, 960});
    EXPECT_EQ(chosen, (std::vector<ISelectableObject*>{&near, &near}));
    near.SetSelectable(false);
    stage.TapAt({540, 960});
    EXPECT_EQ(chosen.size(), 2u) << "what stands behind is not meant";
    // A mask of 1 has only bit 0 set, so layer 3 is passed over by the ray and the far stone is
    // reached. The count goes from 2 to 4.
    near.node.Get<Collider>()->layer = 3;
    selector.layerMask = 1;
    stage.TapAt({540, 960});
    EXPECT_EQ(chosen.back(), &far) << "unless that is on a layer that does not count";
    // Nothing stands in this corner, so the count stays at 4.
    stage.TapAt({10, 10});
    EXPECT_EQ(chosen.size(), 4u);

    Node& plank = stage.Scene().AddChild("plank");
    // The plank is inactive while its collider gets its size and is turned only after it was
    // activated, so the collider has to follow a later rotation.
    plank.SetActive(false);
    plank.SetPosition({0, 0, 5});
    auto& board = plank.Add<BoxCollider>();
    board.width = 8, board.height = board.depth = 0.2f;
    Stone& slanted = plank.Add<Stone>();
    plank.SetActive(true);
    plank.SetAngle(45);
    // This point is 160 right and 160 down from the middle, on the plank's diagonal. The next one
    // is 160 right and 160 up, where an upright box around the plank would still be hit but the
    // plank itself is not.
    stage.TapAt({700, 1120});
    EXPECT_EQ(chosen.back(), &slanted);
    stage.TapAt({700, 800});
    EXPECT_EQ(chosen.size(), 6u) << "beside a slanted thing";

    Node& label = stage.ShowText("<Node width='10' height='10'/>");
    auto& follower = stage.Scene().AddChild("follower").Add<ResetPosAtStart>();
    follower.onScreenPos = &label;
    follower.ResetPos();
    // The label sits in the middle of the screen, so the follower lands on the camera's axis, with
    // x at 0 and a depth of 333.
    EXPECT_NEAR(follower.node.WorldPosition().z, 333, 0.01f);
    EXPECT_NEAR(follower.node.WorldPosition().x, 0, 0.01f);
}

// ---- Pictures

TEST(Pictures, AFlipBookTurnsSeveralPagesInALongFrame) {
    InterfaceStage stage;
    // The name 'flames' lacks the slash of the prefix 'flame/' and must not become a fifth page.
    // The sizes are out of step with the names so that sorting by size gives a different order.
    stage.application.Service<Sprites>().AddPackage(
        "<index><sprite name='flame/1' size='1 1'/><sprite name='flame/2' size='3 3'/><sprite name='flame/3' size='2 "
        "2'/>"
        "<sprite name='flame/4' size='4 4'/><sprite name='flames' size='1 1'/></index>",
        [](const std::string&) { return std::nullopt; });
    LogCapture log;
    stage.ShowText(
        "<Image name='fire' width='10' height='10' SpriteAniPlayer.targetAtlas='flame/' "
        "SpriteAniPlayer.loop='false'/>");
    auto& book = stage["fire"].As<SpriteAniPlayer>();
    const auto page = [&] { return stage["fire"].As<Image>().sprite; };
    EXPECT_EQ(book.TotalFrames(), 4);
    EXPECT_EQ(page(), "flame/1");
    // Half a second in a single frame has to run through all the pages left. Without a loop the
    // book stops on the last one.
    stage.Frame(0.5);
    EXPECT_EQ(page(), "flame/4");
    EXPECT_FALSE(book.IsPlaying());
    // Frames run from 0 to 3. Neither 4 nor -1 moves the book away from frame 3.
    book.SetFrame(4);
    book.SetFrame(-1);
    EXPECT_EQ(book.CurrentFrame(), 3);
    // By size the order is 1, 3, 2, 4, so the page at index 1 is now 'flame/3'.
    book.ReloadAtlas("flame/", SortingMode::NativeSize);
    book.SetFrame(1);
    EXPECT_EQ(page(), "flame/3");
    book.loop = true;
    book.frameRate = 0;
    book.Play();
    stage.Run(3.1);
    EXPECT_EQ(book.CurrentFrame(), 0);
}

TEST(Pictures, TurnAboutTheirOwnAxesOrTheWorlds) {
    InterfaceStage stage;
    Node& lying = stage.Scene().AddChild("lying");
    // The parent lies on its back, so the turning node's own z axis differs from the world's.
    // Otherwise both kinds of turning would look the same.
    lying.SetRotation(Euler({90, 0, 0}));
    for (const bool worldSpace : {false, true}) {
        Node& node = lying.AddChild("turning");
        auto& turning = node.Add<RotateObj>();
        turning.worldSpace = worldSpace;
        turning.rotateSpeed = {0, 0, 360};
        lying.SetScale(0);  // as a window is that pops up
        // The first frame has no length, so just the 0.25 seconds of the second count: 360 degrees
        // a second make a quarter turn. It happens at a scale of 0, where no rotation can be read
        // from the world matrix.
        stage.Frame(0);
        stage.Frame(0.25);
        lying.SetScale(1);
        // A w of 0 makes this a direction, which ignores the node's position. A quarter turn takes
        // x to y, and the parent's tilt takes its own y on to the world's z.
        const glm::vec3 side = node.ToWorld() * glm::vec4(1, 0, 0, 0);
        EXPECT_LT(glm::distance(side, worldSpace ? glm::vec3(0, 1, 0) : glm::vec3(0, 0, 1)), 1e-4f);
    }
}

TEST(Pictures, ASliceOfACircleIsTouchedWhereItShows) {
    InterfaceStage stage;
    // The radius is 50, half the shorter side. The point (45, 45) is about 64 away from the
    // centre, and (80, 1) would only be inside if the shape were stretched to the full width.
    stage.ShowText("<CircleImage name='pie' width='200' height='100' fill='0.25'/>");
    const auto& pie = stage["pie"].As<CircleImage>();
    EXPECT_TRUE(pie.Touched({20, 20}));
    EXPECT_FALSE(pie.Touched({20, -20}));
    EXPECT_FALSE(pie.Touched({-20, 20}));
    EXPECT_FALSE(pie.Touched({45, 45})) << "outside of the circle";
    EXPECT_FALSE(pie.Touched({80, 1})) << "a circle, not an ellipse";

    // Two segments enclose no area, so the shape is treated as a triangle. Its corner is at x =
    // 100 and the opposite side at x = -50, between the two points tested on the left.
    stage.ShowText("<CircleImage name='sign' width='200' height='200' segements='2'/>");
    const auto& triangle = stage["sign"].As<CircleImage>();
    EXPECT_TRUE(triangle.Touched({90, 0}));
    EXPECT_TRUE(triangle.Touched({-45, 0}));
    EXPECT_FALSE(triangle.Touched({-55, 0})) << "beyond its side";
}

TEST(Pictures, MoreThanAFullCircleIsOne) {
    // The colour is half transparent on purpose: slices drawn twice would cover the background
    // more strongly and give a different pixel.
    InterfaceStage stage({.draws = true});
    stage.ShowText(
        "<Node><CircleImage name='full' x='-200' width='200' height='200' color='#C0302080'/>"
        "<CircleImage name='more' x='200' width='200' height='200' color='#C0302080' fill='2'/></Node>");
    const Bitmap picture = stage.Screenshot();
    const auto colour = [&](int x) { return picture.At(540 + x, 960 + 40); };
    EXPECT_NE(colour(-200), colour(0));
    EXPECT_EQ(colour(-200), colour(200));
}

TEST(Pictures, GroupsFadeAndTagsHide) {
    InterfaceStage stage;
    Node& root = stage.ShowText(
        R"(<Node SpriteGroup.spriteRenderers="a, b"><Image name="a" color="#FFFFFF80" ElementTag.tag="new"/>
        <Image name="b" ElementTag.tag="new"/><Image name="c" ElementTag.tag="old"/></Node>)");
    // The group's alpha multiplies each picture's own: 128 becomes 64 and 255 becomes 128.
    root.Get<SpriteGroup>()->SetAlpha(0.5f);
    EXPECT_EQ(stage["a"].As<Image>().color.alpha, 64);
    EXPECT_EQ(stage["b"].As<Image>().color.alpha, 128);
    UpdateElement::HideElementByTag(root, "new");
    EXPECT_FALSE(stage.Has("a") || stage.Has("b"));
    EXPECT_TRUE(stage.Has("c"));
    UpdateElement::ShowElementByTag(root, "new");
    EXPECT_TRUE(stage.Has("a") && stage.Has("b"));
}

TEST(Pictures, NoiseIsShownAndKept) {
    // The process number keeps test runs that happen side by side out of each other's folder.
    const auto folder = std::filesystem::temp_directory_path() / ("noise-" + std::to_string(::getpid()));
    InterfaceStage stage;
    stage.ShowText("<RawImage name='clouds' NoiseTextureGenerator.targetImage='.' NoiseTextureGenerator.width='32'/>");
    auto& noise = stage["clouds"].As<NoiseTextureGenerator>();
    Files data(folder.string());
    // There is nothing to save before the first noise was generated.
    EXPECT_FALSE(noise.SaveTexture(data));
    noise.GenerateNewNoise();
    EXPECT_EQ(stage["clouds"].As<RawImage>().GetTexture()->Size(), glm::ivec2(32, 256));
    EXPECT_TRUE(noise.SaveTexture(data));
    EXPECT_EQ(data.List("", "NoiseTexture_20*.png").size(), 1u);
    // EXPECT carries on after a failure, so the folder is removed in that case too. An ASSERT
    // above this line would skip it.
    std::filesystem::remove_all(folder);
}

}  // namespace
