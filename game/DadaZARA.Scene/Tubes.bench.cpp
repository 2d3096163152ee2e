#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.View/TestPegboard.h"
#include "DadaZARA/World/TestWorld.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

namespace DadaZARA {
namespace {

using namespace engine;
using bench::Report;

// A finger stirs a knot of 20. After each tick all of them are nudged, so that no tube is spared, and smoothed and
// meshed again: that is timed. The best 95th percentile of three rounds; allocations are those of the whole last one.
void ReportFrames(Stage& stage, TestPegboard& pegboard) {
    TestWorld table(stage);
    auto& view = table->node.Add<RopeWorldView>();
    table.LayKnot(20);
    pegboard.board->Dress(table.world);
    table.RunUntilAsleep();
    table->CaptureInitialShape();

    constexpr int Ticks = 300;
    std::vector<float> ticks(Ticks);
    float best = LargestFloat;
    size_t allocations = 0;
    for (int round = 0; round < 3; ++round) {
        table->ResetAll();
        const Vec2 home = table.CellOf(0);
        table.Press(0);
        const size_t before = AllocationCount();
        for (int tick = 0; tick < Ticks; ++tick) {
            table.Stir(home, tick);
            for (XpbdRope& rope : table->Ropes) rope.P[1].x += tick % 2 ? 1e-5f : -1e-5f;
            const Stopwatch watch;
            table->poses.EnsureRenderSmoothing();
            view.RebuildTubes();
            ticks[tick] = watch.Milliseconds();
            table->node.EachInSubtree<Visual>([&](Visual& seen) { seen.MeshFor(pegboard.camera->View()); });
        }
        allocations = AllocationCount() - before;
        std::ranges::sort(ticks);
        best = Min(ticks[Ticks * 95 / 100], best);
    }
    size_t vertices = 0;
    for (const auto& tube : view.Tubes) vertices += tube->BuiltMesh().Vertices().size();
    Report("tubes.frame_ms", best, "ms");
    Report("tubes.vertices", static_cast<double>(vertices), "count");
    Report("tubes.allocations", static_cast<double>(allocations) / Ticks, "count");
    Destroy(table->node);
}

// From the last level's document, through the session, to the end of the first frame on the dressed board. The frames
// follow one another without a pause here; a player also waits for the display.
void ReportLoading(Stage& stage, TestPegboard& pegboard) {
    RopeBookLevel level = BookLevel(RopeBookLevel::Count);
    std::string error;
    const std::string document =
        RopeLayoutV2Json::TrySerialize(level.Layout, RopeLayoutV2Json::Form::Compact, error).value();
    RopeRuntimeSession session(*pegboard.board, pegboard.camera, pegboard.rig);
    session.HistoryCapacity = 0;
    int frames = 0;
    const auto load = [&] {
        const bool accepted = session.RequestApply({level.Board}, RopeLayoutV2Json::TryDeserialize(document, error));
        for (frames = 0; session.IsBusy(); ++frames) stage.Frame();
        Demand(accepted && session.CurrentWorld(), "{0}", session.LastError);
        RopeWorld& world = *session.CurrentWorld();
        pegboard.rig->Bind(pegboard.camera.Get(), &world, world.Settings(), 1);
        pegboard.board->Dress(world);
        stage.Frame();
    };
    Report("tubes.level_load_ms", bench::MicrosecondsPer(1, load) / 1000, "ms");
    Report("tubes.level_load_frames", frames, "count");
}

}  // namespace

BENCH(tubes) {
    ShaderLibrary shaders("content/shaders");
    Stage stage;
    TestPegboard pegboard(stage, shaders);
    ReportFrames(stage, pegboard);
    ReportLoading(stage, pegboard);
}

}  // namespace DadaZARA
