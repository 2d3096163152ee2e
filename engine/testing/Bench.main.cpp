/*
 * Runs the groups that BENCH has registered and prints their figures. Each group links itself into
 * a list while static objects are built, so main finds them without a table to maintain.
 */
#include "testing/Bench.h"

#include <fmt/core.h>

#include <algorithm>
#include <chrono>
#include <utility>

namespace {
// Null before any constructor runs, whatever the order of the source files.
engine::bench::Group* groups;
}  // namespace

namespace engine::bench {

// Puts itself in front, so groups of one file run last to first.
Group::Group(std::string_view name, void (*run)()) : name(name), run(run), next(std::exchange(groups, this)) {}

void Report(std::string_view name, double value, std::string_view unit) {
    fmt::print("{} {:.6g} {}\n", name, value, unit);
}

// `calls` must be above zero, as each round's time is divided by it.
double MicrosecondsPer(int calls, const std::function<void()>& call) {
    double best = 1e300;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < calls; ++i) call();
        best = std::min(
            best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count() / calls);
    }
    return best;
}

}  // namespace engine::bench

int main(int count, char** names) {
    const auto wanted = [&](std::string_view name) {
        // Without arguments every group is wanted.
        return count < 2 || std::any_of(names + 1, names + count, [&](const char* one) { return name == one; });
    };
    bool any = false;
    for (auto* group = groups; group; group = group->next)
        if (wanted(group->name)) any = true, group->run();
    if (!any) {
        fmt::print(stderr, "The groups are:");
        for (auto* group = groups; group; group = group->next) fmt::print(stderr, " {}", group->name);
        fmt::print(stderr, " build\n");
    }
    return any ? 0 : 2;
}
