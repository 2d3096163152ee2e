#include "device/Memory.h"

#include <fcntl.h>
#ifdef __GLIBC__
#include <malloc.h>
#endif
#include <sys/mman.h>
#include <unistd.h>

#include <cinttypes>
#include <cstdio>
#include <vector>

namespace engine {

MemoryUse MemoryUse::Now() {
    int64_t all = 0, pages = 0;
    if (const int file = open("/proc/self/statm", O_RDONLY); file >= 0) {  // without a stream, which would allocate
        char text[128] = {};
        if (read(file, text, sizeof text - 1) > 0) std::sscanf(text, "%" SCNd64 " %" SCNd64, &all, &pages);
        close(file);
    }
    MemoryUse use{.resident = pages * sysconf(_SC_PAGESIZE)};
#ifdef __GLIBC__
    const auto heap = mallinfo2();
    use.heapUsed = static_cast<int64_t>(heap.uordblks + heap.hblkhd);
    use.heapReserved = static_cast<int64_t>(heap.arena + heap.hblkhd);
#endif
    return use;
}

HeapReserve::HeapReserve() {
#ifdef __GLIBC__
    constexpr size_t Size = 48 << 20, Piece = 120 << 10;  // a larger piece would be mapped apart from the heap
    std::vector<std::unique_ptr<char[]>> pieces(Size / Piece);
    std::vector<uintptr_t> places;
    places.reserve(pieces.size());
    for (auto& piece : pieces) {
        piece = std::make_unique_for_overwrite<char[]>(Piece);
        places.push_back(reinterpret_cast<uintptr_t>(piece.get()));
    }
    top = std::move(pieces.back());
    // The advice changes no byte, so the pieces may be in use again by then. A system that lacks it refuses.
    asking = std::thread([this, places = std::move(places)] {
        const uintptr_t page = sysconf(_SC_PAGESIZE);
        for (const uintptr_t place : places)
            if (!ends)
                madvise(reinterpret_cast<void*>(place - place % page), Piece + place % page, MADV_POPULATE_WRITE);
    });
#endif
}

HeapReserve::~HeapReserve() {
    ends = true;
    if (asking.joinable()) asking.join();
}

}  // namespace engine
