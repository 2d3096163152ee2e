#include "device/Memory.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>

namespace engine {

MemoryUse MemoryUse::Now() {
    int64_t all = 0, pages = 0;
    std::ifstream("/proc/self/statm") >> all >> pages;
    const auto heap = mallinfo2();
    return {.heapUsed = static_cast<int64_t>(heap.uordblks + heap.hblkhd),
            .heapReserved = static_cast<int64_t>(heap.arena + heap.hblkhd),
            .resident = pages * sysconf(_SC_PAGESIZE)};
}

}  // namespace engine
