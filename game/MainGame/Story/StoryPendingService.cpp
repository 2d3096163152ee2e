/*
 * Keeps a red dot count for each story of a character, 1 while it waits to be played and 0
 * otherwise. A refresh waits for the trigger table, finds the character's name by its code, has
 * StoryPlayabilityService judge each of its stories and writes the counts. The keys it has written
 * are remembered, so that Forget can mark them as read.
 */
#include "MainGame/Story/StoryPendingService.h"

#include "MainGame/Common/People/Characters.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "MainGame/Story/StoryPlayabilityService.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

StoryPendingService& StoryPendingService::Current() {
    return Application::Current().Service<StoryPendingService>();
}

std::string StoryPendingService::ResolveCharacterName(std::string_view characterCode) {
    const NpcConfigSO* npc = NpcConfigSO::Of(characterCode);
    return npc ? npc->npcName : "";
}

void StoryPendingService::RefreshRedDots(const std::string& characterCode) {
    if (!characterCode.empty()) Start(Refresh(characterCode));
}

// Takes the code by value, because the coroutine may still wait for the table when the caller's
// string is gone.
Task StoryPendingService::Refresh(std::string characterCode) {
    const bool hasTable = co_await StoryTriggerConfigService::Current().WaitLoaded();
    if (!hasTable) co_return;
    auto* redDots = ServiceContainer::Find<IRedDotModule>();
    if (!redDots) co_return Log::Warning("{}IRedDotModule 未注册，剧情红点本次未写入", LogPrefix);
    const std::string name = ResolveCharacterName(characterCode);
    if (name.empty())
        co_return Log::Warning("{}无法由 code={} 解析角色名（NpcCatalog 未接线/未命中），剧情红点本次未写入", LogPrefix,
                               characterCode);

    const std::vector<const StoryTriggerInfo*> stories = StoryPlayabilityService::StoriesOf(name);
    int pending = 0;
    for (const StoryTriggerInfo* story : stories) {
        const bool isPending = StoryPlayabilityService::IsPendingTrigger(story, characterCode);
        const std::string key = RedDotNodeKeys::StoryOf(characterCode, story->storyId);
        // Keys with a count of 0 are remembered as well, and a set holds each one once, however
        // often it is refreshed.
        writtenKeys.insert(key);
        redDots->SetCount(key, isPending);
        pending += isPending;
    }
    Log::Info("{}剧情红点刷新: code={} name={} 叶子={} 待触发={}", LogPrefix, characterCode, name, stories.size(),
              pending);
}

void StoryPendingService::Forget() {
    auto* redDots = ServiceContainer::Find<IRedDotModule>();
    // The keys are forgotten even if there is no red dot module to tell.
    for (const std::string& key : std::exchange(writtenKeys, {}))
        if (redDots) redDots->MarkRead(key);
}

}  // namespace MainGame
