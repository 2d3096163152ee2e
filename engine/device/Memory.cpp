#include "device/Memory.h"

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <cinttypes>
#include <cstdio>

namespace engine {

MemoryUse MemoryUse::Now() {
    int64_t all = 0, pages = 0;
    if (const int file = open("/proc/self/statm", O_RDONLY); file >= 0) {  // without a stream, which would allocate
        char text[128] = {};
        if (read(file, text, sizeof text - 1) > 0) std::sscanf(text, "%" SCNd64 " %" SCNd64, &all, &pages);
        close(file);
    }
    const auto heap = mallinfo2();
    return {.heapUsed = static_cast<int64_t>(heap.uordblks + heap.hblkhd),
            .heapReserved = static_cast<int64_t>(heap.arena + heap.hblkhd),
            .resident = pages * sysconf(_SC_PAGESIZE)};
}

}  // namespace engine
