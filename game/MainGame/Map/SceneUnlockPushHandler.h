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

struct SceneUnlockableSignal;

// Keeps the venues that the server has unlocked until the guide leads the player there: in their order, and each once
// in a session. Those that it lets him unlock by himself wait here, too, but leading him there counts for nothing.
class SceneUnlockPushHandler : public Object {
public:
    SceneUnlockPushHandler();

    bool HasPending() const { return !pending.empty(); }
    std::optional<int32_t> TryPeekPendingSceneId() const;
    bool TryConsumePendingSceneId(int32_t expected);  // only the first
    Event<> PendingSceneEnqueued;

    void ClearPending();  // also forgets to which he was led

private:
    void OnSceneUnlocked(const SceneUnlockFact& fact);
    void OnSceneUnlockable(const SceneUnlockableSignal& signal);
    void Enqueue(int32_t sceneId, bool isPushed);

    struct Pending {
        int32_t sceneId;
        bool isPushed;
    };
    std::deque<Pending> pending;
    std::set<int32_t> consumedSceneIds;
};

}  // namespace MainGame
