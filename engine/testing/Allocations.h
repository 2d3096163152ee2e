#pragma once
#include <cstddef>

namespace engine {

// How often this program has asked for memory with `new`, on all threads. For "costs nothing" tests and measurements:
// a program that calls this gets a counting `new`. Memory that C libraries take for themselves is not in it.
size_t AllocationCount();
// The same for the calling thread alone, where a server works in the same program.
size_t AllocationsOfThisThread();

}  // namespace engine
