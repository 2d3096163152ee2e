#pragma once
#include <cstdint>

namespace engine {

// Bytes of this process. Asking takes some microseconds.
struct MemoryUse {
    int64_t heapUsed = 0, heapReserved = 0;  // as the allocator counts
    int64_t resident = 0;                    // as the system counts
    static MemoryUse Now();
};

}  // namespace engine
