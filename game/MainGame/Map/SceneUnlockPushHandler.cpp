/*
 * Queues venues for the guide, from two sources: pushed unlocks and signals that a venue can be
 * unlocked. Both pass through Enqueue, which drops repeats and raises an event for a new entry. A
 * reader peeks at the front and then consumes it by id; ids consumed after a push are remembered
 * until ClearPending.
 */
#include "MainGame/Map/SceneUnlockPushHandler.h"

#include <algorithm>

#include "MainGame/Core/Signals.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"

namespace MainGame {

SceneUnlockPushHandler::SceneUnlockPushHandler() {
    SignalBus::Subscribe(this, &SceneUnlockPushHandler::OnSceneUnlocked);
    SignalBus::Subscribe(this, &SceneUnlockPushHandler::OnSceneUnlockable);
    Log::Info("[SceneUnlockPushHandler] 已订阅 PLAYER_SCENE_UNLOCKED 推送");
}

std::optional<int32_t> SceneUnlockPushHandler::TryPeekPendingSceneId() const {
    return HasPending() ? std::optional(pending.front().sceneId) : std::nullopt;
}

bool SceneUnlockPushHandler::TryConsumePendingSceneId(int32_t expected) {
    // An empty queue peeks as nullopt, which equals no id, so this also covers having nothing to
    // consume.
    if (TryPeekPendingSceneId() != expected) return false;
    // A venue consumed while it was merely unlockable is not remembered, so a later push for it
    // can still queue it.
    if (pending.front().isPushed) consumedSceneIds.insert(expected);
    pending.pop_front();
    return true;
}

void SceneUnlockPushHandler::ClearPending() {
    if (!HasPending() && consumedSceneIds.empty()) return;
    pending.clear();
    consumedSceneIds.clear();
    Log::Info("[SceneUnlockPushHandler] 已清空待消费解锁队列与已消费标记（登出/切号）");
}

void SceneUnlockPushHandler::OnSceneUnlocked(const SceneUnlockFact& fact) {
    if (!fact.meta.IsCurrentSession()) return;
    if (fact.meta.source == EventSource::Push) return Enqueue(fact.sceneId, true);
    // Who has unlocked a venue by himself knows the way.
    std::erase_if(pending, [&](const Pending& one) { return one.sceneId == fact.sceneId && !one.isPushed; });
}

void SceneUnlockPushHandler::OnSceneUnlockable(const SceneUnlockableSignal& signal) {
    Enqueue(signal.SceneId, false);
}

void SceneUnlockPushHandler::Enqueue(int32_t id, bool isPushed) {
    if (consumedSceneIds.contains(id))
        return Log::Info("[SceneUnlockPushHandler] 场景解锁 {} 本会话已引导过，忽略重复推送", id);
    if (const auto known = std::ranges::find(pending, id, &Pending::sceneId); known != pending.end()) {
        // The entry keeps its place, but once pushed it stays pushed: it will be remembered when
        // consumed, and the player's own unlock no longer removes it.
        known->isPushed |= isPushed;
        return Log::Info("[SceneUnlockPushHandler] 场景解锁 {} 已在待消费队列中，忽略重复入队", id);
    }
    pending.push_back({id, isPushed});
    Log::Info("[SceneUnlockPushHandler] 暂存场景解锁 sceneId={}，当前队列长度={}", id, pending.size());
    PendingSceneEnqueued.Raise(
        [] { Log::Error("[SceneUnlockPushHandler] PendingSceneEnqueued 回调异常: {}", CaughtError()); });
}

}  // namespace MainGame
