#pragma once
#include <utility>

namespace engine {

// Keeps `value`, and says whether it is another one than was kept before.
template <class T, class U>
bool Changes(T& kept, U&& value) {
    if (kept == value) return false;
    kept = std::forward<U>(value);
    return true;
}

// True for the first time only, until the flag is taken back.
inline bool First(bool& done) {
    return !std::exchange(done, true);
}

}  // namespace engine
