/*
 * Measures idle frames, event calls, task starts and the switching of a large tree. All figures
 * come from one stage, so the ten thousand waiting tasks and the tree weigh on the later ones too.
 */
#include "core/Application.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "testing/Stage.h"

namespace {
using namespace engine;

// Overrides no hook, so its nodes carry a component that has nothing to do in a frame.
class Still : public Component {
    DESCRIBE(Still, Component)
};

Task Nothing() {
    co_return;
}
Task Hop() {
    co_await Nothing();
}
Task Forever() {
    while (true) co_await Seconds(3600);
}

// What waits must cost next to nothing: ten thousand tasks, a tree of five thousand nodes, four hundred listeners.
BENCH(core) {
    Stage stage;
    for (int i = 0; i < 10'000; ++i) stage.application.Start(Forever());
    Node* node = &stage.Scene();
    // Each of 50 levels adds 99 leaves and the branch that holds the next level: 5000 nodes in
    // all.
    for (int depth = 0; depth < 50; ++depth) {
        for (int i = 0; i < 99; ++i) node->AddChild("leaf").Add<Still>();
        node = &node->AddChild("branch");
    }
    Event<int> bus;
    int heard = 0;
    for (int i = 0; i < 400; ++i) bus.Add({&stage.application, [&heard](int value) { heard += value; }});
    // Lets first-time work pass before allocations are counted.
    for (int i = 0; i < 3; ++i) stage.Frame();

    const size_t before = AllocationCount();
    for (int i = 0; i < 100; ++i) stage.Frame();
    bench::Report("core.idle_allocations", static_cast<double>(AllocationCount() - before) / 100, "per_frame");
    bench::Report("core.idle_frame_us", bench::MicrosecondsPer(1000, [&] { stage.Frame(); }), "us");
    bench::Report("core.raise_400_listeners_us", bench::MicrosecondsPer(1000, [&] { bus(1); }), "us");
    bench::Report("core.start_with_child_us",
                  bench::MicrosecondsPer(1,
                                         [&] {
                                             // Ten thousand starts are timed as one run and
                                             // divided afterwards, so the figure is for a single
                                             // start with its child.
                                             for (int i = 0; i < 10'000; ++i) stage.application.Start(Hop());
                                         }) /
                      10'000,
                  "us");
    bench::Report("core.toggle_5000_nodes_us",
                  bench::MicrosecondsPer(10,
                                         [&] {
                                             // One round covers both directions, off and on.
                                             Node& branch = *stage.Scene().Find("branch");
                                             branch.SetActive(false);
                                             branch.SetActive(true);
                                         }),
                  "us");
}

}  // namespace
