/*
 * Replaces the program's `new` and `delete` with versions on top of malloc and free, which count
 * each request on the way. The throwing and the nothrow forms share one counting step and differ
 * only in what they do when memory runs out.
 */
#include "testing/Allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

std::atomic<size_t> count;
thread_local size_t countOfThread;

void* Count(size_t size) noexcept {
    // Relaxed is enough, as no other memory is ordered by this number.
    count.fetch_add(1, std::memory_order_relaxed);
    ++countOfThread;
    // malloc may answer a size of zero with null, which `new` would take for a failure.
    return std::malloc(size ? size : 1);
}

void* CountOrThrow(size_t size) {
    if (void* memory = Count(size)) return memory;
    throw std::bad_alloc();
}

}  // namespace

void* operator new(size_t size) {
    return CountOrThrow(size);
}
void* operator new[](size_t size) {
    return CountOrThrow(size);
}
void* operator new(size_t size, const std::nothrow_t&) noexcept {
    return Count(size);
}
void* operator new[](size_t size, const std::nothrow_t&) noexcept {
    return Count(size);
}
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete[](void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
void operator delete[](void* memory, size_t) noexcept {
    std::free(memory);
}

size_t engine::AllocationsOfThisThread() {
    return countOfThread;
}

size_t engine::AllocationCount() {
    return count.load(std::memory_order_relaxed);
}
