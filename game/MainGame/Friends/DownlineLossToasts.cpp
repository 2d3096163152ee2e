/*
 * Queues the news of lost relations and shows it as toasts when the screen allows.
 * ShowDeathWeaknessToast filters repeats, adds to the queue and makes sure one drain task is
 * running; that task waits for permission, shows the front entry and pauses before the next. The
 * queue, the last relation shown and its time are shared between both sides.
 */
#include "MainGame/Friends/DownlineLossToasts.h"

#include <algorithm>

#include "ReZazerove/Contracts/IModalGate.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Toasts/ToastManager.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

static bool MayShow() {
    // Without a registered gate only the scene decides.
    const IModalGate* gate = ServiceContainer::Find<IModalGate>();
    return Application::Current().scenes.Active() == DownlineLossToasts::WeaknessMainSceneName &&
           (!gate || gate->CanShowModal());
}

void DownlineLossToasts::ShowDeathWeaknessToast(std::optional<int32_t> relationId) {
    // News without a relation shares the id 0, so several such reports count as repeats of one
    // another.
    const int32_t id = relationId.value_or(0);
    if (std::ranges::count(pendingWeaknessToasts, id) > 0)
        return Log::Info("[FriendDataService] 虚弱失去下线 Toast 已在暂存队列，忽略重复（relationId={}）", id);
    // The queue no longer holds a relation once it has been shown, so this catches a repeat within
    // 2 seconds of its toast.
    if (id == lastWeaknessToastRelationId && Now(Clock::Unscaled) - lastWeaknessToastAt < WeaknessToastDedupSeconds)
        return;

    EnqueueWeaknessToast(id);
    if (!MayShow())
        Log::Info("[FriendDataService] 虚弱失去下线 Toast 暂存（非 MainScene 或门控未放行）：relationId={}，队列 {} 条",
                  id, pendingWeaknessToasts.size());
    if (!draining.Running()) draining = Application::Current().Start(DrainWeaknessToasts());
}

void DownlineLossToasts::ResetWeaknessToastState() {
    // The task goes before the queue is emptied, because it reads the front entry when it wakes.
    draining.Stop();
    pendingWeaknessToasts.clear();
    lastWeaknessToastRelationId.reset();
}

void DownlineLossToasts::EnqueueWeaknessToast(int32_t relationId) {
    pendingWeaknessToasts.push_back(relationId);
    if (pendingWeaknessToasts.size() <= MaxPendingWeaknessToasts) return;
    Log::Warning("[FriendDataService] 虚弱失去下线 Toast 暂存超上限 {}，淘汰最早一条（relationId={}）",
                 MaxPendingWeaknessToasts, pendingWeaknessToasts.front());
    // The 21st entry pushes out the first, so the newest news survives.
    pendingWeaknessToasts.pop_front();
}

Task DownlineLossToasts::DrainWeaknessToasts() {
    while (!pendingWeaknessToasts.empty()) {
        co_await Until(MayShow);
        // The entry leaves the queue only after it was shown, so repeats are still recognised
        // while it waits.
        ShowWeaknessToastNow(pendingWeaknessToasts.front());
        pendingWeaknessToasts.pop_front();
        // The pause falls only between queued entries; after the last one the task ends.
        if (!pendingWeaknessToasts.empty()) co_await Seconds(WeaknessToastIntervalSeconds, Clock::Real);
    }
}

void DownlineLossToasts::ShowWeaknessToastNow(int32_t relationId) {
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    const std::string text = localization ? localization->GetText(WeaknessLoseDownlineKey) : "";
    // Leaves before the relation is remembered, so a dropped toast does not suppress a later
    // report.
    if (text.empty())
        return Log::Warning("[FriendDataService] 虚弱失去下线 Toast 文案缺失（key={}），丢弃该条",
                            WeaknessLoseDownlineKey);
    lastWeaknessToastRelationId = relationId;
    lastWeaknessToastAt = Now(Clock::Unscaled);
    Log::Info("[FriendDataService] 弹出虚弱失去下线 Toast（relationId={}）", relationId);
    ToastManager::ShowToast(text);
}

}  // namespace MainGame
