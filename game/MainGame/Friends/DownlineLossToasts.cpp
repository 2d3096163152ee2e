#include "MainGame/Friends/DownlineLossToasts.h"

#include <algorithm>

#include "MainGame/Friends/FriendDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Toasts/ToastManager.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {
namespace {

constexpr double NotReadyRetrySeconds = 0.5;
constexpr int MaxNotReadyRetries = 6;
constexpr double ToastSeconds = 2.5;  // then it leaves

}  // namespace

DownlineLossToasts::DownlineLossToasts() {
    Application::Current().scenes.loaded.Add({this, &DownlineLossToasts::OnWeaknessToastSceneLoaded});
}

void DownlineLossToasts::ShowDeathWeaknessToast(std::optional<int32_t> relationId) {
    const int32_t id = relationId.value_or(0);
    if (std::ranges::count(pendingWeaknessToasts, id) > 0)
        return Log::Info("[FriendDataService] 虚弱失去下线 Toast 已在暂存队列，忽略重复（relationId={}）", id);
    if (id == lastWeaknessToastRelationId && Now(Clock::Unscaled) - lastWeaknessToastAt < WeaknessToastDedupSeconds)
        return;

    EnqueueWeaknessToast(id);
    if (MayShow()) return TryDrainWeaknessToasts();
    Log::Info("[FriendDataService] 虚弱失去下线 Toast 暂存（非 MainScene 或门控未放行）：relationId={}，队列 {} 条", id,
              pendingWeaknessToasts.size());
}

void DownlineLossToasts::ResetWeaknessToastState() {
    draining.Stop();
    pendingWeaknessToasts.clear();
    lastWeaknessToastRelationId.reset();
}

void DownlineLossToasts::EnqueueWeaknessToast(int32_t relationId) {
    pendingWeaknessToasts.push_back(relationId);
    if (pendingWeaknessToasts.size() <= MaxPendingWeaknessToasts) return;
    Log::Warning("[FriendDataService] 虚弱失去下线 Toast 暂存超上限 {}，淘汰最早一条（relationId={}）",
                 MaxPendingWeaknessToasts, pendingWeaknessToasts.front());
    pendingWeaknessToasts.pop_front();
}

// Whichever gate is asked will also say when it opens, so one that a new scene has made is followed.
bool DownlineLossToasts::MayShow() {
    IModalGate* gate = ServiceContainer::Find<IModalGate>();
    if (gate) gate->ModalBecameAllowed.AddOnce({this, &DownlineLossToasts::TryDrainWeaknessToasts});
    return Application::Current().scenes.Active() == WeaknessMainSceneName && (!gate || gate->CanShowModal());
}

void DownlineLossToasts::TryDrainWeaknessToasts() {
    if (!draining.Running()) draining = Application::Current().Start(DrainWeaknessToasts());
}

Task DownlineLossToasts::DrainWeaknessToasts() {
    int retries = 0;
    while (!pendingWeaknessToasts.empty() && MayShow()) {
        co_await FriendDataService::Current().EnsureLoaded();  // who it was
        // Nobody reads it while a window opens, so one comes before it or after it.
        Attention::Turn turn =
            co_await Attention::Current().Take({.who = "lost member", .rank = Attention::Rank::PopUp});
        if (!MayShow()) co_return;
        if (!ShowWeaknessToastNow(pendingWeaknessToasts.front())) {
            if (++retries > MaxNotReadyRetries) co_return;
            co_await Seconds(NotReadyRetrySeconds, Clock::Real);
            continue;
        }
        retries = 0;
        pendingWeaknessToasts.pop_front();
        co_await Seconds(ToastSeconds, Clock::Real);
        turn.reset();  // the rest of the pause is no reason for others to wait
        co_await Seconds(WeaknessToastIntervalSeconds - ToastSeconds, Clock::Real);
    }
}

bool DownlineLossToasts::ShowWeaknessToastNow(int32_t relationId) {
    if (!UIManager::Instance()) return false;
    auto* localization = ServiceContainer::Find<ILocalizationModule>();
    const std::string text = localization ? localization->GetText(WeaknessLoseDownlineKey) : "";
    if (text.empty()) {
        Log::Warning("[FriendDataService] 虚弱失去下线 Toast 文案缺失（key={}），丢弃该条", WeaknessLoseDownlineKey);
        return true;
    }
    lastWeaknessToastRelationId = relationId;
    lastWeaknessToastAt = Now(Clock::Unscaled);
    Log::Info("[FriendDataService] 弹出虚弱失去下线 Toast（relationId={}）", relationId);
    const FriendViewData* lost = FriendDataCache::Current().TryGet(relationId);
    ToastManager::ShowToast(lost ? Fill(localization->GetText("{0}：{1}"), text, lost->displayName) : text);
    return true;
}

}  // namespace MainGame
