/*
 * Holds the last fetched list of active dispatches in one vector, which DispatchDataService
 * replaces as a whole and readers search by relation id. The pointers and references handed out
 * lead into that vector, so they hold only until the next ReplaceAll or DropData. Whoever needs a
 * dispatch for longer copies it, as DispatchWindow does.
 */
#pragma once
#include <string_view>
#include <vector>

#include "GameServerApi/Career/DispatchModels.h"
#include "MainGame/Core/Countdown.h"
#include "MainGame/Core/DataCache.h"
#include "MainGame/Core/FirstWith.h"
#include "core/Application.h"

namespace MainGame {

// The downlines who are away, or back and waiting to be asked what they have brought.
class DispatchDataCache : public DataCache {
public:
    static DispatchDataCache& Current() { return Application::Current().Service<DispatchDataCache>(); }

    Event<>& Changed = CacheUpdated;
    const std::vector<ActiveDispatchModel>& ActiveDispatches() const { return activeDispatches; }
    const ActiveDispatchModel* TryGetActive(std::string_view relationId) const {
        return relationId.empty() ? nullptr : FirstWith(activeDispatches, &ActiveDispatchModel::relationId, relationId);
    }
    const ActiveDispatchModel* TryGetActive(int32_t relationId) const {
        return TryGetActive(std::to_string(relationId));
    }

    // Starts their countdowns, and raises nothing.
    void ReplaceAll(std::vector<ActiveDispatchModel> dispatches) {
        activeDispatches = std::move(dispatches);
        // The remaining seconds become a local deadline once, as the list arrives;
        // GetRemainingSeconds counts against that deadline from then on.
        for (ActiveDispatchModel& each : activeDispatches) each.localDeadlineUtc = DeadlineIn(each.remainSeconds);
    }
    void Clear() { ClearSilently(); }

private:
    void DropData() override { activeDispatches.clear(); }

    std::vector<ActiveDispatchModel> activeDispatches;
};

}  // namespace MainGame
