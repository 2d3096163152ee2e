#pragma once
#include "MainGame/Achievements/AchievementDataCache.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace MainGame {

// Long-running goals and their rewards. Every change also goes out as AchievementStateChangedSignal.
class AchievementDataService : public CachedDataService {
public:
    static AchievementDataService& Current();
    AchievementDataService();

    const AchievementListModel* TryGetList() const { return cache.List(); }
    const AchievementItemModel* TryGet(int32_t achievementId) const { return cache.TryFind(achievementId); }
    int32_t ClaimableCount() const { return cache.ClaimableCount(); }
    Event<>& StateChanged = CacheChanged;
    // Puts the list into the present language. Raises nothing: draw afterwards.
    void RelocalizeFromTable();

    // A currency among the rewards is in the profile when it answers.
    Command<AchievementClaimResultModel> ClaimAchievement(int32_t achievementId);
    CommandSlots claims{*this};  // by achievement

private:
    TaskOf<bool> FetchAuthority() override;
    void OnApplied() override;
    void Forget() override { cache.ClearSilently(); }
    CommandTask<AchievementClaimResultModel> SendClaim(int32_t achievementId);
    void PublishStateChanged() const;

    AchievementDataCache& cache = AchievementDataCache::Current();
};

}  // namespace MainGame
