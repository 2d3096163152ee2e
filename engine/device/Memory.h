#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>

namespace engine {

// Bytes of this process; 0 for what this system does not tell. Asking takes some microseconds.
struct MemoryUse {
    int64_t heapUsed = 0, heapReserved = 0;  // as the allocator counts
    int64_t resident = 0;                    // as the system counts
    static MemoryUse Now();
};

// The system hands out a page when it is first written, which takes longer than what is built in it: a screen that
// made the heap grow spent half of its first frame so. This grows the heap of the calling thread once, by what the
// game comes to need, and has another thread ask for the pages. It knows the desktop's allocator; elsewhere it does
// nothing.
class HeapReserve {
public:
    HeapReserve();
    ~HeapReserve();

private:
    std::unique_ptr<char[]> top;  // while it is in use, the allocator cannot give back what lies below
    std::atomic<bool> ends = false;
    std::thread asking;
};

}  // namespace engine
