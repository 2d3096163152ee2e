/*
 * Runs whole rope boards on a test stage and checks what a player would see. The first fixture
 * presses, moves and releases a pointer, runs frames and then looks at the nodes, meshes and log
 * that result. It serves the tests of drag marks, shadows, skins and the camera. The second
 * fixture draws into a small picture and compares pixels, for what only the shaders can show.
 * Frames must be run between an action and its check wherever the result is made in the frame.
 */
#include <gmock/gmock.h>

#include "DadaZARA.View/RopeContactShadow.h"
#include "DadaZARA.View/RopeDragVisuals.h"
#include "DadaZARA.View/TestPegboard.h"
#include "core/Log.h"
#include "core/maths/Euler.h"
#include "graphics/TestSurface.h"
#include "models/JoinedModels.h"
#include "testing/Allocations.h"

namespace DadaZARA {
namespace {

using namespace engine;
using testing::ElementsAre;
using testing::HasSubstr;

// A stage with the first level on its board, and helpers to play the first step of that level's
// solution. The members depend on their order: the table is built from the stage and the shaders,
// so both must be declared before it.
struct RopeLooks : testing::Test {
    ShaderLibrary shaders{"content/shaders"};
    LogCapture log;
    Stage stage;
    TestPegboard table{stage, shaders};
    RopeBookLevel level = BookLevel(1);

    RopeLooks() { table.Show(level); }
    RopeWorld& World() { return *table.world; }
    // No shader has this name, so IsUsable refuses the material although the pointer to it is not
    // null.
    RopeMaterial Broken() { return std::make_shared<Material>(shaders.Find("NoSuchShader")); }

    void Hold() {
        // Takes hold of the rope end that the solution moves first, so that its target socket is a
        // valid place to carry it to. The comparison yields 1 for "r1" and 0 for any other id.
        const RopeSolutionStep& step = level.Solution.Steps[0];
        table.Press(step.RopeId == "r1", step.IsStart);
        stage.Frame();
    }
    void Carry(std::string_view socket) {
        table.PointAt(socket);
        stage.Run(0.6);
    }
    // The names of what is drawn below a node.
    static std::vector<std::string> Drawn(Node& node) {
        std::vector<std::string> names;
        node.EachInSubtree<Visual>([&](Visual& visual) {
            // A visual that is not running, or whose mesh is missing or has no indices, draws
            // nothing and is left out. The lists thus tell what can be seen, not which nodes
            // exist.
            const Mesh* mesh = visual.Running() ? visual.MeshFor({}) : nullptr;
            if (mesh && mesh->IndexCount() > 0) names.push_back(visual.node.Name());
        });
        return names;
    }
    long CountDrawn(std::string_view name) { return std::ranges::count(Drawn(stage.Scene()), name); }
};

TEST_F(RopeLooks, ADragIsMarkedAndTheRopeFollowsInTheSameFrame) {
    EXPECT_EQ(CountDrawn("Ring"), 20);
    Hold();
    // This refers to the live handle, so its pin moves with the drag. The position before the move
    // has to be copied below.
    const RopeHandle& held = *World().gestures.DraggingHandle();
    const RopeTubeRenderer& tube = *table.View().Tube(held.RopeIndex);
    EXPECT_TRUE(tube.Highlighted());
    EXPECT_FLOAT_EQ(held.AttachmentDepth, RopeBookLevel::AttachmentDepth) << "the levels were proved with it";

    const std::string& target = level.Solution.Steps[0].TargetSocketId;
    const Vec3 before = held.Pin;
    table.PointAt(target);
    stage.Frame();
    const auto vertices = tube.BuiltMesh().Vertices();
    EXPECT_GT(Length(Horizontal(held.Pin - before)), 0.01f);
    // The comparison is exact and comes after a single frame: a tube built from the previous
    // frame's pin would fail. The start of the rope is the first vertex and its other end the
    // last, both below the pin by the attachment depth.
    EXPECT_EQ((held.IsStart ? vertices.front() : vertices.back()).Position, held.Pin - Up * held.AttachmentDepth);

    Carry(target);
    RopeDragVisuals& marks = table.View().DragVisuals();
    EXPECT_TRUE(marks.CandidateVisible() && marks.SelectionVisible());
    EXPECT_GT(marks.AvailableMarkerCount, 0);
    EXPECT_EQ(CountDrawn("seleced visual"), 1);

    // A cancelled drag must leave nothing behind after one frame: no marks, no selection and no
    // highlight on the tube.
    World().gestures.CancelActiveGesture();
    stage.Frame();
    EXPECT_THAT(Drawn(marks.node), ElementsAre());
    EXPECT_EQ(CountDrawn("seleced visual"), 0);
    EXPECT_FALSE(tube.Highlighted());
}

TEST_F(RopeLooks, WorkersMakeTheSameTubesAsTheMainThread) {
    table.Show(BookLevel(40));
    // Builds all tubes with the given threshold for sharing the work and collects their vertices.
    // INT_MAX keeps the work on the main thread, and 0 hands it to the workers.
    const auto meshes = [&](int sharedFrom) {
        // Building once at another radius changes the vertices, so those left from an earlier call
        // cannot pass for the result of this one.
        table.View().SetVisualRadius(0.01f);
        table.View().RebuildTubes();
        World().jobs.tubeParticles = sharedFrom;
        table.View().SetVisualRadius(0.05f);
        table.View().RebuildTubes();
        std::vector<Vec3> positions;
        for (const auto& tube : table.View().Tubes)
            for (const auto& vertex : tube->BuiltMesh().Vertices()) positions.push_back(vertex.Position);
        World().jobs.tubeParticles = INT_MAX;
        return positions;
    };
    const std::vector<Vec3> alone = meshes(INT_MAX);
    // Two empty lists would be equal as well, so the comparison below means something only if
    // there are enough vertices.
    EXPECT_GT(alone.size(), 1000u);
    // Equal to the last bit, with no tolerance: sharing the work may not change the result.
    EXPECT_TRUE(meshes(0) == alone);
}

TEST_F(RopeLooks, EachRefusalHasASignOfItsOwn) {
    RopeDragVisuals& marks = table.View().DragVisuals();
    using Names = std::vector<std::string>;
    // Each reason has its own set of lines, and an empty reason stands for a place that is
    // allowed. The four cases run on the same marks, so lines left over from the case before would
    // show up in the list.
    for (const auto& [reason, lines] : {std::pair{"occupied", Names{"InvalidA", "InvalidB"}},
                                        {"length", {"InvalidC"}},
                                        {"path", {"InvalidB", "InvalidD"}},
                                        {"", {"CandidateRing"}}}) {
        table.View().ShowCandidate(Vec3(0), {0.3f, 0.001f}, reason);
        EXPECT_EQ(Drawn(marks.node), lines) << reason;
    }
    // The loop passes 0.001 but 0.004 is recorded, so the width is not simply the number handed
    // in.
    EXPECT_EQ(marks.LastCandidateWidth, 0.004f);
}

TEST_F(RopeLooks, TheCalloutIsForDevelopersAndOutlastsTheDropForAMoment) {
    // Has to be set before the rope is taken: without it the callout's node is not made, as the
    // end of this test shows.
    World().DebugToolsEnabled = true;
    Hold();
    RopeDropFeedback& callout = table.View().DropFeedback();
    int fontSize = 0;
    GuiRect rect;
    ASSERT_TRUE(callout.TryGetLayout(callout.Text(), fontSize, rect));
    // The drag position counts from the bottom of the screen and the rectangle from the top, so
    // the point is converted with the screen's height of 1920 before the two are compared.
    EXPECT_FALSE(rect.Contains(RopeFramingMath::ScreenToGui(World().gestures.DragScreenPosition(), 1920)));
    table.Release();
    // The text is still there 1.5 seconds after the release and gone after 1.7, which puts its end
    // between the two.
    stage.Run(1.5);
    EXPECT_NE(callout.Text(), "");
    stage.Run(0.2);
    EXPECT_EQ(callout.Text(), "");

    // Shows the level afresh without setting the switch again, so this time a drag must not create
    // the callout.
    table.Show(level);
    Hold();
    EXPECT_EQ(World().node.Find("DropFeedback"), nullptr);
}

TEST_F(RopeLooks, FreedRopesLeaveWithTheirCupsAndAResetAtAnyMomentBringsAllBack) {
    const Vec3 home = World().Handles[0].Tr->Find("Cup")->WorldPosition();
    EXPECT_NEAR(home.y, 0, 1e-5f);
    // Three moments after both ropes are free: at 0.2 seconds the tube and the four cups are still
    // drawn, at 0.65 the tube has given way to 14 bubbles, and at 1.0 nothing is left. The reset
    // has to work from each of them.
    for (const auto& [seconds, cups, bubbles] : {std::tuple{0.2, 4, 0}, {0.65, 4, 14}, {1.0, 0, 0}}) {
        Hold();
        Carry(level.Solution.Steps[0].TargetSocketId);
        table.Release();
        // Waits until both ropes count as retracted. The limit of 200 frames lets the test fail
        // instead of running forever if that never happens.
        for (int frames = 0; frames < 200 && World().retraction.RetractedCount() < 2; ++frames) stage.Frame();
        stage.Run(seconds);
        EXPECT_EQ(CountDrawn("Cup"), cups);
        EXPECT_EQ(CountDrawn("Bubble"), bubbles);
        EXPECT_EQ(CountDrawn("Rope_1"), seconds < 0.5);

        World().ResetAll();
        stage.Frame();
        // Four cups, no bubbles and one tube make 5. The cup must also be back at its first place,
        // and not merely visible again.
        EXPECT_EQ(CountDrawn("Cup") + CountDrawn("Bubble") + CountDrawn("Rope_1"), 5);
        EXPECT_LT(Length(World().Handles[0].Tr->Find("Cup")->WorldPosition() - home), 1e-5f);
        EXPECT_FALSE(table.View().Tube(0)->Highlighted());
    }
}

TEST_F(RopeLooks, TheBoardOutlivesAWorldThatGoes) {
    // Only the world's node goes. The board has to run on without it and then take a new level,
    // here one with ten ropes and so 20 cups.
    Destroy(World().node);
    stage.Run(0.1);
    table.Show(BookLevel(100));
    EXPECT_EQ(CountDrawn("Cup"), 20);
    EXPECT_EQ(CountDrawn("Ring"), 48);
    // No frame has run since Show, so the tube of the last rope must have been built by Show
    // itself.
    EXPECT_GT(table.View().Tube(9)->RenderRingCount(), 1) << "before its first frame";
}

TEST_F(RopeLooks, ABoardAtRestCostsNothing) {
    table.View().EnsureContactShadow().EnabledShadows = true;
    // Three seconds let the ropes come to rest. Before that, moving ropes would rebuild the shadow
    // and the counts below would not hold still.
    stage.Run(3);
    const int rebuilds = table.View().EnsureContactShadow().RebuildCount;
    const size_t allocations = AllocationCount();
    stage.Run(0.5);
    EXPECT_EQ(AllocationCount(), allocations);
    EXPECT_EQ(table.View().EnsureContactShadow().RebuildCount, rebuilds);
}

TEST_F(RopeLooks, TheContactShadowFadesWithHeightAndLeavesWithItsRope) {
    RopeContactShadow& shadow = table.View().EnsureContactShadow();
    shadow.EnabledShadows = true;
    stage.Frame();
    // With the world disabled, the heights written by hand below are not overwritten by the
    // simulation. It is marked as awake because a board at rest does not rebuild its shadow.
    World().SetEnabled(false);
    World().Sleeping = false;
    // The shadow grows wider and fainter as the rope rises. At 0.14 the alpha is about a quarter
    // of 255, and the half width has gone half of the way from 0.16 to 0.212.
    for (const auto& [height, alpha, halfWidth] :
         {std::tuple{0.0f, 255, 0.16f}, {0.14f, 64, 0.186f}, {0.5f, 0, 0.212f}}) {
        World().Ropes[0].P[0].y = height;
        stage.Frame();
        EXPECT_EQ(shadow.Vertices()[1].color.alpha, alpha);
        // Vertices 0 and 3 lie on opposite sides of the shadow, so their distance is the whole
        // width: 0.32 for a rope that lies at height 0.
        EXPECT_NEAR(Length(shadow.Vertices()[0].position - shadow.Vertices()[3].position), 2 * halfWidth, 1e-4f);
    }
    const int both = shadow.LastVertexCount();
    // Sets both flags at once. Even on a sleeping board, a rope that is retracted must lose its
    // four vertices for each particle.
    World().Sleeping = World().Ropes[0].Retracted = true;
    stage.Frame();
    EXPECT_EQ(shadow.LastVertexCount(), both - 4 * World().Ropes[0].Count());
}

// ---- Materials and skins

TEST_F(RopeLooks, ABrokenMaterialFallsBackAndSaysSoOnce) {
    // A copy, because Inject replaces the source while the real materials are still needed for the
    // comparisons.
    const RopeRenderAssetsSO real = *RopeRenderAssets::Source();
    RopeRenderAssets::Inject(std::make_shared<RopeRenderAssetsSO>(Broken(), real.Fallback, Broken()));
    // Asked twice on purpose: the first call finds a new source and warns, the second finds the
    // same one and must stay silent. The count of 1 below depends on it.
    EXPECT_EQ(RopeRenderAssets::Shared(), real.Fallback);
    EXPECT_EQ(RopeRenderAssets::Shared(), real.Fallback);
    EXPECT_EQ(RopeRenderAssets::ContactShadow(), nullptr);
    EXPECT_EQ(log.Count(Severity::Warning, "已回退到兜底材质"), 1u);

    // Clearing the registry also injects null, so there is neither a primary nor a fallback
    // material. The tube then keeps the material it had, and the error is logged once although
    // Shared was asked before.
    RopeAssetRegistry::Current().Clear();
    EXPECT_EQ(RopeRenderAssets::Shared(), nullptr);
    RopeTubeRenderer& tube = *table.View().Tube(0);
    tube.SetSkin(nullptr, "lost");
    EXPECT_EQ(log.Count(Severity::Error, "主材质与兜底材质都不可用"), 1u);
    EXPECT_TRUE(tube.SkinFellBack() && tube.SkinId() == "lost");
    EXPECT_EQ(tube.Material(), real.Primary);
}

TEST_F(RopeLooks, ASkinDropsTheLookAndKeepsTheTint) {
    // A copy of the catalog, so the list can be changed below without touching the registry. The
    // skins themselves are still shared, which is why entries are replaced and not edited.
    RopeSkinCatalog skins = *RopeAssetRegistry::Current().SkinCatalog;
    std::string error;
    EXPECT_TRUE(skins.TryValidate(error)) << error;
    RopeTubeRenderer& tube = *table.View().Tube(0);
    tube.SetTint({0, 0, 1, 1}, 0.45f);
    tube.SetHighlight(true);
    // A tiling below zero is stored as 0. The skin set next brings its own tiling of 0.5 and must
    // drop this look, while tint and highlight stay.
    tube.SetLook(-2, glm::vec4(1));
    EXPECT_EQ(tube.LengthTiling(), 0);
    tube.SetSkin(skins.Find("laid"), "laid");
    EXPECT_EQ(tube.Material(), skins.Find("laid")->Material);
    EXPECT_EQ(tube.LengthTiling(), 0.5f);
    // The blue tint is still there and still highlighted: red and green are raised from 0 to 0.55,
    // while blue is already at 1.
    EXPECT_THAT(tube.Renderer().properties.Values("_BaseColor", ShaderProperty::Type::Vector),
                ElementsAre(0.55f, 0.55f, 1, 1));

    // Prepares three faults: a skin whose material cannot be used, a second skin with the id
    // "laid", and a default that names the broken one. Only the first "laid" may be selected, and
    // Default has to pass over the named skin to reach it.
    skins.Skins[0] = std::make_shared<RopeSkinSO>(RopeSkinSO{.Id = "default", .Material = Broken()});
    skins.Skins.push_back(std::make_shared<RopeSkinSO>(*skins.Skins[1]));
    skins.ExplicitDefault = "default";
    EXPECT_THAT(skins.Selectable(), ElementsAre(skins.Skins[1]));
    EXPECT_EQ(skins.Default(), skins.Skins[1]);
    EXPECT_TRUE(RopeRenderAssets::MaterialFor(&skins, "default").fellBack);
    EXPECT_FALSE(skins.TryValidate(error));
    EXPECT_EQ(error, "皮肤 default 材质 shader 不可用；皮肤 id 重复：laid；显式默认皮肤无效：default");
}

// ---- The camera

TEST_F(RopeLooks, TheCameraKeepsToItsPartOfTheScreenAndShowsTheWholeBoard) {
    RopeCameraRig& rig = *table.rig;
    // Gives the screen a new size, runs one frame and checks that each corner of the board falls
    // into the viewport, with one pixel allowed for rounding. Returns the viewport as text.
    const auto resize = [&](Vec2 screen) {
        stage.application.Service<Scenery>().SetScreen(screen);
        stage.Frame();
        for (const Vec3 corner : rig.Bounds().Corners())
            EXPECT_TRUE(rig.Viewport().Grown(1).Contains(table.Pixel(corner)));
        EXPECT_NEAR(rig.CameraY(), rig.FitY(), 1e-4f) << "no higher than it must be";
        return rig.ViewportText();
    };
    rig.SetMinViewportAspect(0.5f);
    // A screen wider than the aspect of 0.5 is cut down to it: a height of 1000 gives a width of
    // 500, with 250 left free on either side. The next screen is narrower than that and is used
    // whole.
    EXPECT_EQ(resize({1000, 1000}), "500×1000 @(250,0)");
    EXPECT_EQ(resize({1000, 2400}), "1000×2400 @(0,0)");
    EXPECT_FALSE(rig.SetViewportReservation(this, NAN, 0, 0, 0));
    // The sides ask for 1200 of 1000 pixels, yet a width of 250 remains, centred at 375. The 100
    // comes off the height, and -5 counts as nothing.
    rig.SetViewportReservation(this, 600, 100, 600, -5);
    // A reservation belongs to the one who made it, so clearing it in another's name changes
    // nothing, as the next size shows.
    rig.ClearViewportReservation(&rig);
    EXPECT_EQ(resize({1000, 2400}), "250×2300 @(375,100)");
    rig.ClearViewportReservation(this);
    EXPECT_EQ(resize({1080.5f, 2340}), "1080×2340 @(0,0)");
}

TEST_F(RopeLooks, AFramingWaitsForTheFingerAndAPreviewTakesNone) {
    RopeCameraRig& rig = *table.rig;
    std::string error;
    EXPECT_FALSE(rig.SetFraming(INFINITY, error));
    EXPECT_THAT(error, HasSubstr("必须是有限数"));
    Hold();
    // A new framing during a drag would move the board under the finger. It is kept pending, with
    // the camera still at the fitted height, and takes effect once the rope is released.
    rig.SetFraming(0.9f);
    stage.Frame();
    EXPECT_TRUE(rig.FramingPending() && rig.CameraY() == rig.FitY());
    table.Release();
    stage.Run(1);
    EXPECT_FLOAT_EQ(rig.CameraY(), rig.FitY() * 0.9f);
    // The framing of 0.9 is still in force here, and while it is, a press does not start a drag.
    Hold();
    EXPECT_FALSE(World().gestures.IsPointerDragging());
}

TEST_F(RopeLooks, NobodyLiftsAnothersBlockOnInteraction) {
    // Tries a whole drag and tells whether it began. The release and the frame after it end the
    // drag, so that the next try starts from rest.
    const auto takesAFinger = [&] {
        Hold();
        const bool dragging = World().gestures.IsPointerDragging();
        table.Release();
        stage.Frame();
        return dragging;
    };
    World().gestures.InteractionEnabled = false;
    // A resize makes the camera frame the board anew. That must not switch interaction back on
    // after somebody else has switched it off.
    stage.application.Service<Scenery>().SetScreen({1080, 2400});
    stage.Frame();
    EXPECT_FALSE(takesAFinger()) << "paused, then resized";

    World().gestures.InteractionEnabled = true;
    table.rig->SuppressInteraction(this);
    // The block was set in the name of the test, so a release in the name of the table leaves it
    // in place. Only the release by its owner lifts it.
    table.rig->ReleaseInteraction(&table);
    EXPECT_FALSE(takesAFinger());
    table.rig->ReleaseInteraction(this);
    EXPECT_TRUE(takesAFinger());
}

// ---- The picture

// In the middle of the first level the blue rope lies over the red one.
class RopePicture : public testing::Test {
protected:
    void Show() {
        table.Show(BookLevel(1));
        stage.Frame();
        // Set after the frame, and the pictures are drawn without running another one, so the
        // camera stays where it is put here.
        table.camera->node.SetPosition({0, 1.2f, 0});
    }
    int Brightness(Vec3 place) {
        const Bitmap picture = surface.Frame([&] { stage.application.Service<Scenery>().Draw(surface.renderer); });
        const glm::ivec2 at(table.Pixel(place));
        // The picture is 64 pixels high and counts its rows from the other end than Pixel does, so
        // row 0 is read at 63. The sum of the three channels serves as brightness.
        const Color pixel = picture.At(at.x, 63 - at.y);
        return pixel.red + pixel.green + pixel.blue;
    }
    void TearDown() override { EXPECT_EQ(log.Count(Severity::Error), 0u) << "every shader compiles"; }

    const Vec3 onUpper{0, 0.21f, 0}, onLower{0.085f, 0.11f, 0.057f};
    TestSurface surface;
    LogCapture log;
    Stage stage;
    TestPegboard table{stage, surface.shaders, {64, 64}};
};

TEST_F(RopePicture, CupsRingsAndBubblesAreDrawnTogetherAndLookAsIfTheyWereNot) {
    Show();
    table.camera->node.SetPosition({0, 5, 0});
    RopeRetractionBubbles(stage.Scene(), {1, 0, 0, 1}).Show({0, 0.1f, 0}, 1.5f, 0.5f);
    // Collected before the first drawing, because draw changes the very flag by which these
    // visuals are found.
    std::vector<Visual*> parts;
    stage.Scene().EachInSubtree<Visual>([&](Visual& visual) {
        if (visual.isDrawnByAnother) parts.push_back(&visual);
    });
    // Draws the same scene in one of two ways: with the joined models and lines switched on and
    // their parts left out, or with the joins off and each part drawing itself.
    const auto draw = [&](bool together) {
        stage.Scene().EachInSubtree<JoinedModels>([&](JoinedModels& joined) { joined.SetEnabled(together); });
        stage.Scene().EachInSubtree<JoinedLines>([&](JoinedLines& joined) { joined.SetEnabled(together); });
        for (Visual* part : parts) part->isDrawnByAnother = together;
        return surface.Frame([&] { stage.application.Service<Scenery>().Draw(surface.renderer); });
    };
    const auto expectSame = [&] {
        const Bitmap one = draw(true);
        // Copied before the second drawing, which replaces the surface's cost with its own. The
        // joined way must save more than 20 draw calls.
        const auto drawings = surface.cost.drawCalls;
        const Bitmap apart = draw(false);
        EXPECT_LT(drawings + 20, surface.cost.drawCalls);
        int worst = 0;
        for (size_t at = 0; at < one.pixels.size(); ++at)
            worst = std::max(worst, std::abs(one.pixels[at] - apart.pixels[at]));
        EXPECT_LE(worst, 3);
    };
    expectSame();
    // Changes made after the parts were joined must show in the joined drawing too: one handle
    // becomes larger and another disappears.
    table.world->Handles[0].Tr->SetScale(2);
    table.world->Handles[1].Tr->SetActive(false);
    expectSame();
}

TEST_F(RopePicture, UnderALightThatCastsShadowsTheUpperRopeShadesTheLowerAndNotItself) {
    auto& light = stage.Scene().AddChild("light").Add<DirectionalLight>();
    light.node.SetRotation(Euler({50, 56, 0}));  // along the lower rope
    light.castsShadows = true;
    const auto darkening = [&](Vec3 place) {
        const int shadowed = Brightness(place);
        // Moving the light changes neither its direction nor its strength on the rope, only
        // whether the shadow reaches it. The difference between the two pictures is therefore the
        // shadow alone.
        light.node.SetPosition({0, 50, 0});  // the board is out of its reach
        const int lit = Brightness(place);
        light.node.SetPosition(Vec3(0));
        return lit - shadowed;
    };
    Show();
    // The upper rope has nothing above it, so any darkening here would be its own shadow falling
    // on itself.
    EXPECT_EQ(darkening(onUpper), 0);
    EXPECT_GT(darkening(onLower), 15);
}

}  // namespace
}  // namespace DadaZARA
