#pragma once
#include <cstdint>
#include <deque>
#include <optional>

#include "MainGame/MainGame.h"
#include "core/OwnTask.h"

namespace MainGame {

// Tells the player that weakness has cost a downline. The news can come at any time, so it waits for the main scene
// and an open gate, and is then told one at a time, each relation once.
class DownlineLossToasts {
public:
    static constexpr double WeaknessToastDedupSeconds = 2, WeaknessToastIntervalSeconds = 3;
    static constexpr size_t MaxPendingWeaknessToasts = 20;
    static constexpr const char* WeaknessLoseDownlineKey = "虚弱超时，失去了一名下线";
    static constexpr const char* WeaknessMainSceneName = "MainScene";

    void ShowDeathWeaknessToast(std::optional<int32_t> relationId);
    void ResetWeaknessToastState();

private:
    void EnqueueWeaknessToast(int32_t relationId);
    Task DrainWeaknessToasts();
    void ShowWeaknessToastNow(int32_t relationId);

    std::deque<int32_t> pendingWeaknessToasts;
    std::optional<int32_t> lastWeaknessToastRelationId;
    double lastWeaknessToastAt = 0;  // unscaled
    OwnTask draining;
};

}  // namespace MainGame
