#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "core/reflection/Reflect.h"
#include "motion/Easing.h"

namespace engine {

// "1.5 -3" or "1.5 -3 outBack" in content: a value at a time, and how the way to it goes. A list of them, by time and
// with commas between, is a value that moves: "0 0, 1.5 -3, 3 0".
struct TimedValue {
    float time = 0, value = 0;
    Ease ease = Ease::InOutSine;
};
template <>
struct TextForm<TimedValue> {
    static bool Parse(std::string_view text, TimedValue& key);
    static std::string Print(const TimedValue& key);
};

// Level before the first key and behind the last. There must be one.
float ValueAt(const std::vector<TimedValue>& keys, float time);

// The last key at or before a time; -1 before the first.
template <class Timed>
int KeyAt(const std::vector<Timed>& keys, float time) {
    int index = static_cast<int>(keys.size()) - 1;
    while (index >= 0 && keys[static_cast<size_t>(index)].time > time) index--;
    return index;
}

// The next word, taken off the front of a text.
std::string_view TakeWord(std::string_view& rest);

}  // namespace engine
