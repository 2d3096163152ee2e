/*
 * Draws small scenes into a picture of 64 by 64 and compares single points, and often the cost of
 * the frame, with what the painter's order asks for. A test records its order once and then
 * changes items, regions or textures, so that the paths without a new recording are covered too.
 * Where something is left out to save work, the scene is made so that a wrong omission shows, or
 * the count of triangles tells it. WouldDiffer is asked before the frame that draws the change.
 */
#include "graphics/DrawList.h"

#include <gtest/gtest.h>

#include <optional>

#include "core/Log.h"
#include "graphics/LatePicture.test.h"
#include "graphics/TestSurface.h"
#include "testing/Allocations.h"

namespace engine {
namespace {

using OwnBit = DrawState::OwnBit;

// GoogleTest makes a new fixture for each test, so pool, renderer and list start afresh.
class DrawListTest : public testing::Test, protected TestSurface {};

TEST_F(DrawListTest, KeepsThePaintersOrderAndJoinsNeighbours) {
    const auto texture = Texture::Solid({});
    DrawItem back = Square(60, Red), left = Square(20, Green, At(20, 32)), right = Square(20, Blue, At(30, 32));
    DrawItem other = Square(4, White);
    left.SetTexture(texture);
    right.SetTexture(texture);
    const auto record = [&](std::initializer_list<const DrawItem*> order) {
        list.Begin();
        for (const DrawItem* item : order) list.Draw(*item);
        list.End();
    };

    record({&back, &left, &right, &other});
    // Left covers 10 to 30 and right 20 to 40, so right wins at 25; the small one lies on top at
    // 32, and (1, 1) is outside of the 60 wide square.
    EXPECT_EQ(Colors(Frame(), {{5, 32}, {15, 32}, {25, 32}, {32, 32}, {1, 1}}), "rgbw.");
    // Back, then left and right together by their common texture, then the other: it could join
    // back, but not across what lies between.
    EXPECT_EQ(cost.drawCalls, 3u);

    // The same things in another order need another picture, and more calls.
    record({&right, &back, &left});
    EXPECT_EQ(Colors(Frame(), {{5, 32}, {15, 32}, {25, 32}, {35, 32}}), "rggr");
    EXPECT_EQ(cost.drawCalls, 3u);

    record({&back, &other, &left, &right});
    EXPECT_EQ(Colors(Frame(), {{25, 32}, {32, 32}}), "bb");
    // Now the two without a texture are neighbours as well, which makes two pairs.
    EXPECT_EQ(cost.drawCalls, 2u);
}

TEST_F(DrawListTest, CostsNothingWhileNothingChanges) {
    std::vector<DrawItem> items;
    ClipRegion region(pool);
    region.Set({{0, 0}, {64, 64}}, glm::mat4(1));
    list.Begin();
    list.PushClip(region);
    // The vector moves its items as it grows. That does no harm to the order, since a command
    // holds the item's slot and not its address.
    for (int at = 0; at < 300; ++at) list.Draw(items.emplace_back(Square(4, Green, At(at % 16 * 4, at / 16 * 4))));
    list.PopClip();
    list.End();
    // Draws without reading the picture back, as Frame's Bitmap would need memory and be counted.
    const auto draw = [this] {
        renderer.BeginFrame(0);
        renderer.DrawOverlay(list);
        cost = renderer.EndFrame();
    };
    draw();
    // The first frame has all meshes still to send. The memory that it takes comes before the
    // count below starts.
    EXPECT_EQ(cost.meshesRebuilt, 300u);

    const size_t before = AllocationCount();
    draw();
    EXPECT_EQ(AllocationCount() - before, 0u);
    EXPECT_EQ(cost.drawCalls, 1u);
    EXPECT_EQ(cost.uploads + cost.meshesRebuilt + cost.listsRebuilt + cost.allocations, 0u);

    // Motion and fading send a placement each, no mesh.
    items[7].SetPlacement(At(1, 1));
    items[7].SetAlpha(0.5f);
    items[299].SetAlpha(0);
    draw();
    EXPECT_EQ(AllocationCount() - before, 0u);
    // Item 7 was moved and faded but has one placement, so two items make two times 64 bytes.
    EXPECT_EQ(cost.uploadedBytes, 2 * 64u);
    EXPECT_EQ(cost.meshesRebuilt + cost.listsRebuilt, 0u);

    // A new shape of the same build touches its own vertices only.
    DrawMesh mesh;
    // Built after the last count of allocations, because the mesh takes memory itself. It has four
    // vertices like the one it replaces, so the item's indices stay as they are.
    mesh.AddQuad({{0, 0}, {1, 1}}, {{0, 0}, {1, 1}});
    items[100].SetMesh(mesh);
    draw();
    EXPECT_EQ(cost.uploadedBytes, 4 * sizeof(DrawVertex));
    EXPECT_EQ(cost.listsRebuilt, 0u);
}

TEST_F(DrawListTest, MultipliesColoursByTintAndAlpha) {
    DrawItem item = Square(40, {200, 100, 50, 255});
    item.SetTint({255, 128, 0});
    item.SetAlpha(0.5f);
    list.Begin();
    list.Draw(item);
    list.End();
    const Color color = Frame().At(32, 32);
    // Red is 200 * 255 / 255 * 0.5 = 100, green 100 * 128 / 255 * 0.5 = 25.1, and blue is 0
    // because the tint has none.
    EXPECT_NEAR(color.red, 100, 1);
    EXPECT_NEAR(color.green, 25, 1);
    EXPECT_EQ(color.blue, 0);
}

TEST_F(DrawListTest, CutsByNestedRegionsHoweverTheyAreTurned) {
    // Wider than the screen, so that what is missing in the picture was cut by the regions.
    DrawItem fill = Square(200, Green);
    ClipRegion outer(pool), inner(pool);
    list.Begin();
    list.PushClip(outer);
    list.PushClip(inner);
    list.Draw(fill);
    list.PopClip();
    list.PopClip();
    list.End();

    struct Case {
        const char* what;
        glm::mat4 outer, inner;
        std::string seen;  // middle, left, upper left, top
    };
    // An upright square of 40 reaches from 12 to 52 and holds all four points. Turned by 45
    // degrees its corners are 28.3 from the middle: a point 17 to the left is inside, one 17 left
    // and 17 up is not, as 17 + 17 = 34.
    const std::initializer_list<glm::ivec2> points = {{32, 32}, {15, 32}, {15, 49}, {32, 49}};
    for (const Case& test : {
             Case{"both upright", At(32, 32), At(32, 32), "gggg"},
             Case{"the inner one moved up", At(32, 32), At(32, 60), "..gg"},
             Case{"quarter turn", At(32, 32), At(32, 32, 90), "gggg"},
             Case{"both turned alike", At(32, 32, 45), At(32, 32, 45), "gg.g"},
             Case{"only the inner one turned", At(32, 32), At(32, 32, 45), "gg.g"},
             Case{"only the outer one turned", At(32, 32, 45), At(32, 32), "gg.g"},
             Case{"the outer one shrunk to nothing", At(32, 32, 0, 0), At(32, 32), "...."},
         }) {
        // Only the regions move: the order is not recorded again.
        outer.Set(Rect::Around({0, 0}, {40, 40}), test.outer);
        // The cases alternate between cuts that the shaders make and those that need a stencil
        // mask, so Update has to notice the change by itself.
        inner.Set(Rect::Around({0, 0}, {40, 40}), test.inner);
        EXPECT_EQ(Colors(Frame(), points), test.seen) << test.what;
    }
}

TEST_F(DrawListTest, MasksNestAndLeaveTheOwnBitAlone) {
    // A texture that is solid on its left half only: masks follow the picture, not its rectangle.
    Bitmap half({2, 1}, Color{0, 0, 0, 0});
    half.Set(0, 0, {});
    DrawItem wide = Square(60), narrow = Square(60, {}, At(32, 50)), cut = Square(20), fill = Square(64, Green);
    // Nearest keeps the border between the two texels sharp. The mask is then solid from 2 to 32
    // and clear from there to 62.
    wide.SetTexture(Texture::FromBitmap(half, {.filter = Texture::Filter::Nearest}));
    DrawItem after = Square(64, Blue);

    list.Begin();
    list.PushMask(wide);
    // Draws no colour and marks 22 to 42 with the own bit, within the first mask only.
    list.Draw(cut, {.writesColor = false, .ownBit = OwnBit::Set});
    list.PushMask(narrow);
    list.Draw(fill, {.ownBit = OwnBit::WhereClear});
    list.PopMask();
    list.Draw(cut, {.writesColor = false, .ownBit = OwnBit::Clear});
    list.PopMask();
    list.End();
    const std::initializer_list<glm::ivec2> points = {{10, 50}, {50, 50}, {10, 10}, {28, 30}};
    // The first point lies on both masks. The second is on the clear half of the wide one, the
    // third below the narrow one, which starts at 20, and the fourth where the cut has set the own
    // bit.
    EXPECT_EQ(Colors(Frame(), points), "g...");

    // Nothing of it is left for what comes after.
    list.Begin();
    list.PushMask(wide);
    list.PopMask();
    // Fills the screen outside of any mask, so a bit that the closed one left behind would show as
    // a hole.
    list.Draw(after, {.ownBit = OwnBit::WhereClear});
    list.End();
    EXPECT_EQ(Colors(Frame(), points), "bbbb");
}

TEST_F(DrawListTest, LeavesOutWhatIsGoneOrStandsInAnotherList) {
    DrawItem back = Square(60, Red);
    // Optional, so that item and region can end their lives between two frames while the list
    // still names them.
    std::optional<DrawItem> front = Square(20, Green);
    std::optional<ClipRegion> region(pool);
    region->Set({{0, 0}, {1, 1}}, glm::mat4(1));
    list.Begin();
    list.Draw(back);
    list.PushClip(*region);
    list.Draw(*front);
    list.PopClip();
    list.End();
    // The region is a single pixel in the corner, so the green square is cut away.
    EXPECT_EQ(Colors(Frame(), {{32, 32}}), "r");
    region.reset();
    // A region that is gone cuts nothing, and what it held is drawn whole.
    EXPECT_EQ(Colors(Frame(), {{32, 32}}), "g");

    // The next item takes the dead one's memory, not its place.
    front.reset();
    DrawItem newcomer = Square(20, Blue);
    // The slot is in use again, but its generation has moved on, so the old command doesn't draw
    // the blue square.
    EXPECT_EQ(Colors(Frame(), {{32, 32}}), "r");

    DrawList other(pool);
    other.Begin();
    other.Draw(back);
    other.End();
    // Recording the item elsewhere takes it out of the first list, which has nothing left to show.
    EXPECT_EQ(Colors(Frame(), {{32, 32}}), ".");
}

TEST_F(DrawListTest, LeavesOutWhatLiesBelowSomethingSolid) {
    DrawItem below = Square(20, Red), page = Square(64, Blue), above = Square(10, Green);
    ClipRegion region(pool);
    region.Set(Rect::Around({0, 0}, {30, 30}), At(32, 32));
    list.SetScreen({64, 64});
    list.Begin();
    list.PushClip(region);
    list.Draw(below);
    list.PopClip();
    list.Draw(page);
    list.Draw(above);
    list.End();
    const auto seen = [&] { return Colors(Frame(), {{32, 32}, {24, 32}, {2, 2}}); };
    EXPECT_EQ(seen(), "gbb");
    // Three squares of two triangles each.
    EXPECT_EQ(cost.triangles, 6u) << "nobody has said that the page is solid";
    page.SetSolid(Rect::Around({0, 0}, {64, 64}));
    EXPECT_EQ(seen(), "gbb");
    // The lowest square is left out. The page adds no depth of its own, since nothing is drawn
    // before it.
    EXPECT_EQ(cost.triangles, 4u);

    // What moves, changes or goes down there is nobody's business …
    const auto differs = [&] { return renderer.WouldDiffer(list, false); };
    below.SetPlacement(At(30, 32));
    below.SetTexture(Texture::Solid(Blue));
    region.Set(Rect::Around({0, 0}, {40, 40}), At(32, 32));
    EXPECT_FALSE(differs());
    above.SetPlacement(At(33, 32));
    EXPECT_TRUE(differs());
    // Back to red, which the checks further down expect; under a blue texture a red square would
    // be black.
    below.SetTexture(nullptr);

    // … until the page fades, slides, shrinks or is cut.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"fades", [&] { page.SetAlpha(0.99f); }},
        {"slides", [&] { page.SetAlpha(1), page.SetPlacement(At(62, 32)); }},
        {"shrinks", [&] { page.SetPlacement(At(32, 32, 0, 0.9f)); }},
        {"turns", [&] { page.SetPlacement(At(32, 32, 3)); }},
    };
    for (const auto& [what, change] : changes) {
        page.SetPlacement(At(32, 32));
        page.SetAlpha(1);
        // Each change starts from a page that hides again. This frame must come first, or the
        // triangles would be those of the change before.
        Frame();
        EXPECT_EQ(cost.triangles, 4u) << what;
        change();
        EXPECT_TRUE(differs()) << what;
        Frame();
        // Three squares make 6, and the page's solid part 2 more, as it now has something below
        // it.
        EXPECT_EQ(cost.triangles, 8u) << what << ": two are the depth of the page";
    }
    page.SetAlpha(0);
    // The red square now reaches from 20 to 40 and the clip lets it through from 12 on, so it
    // shows at 24.
    EXPECT_EQ(seen(), "gr.") << "at its new place";

    page.SetAlpha(1);
    page.SetPlacement(At(32, 32));
    list.Begin();
    list.Draw(below);
    list.PushClip(region);
    list.Draw(page);
    list.PopClip();
    list.End();
    below.SetPlacement(At(5, 32));
    // The clip lets the page show from 12 to 52, so the square that was moved to 5 must be drawn
    // beside it.
    EXPECT_EQ(Colors(Frame(), {{32, 32}, {5, 32}}), "br") << "a page that is cut hides nothing";

    LatePicture picture;
    page.SetTexture(picture.texture);
    list.Begin();
    for (const DrawItem* item : {&below, &page}) list.Draw(*item);
    list.End();
    EXPECT_EQ(Colors(Frame(), {{5, 32}}), "r") << "nor does one without its picture";
    picture.Arrive();
    // Nothing was set on an item: the arrival of the picture alone must lead to a new build,
    // because now the page hides the rest.
    EXPECT_TRUE(differs());
    Frame();
    EXPECT_EQ(cost.triangles, 2u);
}

// The glass tells a lie: it calls its middle solid although everything shows through it. So what is left out is seen.
TEST_F(DrawListTest, LeavesOutThePixelsBelowSolidParts) {
    DrawItem floor = Square(64, Red), glass = Square(40, {0, 0, 0, 0}), above = Square(8, Green, At(26, 32));
    DrawMesh repeated;
    repeated.AddQuad({{0, 0}, {1, 1}}, {{1, 0}, {9, 1}});
    // The temporary dies at the end of this statement, so its vertices are free when SetSolid
    // below asks for some.
    DrawItem(pool).SetMesh(repeated);  // leaves its corners' memory to those of the solid part
    // Standing at 32, the solid part reaches from 20 to 44 and the glass itself from 12 to 52.
    glass.SetSolid(Rect::Around({0, 0}, {24, 24}));
    ClipRegion region(pool);
    region.Set(Rect::Around({0, 0}, {12, 64}), At(38, 32));
    enum class Inside { Nothing, Clip, Mask };
    const auto record = [&](Inside inside) {
        list.Begin();
        list.Draw(floor);
        if (inside == Inside::Clip) list.PushClip(region);
        if (inside == Inside::Mask) list.PushMask(floor);
        list.Draw(glass);
        if (inside == Inside::Clip) list.PopClip();
        if (inside == Inside::Mask) list.PopMask();
        list.Draw(above);
        list.End();
    };
    struct Case {
        const char* what;
        Inside inside;
        glm::mat4 placement;
        float alpha;
        std::string
            seen;  // from left to right: below the glass's edge, its left, what lies above, its middle and right
    };
    // A point without colour is one where the floor was not shaded. Moved to 44 the solid part
    // covers 32 to 56, so 40 is empty and 31 is red. At half size it covers 26 to 38, which leaves
    // 31 empty and 40 red. The clip reaches from 32 to 44 and cuts the solid part to that. When
    // faded, turned in the clip or within a mask it must leave out nothing.
    for (const Case& test : {
             Case{"as it stands", Inside::Nothing, At(32, 32), 1, "r.g.."},
             Case{"moved to the right", Inside::Nothing, At(44, 32), 1, "rrgr."},
             Case{"faded", Inside::Nothing, At(32, 32), 0.99f, "rrgrr"},
             Case{"shrunk", Inside::Nothing, At(32, 32, 0, 0.5f), 1, "rrg.r"},
             Case{"cut by a clip", Inside::Clip, At(32, 32), 1, "rrgr."},
             Case{"turned in a clip", Inside::Clip, At(32, 32, 20), 1, "rrgrr"},
             Case{"within a mask", Inside::Mask, At(32, 32), 1, "rrgrr"},
         }) {
        record(test.inside);
        glass.SetPlacement(test.placement);
        glass.SetAlpha(test.alpha);
        EXPECT_EQ(Colors(Frame(), {{15, 32}, {21, 32}, {26, 32}, {31, 32}, {40, 32}}), test.seen) << test.what;
    }

    const glm::mat4 tilted = glm::rotate(At(32, 32), glm::radians(60.0f), {0, 1, 0});
    // At 60 degrees widths are halved: the clip ends at 32 + 6 * 0.5 = 35, while the solid part
    // would go on to 38. Pixel 36 lies between the two and must show the floor.
    region.Set({{0, -32}, {6, 32}}, tilted);
    glass.SetPlacement(tilted);
    record(Inside::Clip);
    EXPECT_EQ(Colors(Frame(), {{36, 32}}), "r") << "beside a clip that is tilted with it";

    // In a view with depth a tilted part is cut elsewhere than an upright one.
    constexpr float Away = 60;
    // The opening angle is chosen so that at a distance of 60 the view is 64 units high. What lies
    // at depth 0 therefore keeps its place in pixels.
    const glm::mat4 view = glm::perspective(2 * std::atan(32 / Away), 1.0f, 1.0f, 2 * Away) *
                           glm::translate(glm::mat4(1), {-32, -32, -Away});
    // The clip ends at 50. The tilted glass goes on to the right of it and comes nearer there, so
    // 51 shows whether its solid part was cut at the right place.
    region.Set({{30, 0}, {50, 64}}, glm::mat4(1));
    glass.SetPlacement(glm::rotate(At(50, 32), glm::radians(-60.0f), {0, 1, 0}));
    EXPECT_EQ(Colors(Frame([&] { renderer.Draw(list, view); }), {{51, 32}}), "r") << "beside its clip";

    // A picture that a worker still has shows what lies below it.
    LatePicture picture;
    glass.SetTexture(picture.texture);
    glass.SetPlacement(At(32, 32));
    record(Inside::Nothing);
    EXPECT_EQ(Colors(Frame(), {{31, 32}}), "r");
}

TEST_F(DrawListTest, LaysVeilsOverEachItemBelowThem) {
    DrawItem floor = Square(64, {200, 100, 0, 255}), thing = Square(30, {0, 255, 80, 128}, At(20, 20));
    DrawItem above = Square(20, {255, 255, 255, 90}, At(24, 24));
    std::array<DrawItem, 2> veils{Square(64), Square(64)};
    constexpr Rect All{{-32, -32}, {32, 32}};
    // Both fill the screen and differ in tint and alpha. SetPlain alone decides later whether they
    // may be taken into the colours below.
    for (DrawItem& veil : veils) {
        veil.SetSolid(All);
        veil.SetPlacement(At(32, 32));
    }
    veils[0].SetTint({20, 30, 120});
    veils[1].SetTint({255, 240, 200});
    list.SetScreen({64, 64});
    const auto record = [&](const DrawState& thingState) {
        list.Begin();
        list.Draw(floor);
        list.Draw(veils[0]);
        list.Draw(thing, thingState);
        list.Draw(veils[1]);
        list.Draw(above);
        list.End();
    };
    struct Case {
        const char* what;
        std::array<float, 2> alphas;
        bool hasFloor = true;
        DrawState thingState = {};
        // Floor, thing and above make 6. Each veil that has to be drawn as an item adds 2.
        uint32_t triangles = 6;
    };
    for (const Case& test : {
             Case{"two veils", {0.6f, 0.3f}},
             Case{"one of them has not come yet", {0, 0.3f}},
             Case{"something shows through the floor", {0.6f, 0.3f}, false, {}, 10},
             Case{"light below the second", {0.6f, 0.3f}, true, {.blend = Blend::Add}, 8},
         }) {
        // An empty part means that the floor is not known to hide, so no veil can be taken in and
        // all five squares are drawn.
        floor.SetSolid(test.hasFloor ? All : Rect());
        record(test.thingState);
        Bitmap pictures[2];
        // The same scene is drawn with the veils as common items first and as veils second. The
        // cost checked below is that of the second.
        for (const bool plain : {false, true}) {
            for (size_t at = 0; at < veils.size(); ++at) veils[at].SetAlpha(test.alphas[at]), veils[at].SetPlain(plain);
            pictures[plain] = Frame();
        }
        EXPECT_EQ(cost.triangles, test.triangles) << test.what;
        int largest = 0;
        for (size_t at = 0; at < pictures[0].pixels.size(); ++at)
            largest = std::max(largest, std::abs(pictures[0].pixels[at] - pictures[1].pixels[at]));
        EXPECT_LE(largest, 2) << test.what << ": only rounding differs";
    }

    record({});
    Frame();
    // Thing and above end at 35 and 34, so this point shows the floor and the two veils alone.
    const Color before = Frame().At(60, 60);
    veils[1].SetAlpha(0.9f);
    EXPECT_TRUE(renderer.WouldDiffer(list, false));
    EXPECT_NE(Frame().At(60, 60), before);
    EXPECT_EQ(cost.listsRebuilt, 0u) << "a veil fades without a new order";

    // What is drawn below a veil and once more above it has one set of colours, whatever lies between.
    Color twice[2];
    for (const bool plain : {false, true}) {
        veils[0].SetPlain(plain);
        list.Begin();
        // The same item stands below the veil and, further down, above it. FindVeils meets it with
        // 0 and then 1 veil below, and gives the veils up for this order.
        for (const DrawItem* item : {&floor, &above, &veils[0]}) list.Draw(*item);
        list.Draw(thing, {.blend = Blend::Add});
        list.Draw(above);
        list.End();
        twice[plain] = Frame().At(32, 32);
    }
    EXPECT_NEAR(twice[0].red, twice[1].red, 2);

    // The ground shows through a floor whose picture a worker still has.
    LatePicture picture;
    floor.SetTexture(picture.texture);
    record({});
    const auto onWhite = [&] { return Frame([&] { renderer.Clear(White), renderer.DrawOverlay(list); }).At(60, 60); };
    // White has a blue of 255. The two veils over it, with alphas of 0.6 and 0.9, bring it to
    // about 197, so the ground must not stay as it was cleared.
    EXPECT_LT(onWhite().blue, 250);
    // While the picture is late the floor doesn't count as one, and the two veils are drawn as
    // items.
    EXPECT_EQ(cost.triangles, 10u);
    picture.Arrive();
    onWhite();
    EXPECT_EQ(cost.triangles, 6u) << "and then the veils cost nothing again";
}

TEST_F(DrawListTest, IsDrawnAgainAfterAPictureCameBetweenTwoOfItsPlaces) {
    ShaderLibrary broken([](const std::string& path, std::string& text) {
        // Returning a whole number from a vec4 function is an error in GLSL, so this shader is
        // refused. For Broken.glsl no file is read, since the path is compared first; all others
        // come from the content folder.
        text = "#include Interface\n#fragment\nvec4 Paint() { return 1; }\n";
        return path == "Broken.glsl" || ShaderLibrary::ReadFile("content/shaders/" + path, text);
    });
    LatePicture picture;
    const auto hear = [&](Severity, std::string_view line) {
        // Lets the picture arrive in the middle of a frame: the complaint about the shader comes
        // when the middle item is drawn, after the lower one went without its picture and before
        // the upper one has its turn.
        if (line.starts_with("[Shader]")) picture.Arrive();
    };
    const LogSink meanwhile(hear, LogSink::Output::Replaced);
    DrawItem below = Square(64), between = Square(8), above = Square(20);
    for (DrawItem* item : {&below, &above}) item->SetTexture(picture.texture);
    between.SetMaterial(std::make_shared<Material>(broken.Find("Broken")));  // which is told when it is first drawn
    list.Begin();
    for (const DrawItem* item : {&below, &between, &above}) list.Draw(*item);
    list.End();
    Frame();
    // The lower square was left out, which the frame has to report, or nobody would know that it
    // must be drawn again.
    EXPECT_EQ(cost.holes, 1u);
    EXPECT_TRUE(renderer.WouldDiffer(list, false));
    Frame();
    EXPECT_EQ(cost.holes, 0u);
    EXPECT_FALSE(renderer.WouldDiffer(list, false));
}

TEST_F(DrawListTest, NeedsNoFrameForWhatMovesOutsideOfTheScreen) {
    // 20 wide around -200, so it ends at -190, far to the left of the screen.
    DrawItem cloud = Square(20, Red, At(-200, 32));
    list.SetScreen({64, 64});
    list.Begin();
    list.Draw(cloud);
    list.End();
    const auto differsAt = [&](float x) {
        cloud.SetPlacement(At(x, 32));
        // Asked before Frame, which makes the new place the known one.
        const bool differs = renderer.WouldDiffer(list, false);
        Frame();
        return differs;
    };
    // Draws a first frame to compare with; its answer doesn't count.
    differsAt(-201);
    EXPECT_FALSE(differsAt(-202));
    EXPECT_TRUE(differsAt(5)) << "it comes in";
    // At 200 nothing of it is seen, but the last frame still shows it at 5, so one more is needed
    // to take it away.
    EXPECT_TRUE(differsAt(200)) << "it goes out";
    EXPECT_FALSE(differsAt(201));
}

TEST_F(DrawListTest, JoinsNeighboursWithDifferentPicturesAsFarAsTheirShaderGoes) {
    const auto mixed = std::make_shared<Material>(shaders.Find("UI/Mixed"));
    const std::array<Color, 4> colors{Red, Green, Blue, White};
    std::vector<DrawItem> items;
    std::vector<std::shared_ptr<Texture>> pictures;
    for (int at = 0; at < 8; ++at) {
        pictures.push_back(Texture::Solid(colors[at % 4]));
        items.push_back(Square(6, White, At(4 + 8 * at, 32)));
        items.back().SetTexture(pictures.back());
        items.back().SetMaterial(mixed);
    }
    const std::initializer_list<glm::ivec2> points = {{4, 32},  {12, 32}, {20, 32}, {28, 32},
                                                      {36, 32}, {44, 32}, {52, 32}, {60, 32}};
    list.Begin();
    for (const DrawItem& item : items) list.Draw(item);
    list.End();
    EXPECT_EQ(Colors(Frame(), points), "rgbwrgbw");
    // Three pictures go into a call, so eight need 3 + 3 + 2.
    EXPECT_EQ(cost.drawCalls, 3u);

    // One that is a mask and a picture knows its own by one number, whatever is drawn in between.
    list.Begin();
    for (const DrawItem& item : items) {
        list.PushMask(item);
        // Lies on its own mask alone and so shows at one point. It is there to take up a place
        // among the pictures between the two uses of the other item.
        list.Draw(items[2]);
        list.Draw(item);
        list.PopMask();
    }
    list.End();
    EXPECT_EQ(Colors(Frame(), points), "rgbwrgbw");
}

TEST_F(DrawListTest, DrawsPinkForAShaderThatCantBeUsed) {
    ShaderLibrary broken([](const std::string& path, std::string& text) {
        text = "#include Interface\n#fragment\nvec4 Paint() { return 1; }\n";
        return path == "Broken.glsl" || ShaderLibrary::ReadFile("content/shaders/" + path, text);
    });
    // Keeps the lines for the checks at the end, since the errors are expected here.
    LogCapture log;
    const auto missing = std::make_shared<Material>(broken.Find("Missing"));
    const auto refused = std::make_shared<Material>(broken.Find("Broken"));
    for (const auto& material : {missing, refused}) {
        DrawItem item = Square(40);
        item.SetMaterial(material);
        list.Begin();
        list.Draw(item);
        list.End();
        // Drawn twice, so that a complaint repeated with each frame would raise the counts below.
        for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(Frame().At(32, 32), Color::Hex(0xFF00C7));
        EXPECT_TRUE(material->GetShader()->IsFallback());
    }
    EXPECT_EQ(log.Count(Severity::Error, "\"Missing\""), 1u);
    EXPECT_EQ(log.Count(Severity::Error, "0:3"), 1u) << "the compiler's complaint leads to the line";
    // One line for the missing shader and one for the refused one, and nothing besides.
    EXPECT_EQ(log.Lines().size(), 2u);
}

}  // namespace
}  // namespace engine
