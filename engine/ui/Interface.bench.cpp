/*
 * Measures what the interface costs in allocations, counted work and time, once at rest and once
 * under typical changes. Both benchmarks begin with the same grid of 300 buttons and give it a few
 * frames to settle. They then sum the statistics that the interface publishes at the start of a
 * frame and divide them by the number of frames. What is read after a frame is therefore the work
 * since the start of the one before it.
 */
#include "ui/Interface.h"
#include "core/reflection/Template.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "ui/Canvas.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/ScrollView.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

Node& ShowButtons(InterfaceStage& stage) {
    std::string screen = "<Grid name='grid' cell='100 80' spacing='4' columns='10' anchor='fill'>";
    for (int i = 0; i < 300; ++i) screen += "<Button style='primary' padding='0' text='" + std::to_string(i) + "'/>";
    Node& grid = stage.ShowText(screen + "</Grid>");
    // New nodes cause layouts, meshes and characters in their first frames. Without these five the
    // measurements would include the work of showing the screen.
    for (int i = 0; i < 5; ++i) stage.Frame(), stage.Draw();
    return grid;
}

// A screen on which nothing happens.
BENCH(idle) {
    InterfaceStage stage({.draws = true});
    ShowButtons(stage);
    // A reference, so it shows new numbers after every frame without being fetched again.
    const InterfaceStatistics& cost = stage.ui.Statistics();
    constexpr int Frames = 100;
    double layouts = 0, meshes = 0, drawn = 0;
    const size_t before = AllocationCount();
    for (int i = 0; i < Frames; ++i) {
        stage.Frame();
        drawn += stage.DrawIfChanged();
        layouts += cost.layouts, meshes += cost.meshes;
    }
    bench::Report("idle.allocations", static_cast<double>(AllocationCount() - before) / Frames, "per_frame");
    bench::Report("idle.layouts", layouts / Frames, "per_frame");
    bench::Report("idle.mesh_rebuilds", meshes / Frames, "per_frame");
    bench::Report("idle.frames_drawn", drawn / Frames, "per_frame");
    bench::Report("idle.frame_us", bench::MicrosecondsPer(500, [&] { stage.Frame(), stage.DrawIfChanged(); }), "us");
}

// Three hundred widgets that stand still cost nothing; a moving page costs placements only; a list of a thousand rows
// only what comes into sight.
BENCH(ui) {
    InterfaceStage stage({.draws = true});
    Node& grid = ShowButtons(stage);
    const InterfaceStatistics& cost = stage.ui.Statistics();
    // Makes the change, runs the frame and draws, sixty times over. Layouts and meshes that the
    // last change causes are published one frame too late to be counted, while the first reading
    // holds what was done before the loop.
    const auto count = [&](const char* name, const auto& change) {
        const size_t before = AllocationCount();
        double walks = 0, layouts = 0, meshes = 0, texts = 0, calls = 0;
        constexpr int Frames = 60;
        for (int i = 0; i < Frames; ++i) {
            change(i);
            stage.Frame();
            calls += stage.Draw().drawCalls;
            walks += cost.walks, layouts += cost.layouts, meshes += cost.meshes, texts += cost.texts;
        }
        const auto report = [&](const char* what, double value) {
            bench::Report(std::string("ui.") + name + "_" + what, value / Frames, "per_frame");
        };
        // The argument is worked out before `report` builds its name, so the strings for the
        // reports are not counted.
        report("allocations", static_cast<double>(AllocationCount() - before));
        report("tree_walks", walks);
        report("layouts", layouts);
        report("meshes", meshes);
        report("texts", texts);
        report("draw_calls", calls);
    };
    count("still", [](int) {});
    bench::Report("ui.still_frame_us", bench::MicrosecondsPer(200, [&] { stage.Frame(); }), "us");
    // The remainder runs from 0 to 6 and falls back to 0, so from the second frame on the place
    // differs from the one before.
    count("moving", [&](int i) { grid.SetAnchoredPosition({static_cast<float>(i % 7), 0}); });
    bench::Report("ui.moving_300_us",
                  bench::MicrosecondsPer(50,
                                         [&] {
                                             // This lambda gets no index, so the next place
                                             // follows from the present one.
                                             grid.SetAnchoredPosition({grid.Position().x > 0 ? -1.0f : 1.0f, 0});
                                             stage.Frame();
                                         }),
                  "us");
    bench::Report("ui.show_and_lay_out_300_us",
                  bench::MicrosecondsPer(5,
                                         [&] {
                                             // The frame in between is needed: by missing a walk
                                             // the elements count as fresh when they are shown
                                             // again.
                                             grid.SetActive(false);
                                             stage.Frame();
                                             grid.SetActive(true);
                                             stage.Frame();
                                         }),
                  "us");
    // The list is measured without the grid.
    Destroy(grid);

    stage.ShowText(
        "<List name='list' anchor='fill' spacing='24'><row><Image style='card' height='152'><Label name='words' "
        "anchor='fill'/></Image></row></List>");
    auto& list = stage["list"].As<List>();
    list.Fill(1000, [](Node& row, int index) {
        row.Find("words")->Get<Label>()->SetText("第" + std::to_string(index) + "位朋友");
    });
    // A thousand rows of 152 with gaps of 24 are about 176,000 units long, so a step of 0.0003 is
    // some 50 units, less than one row a frame.
    count("scrolling", [&](int i) { list.SetVertical(1 - static_cast<float>(i) * 0.0003f); });
}

}  // namespace
