#pragma once
#include "GameServerApi/People/FriendModels.h"
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Friends/DownlineLossToasts.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {
struct FriendDowngradedFact;
struct FriendTrainingCompletedFact;
}  // namespace ReZazerove

namespace MainGame {

struct UserDataChangedSignal;

// The roster of friends, customers and downlines. News is patched in at once, and a fetch follows a moment later.
class FriendDataService : public CachedDataService {
public:
    static constexpr std::string_view DeathWeaknessTrigger = "death_weakness";

    static FriendDataService& Current();
    FriendDataService();

    const FriendViewData* TryGetViewData(int32_t relationId) const { return cache.TryGet(relationId); }
    const FriendViewData* TryGetFriendByCode(std::string_view friendCode) const;  // a relation, else a locked card
    std::optional<int32_t> TryGetDownlineCount() const;                           // none while it is not loaded
    // The player's own quotient in what somebody tests, and what it takes to win him over.
    struct Challenge {
        float mine = 0, theirs = 0;
    };
    static std::optional<Challenge> ChallengeOf(const FriendViewData& person);  // none from a member of the team
    // From now on every fetch of this session also brings the real members below the player.
    void EnsurePlacementLoaded();
    Arriving& Placement() { return placement; }

    // ---- What a command of a screen has done ----
    void ReportMetricChanged(int32_t relationId, int32_t metricValue);
    void ReportZoneChanged(int32_t relationId, int32_t zone);
    void ReportStatusChanged(int32_t relationId, int32_t status);
    void ReportDispatchClaimed() { NotifyMutation(); }

    // ---- Gifts and areas ----
    Command<FriendGiftPreviewModel> GetGiftPreview(int32_t relationId, const std::string& itemCode);
    Command<SendGiftResult> SendGift(int32_t relationId, const std::string& itemCode, int32_t quantity);
    Command<SetFriendZoneResult> SetZone(int32_t relationId, int32_t zone);  // answers with the wealth up to date

    // ---- Promotions and D ----
    Command<FriendConvertUnifiedResult> Convert(int32_t relationId);  // a lost battle is an answer as well
    Command<DCollisionResult> CollideD();                             // a success may be without data

    // A failure has a `refusal` when the server says which condition is not met.
    using UnlockOutcome = RefusableResult<UnlockByFragmentResult, UnlockByFragmentFailureData>;
    CommandOf<UnlockOutcome> UnlockByFragment(const std::string& itemCode, std::optional<int32_t> friendId = {});

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots gifts{*this}, placements{*this}, battles{*this}, collisions{*this}, unlocks{*this};

private:
    struct PlacementArrival final : Arriving {
        Arrival Where() const override;
        void AskFor() override { Current().EnsurePlacementLoaded(); }
    };

    TaskOf<bool> FetchAuthority() override;
    void ApplyPlacement(const RequestResult<PlacementTreeModel>& tree);
    void Forget() override;
    void OnTrainingCompleted(const FriendTrainingCompletedFact& fact);
    void OnDowngraded(const FriendDowngradedFact& fact);
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void OnChanged(std::optional<int32_t> relationId, std::optional<int32_t> value,
                   void (FriendDataService::*report)(int32_t, int32_t));
    CommandTask<SendGiftResult> DeliverGift(int32_t relationId, std::string itemCode, int32_t quantity);
    CommandTask<SetFriendZoneResult> SendZone(int32_t relationId, int32_t zone);
    CommandTask<FriendConvertUnifiedResult> SendConvert(int32_t relationId);
    CommandTask<DCollisionResult> SendCollision();
    TaskOf<UnlockOutcome> SendUnlock(std::string itemCode, std::optional<int32_t> friendId);

    FriendDataCache& cache = FriendDataCache::Current();
    bool placementRequested = false, fetchIncludesPlacement = false;
    bool isBeforeCharacter = false;  // the roster is that of a player who had not chosen one yet
    DownlineLossToasts lossToasts;
    PlacementArrival placement;
};

}  // namespace MainGame
