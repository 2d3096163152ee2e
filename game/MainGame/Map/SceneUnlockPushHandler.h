#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <set>

#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace ReZazerove {
struct SceneUnlockFact;
}

namespace MainGame {

// Keeps the venues that the server has unlocked, or lets the player unlock, until the guide leads him there: in their
// order, and each once in a session.
class SceneUnlockPushHandler : public Object {
public:
    SceneUnlockPushHandler();

    bool HasPending() const { return !pendingSceneIds.empty(); }
    std::optional<int32_t> TryPeekPendingSceneId() const;
    bool TryConsumePendingSceneId(int32_t expected);  // only the first
    Event<> PendingSceneEnqueued;

    void ClearPending();  // also forgets which were guided

private:
    void OnSceneUnlocked(const SceneUnlockFact& fact);
    void Enqueue(int32_t sceneId);

    std::deque<int32_t> pendingSceneIds;
    std::set<int32_t> consumedSceneIds;
};

}  // namespace MainGame
