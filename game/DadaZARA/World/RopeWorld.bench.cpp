#include <fmt/core.h>

#include "DadaZARA/World/TestWorld.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "testing/WorkedTime.h"

namespace DadaZARA {
namespace {

using engine::bench::Report;

// As in the game, where every end sits in a cup.
void LayOut(TestWorld& table, int ropes) {
    ropes == 4 ? table.LayTangle() : table.LayKnot(ropes);
    for (RopeHandle& handle : table->Handles) table->Handles.SetHandleAttachmentDepth(handle, 0.075f);
    table.RunUntilAsleep();
    table->CaptureInitialShape();
}

struct Drag {
    double milliseconds, allocations;  // of a tick: the 95th percentile, and the mean
};

enum class Count { Work, Time };  // time alone also knows what workers do, but not that others use the machine

// Five seconds of a finger that stirs the first end through the heap: the best of three, which all move alike. The
// first has grown the buffers.
Drag MeasureDrag(TestWorld& table, Count count) {
    constexpr int Ticks = 300;
    Drag best{.milliseconds = LargestFloat};
    std::vector<float> ticks(Ticks);
    for (int round = 0; round < 3; ++round) {
        table->ResetAll();
        const Vec2 home = table.CellOf(0);
        table.Press(0);
        const size_t before = engine::AllocationCount();
        for (int tick = 0; tick < Ticks; ++tick) {
            const Stopwatch watch;
            const double worked = engine::WorkedMilliseconds();
            table.Stir(home, tick);
            ticks[tick] =
                count == Count::Work ? static_cast<float>(engine::WorkedMilliseconds() - worked) : watch.Milliseconds();
        }
        best.allocations = static_cast<double>(engine::AllocationCount() - before) / Ticks;
        std::ranges::sort(ticks);
        best.milliseconds = std::min<double>(best.milliseconds, ticks[Ticks * 95 / 100]);
    }
    return best;
}

// Each end of the tangle is carried a socket aside. The figures are those of the worst move; and of the tangle when it
// is merely woken.
void ReportRest(TestWorld& table) {
    float slowest = 0, stretch = 0;
    for (RopeHandle& handle : table->Handles) {
        table->ResetAll();
        const Vec2 home = table.CellOf(handle.RopeIndex, handle.IsStart);
        table.Move(handle.RopeIndex, handle.IsStart, {home + glm::sign(home)});
        slowest = Max(slowest, table.RunUntilAsleep());
        stretch = Max(stretch, table->judge.FrameMaxSegmentStretch);
    }
    Report("rope.stretch", stretch, "ratio");
    Report("rope.sleep_s", slowest, "s");
    table->ResetAll();
    table->solver.activity.Disturb();
    Report("rope.sleep_unmoved_s", table.RunUntilAsleep(), "s");
}

// Each end of a knot is carried to its far side and let go of there.
void ReportCancels(TestWorld& table) {
    const std::string pairs = table.CrossingPairs();
    table->solver.MeasureResponsiveCrossings = true;
    int changed = 0;
    for (RopeHandle& handle : table->Handles) {
        table->ResetAll();
        table.Press(handle.RopeIndex, handle.IsStart);
        table.Carry(table.CellOf(handle.RopeIndex, handle.IsStart) * -0.5f);
        table->gestures.CancelActiveGesture();
        table.RunUntilAsleep();
        changed += table.CrossingPairs() != pairs;
    }
    table->solver.MeasureResponsiveCrossings = false;
    Report("rope.drag_crossings", table.crossings, "segments");
    Report("rope.changed_by_cancel", changed, fmt::format("of_{}", table->Handles.size()));
}

BENCH(rope) {
    engine::Stage stage;
    double allocations = 0;
    for (const int ropes : {4, 10, 20}) {
        TestWorld table(stage);
        LayOut(table, ropes);
        if (ropes == 4) {
            Report("rope.asleep_ms", engine::bench::MicrosecondsPer(1000, [&] { table.Tick(); }) / 1000, "ms");
            ReportRest(table);
        }
        if (ropes == 10) ReportCancels(table);
        const Drag drag = MeasureDrag(table, Count::Work);
        allocations = std::max(allocations, drag.allocations);
        Report(fmt::format("rope.ropes{}_ms", ropes), drag.milliseconds, "ms");

        table->jobs = {.strandParticles = 256, .contactPairs = 192, .renderPairs = 192};
        Report(fmt::format("rope.ropes{}_on_workers_ms", ropes), MeasureDrag(table, Count::Time).milliseconds, "ms");
    }
    Report("rope.allocations", allocations, "per_tick");
}

}  // namespace
}  // namespace DadaZARA
