#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace MainGame {
struct StoryTriggerInfo;
}

// Which stories of a character may be played now, by the table of triggers, the roster and the main task as they are at
// the call. Views know a character by its code, the table by its name.
namespace MainGame::StoryPlayabilityService {

// Yes, or why not; the reason is for the log.
struct Verdict {
    std::string reason;
    explicit operator bool() const { return reason.empty(); }
};

bool IsPlayed(const StoryTriggerInfo* info);
bool IsCompletedOnServer(std::string_view key);
// Relation, main task and the story before it all allow it.
Verdict IsUnlockable(const StoryTriggerInfo* info, std::string_view characterCode);
// What has been played can always be watched again.
Verdict IsPlayable(const StoryTriggerInfo* info, std::string_view characterCode);
bool IsPendingTrigger(const StoryTriggerInfo* info, std::string_view characterCode);  // unlockable and not played

// By ascending story id.
std::vector<const StoryTriggerInfo*> StoriesOf(std::string_view characterName);
std::vector<const StoryTriggerInfo*> CollectPendingStories(std::string_view characterName,
                                                           std::string_view characterCode);
const StoryTriggerInfo* TryGetPendingStory(std::string_view characterName, std::string_view characterCode);

// ">=5&<9|==12": alternatives of terms that must all hold. A bare number is a lower bound; no expression is no
// condition.
bool EvalTaskThreshold(std::string_view expr, int32_t taskOrder);

}  // namespace MainGame::StoryPlayabilityService
