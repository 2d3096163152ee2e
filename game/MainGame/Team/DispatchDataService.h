#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Team/DispatchDataCache.h"

namespace MainGame {

struct DispatchStartedSignal {
    int32_t RelationId = 0;
    int32_t DispatchDuration = 0;  // seconds
    std::string ExpectedFinishTime;
};

// Sends downlines away, and collects what they bring home. Every change is also a DispatchStateChangedSignal.
class DispatchDataService : public CachedDataService {
public:
    static constexpr std::string_view ReadyToClaim = "ready_to_claim";  // the status of a member who is back

    static DispatchDataService& Current();
    DispatchDataService();

    Event<>& StateChanged = CacheChanged;
    // Both are none while the list is not loaded.
    const ActiveDispatchModel* TryGetActiveDispatch(int32_t relationId) const;
    const std::vector<ActiveDispatchModel>* TryGetActiveDispatches() const;
    bool IsDispatching(int32_t relationId) const { return TryGetActiveDispatch(relationId) != nullptr; }
    static int32_t GetRemainingSeconds(const ActiveDispatchModel* dispatch);

    // What a lost answer would have told of the goods that somebody has brought home, nobody knows: a claim may succeed
    // without data.
    Command<StartDispatchResult> StartDispatch(const std::string& relationId, int32_t dispatchDuration,
                                               std::optional<int32_t> sceneId = {});
    Command<ClaimDispatchResult> ClaimDispatch(const std::string& relationId, const std::string& dispatchId);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots starts{*this}, claims{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void OnApplied() override;
    void Forget() override { cache.Clear(); }
    CommandTask<StartDispatchResult> SendStart(std::string relationId, int32_t dispatchDuration,
                                               std::optional<int32_t> sceneId);
    CommandTask<ClaimDispatchResult> SendClaim(std::string relationId, std::string dispatchId);
    TaskOf<bool> ReconcileClaim();
    Task AskForWhoIsDue();

    DispatchDataCache& cache = DispatchDataCache::Current();
    TaskHandle awaitingReturn;
};

}  // namespace MainGame
