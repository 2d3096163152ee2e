#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Signin/SigninDataCache.h"

namespace MainGame {

// The daily sign-in. All its rules are the server's. Every change also goes out as SigninStateChangedSignal.
class SigninDataService : public CachedDataService {
public:
    static SigninDataService& Current();
    SigninDataService();

    const GameSigninStatusModel* TryGetStatus() const { return cache.Status(); }
    std::vector<RewardItem> RewardsOfToday() const;  // as they are promised, with those of the milestones
    bool CanSigninToday() const { return cache.Status() && cache.Status()->canSigninToday; }
    Event<>& StateChanged = CacheChanged;

    // A currency among the rewards is in the profile when it answers.
    Command<GameSigninClaimResultModel> Signin();

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots signins{*this};

private:
    TaskOf<bool> FetchAuthority() override;
    void OnApplied() override { PublishStateChanged(); }
    void Forget() override { cache.ClearSilently(); }
    CommandTask<GameSigninClaimResultModel> SendSignin();
    void PublishStateChanged() const;

    SigninDataCache& cache = SigninDataCache::Current();
};

}  // namespace MainGame
