/*
 * Draws random scenes with and without the hints on what is solid or plain, and compares the
 * pictures. A scene has cameras and quads in the world, one list drawn into the world and one
 * drawn over everything. Both lists are recorded once per scene; afterwards the things and clip
 * regions are changed in place, and NeedsDrawing must notice whatever alters the picture. All
 * chance comes from one generator that is seeded with the scene's number, so a failing scene can
 * be repeated by that number, as long as the order of the random calls stays.
 */
#include <gtest/gtest.h>

#include <random>

#include "graphics/TestSurface.h"
#include "graphics/scenery/Scenery.h"
#include "testing/Stage.h"

namespace engine {
namespace {

// Whatever the renderer leaves out because something covers it, nobody may miss. So scenes are thrown together, and
// each must look the same when no item says any more what is solid or plain.
class SavingsTest : public testing::Test, protected TestSurface {
protected:
    static constexpr float Side = 64;  // of the screen
    // `solid` and `plain` are what Draw tells the renderer about the item when savings are on.
    struct Thing {
        DrawItem item;
        Rect solid;
        bool plain, isLight;
    };

    bool Chance(int percent) { return static_cast<int>(random() % 100) < percent; }
    float Between(float low, float high) { return low + (high - low) * static_cast<float>(random() % 1000) / 1000; }
    // The mask holds each channel at 127 or less.
    Color AnyColor() { return Color::Hex(random() & 0x7F7F7F); }  // light that is added to it stays below white
    glm::mat4 AnyPlace() {
        const auto place =
            At(Between(0, Side), Between(0, Side), Chance(25) ? Between(0, 360) : 0, Between(0.5f, 1.5f));
        // The few that are turned about y lie at an angle to the screen, up to about 80 degrees.
        return Chance(15) ? glm::rotate(place, Between(-1.4f, 1.4f), {0, 1, 0}) : place;
    }
    // 60 % are opaque, 8 % invisible and 32 % between, since the second chance applies to the
    // remaining 40 %.
    float AnyAlpha() { return Chance(60) ? 1 : Chance(20) ? 0 : Between(0.1f, 0.9f); }
    Rect AnyRect() { return Rect::Around({0, 0}, {Between(5, 60), Between(5, 60)}); }

    void AddWorld(Node& root) {
        for (auto cameras = random() % 3; cameras > 0; --cameras) {
            auto& camera = root.AddChild("camera").Add<Camera>();
            camera.node.SetPosition({Between(-2, 2), 0, -10});
            camera.orthographic = true;
            camera.background = AnyColor();
            camera.clear = static_cast<CameraClear>(random() % 3);
            // The left edge stays below 20 and the right one starts at 30, so the area is at least
            // 10 pixels wide.
            if (Chance(40)) camera.SetPixels({{Between(0, 20), 0}, {Between(30, Side), Between(30, Side)}});
        }
        for (auto quads = random() % 5; quads > 0; --quads) {
            auto& quad = root.AddChild("quad").Add<MeshRenderer>();
            quad.node.SetPosition({Between(-3, 3), Between(-3, 3), Between(-3, 3)});
            quad.node.SetScale(Between(1, 7));
            quad.mesh = Mesh::Quad();
            quad.material = unlit;
            quad.state.blend = Chance(30) ? Blend::Over : Blend::Opaque;
            // The alpha must suit the blend mode: 120 for quads that let others through, 255 for
            // opaque ones.
            quad.properties.Set("_BaseColor", AnyColor().WithAlpha(quad.state.blend == Blend::Over ? 120 : 255));
        }
    }
    Thing AnyThing() {
        // Glass is never plain, and whatever is plain gets the white square below. The hints have
        // to be true, or a difference between the pictures would prove nothing.
        const bool fillsScreen = Chance(35), isGlass = Chance(20), plain = !isGlass && Chance(60);
        const float side = fillsScreen ? Side : Between(4, 50);
        const Rect area = Rect::Around({0, 0}, {side, side});
        Thing thing{Square(side, plain ? White : AnyColor().WithAlpha(isGlass ? 100 : 255),
                           fillsScreen ? At(Side / 2, Side / 2) : AnyPlace()),
                    isGlass ? Rect() : area, plain, Chance(10)};
        thing.item.SetTint(thing.isLight ? Color::Hex(0x140A1E) : AnyColor());
        thing.item.SetAlpha(AnyAlpha());
        return thing;
    }
    void Record(DrawList& into, const ClipRegion& region, std::span<const Thing> order) {
        // Clips and masks close in the reverse order of opening, so this is used as a stack and
        // its last entry tells which kind to pop.
        std::vector<bool> open;  // whether it is a mask
        const auto close = [&] {
            open.back() ? into.PopMask() : into.PopClip();
            open.pop_back();
        };
        into.Begin();
        for (const Thing& thing : order) {
            if (Chance(15)) into.PushClip(region), open.push_back(false);
            into.Draw(thing.item, {.blend = thing.isLight ? Blend::Add : Blend::Over});
            if (Chance(8)) into.PushMask(thing.item), open.push_back(true);
            while (!open.empty() && Chance(50)) close();
        }
        while (!open.empty()) close();
        into.End();
    }
    void Change() {
        for (Thing& thing : things) {
            if (Chance(25)) thing.item.SetAlpha(AnyAlpha());
            if (Chance(15)) thing.item.SetPlacement(AnyPlace());
        }
        for (ClipRegion& region : regions)
            if (Chance(30)) region.Set(AnyRect(), AnyPlace());
    }

    bool NeedsDrawing() {
        // Asks with the same `view` that Draw uses; another one would answer for a different
        // picture.
        return scenery.NeedsDrawing(renderer) || renderer.WouldDiffer(canvas, false, &view) ||
               renderer.WouldDiffer(list, false);
    }
    Bitmap Draw(bool saves) {
        for (Thing& thing : things) {
            // Without savings the hints are taken back rather than left alone, because the items
            // still carry those of the previous picture.
            thing.item.SetSolid(saves ? thing.solid : Rect());
            thing.item.SetPlain(saves && thing.plain);
        }
        // From back to front: the scenery, the list in the world, the list on top.
        return Frame([this] {
            renderer.DrawBelow({190, 180, 200}, [this] { scenery.Draw(renderer); });
            renderer.DrawBelow(canvas, view, {{0, 0}, {Side, Side}});
            renderer.DrawOverlay(list);
        });
    }
    // More than rounding, and than the soft edge of a clip.
    static bool Differ(const Bitmap& one, const Bitmap& other) {
        constexpr int Little = 12;
        // Pictures of different sizes count as different too.
        return !std::ranges::equal(one.pixels, other.pixels,
                                   [](int left, int right) { return std::abs(left - right) <= Little; });
    }

    // Must stay above `scenery`, which is fetched from it when the members are set up in this
    // order.
    Stage stage;
    Scenery& scenery = stage.application.Service<Scenery>();
    std::shared_ptr<Material> unlit = std::make_shared<Material>(shaders.Find("Unlit"));
    std::mt19937 random;
    std::vector<Thing> things;
    std::array<ClipRegion, 2> regions{ClipRegion(pool), ClipRegion(pool)};  // one for each list
    DrawList canvas{pool};                                                  // in the world
    glm::mat4 view{1};
};

TEST_F(SavingsTest, AreNeverSeen) {
    scenery.SetScreen({Side, Side});
    list.SetScreen({Side, Side});
    constexpr float Away = 60;
    // Both views show the plane z = 0 alike, one unit to a pixel. In `deep` the eye is 60 units
    // away and opens by 2 * atan(32 / 60), about 56 degrees, which is just 64 units at that
    // distance. Only things that leave the plane look different.
    const glm::mat4 level = glm::ortho(0.0f, Side, 0.0f, Side),
                    deep = glm::perspective(2 * std::atan(Side / 2 / Away), 1.0f, 1.0f, 3 * Away) *
                           glm::translate(glm::mat4(1), {-Side / 2, -Side / 2, -Away});
    // Ends at the first scene that fails, so that the output is about one scene.
    for (unsigned scene = 0; scene < 200 && !HasFailure(); ++scene) {
        random.seed(scene);
        Node& root = stage.Scene().AddChild("world");
        AddWorld(root);
        view = Chance(70) ? level : deep;
        for (ClipRegion& region : regions) region.Set(AnyRect(), AnyPlace());
        // 0 to 3 things go into the world and 1 to 10 into the list on top, which is therefore
        // never empty.
        const size_t inWorld = random() % 4, count = inWorld + 1 + random() % 10;
        things.clear();
        while (things.size() < count) things.push_back(AnyThing());
        Record(canvas, regions[0], std::span(things).first(inWorld));
        Record(list, regions[1], std::span(things).subspan(inWorld));

        Bitmap last = Draw(true);
        for (int change = 0; change < 3; ++change) {
            EXPECT_FALSE(Differ(Draw(false), last)) << "scene " << scene << " after " << change << " changes";
            // Drawn again with the hints before anything changes, since Draw(false) has just
            // removed them. What NeedsDrawing then reports comes from Change alone.
            last = Draw(true);
            Change();
            // Has to be asked before the next picture is drawn, while the change is still new to
            // the renderer.
            const bool needsDrawing = NeedsDrawing();
            const Bitmap next = Draw(true);
            // Drawing without need is allowed. What fails is a "no" followed by a picture that
            // differs.
            EXPECT_TRUE(needsDrawing || !Differ(last, next)) << "scene " << scene << ": a change goes unseen";
            last = next;
        }
        Destroy(root);
        stage.Frame();
    }
}

}  // namespace
}  // namespace engine
