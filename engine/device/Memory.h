#pragma once
#include <cstdint>
#include <memory>
#include <thread>

namespace engine {

// Bytes of this process. Asking takes some microseconds.
struct MemoryUse {
    int64_t heapUsed = 0, heapReserved = 0;  // as the allocator counts
    int64_t resident = 0;                    // as the system counts
    static MemoryUse Now();
};

// The system hands out a page when it is first written, which takes longer than what is built in it: a screen that
// made the heap grow spent half of its first frame so. This grows the heap of the calling thread once, by what the
// game comes to need, and has another thread ask for the pages.
class HeapReserve {
public:
    HeapReserve();

private:
    std::unique_ptr<char[]> top;  // while it is in use, the allocator cannot give back what lies below
    std::jthread asking;
};

}  // namespace engine
