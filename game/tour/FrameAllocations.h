#pragma once
#include "core/Application.h"
#include "testing/Allocations.h"
#include "tour/Phone.h"

namespace Tour {

// What the game allocates in so many frames, drawing included. The phone does its own work before a frame begins, and
// its server on another thread: neither is counted.
inline size_t AllocationsOfFrames(Phone& phone, int frames) {
    size_t total = 0, atBeginning = 0;
    for (int frame = 0; frame < frames; ++frame) {
        phone.App().Post([&atBeginning] { atBeginning = AllocationsOfThisThread(); });
        phone.Frame();
        total += AllocationsOfThisThread() - atBeginning;
    }
    return total;
}

}  // namespace Tour
