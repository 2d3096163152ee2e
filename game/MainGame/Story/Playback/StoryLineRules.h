#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace MainGame {

// What a line's tags say about how it is staged, for every screen that shows stories. A tag is "key:value", both
// trimmed; of several with one key the first counts.
struct StoryLineRules {
    using Tags = std::span<const std::string>;

    static std::optional<std::string> Value(Tags tags, std::string_view key);
    static std::optional<std::string> ParseSpeakerTag(Tags tags) { return Value(tags, "speaker"); }  // none: narration
    static std::optional<std::string> ParseBgTag(Tags tags) { return Value(tags, "bg"); }  // empty: take it away
    static bool ParseContinueTag(Tags tags);  // it is added to the text on screen

    // A stage line hides the conversation; the seconds count only when they are a number above 0.
    static bool IsStageLine(Tags tags) { return Value(tags, "hideConversation").has_value(); }
    static std::optional<float> TryParseHideConversation(Tags tags);
};

}  // namespace MainGame
