/*
 * Checks views, line shapes and the drawing of whole scenes, mostly by rendering 64 by 64 pixels
 * and reading colours back. The fixture sets up a stage, a camera at 8 pixels a unit and coloured
 * quads, so expected pixels can be worked out from world positions. Colors gives one letter for
 * each point asked for, with a dot for black. The counters in cost tell what the last frame drew,
 * sent and allocated. Many tests change the same scene step by step, so their order of steps
 * matters.
 */
#include "graphics/scenery/Scenery.h"

#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include <functional>
#include <glm/gtc/quaternion.hpp>

#include "graphics/TestSurface.h"
#include "testing/Stage.h"

namespace engine {
namespace {

TEST(CameraView, LeadsFromTheWorldToPixelsAndBack) {
    CameraView above{.placement = glm::translate(glm::mat4(1), {0, 10, 0}) *
                                  glm::rotate(glm::mat4(1), glm::radians(90.0f), {1, 0, 0}),
                     .fieldOfView = 40,
                     .pixels = {{100, 0}, {300, 400}}};
    // Looking down, x points to the right and z to the top of the screen.
    const glm::vec3 middle = above.ToScreen({0, 2, 0});
    // The area runs from 100 to 300 across and from 0 to 400 upwards, so its middle is (200, 200).
    // The z is the distance from the camera: 10 - 2 = 8.
    EXPECT_NEAR(middle.x, 200, 0.01f);
    EXPECT_NEAR(middle.y, 200, 0.01f);
    EXPECT_NEAR(middle.z, 8, 0.001f);
    EXPECT_GT(above.ToScreen({1, 0, 0}).x, 200);
    EXPECT_GT(above.ToScreen({0, 0, 1}).y, 200);
    EXPECT_LE(above.ToScreen({0, 11, 0}).z, 0) << "behind it";
    // Half the field of view up from the middle is the upper edge.
    EXPECT_NEAR(above.ToScreen({0, 0, 10 * std::tan(glm::radians(20.0f))}).y, 400, 0.01f);

    // Goes to the screen and back in both projections, as each has its own way to turn a pixel
    // into a ray.
    for (const bool orthographic : {false, true}) {
        above.orthographic = orthographic;
        const glm::vec3 point(1.5f, 3, -0.7f);
        const glm::vec3 seen = above.ToScreen(point);
        EXPECT_LT(glm::distance(above.ToWorld(seen), point), 1e-4f);
        const Ray ray = above.RayThrough(glm::vec2(seen));
        // The cross product is zero just where the point lies on the line of the ray, whatever its
        // distance.
        EXPECT_LT(glm::length(glm::cross(point - ray.origin, ray.direction)), 1e-4f) << "the ray meets the point";
        EXPECT_LT(ray.direction.y, 0);
    }
}

TEST(LineShape, DrawsNoPlaceTwice) {
    // Seen from in front, the area that a bend covers is the sum of its triangles only if none lies on another.
    const std::vector<glm::vec3> bend = {{0, 0, 0}, {4, 0, 0}, {4, 0, 0}, {4, 4, 0}};
    struct Case {
        LineStyle style;
        double area;
    };
    // A quarter and a half of a disc of radius 1, which is half the width of the lines below.
    const double quarter = 3.14159 / 4, cap = 3.14159 / 2;
    // Width 2 along 4 + 4 units gives 16 with a sharp corner. Rounding that corner replaces a
    // square of 1 by a quarter disc: 15 + 0.785. Two caps add a half disc each. A width falling
    // from 2 to 0 is 1 on average, so 8. The point that appears twice must not change any of this.
    for (const auto& [style, area] : {
             Case{{.startWidth = 2, .endWidth = 2}, 16},
             Case{{.startWidth = 2, .endWidth = 2, .joinCorners = 20}, 15 + quarter},
             Case{{.startWidth = 2, .endWidth = 2, .capCorners = 20}, 16 + 2 * cap},
             Case{{.startWidth = 2, .endWidth = 0}, 8},
         }) {
        std::vector<MeshVertex> vertices;
        std::vector<uint16_t> indices;
        ShapeLine(bend, style, {0, 0, 1}, true, vertices, indices);
        double sum = 0;
        for (size_t at = 0; at < indices.size(); at += 3) {
            const glm::vec3 a = vertices[indices[at]].position, b = vertices[indices[at + 1]].position;
            const glm::vec3 turn = glm::cross(b - a, vertices[indices[at + 2]].position - a);
            EXPECT_LE(turn.z, 1e-5f) << "clockwise";
            // Half the cross product is a triangle's area; it is subtracted because clockwise ones
            // have a negative z.
            sum -= turn.z / 2;
        }
        // The round parts have corners and are not true arcs, hence the wide tolerance.
        EXPECT_NEAR(sum, area, 0.1);
    }

    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    // Forty equal points give no direction across which a width could be laid.
    ShapeLine(std::vector<glm::vec3>(40, {1, 1, 1}), {.closed = true}, {0, 0, 1}, true, vertices, indices);
    EXPECT_TRUE(vertices.empty()) << "a ring of radius 0 leaves no dot";
}

class SceneryTest : public testing::Test, protected TestSurface {
protected:
    SceneryTest() { scenery.SetScreen({64, 64}); }

    // Eight units fill the 64 pixels, so the world's origin lands on pixel (32, 32) and x = 1 on
    // pixel 40. The camera stands at z = -10 and looks along z: a smaller z is nearer.
    Camera& AddCamera() {
        Node& node = stage.Scene().AddChild("camera");
        node.SetPosition({0, 0, -10});
        auto& camera = node.Add<Camera>();
        camera.orthographic = true;
        camera.halfHeight = 4;  // 8 pixels a unit
        return camera;
    }
    // The colour goes into the quad's own properties, because the material is shared by all of
    // them. A size of 2 covers 16 pixels: at the origin, those from 24 to 40.
    MeshRenderer& AddQuad(glm::vec3 position, Color color, float size = 2) {
        Node& node = stage.Scene().AddChild("quad");
        node.SetPosition(position);
        node.SetScale(size);
        auto& quad = node.Add<MeshRenderer>();
        quad.mesh = Mesh::Quad();
        quad.material = unlit;
        quad.properties.Set("_BaseColor", color);
        return quad;
    }
    Bitmap Draw() {
        return Frame([this] {
            scenery.Draw(renderer);
            renderer.DrawOverlay(list);
        });
    }

    // Must be declared before the scenery, which is a service of the stage's application.
    Stage stage;
    Scenery& scenery = stage.application.Service<Scenery>();
    std::shared_ptr<Material> unlit = std::make_shared<Material>(shaders.Find("Unlit"));
};

TEST_F(SceneryTest, HidesByDepthAndBlendsFromFarToNear) {
    AddCamera();
    AddQuad({0, 0, 0}, Green);
    AddQuad({1, 0, 5}, Red);  // made later, but behind
    auto& glass = AddQuad({-1, 1, -1}, Color{0, 0, 255, 255});
    glass.state.blend = Blend::Add;
    // Green over red where both lie, then red alone, the glass alone on black, and nothing.
    EXPECT_EQ(Colors(Draw(), {{34, 30}, {46, 30}, {20, 45}, {2, 2}}), "grb.");
    // Blend::Add puts blue on top of the green that is there already, so the solid quad has to
    // come first.
    EXPECT_EQ(Draw().At(28, 28), (Color{0, 255, 255}));

    // Seen from behind a quad is not there, unless it is two-sided.
    glass.node.SetActive(false);
    auto& turned = AddQuad({0, 0, -2}, Blue);
    turned.node.SetRotation(glm::angleAxis(glm::radians(180.0f), glm::vec3(0, 1, 0)));
    // The turned quad is nearer than the green one, so green can show only because its back is
    // left out.
    EXPECT_EQ(Colors(Draw(), {{32, 32}}), "g");
    turned.state.twoSided = true;
    EXPECT_EQ(Colors(Draw(), {{32, 32}}), "b");
}

TEST_F(SceneryTest, KeepsCamerasToTheirPixelsAndOrder) {
    // Twenty units are 160 pixels, more than the screen: whatever stays black was cut off by a
    // camera's area.
    AddQuad({0, 0, 0}, Green, 20);
    Camera& left = AddCamera();
    left.SetPixels({{8, 8}, {24, 56}});
    EXPECT_EQ(Colors(Draw(), {{10, 10}, {23, 55}, {4, 32}, {32, 32}}), "gg..");

    Camera& small = AddCamera();
    small.SetPixels({{16, 8}, {24, 16}});
    small.background = Red;
    // Beyond the quad and looking away from it, so that just its red background appears.
    small.node.SetPosition({0, 0, 10});  // sees nothing
    EXPECT_EQ(Colors(Draw(), {{10, 10}, {20, 10}}), "gr");
    // Now it draws first, and the larger camera clears and paints over it.
    small.order = -1;
    EXPECT_EQ(Colors(Draw(), {{10, 10}, {20, 10}}), "gg");
    small.SetEnabled(false);
    // The camera stands at z = 10, so the origin lies 10 units behind it.
    EXPECT_EQ(small.View().ToScreen({0, 0, 0}).z, -10) << "its view can be asked for all the same";
}

TEST_F(SceneryTest, ABackdropIsSeenAroundWhatIsSolidAndThroughWhatIsNot) {
    Camera& behind = AddCamera();
    // This mask, the neighbouring order, the depth-only clearing below and the common target
    // together make this camera a backdrop of the other.
    behind.layers = 1u << BackdropLayer;
    behind.order = -1;
    AddQuad({0, 0, 5}, Red, 20).layer = BackdropLayer;
    Camera& front = AddCamera();
    front.clear = CameraClear::Depth;
    AddQuad({0, 0, 0}, Green);
    AddQuad({-2, 0, -1}, Blue).state.blend = Blend::Add;
    const Bitmap picture = Draw();
    EXPECT_EQ(Colors(picture, {{34, 30}, {50, 30}}), "gr");
    // Red from the backdrop plus blue from the glass: the backdrop must be drawn before what is
    // blended.
    EXPECT_EQ(picture.At(16, 32), (Color{255, 0, 255}));
    // The front camera keeps the left half. The backdrop is drawn with its own view, and so still
    // reaches pixel 50.
    front.SetPixels({{0, 0}, {32, 64}});
    EXPECT_EQ(Colors(Draw(), {{50, 30}}), "r") << "also where the other camera does not look";
}

// The glass says that its middle is solid although everything shows through it. So what is left out is seen.
TEST_F(SceneryTest, ShadesNothingThatTheInterfaceCovers) {
    Camera& camera = AddCamera();
    AddQuad({0, 0, 0}, Green, 20);
    DrawItem glass = Square(40, {0, 0, 0, 0});
    // The solid part is 24 wide about the middle, pixels 20 to 44: of the three points, 15 lies
    // outside and 26 and 38 inside.
    glass.SetSolid(Rect::Around({0, 0}, {24, 24}));
    list.Begin();
    list.Draw(glass);
    list.End();
    const auto seen = [this] {
        const Bitmap picture = Frame([this] {
            renderer.DrawBelow({0, 0, 0, 255}, [this] { scenery.Draw(renderer); });
            renderer.DrawOverlay(list);
        });
        return Colors(picture, {{15, 32}, {26, 32}, {38, 32}});
    };
    EXPECT_EQ(seen(), "g..");
    // The list is not recorded again, so the item's new place is read when the list is drawn. The
    // solid part now runs from 32 to 56 and lets go of 26.
    glass.SetPlacement(At(44, 32));
    EXPECT_EQ(seen(), "gg.");
    // Two cameras side by side meet at pixel 32, and the result must stay the same.
    camera.SetPixels({{0, 0}, {32, 64}});
    AddCamera().SetPixels({{32, 0}, {64, 64}});
    EXPECT_EQ(seen(), "gg.") << "whichever camera sees it";
    // An item that is half transparent hides nothing, whatever it says about its middle.
    glass.SetAlpha(0.5f);
    EXPECT_EQ(seen(), "ggg");

    // Solid over the whole screen, so no point of the scenery may be shaded.
    DrawItem floor = Square(64, {0, 0, 0, 0});
    floor.SetSolid(Rect::Around({0, 0}, {64, 64}));
    list.SetScreen({64, 64});
    list.Begin();
    list.Draw(floor);
    list.End();
    EXPECT_EQ(seen(), "...");
}

// Draws each picture twice, once with the veil as an ordinary item and once marked as plain, and
// expects the same colours. The scene mixes solid, blended, added and overbright quads, bare
// ground and a second list, since a veil must tint each of these correctly.
TEST_F(SceneryTest, TakesTheColoursOfTheInterfacesVeils) {
    Camera& camera = AddCamera();
    camera.background = {200, 90, 30};
    camera.SetPixels({{0, 0}, {48, 64}});  // beside it lies the ground
    AddQuad({0, 0, 0}, {0, 120, 80}, 3);
    AddQuad({1, 1, -1}, {0, 0, 200, 120}).state.blend = Blend::Over;
    AddQuad({-1, -1, -1}, {60, 40, 20}).state.blend = Blend::Add;
    AddQuad({-3, -3, 0}, {}, 1).properties.Set("_BaseColor", glm::vec4(3, 2, 1, 1));  // brighter than white
    DrawList canvas(pool);
    const DrawItem sign = Square(20, {255, 255, 255, 90}, At(40, 50)), lamp = Square(12, {50, 60, 20}, At(12, 50));
    canvas.Begin();
    canvas.Draw(sign);
    canvas.Draw(lamp, {.blend = Blend::Add});
    canvas.End();
    DrawItem veil = Square(64);
    veil.SetSolid(Rect::Around({0, 0}, {64, 64}));
    veil.SetTint({20, 30, 120});
    veil.SetAlpha(0.6f);
    list.SetScreen({64, 64});
    list.Begin();
    list.Draw(veil);
    list.End();

    const auto draw = [&](bool plain) {
        veil.SetPlain(plain);
        return Frame([&] {
            renderer.DrawBelow({250, 240, 220}, [this] { scenery.Draw(renderer); });
            renderer.DrawBelow(canvas, glm::ortho(0.0f, 64.0f, 0.0f, 64.0f), {{0, 0}, {64, 64}});
            renderer.DrawOverlay(list);
        });
    };
    // With bloom and HDR the frame takes another way to the screen than without effects, so both
    // are compared.
    for (const Effects& effects : {Effects{.bloom = 1, .hdr = true}, Effects()}) {
        renderer.SetEffects(effects);
        const Bitmap drawn = draw(false), taken = draw(true);
        int largest = 0;
        for (size_t at = 0; at < drawn.pixels.size(); ++at)
            largest = std::max(largest, std::abs(drawn.pixels[at] - taken.pixels[at]));
        EXPECT_LE(largest, 2) << "only rounding differs";
    }
    // Four quads of the scene and two of the canvas make 6 * 2 = 12 triangles; a veil that was
    // drawn would add to them.
    EXPECT_EQ(cost.triangles, 12u) << "the veil itself is not drawn";
    veil.SetAlpha(0.5f);
    EXPECT_TRUE(renderer.WouldDiffer(list, false)) << "although nothing else is in the list";
}

// A window that was pulled wide has the ground to both sides of the game.
TEST(Renderer, LaysNoVeilBesideTheGame) {
    Window window({.size = {128, 64}, .offscreen = true, .staysUpright = true});
    ShaderLibrary shaders("content/shaders");
    Renderer renderer(window, shaders);
    DrawPool pool;
    DrawMesh mesh;
    const Rect all{{0, 0}, window.Size()};
    mesh.AddQuad(all, {{0, 0}, {1, 1}});
    DrawItem veil(pool);
    veil.SetMesh(mesh);
    veil.SetSolid(all);
    veil.SetPlain(true);
    veil.SetTint({0, 0, 0});
    veil.SetAlpha(0.6f);
    DrawList list(pool);
    list.SetScreen(window.Size());
    list.Begin();
    list.Draw(veil);
    list.End();

    renderer.BeginFrame(0);
    renderer.DrawBelow({}, [] {});
    renderer.DrawOverlay(list);
    const auto brightnessAt = [](int x) {
        std::array<uint8_t, 4> pixel{};
        glReadPixels(x, 32, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
        return pixel[0];
    };
    // A black veil of 0.6 leaves 0.4 of the white ground: 255 * 0.4 = 102. At x = 2, beside the
    // game, the ground keeps its 255.
    EXPECT_EQ(brightnessAt(64), 102);
    EXPECT_EQ(brightnessAt(2), 255);
    renderer.EndFrame();
}

TEST_F(SceneryTest, LeavesOutWhatLiesBesideOrBehindTheView) {
    Camera& camera = AddCamera();
    camera.orthographic = false;
    camera.fieldOfView = 90;        // ten units to each side at z = 0
    // The quad spans 9.5 to 11.5 and the view ends at 10. Its middle lies outside, so a test of
    // the middle alone would lose it.
    AddQuad({10.5f, 0, 0}, Green);  // only its edge is seen
    // Those at 12 begin at 11, past the edge. The last lies behind the camera, where the side
    // planes, which all pass through the camera, already exclude it without a near plane.
    for (const glm::vec3 place : {glm::vec3(12, 0, 0), {-12, 0, 0}, {0, 12, 0}, {0, -12, 0}, {0, 0, -20}})
        AddQuad(place, Red);
    EXPECT_EQ(Colors(Draw(), {{63, 32}}), "g");
    // Two triangles are a single quad: the five red ones were not even sent.
    EXPECT_EQ(cost.triangles, 2u);

    // Taken as a mere point at -10.5, the quad would be culled; without extent it must pass
    // instead.
    AddQuad({-10.5f, 0, 0}, Blue).mesh->SetBounds({});
    EXPECT_EQ(Colors(Draw(), {{0, 32}}), "b") << "a mesh that was never measured is drawn";
}

TEST_F(SceneryTest, NeedsDrawingOnlyWhenThePictureWouldBeAnother) {
    Camera& camera = AddCamera();
    AddQuad({0, 0, 0}, Green);
    MeshRenderer& quad = AddQuad({1, 0, 5}, Red);
    auto& line = stage.Scene().AddChild("line").Add<LineRenderer>();
    auto& light = stage.Scene().AddChild("light").Add<DirectionalLight>();
    // Counts how many of some frames ask to be drawn, and draws those, since a drawing is what the
    // next question is compared with.
    const auto framesDrawn = [&](int frames = 5) {
        int drawn = 0;
        for (; frames > 0; --frames) {
            stage.Frame();
            if (scenery.NeedsDrawing(renderer)) Draw(), ++drawn;
        }
        return drawn;
    };
    // The first frame has no earlier picture to match; the other four are at rest.
    EXPECT_EQ(framesDrawn(), 1);
    // The changes add up and none is undone. The quad loses its own colour before the shared one
    // changes, so that the shared one counts for it.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"place", [&] { quad.node.SetPosition({1, 0.1f, 5}); }},
        {"own value", [&] { quad.properties.Set("_BaseColor", Blue); }},
        {"no own value", [&] { quad.properties.Remove("_BaseColor"); }},
        {"shared value", [&] { unlit->Set("_BaseColor", Blue); }},
        {"vertex", [&] { quad.mesh->WriteVertices(0, quad.mesh->Vertices().first(1)); }},
        {"part", [&] { quad.mesh->SetRange(0, 3); }},
        {"blending", [&] { quad.state.blend = Blend::Add; }},
        {"line", [&] { line.SetPoints(std::vector<glm::vec3>{{0, 0, 0}, {1, 1, 0}}); }},
        {"light", [&] { light.intensity = 0.5f; }},
        {"shadows", [&] { light.castsShadows = true; }},
        {"camera", [&] { camera.halfHeight = 5; }},
        {"background", [&] { camera.background = Blue; }},
        {"effects", [&] { renderer.SetEffects({.vignette = 0.5f}); }},
        {"visual", [&] { quad.SetEnabled(false); }}};
    for (const auto& [what, change] : changes) {
        change();
        // One drawing means that the change was noticed and that the picture then came to rest.
        // More would be frames drawn for nothing, none a change that was missed.
        EXPECT_EQ(framesDrawn(), 1) << what;
    }

    AddQuad({0, 0, 0}, White).material = std::make_shared<Material>(shaders.Find("Golf/Sky"));
    // Clouds move on the beats alone, which come about every fourth frame: 60 / 4 = 15.
    EXPECT_NEAR(framesDrawn(60), 15, 1) << "clouds";
    scenery.isCovered = [] { return true; };
    // One drawing is allowed for the change itself; after that the clouds stand still.
    EXPECT_LE(framesDrawn(60), 1) << "that nobody sees";
    camera.SetEnabled(false);
    // Without any camera a last drawing is still due, to remove the picture; from then on there is
    // nothing to do.
    EXPECT_EQ(framesDrawn(), 1) << "the last picture goes";
}

TEST_F(SceneryTest, LightsSurfacesByTheirDirection) {
    AddCamera();
    auto& quad = AddQuad({0, 0, 0}, White, 6);
    quad.material = std::make_shared<Material>(shaders.Find("Lit"));
    quad.properties.Set("_Smoothness", 0.0f);
    scenery.SetAmbient(glm::vec3(0.2f));
    // Ambient light alone: 0.2 * 255 = 51.
    EXPECT_EQ(Draw().At(32, 32).red, 51);

    auto& light = stage.Scene().AddChild("light").Add<DirectionalLight>();
    light.intensity = 0.4f;
    // The light meets the quad head-on and adds its full 0.4: 0.6 * 255 = 153.
    EXPECT_EQ(Draw().At(32, 32).red, 153);
    light.node.SetRotation(glm::angleAxis(glm::radians(60.0f), glm::vec3(0, 1, 0)));
    // At 60 degrees the cosine halves the light: (0.2 + 0.4 * 0.5) * 255 = 102.
    EXPECT_NEAR(Draw().At(32, 32).red, 102, 1);
}

// A wall, a board two units before it, and light at 45 degrees from the left: the shadow is the board's right
// neighbour.
class ShadowTest : public SceneryTest {
protected:
    // The quads and the light are members, so they exist before this body runs and gives them a
    // lit material without gloss, which would brighten the expected values.
    ShadowTest() {
        AddCamera();
        scenery.SetAmbient(glm::vec3(0.2f));
        for (MeshRenderer* quad : {&wall, &board}) {
            quad->material = std::make_shared<Material>(shaders.Find("Lit"));
            quad->properties.Set("_Smoothness", 0.0f);
        }
        light.node.SetRotation(glm::angleAxis(glm::radians(45.0f), glm::vec3(0, 1, 0)));
        light.castsShadows = true;
    }
    // The board covers pixels 24 to 40. Two units before the wall at 45 degrees, its shadow moves
    // by two units, or 16 pixels, to 40 to 56; 48 is its middle.
    int RightOfBoard() { return Draw().At(48, 32).red; }

    // Ambient light alone gives 0.2 * 255 = 51. With the light at 45 degrees it is (0.2 + 0.707) *
    // 255 = 231.
    static constexpr int Dark = 51, Bright = 231;
    MeshRenderer &wall = AddQuad({0, 0, 0}, White, 8), &board = AddQuad({0, 0, -2}, White);
    DirectionalLight& light = stage.Scene().AddChild("light").Add<DirectionalLight>();
};

TEST_F(ShadowTest, FallsAwayFromTheLightAndOnNoSurfaceOfItsOwn) {
    for (const QualityLevel level : {QualityLevel::High, QualityLevel::Balanced}) {
        renderer.SetQuality({.level = level});
        const Bitmap picture = Draw();
        // Each pixel counts: the wall fills the picture, and neither it nor the board may darken
        // itself outside the one square of shadow.
        int wrong = 0;
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x)
                wrong += picture.At(x, y).red != (x >= 40 && x < 56 && y >= 24 && y < 40 ? Dark : Bright);
        EXPECT_EQ(wrong, 0);
    }
}

TEST_F(ShadowTest, HasASoftEdgeThatIsFinerAtTheHigherLevel) {
    light.shadowReach = 100;  // texels of about a pixel
    // Walks up column 46, which lies within the shadow, over half the picture. It so crosses a
    // single edge of the shadow and counts the pixels that are neither fully dark nor fully lit.
    const auto between = [this](QualityLevel level) {
        renderer.SetQuality({.level = level});
        const Bitmap picture = Draw();
        int count = 0;
        for (int y = 0; y < 32; ++y) count += picture.At(46, y).red > Dark && picture.At(46, y).red < Bright;
        return count;
    };
    EXPECT_GE(between(QualityLevel::High), 2);
    EXPECT_GT(between(QualityLevel::Balanced), between(QualityLevel::High));
}

TEST_F(ShadowTest, ObeysEverySwitch) {
    // Each switch is turned back on after its turn, so that the next one is tested alone.
    for (bool* on : {&light.castsShadows, &board.castsShadows, &wall.receivesShadows}) {
        EXPECT_EQ(RightOfBoard(), Dark);
        *on = false;
        EXPECT_EQ(RightOfBoard(), Bright);
        *on = true;
    }
    // Reach 5 about y = 20 covers heights 15 to 25, and the wall ends at 4. The direction of the
    // light does not depend on its place, so the wall stays lit.
    light.node.SetPosition({0, 20, 0});
    EXPECT_EQ(RightOfBoard(), Bright) << "out of reach";
    light.node.SetPosition({0, 0, 0});
    // A blended visual casts nothing, even though its castsShadows is still on.
    board.state.blend = Blend::Over;
    EXPECT_EQ(RightOfBoard(), Bright) << "glass";
}

TEST_F(ShadowTest, OutlivesTheContextAndCostsNothingOnceItIsOff) {
    Draw();
    Draw();
    // Wall and board are each drawn twice, into the shadow map and into the picture.
    EXPECT_EQ(cost.drawCalls, 4u);
    // Counted in the second frame, when the map and the meshes are in place already.
    EXPECT_EQ(cost.allocations + cost.uploads, 0u);
    window.RecreateContext();
    EXPECT_EQ(RightOfBoard(), Dark);
    renderer.SetQuality({.samples = 4, .renderScale = 2});
    EXPECT_EQ(RightOfBoard(), Dark);

    light.castsShadows = false;
    renderer.SetQuality({});
    Draw();
    EXPECT_EQ(cost.drawCalls, 2u);
    light.castsShadows = true;
    Draw();
    // Turning shadows on again has to allocate the map anew, which shows that it was not kept
    // while they were off.
    EXPECT_EQ(cost.allocations, 1u) << "the map was given back";
}

TEST_F(SceneryTest, AVolumePutsEachOfItsEffectsOnTheFrame) {
    Camera& camera = AddCamera();
    camera.isMain = true;
    auto& lamp = AddQuad({0, 0, 0}, White);
    auto& volume = stage.Scene().AddChild("volume").Add<Volume>();
    const auto seen = [&](int x, int y) {
        // Effects are fetched from the scenery for each picture, so a change to the volume or the
        // camera shows in the next one.
        renderer.SetEffects(scenery.FrameEffects());
        return Draw().At(x, y);
    };

    // Three times as bright as white. The lamp ends at pixel 40, so whatever appears at 44 comes
    // from bloom.
    lamp.properties.Set("_BaseColor", glm::vec4(3, 3, 3, 1));
    EXPECT_EQ(seen(44, 32).red, 0);
    volume.bloom = 1;
    const int halo = seen(44, 32).red;
    EXPECT_GT(halo, 5);
    stage.application.Service<Quality>().hdr = true;
    renderer.SetQuality({.samples = 4});
    // With HDR the bloom gets the lamp's full brightness and not one cut off at white, so the halo
    // grows by far.
    EXPECT_GT(seen(44, 32).red, 4 * halo);
    camera.allowsHdr = false;
    // The main camera can refuse HDR even where the quality has it, and the halo is exactly the
    // earlier one again.
    EXPECT_EQ(seen(44, 32).red, halo);
    volume.bloom = 0;

    volume.motionBlur = 0.5f;
    EXPECT_EQ(seen(32, 32), White) << "the first frame has nothing to trail";
    // Moves the lamp off the middle, to pixels 8 to 24, so that what is left at (32, 32) is its
    // trail.
    lamp.node.SetPosition({-2, 2, 0});
    EXPECT_NEAR(seen(32, 32).red, 108, 2);
    volume.motionBlur = 0;
    // Without motion blur the trail ends at once instead of fading out.
    EXPECT_EQ(seen(32, 32).red, 0);

    volume.chromaticAberration = 1;
    // Taken at the lamp's corner, since red and blue part visibly just where there is an edge.
    const Color fringe = seen(8, 9);
    EXPECT_GT(fringe.red, fringe.blue);
    volume.chromaticAberration = 0;

    camera.background = White;
    volume.vignette = 1;
    EXPECT_EQ(seen(32, 32), White);
    EXPECT_LT(seen(63, 63).red, 20);
    volume.SetEnabled(false);
    // A disabled volume leaves the list, and with it go all its effects, although its vignette is
    // still 1.
    EXPECT_EQ(seen(63, 63), White);
    EXPECT_EQ(cost.drawCalls, 2u) << "the lamp, and the copy that the samples ask for";
}

TEST_F(SceneryTest, RestCostsNothingAndChangesSendOnlyTheirPart) {
    AddCamera();
    auto& quad = AddQuad({0, 0, 0}, Green);
    auto& line = stage.Scene().AddChild("line").Add<LineRenderer>();
    line.material = unlit;
    line.SetPoints(std::vector<glm::vec3>{{-3, 3, 0}, {3, 3, 0}, {3, -3, 0}});
    line.SetStyle({.startWidth = 0.5f, .endWidth = 0.5f});
    // At 8 pixels a unit, the line's bend lies at (3, 3), pixel (56, 56), and its width of 0.5 is
    // 4 pixels. The second and third points each lie on one of its legs.
    EXPECT_EQ(Colors(Draw(), {{32, 32}, {32, 56}, {56, 20}, {8, 20}}), "gww.");
    Draw();
    // The same scene again must neither shape the line anew nor send anything.
    EXPECT_EQ(cost.uploads + cost.meshesRebuilt + cost.allocations, 0u);

    const MeshVertex moved[] = {{.position = {-0.5f, -0.5f, 0}, .color = Red}};
    quad.mesh->WriteVertices(0, std::span<const MeshVertex>(moved));
    Draw();
    // One vertex was written, so one vertex is sent and not the whole mesh.
    EXPECT_EQ(cost.uploadedBytes, sizeof(MeshVertex));
    // Starts at the fourth index and so skips the first of the quad's two triangles.
    quad.mesh->SetRange(3, 3);
    EXPECT_EQ(Colors(Draw(), {{26, 37}}), ".") << "the upper left triangle is left out";

    window.RecreateContext();
    // A new context has lost what was sent, so the meshes must be sent again, with the quad's
    // range still in force.
    EXPECT_EQ(Colors(Draw(), {{26, 37}, {32, 56}}), ".w");
    // The quad has vertices 0 to 3, so writing at 4 goes past its end and must be refused.
    EXPECT_THROW(quad.mesh->WriteVertices(4, std::span<const MeshVertex>(moved)), std::out_of_range);
}

}  // namespace
}  // namespace engine
