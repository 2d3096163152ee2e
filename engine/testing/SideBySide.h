#pragma once
#include <fmt/core.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <exception>
#include <new>
#include <span>
#include <stdexcept>
#include <thread>
#include <type_traits>
#include <vector>

namespace engine {

// The results of `work(0)` to `work(count - 1)`, on all cores. Each core has a process of its own, because there can be
// only one Application in each: call it while there is none. `Result` is plain numbers.
template <class Result, class Work>
std::vector<Result> SideBySide(int count, const Work& work) {
    static_assert(std::is_trivially_copyable_v<Result>);
    struct alignas(std::max_align_t) Shared {
        std::atomic<int> next, done;
    };
    const size_t size = sizeof(Shared) + sizeof(Result) * count;
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    Shared& shared = *new (memory) Shared{};
    const std::span results(reinterpret_cast<Result*>(&shared + 1), count);

    std::vector<pid_t> processes(std::min<size_t>(count, std::max(std::thread::hardware_concurrency(), 1u)));
    for (pid_t& process : processes) {
        if ((process = fork()) != 0) continue;
        try {
            for (int i; (i = shared.next++) < count; ++shared.done) results[i] = work(i);
        } catch (const std::exception& failure) {
            fmt::print(stderr, "{}\n", failure.what());
        }
        _exit(0);  // what the parent has not printed yet is the parent's
    }
    for (const pid_t process : processes) waitpid(process, nullptr, 0);
    const bool whole = shared.done == count;
    std::vector<Result> all(results.begin(), results.end());
    munmap(memory, size);
    if (!whole) throw std::runtime_error("A process that worked at the side has failed.");
    return all;
}

}  // namespace engine
