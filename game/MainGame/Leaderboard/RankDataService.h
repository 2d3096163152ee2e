#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Leaderboard/RankDataCache.h"

namespace MainGame {

// The leaderboard, which EnsureLoaded fetches once a session. It tells the player itself when that fails.
class RankDataService : public CachedDataService {
public:
    static RankDataService& Current();
    RankDataService();

    // Not kept; several may run.
    Command<RankDetailModel> GetDetail(int32_t playerId, const std::string& rankCode = "");
    // After a lost answer the count is known, but not the reward.
    Command<RankWorshipResultModel> Worship(int32_t playerId);
    bool IsWorshipping() const { return worships.IsBusy(); }

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots worships{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    CommandTask<RankDetailModel> FetchDetail(int32_t playerId, std::string rankCode);
    CommandTask<RankWorshipResultModel> SendWorship(int32_t playerId);

    RankDataCache& cache = RankDataCache::Current();
};

}  // namespace MainGame
