#include "testing/Bench.h"

#include <fmt/core.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <new>
#include <utility>

namespace {
std::atomic<uint64_t> allocations;
engine::bench::Group* groups;

void* Allocate(std::size_t size, std::size_t alignment = 0) {
    allocations.fetch_add(1, std::memory_order_relaxed);
    void* memory = alignment ? std::aligned_alloc(alignment, (size + alignment - 1) / alignment * alignment) : std::malloc(size ? size : 1);
    return memory ? memory : throw std::bad_alloc();
}
}  // namespace

void* operator new(std::size_t size) { return Allocate(size); }
void* operator new(std::size_t size, std::align_val_t alignment) { return Allocate(size, static_cast<std::size_t>(alignment)); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept { std::free(memory); }

namespace engine::bench {

Group::Group(std::string_view name, void (*run)()) : name(name), run(run), next(std::exchange(groups, this)) {}

void Report(std::string_view name, double value, std::string_view unit) { fmt::print("{} {:.6g} {}\n", name, value, unit); }

double MicrosecondsPer(int calls, const std::function<void()>& call) {
    double best = 1e300;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < calls; ++i) call();
        best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count() / calls);
    }
    return best;
}

uint64_t Allocations() { return allocations; }

}  // namespace engine::bench

int main(int count, char** names) {
    const auto wanted = [&](std::string_view name) {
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
