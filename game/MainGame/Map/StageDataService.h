#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Map/StageDataCache.h"

namespace ReZazerove {
struct StageLevelCompletedFact;
}

namespace MainGame {

// The player's stage, which fills with tables and people, step by paid step.
class StageDataService : public CachedDataService {
public:
    static StageDataService& Current();
    StageDataService();

    Answer<bool> RefreshProgress() { return StartFetch(); }
    // Pays for the next step; the server knows which that is. Tells the player of a failure, and everybody the balance.
    Command<AdvanceStageResultModel> Advance();
    static void AdvanceCompleted(std::optional<double> balanceAfter);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots advances{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    void OnStageLevelCompleted(const StageLevelCompletedFact& fact);
    CommandTask<AdvanceStageResultModel> SendAdvance();

    StageDataCache& cache = StageDataCache::Current();
};

}  // namespace MainGame
