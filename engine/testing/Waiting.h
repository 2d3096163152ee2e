#pragma once
#include <chrono>
#include <thread>

namespace engine {

// For what other threads and the network do in real time: takes `step` again and again until `isDone`.
// False when that has not come after half a minute.
template <class Condition, class Step>
bool StepUntil(const Condition& isDone, const Step& step) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!isDone()) {
        if (std::chrono::steady_clock::now() > end) return false;
        step();
        std::this_thread::sleep_for(std::chrono::microseconds(300));
    }
    return true;
}

}  // namespace engine
