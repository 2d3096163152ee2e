#pragma once
#include <deque>
#include <functional>
#include <utility>

namespace engine {

// While one stands, the HTTP requests of its thread wait to be let through one by one. It is for runs that must repeat
// exactly: requests that leave together reach a server in any order.
class Turnstile {
public:
    Turnstile() { standing = this; }
    ~Turnstile() {
        while (LetOneThrough()) {
        }
        standing = nullptr;
    }
    Turnstile(const Turnstile&) = delete;
    Turnstile& operator=(const Turnstile&) = delete;

    static void Pass(std::function<void()> leave) { standing ? standing->queue.push_back(std::move(leave)) : leave(); }

    // False when nobody waits.
    static bool LetOneThrough() {
        if (!standing || standing->queue.empty()) return false;
        standing->queue.front()();
        standing->queue.pop_front();
        return true;
    }

private:
    static inline thread_local Turnstile* standing = nullptr;
    std::deque<std::function<void()>> queue;
};

}  // namespace engine
