#pragma once
#include <ctime>

namespace engine {

// What this thread has worked so far, without its waits and without what others do on a busy machine.
inline double WorkedMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

}  // namespace engine
