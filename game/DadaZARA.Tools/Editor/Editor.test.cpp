/*
 * Drives the edit controller as a player would, with injected pointer events on a test scene, and
 * checks the session, the world and the status text afterwards. Frames are run by hand between the
 * steps, since the preview of a new rope is checked over several of them. The last test borrows
 * the same stage for the performance monitor.
 */
#include "DadaZARA.Scene/TestScene.h"
#include "DadaZARA.Tools/Diagnostics/RopePerformanceMonitor.h"
#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA {
namespace {
using enum RopeBoardEditMode;
using enum RopePointerPhase;

// On the first level: two ropes that cross once.
struct Editor : testing::Test {
    // Must stay above the editor, whose initializer already builds on this scene.
    TestScene scene;
    RopeBoardEditController& editor = scene.Scene().AddChild("editor").Add<RopeBoardEditController>();

    Editor() {
        editor.Bind(&scene.Open(), nullptr);
        scene.Show(1);
    }
    Vec2 Pixel(Vec3 place) { return *scene.World().screen.ActiveCamera()->ToScreen(place); }
    // Both events come without a frame between them, so only the slip can keep this from being a
    // tap.
    void Tap(Vec3 place, Vec2 slip = {0, 0}) {
        editor.InjectPointerEvent({0, Down, Pixel(place)});
        editor.InjectPointerEvent({0, Up, Pixel(place) + slip});
    }
    void Begin(RopeBoardEditMode mode) {
        ASSERT_TRUE(editor.Begin(mode)) << editor.StatusText();
        scene.Frame();
    }
    // The limit turns a check that never ends into a failed expectation instead of a hanging test.
    void AwaitPreview() {
        for (int frames = 0; frames < 500 && editor.draft.IsChecking(); ++frames) scene.Frame();
    }
};

TEST_F(Editor, PlacesARopeOnlyAsItWasPreviewed) {
    Begin(Place);
    const BoardSocketList free = scene.World().Board()->GetCandidateSockets();
    const Vec3 a = scene.World().binding.PlaceOf(*free.front()), b = scene.World().binding.PlaceOf(*free.back());
    Tap(a, {60, 0});
    EXPECT_EQ(editor.draft.Rope().StartSocketId, "") << "a drag is no tap";
    // The first tap sets the start; the second, on the same socket, is refused as the end.
    Tap(a), Tap(a);
    EXPECT_EQ(editor.StatusText(), "A/B 不能是同一点");
    Tap(b);
    // No frame has run since the second end was chosen, so the check cannot have finished.
    EXPECT_FALSE(editor.ConfirmPlace());
    EXPECT_EQ(editor.StatusText(), "正在检查路径与碰撞，请稍候");

    editor.draft.AdjustMaterial(-100);
    AwaitPreview();
    EXPECT_EQ(RopeBoardEditPanels::HintFor(editor.draft.PreviewError()), "路径超过材料长度");
    EXPECT_FALSE(editor.ConfirmPlace());

    editor.draft.UseComputedMaterial();
    // One step through the tints leads from entry 0 to entry 1, which the finished rope must
    // carry.
    editor.draft.CyclePreviewTint();
    AwaitPreview();
    ASSERT_TRUE(editor.ConfirmPlace()) << editor.draft.PreviewError();
    scene.Finish();
    // The level starts with two ropes, so the new one is at index 2.
    EXPECT_EQ(scene.Session().CurrentLayout()->Ropes.at(2).Tint, RopePlacementDraft::PreviewTints[1]);
    EXPECT_EQ(scene.log.Count(engine::Severity::Warning, "手势进行中"), 0u) << "the hidden world took its settings";
    EXPECT_FALSE(scene.Session().AutoRetractEditHold());
    EXPECT_FALSE(scene.World().screen.CameraRig->InteractionSuppressed());
}

// Swaps the view of the preview's hidden world for one that throws, then expects the error as the
// preview's result and the reference to the world to be empty.
TEST_F(Editor, APreviewThatThrowsIsReportedAndItsHiddenWorldGoes) {
    struct Broken : engine::Object, RopeView {
        void HideRenderers() override { throw std::runtime_error("坏了"); }
    } broken;
    Begin(Place);
    const BoardSocketList free = scene.World().Board()->GetCandidateSockets();
    editor.draft.Choose(free.front()->Id), editor.draft.Choose(free.back()->Id);
    const engine::Ref<RopeWorld> hidden = engine::Application::Current().world.Persistent().InSubtree<RopeWorld>();
    hidden->SetView(engine::Ref(&broken));
    AwaitPreview();
    EXPECT_EQ(editor.draft.PreviewError(), "staging 模拟异常：坏了");
    EXPECT_FALSE(hidden);
}

TEST_F(Editor, WalksThroughTheRopesOfACrossingAndEndsWithItsWorld) {
    Begin(Delete);
    // The point on the first rope that is nearest to the second, so a tap there hits both.
    const Vec3 crossing = RopeGeo::PolylineDistance(scene.World().Ropes[0].P, scene.World().Ropes[1].P).pointA;
    Tap(crossing);
    const std::string first = editor.SelectedRopeId();
    Tap(crossing);
    ASSERT_NE(editor.SelectedRopeId(), first);
    ASSERT_TRUE(editor.ConfirmDelete()) << editor.StatusText();
    scene.Finish();
    ASSERT_EQ(scene.World().Ropes.size(), 1u);
    EXPECT_EQ(scene.Session().looks.GetRopeId(0), first);

    Begin(LookSelect);
    // Undo replaces the world, and the controller's next update notices that its own is no longer
    // current.
    ASSERT_TRUE(scene.Session().RequestUndo(scene.error)) << scene.error;
    scene.Frame();
    EXPECT_FALSE(editor.Active());
}

TEST_F(Editor, TheMonitorKeepsItsNewestFramesAndWritesThemAsJson) {
    RopePerformanceMonitor& monitor = RopePerformanceMonitor::Ensure(editor.node);
    monitor.Seed = "a\"b\nc";
    monitor.StartSampling();
    // Two frames more than the ring holds, so the count must stay at 2048.
    for (int frame = 0; frame < 2050; ++frame) scene.Frame();
    const engine::Json report = engine::ParseJson(monitor.Report(), scene.error).value();
    EXPECT_EQ(report["sampleCount"].To<int32_t>(), 2048);
    // The quote must survive the escaping, while the line break comes back as a space.
    EXPECT_EQ(report["seed"].To<std::string>(), "a\"b c");
    // Frames of a sixtieth of a second last 1000 / 60 = 16.667 ms.
    EXPECT_THAT(monitor.Report(), testing::HasSubstr(R"("wholeFrameMsP95":16.667,)"));
    std::string path;
    EXPECT_FALSE(monitor.Export(path, scene.error)) << "this stage has no files";
}

}  // namespace
}  // namespace DadaZARA
