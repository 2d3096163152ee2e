#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Leaderboard/RankDataCache.h"

namespace MainGame {

// The leaderboard, which EnsureLoaded fetches once a session. It tells the player itself when the ranking or a worship
// fails.
class RankDataService : public CachedDataService {
public:
    static RankDataService& Current();
    RankDataService();

    // Not kept; several may run.
    Command<RankDetailModel> GetDetail(int32_t playerId, const std::string& rankCode = "");
    // A second one fails at once, without a word, while one runs.
    Command<RankWorshipResultModel> Worship(int32_t playerId);
    bool IsWorshipping() const { return worshipSlot.IsBusy(); }

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    CommandTask<RankDetailModel> FetchDetail(int32_t playerId, std::string rankCode);
    CommandTask<RankWorshipResultModel> SendWorship(int32_t playerId);

    RankDataCache& cache = RankDataCache::Current();
    CommandSlot worshipSlot;
};

}  // namespace MainGame
