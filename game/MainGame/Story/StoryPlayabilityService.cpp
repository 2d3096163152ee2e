/*
 * Judges whether a story has been played, may be unlocked or is still waiting, from the caches and
 * services as they are at the call and without state of its own. IsUnlockable passes a story
 * through the gates for relation, main task and the story before it, and hands back the first
 * refusal with its reason. IsPlayable and IsPendingTrigger combine that with IsPlayed, and the
 * functions that collect stories filter the trigger table. Task conditions are split at '|', then
 * at '&', and compared term by term.
 */
#include "MainGame/Story/StoryPlayabilityService.h"

#include <fmt/format.h>

#include <algorithm>

#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame::StoryPlayabilityService {
namespace {

bool Compare(std::string_view token, int32_t order) {
    const auto after = [&](std::string_view sign) {
        return token.starts_with(sign) ? ParseInt(token.substr(sign.size())) : std::nullopt;
    };
    // A sign counts only if a number follows it, so ">=x" falls through all these lines, is logged
    // and does not hold. The line with the empty sign takes a bare number: "11" holds from 11
    // upwards.
    if (const auto bound = after(">=")) return order >= *bound;
    if (const auto bound = after("<=")) return order <= *bound;
    if (const auto bound = after("==")) return order == *bound;
    if (const auto bound = after(">")) return order > *bound;
    if (const auto bound = after("<")) return order < *bound;
    if (const auto bound = after("")) return order >= *bound;
    Log::Warning("[StoryPlayabilityService] 无法解析任务阈值项 '{}'", token);
    return false;
}

bool AllHold(std::string_view terms, int32_t order) {
    const size_t mark = terms.find('&');
    // Trim allows spaces around the mark: ">=5 & <9" is read as ">=5" and "<9". Without a mark the
    // whole text is the last term and the recursion ends.
    return Compare(Trim(terms.substr(0, mark)), order) &&
           (mark == terms.npos || AllHold(terms.substr(mark + 1), order));
}

bool AnyHolds(std::string_view alternatives, int32_t order) {
    const size_t mark = alternatives.find('|');
    // Cutting at '|' first makes '&' bind tighter. For ">=5&<9|==12" and order 12, the first
    // alternative fails at "<9" and "==12" then holds.
    return AllHold(alternatives.substr(0, mark), order) ||
           (mark != alternatives.npos && AnyHolds(alternatives.substr(mark + 1), order));
}

Verdict RelationAllows(const StoryTriggerInfo& info, std::string_view characterCode) {
    // Answered before the roster is asked, so such a story does not even need the character to be
    // a friend.
    if (info.stages.empty()) {
        Log::Warning(
            "[StoryPlayabilityService] storyId={} 阶段列缺失（stages 为空）→ "
            "跳过阶段与好感度门控（表未提供的条件不判）",
            info.storyId);
        return {};
    }
    const FriendViewData* relation = FriendDataService::Current().TryGetFriendByCode(characterCode);
    if (!relation) return {"角色尚未成为朋友（无阶段/好感度数据）"};
    // The position of the stage also picks its threshold: with stages {0, 1} and affections {60,
    // 0}, status 0 needs 60 and status 1 needs nothing.
    const auto stage = std::ranges::find(info.stages, relation->status);
    if (stage == info.stages.end())
        return {fmt::format("当前阶段(status={})不在可播集合 [{}]", relation->status, fmt::join(info.stages, ","))};
    // Affection counts at every stage, also where trust or intimacy is what the player sees.
    const size_t index = static_cast<size_t>(stage - info.stages.begin());
    // A list of thresholds shorter than the stages is allowed; a stage beyond its end has no
    // threshold.
    const int32_t threshold = index < info.stageAffection.size() ? info.stageAffection[index] : 0;
    if (threshold > 0 && relation->affection < threshold)
        return {fmt::format("好感度 {} 未达阈值 {}", relation->affection, threshold)};
    return {};
}

Verdict MainTaskAllows(const std::string& expr) {
    // Comes before the question for task data, so that a story without a task condition is not
    // locked while the data is missing.
    if (expr.empty()) return {};
    const std::optional<int32_t> reached = TaskDataService::Current().MainTaskReached();
    if (!reached) return {"任务数据未就绪（保守锁定）"};
    if (EvalTaskThreshold(expr, *reached)) return {};
    return {fmt::format("任务阶位未达标 expr={} (当前 sortOrder={})", expr, *reached)};
}

}  // namespace

bool IsCompletedOnServer(std::string_view key) {
    return OnboardingProgressCache::Current().IsChainCompleted(key);
}

bool IsPlayed(const StoryTriggerInfo* info) {
    // Null counts as not played, so IsPlayable passes it on to IsUnlockable, which refuses it with
    // a reason.
    if (!info) return false;
    // A judge chain replaces the other sources altogether: a story marked as played by its name is
    // still unplayed here until that chain is completed.
    if (!info->judgeChainId.empty()) return IsCompletedOnServer(info->judgeChainId);
    return StoryProgressCoordinator::Current().HasPlayedOrCompleted(info->storyName);
}

Verdict IsUnlockable(const StoryTriggerInfo* info, std::string_view characterCode) {
    if (!info) return {"剧情配置为空"};
    // A Verdict is false when it holds a reason. The order of the gates decides which reason is
    // told when several are shut.
    if (Verdict relation = RelationAllows(*info, characterCode); !relation) return relation;
    if (Verdict task = MainTaskAllows(info->taskThresholdExpr); !task) return task;
    if (!info->preStoryName.empty() && !StoryProgressCoordinator::Current().HasPlayedOrCompleted(info->preStoryName))
        return {"前置剧情未完成: " + info->preStoryName};
    return {};
}

Verdict IsPlayable(const StoryTriggerInfo* info, std::string_view characterCode) {
    return IsPlayed(info) ? Verdict() : IsUnlockable(info, characterCode);
}

bool IsPendingTrigger(const StoryTriggerInfo* info, std::string_view characterCode) {
    return !IsPlayed(info) && IsUnlockable(info, characterCode);
}

std::vector<const StoryTriggerInfo*> StoriesOf(std::string_view characterName) {
    std::vector<const StoryTriggerInfo*> stories;
    // An unknown character must not pick up entries of the table whose own character is empty.
    if (characterName.empty()) return stories;
    const StoryTriggerConfigService& table = StoryTriggerConfigService::Current();
    // Each id comes from the same table that is then asked for it, hence no test for null.
    for (const int32_t storyId : table.GetAllStoryTriggerIds())
        if (const StoryTriggerInfo* info = table.TryGetStoryTriggerInfo(storyId); info->character == characterName)
            stories.push_back(info);
    return stories;
}

std::vector<const StoryTriggerInfo*> CollectPendingStories(std::string_view characterName,
                                                           std::string_view characterCode) {
    std::vector<const StoryTriggerInfo*> stories = StoriesOf(characterName);
    std::erase_if(stories, [&](const StoryTriggerInfo* info) { return !IsPendingTrigger(info, characterCode); });
    return stories;
}

const StoryTriggerInfo* TryGetPendingStory(std::string_view characterName, std::string_view characterCode) {
    const std::vector<const StoryTriggerInfo*> pending = CollectPendingStories(characterName, characterCode);
    // The order by id is kept by the filter, so this is the waiting story with the lowest id.
    return pending.empty() ? nullptr : pending.front();
}

bool EvalTaskThreshold(std::string_view expr, int32_t taskOrder) {
    // Emptiness is settled here, because further down an empty term would give Compare no number
    // to read.
    return expr.empty() || AnyHolds(expr, taskOrder);
}

}  // namespace MainGame::StoryPlayabilityService
