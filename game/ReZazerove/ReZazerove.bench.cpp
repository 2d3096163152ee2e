/*
 * Measures what a signal, a red dot change, an idle frame, a frame full of timers, its allocations
 * and a timer lookup cost, and reports each figure under a name of its own. One set of 5000
 * listeners serves all the steps, and their order matters: the idle frame is timed before the
 * timers are scheduled, and the lookup runs while they are still waiting.
 */
#include "ReZazerove/EventCenter.h"
#include "ReZazerove/Guidance/RedDotTree.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/TimerTaskManager.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "testing/Stage.h"

// Thousands of entries must not be felt in a frame of 16,000 µs.
namespace ReZazerove {
namespace {

struct Drop {
    int size = 1;
};
struct Bucket : Object {
    int full = 0;
    void OnDrop(const Drop& drop) { full += drop.size; }
    void OnCount(int count) { full += count; }
    void OnSeconds(float) { ++full; }
};

BENCH(framework) {
    Stage stage;
    std::vector<std::unique_ptr<Bucket>> buckets;
    for (int i = 0; i < 5000; ++i) buckets.push_back(std::make_unique<Bucket>());

    for (int i = 0; i < 1000; ++i) SignalBus::Subscribe(buckets[static_cast<size_t>(i)].get(), &Bucket::OnDrop);
    bench::Report("framework.signal_to_1000_us", bench::MicrosecondsPer(200, [] { SignalBus::Publish(Drop()); }), "us");

    RedDotTree dots;
    for (int i = 0; i < 5000; ++i) {
        std::string path = "Message/" + std::to_string(i);
        dots.SetCount(path, 1);
        dots.AddListener(path, {buckets[static_cast<size_t>(i)].get(), &Bucket::OnCount});
    }
    int count = 0;
    // The loop above left this count at 1, so the first run sets 1 again and each later run brings
    // a new value.
    bench::Report("framework.red_dot_of_5000_us",
                  bench::MicrosecondsPer(5000, [&] { dots.SetCount("Message/4999", ++count); }), "us");

    bench::Report("framework.idle_frame_us", bench::MicrosecondsPer(100, [&] { stage.Frame(); }), "us");
    // The duration is far longer than the frames below take, so the load stays the same from frame
    // to frame.
    for (auto& bucket : buckets)
        TimerTaskManager::Schedule({.duration = 1e6f, .onProgress = {bucket.get(), &Bucket::OnSeconds}});
    bench::Report("framework.frame_with_5000_timers_us", bench::MicrosecondsPer(100, [&] { stage.Frame(); }), "us");
    // Two readings of the counter around a single frame, taken after the timed frames have already
    // run with the same timers.
    size_t before = AllocationCount();
    stage.Frame();
    bench::Report("framework.allocations_with_5000_timers", static_cast<double>(AllocationCount() - before), "");
    auto handle = TimerTaskManager::Schedule({.duration = 1e6f});
    bench::Report("framework.timer_lookup_of_5000_us",
                  bench::MicrosecondsPer(5000, [&] { TimerTaskManager::GetRemainingTime(handle); }), "us");
}

}  // namespace
}  // namespace ReZazerove
