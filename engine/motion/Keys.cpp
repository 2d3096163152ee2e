/*
 * Parses, prints and evaluates values that change over time, taking the parts of a key off the
 * text word by word.
 */
#include "motion/Keys.h"

#include <fmt/format.h>

#include "core/formats/Scan.h"
#include "core/formats/Unicode.h"

namespace engine {

std::string_view TakeWord(std::string_view& rest) {
    rest = Trim(rest);
    const std::string_view word = rest.substr(0, rest.find(' '));
    rest = Trim(rest.substr(word.size()));
    return word;
}

bool TextForm<TimedValue>::Parse(std::string_view text, TimedValue& key) {
    const std::string_view time = TakeWord(text), value = TakeWord(text), ease = TakeWord(text);
    // A fourth word is still in `text` here and fails the parse; a missing ease leaves `key.ease`
    // as it was.
    return text.empty() && ParseExactly(time, key.time) && ParseExactly(value, key.value) &&
           (ease.empty() || EnumFrom(ease, key.ease));
}
std::string TextForm<TimedValue>::Print(const TimedValue& key) {
    return fmt::format("{} {} {}", key.time, key.value, EnumName(key.ease));
}

float ValueAt(const std::vector<TimedValue>& keys, float time) {
    const int index = KeyAt(keys, time);
    if (index < 0) return keys.front().value;
    if (index + 1 == static_cast<int>(keys.size())) return keys.back().value;
    const TimedValue &from = keys[static_cast<size_t>(index)], &to = keys[static_cast<size_t>(index) + 1];
    // KeyAt puts `time` at or after `from` and before `to`, so the divisor is above 0. The ease is
    // that of the later key: "0 0, 2 10 linear" at 0.5 gives 10 * 0.25 = 2.5.
    return from.value + (to.value - from.value) * Evaluate(to.ease, (time - from.time) / (to.time - from.time));
}

}  // namespace engine
