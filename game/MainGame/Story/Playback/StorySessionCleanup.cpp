/*
 * Tells a story that somebody still plays from one that was merely left in the module, and stops
 * only the latter, so that a new story or replay can begin.
 */
#include "MainGame/Story/Playback/StorySessionCleanup.h"

#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame::StorySessionCleanup {

bool IsHeldByLivePlayer(const IStoryModule* storyModule) {
    if (!storyModule || !storyModule->IsStoryRunning()) return false;
    const auto* controller = ServiceContainer::Find<IStoryPlaybackController>();
    // One sign is enough: an owner, a playing controller or a dialog panel that is still present.
    return storyModule->Owner() || (controller && controller->IsPlaying()) ||
           Panels::IsPresent(PanelType::StoryDialogPanel);
}

bool TryClearStaleSession(std::string_view caller, std::string_view reason) {
    auto* storyModule = ServiceContainer::Find<IStoryModule>();
    if (!storyModule || !storyModule->IsStoryRunning()) return false;
    // Read before the stop, because the log needs the id afterwards.
    const std::string storyId = storyModule->CurrentStoryId();
    // Returns false as it does when no story runs; only the log tells the two apart.
    if (IsHeldByLivePlayer(storyModule)) {
        Log::Info("[StorySessionCleanup] {} 跳过清理（有活跃持有者）: storyId={} {}", caller, storyId,
                  Format("IsEndPending={0} 原因={1}", storyModule->IsEndPending(), reason));
        return false;
    }
    storyModule->StopStory(false);
    Log::Info(
        "[StorySessionCleanup] {} 已清理残留剧情会话: storyId={} 原因={} （IsStoryRunning "
        "复位，剧情回顾不再被陈旧状态拒收）",
        caller, storyId, reason);
    return true;
}

}  // namespace MainGame::StorySessionCleanup
