/*
 * Reads staging instructions out of a line's tags, without any state; the keyed parsers share
 * Value, while "continue" is matched as a whole tag.
 */
#include "MainGame/Story/Playback/StoryLineRules.h"

#include <algorithm>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame {

using namespace engine;

std::optional<std::string> StoryLineRules::Value(Tags tags, std::string_view key) {
    for (const std::string_view tag : tags) {
        const size_t colon = tag.find(':');
        // Splits at the first colon: "speaker:a:b" gives "a:b".
        if (colon != tag.npos && Trim(tag.substr(0, colon)) == key) return std::string(Trim(tag.substr(colon + 1)));
    }
    return std::nullopt;
}

bool StoryLineRules::ParseContinueTag(Tags tags) {
    return std::ranges::any_of(tags, [](const std::string& tag) { return Trim(tag) == "continue"; });
}

std::optional<float> StoryLineRules::TryParseHideConversation(Tags tags) {
    // A missing tag and an unreadable number both become 0, which the next line turns into none.
    const double seconds = ParseDouble(Value(tags, "hideConversation").value_or("")).value_or(0);
    return seconds > 0 ? std::optional(static_cast<float>(seconds)) : std::nullopt;
}

}  // namespace MainGame
