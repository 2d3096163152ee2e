#pragma once
#include <functional>
#include <string_view>

// Measurements, one line a figure: `name value unit`. They live in *.bench.cpp beside what they measure:
//
//     BENCH(idle) {
//         Stage stage;
//         Report("idle.frame_us", MicrosecondsPer(1000, [&] { stage.Frame(); }), "us");
//     }
//
// `./bench idle` runs the group alone. AllocationCount() from testing/Allocations.h goes well with it.
namespace engine::bench {

void Report(std::string_view name, double value, std::string_view unit);

// The best of five rounds, so that a busy machine disturbs little.
double MicrosecondsPer(int calls, const std::function<void()>& call);

struct Group {
    Group(std::string_view name, void (*run)());
    std::string_view name;
    void (*run)();
    Group* next;
};

}  // namespace engine::bench

#define BENCH(group)                                                               \
    static void Bench_##group();                                                   \
    static const ::engine::bench::Group benchGroup_##group{#group, Bench_##group}; \
    static void Bench_##group()
