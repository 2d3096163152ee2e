#include "MainGame/Map/SceneUnlockPushHandler.h"

#include <algorithm>

#include "MainGame/Core/Signals.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"

namespace MainGame {

SceneUnlockPushHandler::SceneUnlockPushHandler() {
    SignalBus::Subscribe(this, &SceneUnlockPushHandler::OnSceneUnlocked);
    SignalBus::Subscribe<SceneUnlockableSignal>({this, [this](auto& signal) { Enqueue(signal.SceneId); }});
    Log::Info("[SceneUnlockPushHandler] 已订阅 PLAYER_SCENE_UNLOCKED 推送");
}

std::optional<int32_t> SceneUnlockPushHandler::TryPeekPendingSceneId() const {
    return HasPending() ? std::optional(pendingSceneIds.front()) : std::nullopt;
}

bool SceneUnlockPushHandler::TryConsumePendingSceneId(int32_t expected) {
    if (TryPeekPendingSceneId() != expected) return false;
    pendingSceneIds.pop_front();
    consumedSceneIds.insert(expected);
    return true;
}

void SceneUnlockPushHandler::ClearPending() {
    if (!HasPending() && consumedSceneIds.empty()) return;
    pendingSceneIds.clear();
    consumedSceneIds.clear();
    Log::Info("[SceneUnlockPushHandler] 已清空待消费解锁队列与已消费标记（登出/切号）");
}

void SceneUnlockPushHandler::OnSceneUnlocked(const SceneUnlockFact& fact) {
    if (!fact.meta.IsCurrentSession()) return;
    if (fact.meta.source == EventSource::Push) return Enqueue(fact.sceneId);
    std::erase(pendingSceneIds, fact.sceneId);  // who has unlocked a venue by himself knows the way
}

void SceneUnlockPushHandler::Enqueue(int32_t id) {
    if (consumedSceneIds.contains(id))
        return Log::Info("[SceneUnlockPushHandler] 场景解锁 {} 本会话已引导过，忽略重复推送", id);
    if (std::ranges::count(pendingSceneIds, id) > 0)
        return Log::Info("[SceneUnlockPushHandler] 场景解锁 {} 已在待消费队列中，忽略重复入队", id);
    pendingSceneIds.push_back(id);
    Log::Info("[SceneUnlockPushHandler] 暂存场景解锁 sceneId={}，当前队列长度={}", id, pendingSceneIds.size());
    PendingSceneEnqueued.Raise(
        [] { Log::Error("[SceneUnlockPushHandler] PendingSceneEnqueued 回调异常: {}", CaughtError()); });
}

}  // namespace MainGame
