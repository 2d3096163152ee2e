/*
 * Shows where one relation is and offers what can be done about it. Follow starts a loop that has
 * the dispatches fetched, calls Show and asks again until the list is known and not overdue. Show
 * only reads the caches, so it can be called whenever they change. A claim remembers the id it has
 * collected, which keeps a list that is behind from offering it again.
 */
#include "MainGame/Friends/Whereabouts.h"

#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/DispatchRewards.h"
#include "MainGame/Training/TrainingDataService.h"

namespace MainGame {

void Whereabouts::OnBuilt() {
    statusObject->ended.Add({this, &Whereabouts::OnCountdownEnd});
}

void Whereabouts::Follow(int32_t whose) {
    // The loop of the relation before must end first, for it reads relationId anew at each turn.
    StopTasks();
    relationId = whose;
    statusRefresh = Start(RefreshDispatchState());
}

void Whereabouts::Leave() {
    StopTasks();
    statusObject->Hide();
}

// Has both lists fetched, and goes on asking while they are missing, or behind this phone's clock.
Task Whereabouts::RefreshDispatchState() {
    constexpr double RetrySeconds = 3;
    if (relationId <= 0) co_return;
    DispatchDataService& dispatches = DispatchDataService::Current();
    TrainingDataService::Current().EnsureFriendSlotsLoaded();
    for (;;) {
        const bool isKnown = co_await dispatches.AwaitAuthoritative(true);
        Show();
        const ActiveDispatchModel* away = dispatches.TryGetActiveDispatch(relationId);
        // A dispatch that is still under way in the list with less than a second left should be
        // back by now, so the list is behind.
        const bool isOverdue =
            away && away->status != DispatchDataService::ReadyToClaim && dispatches.GetRemainingSeconds(away) < 1;
        if (isKnown && !isOverdue) co_return;
        co_await Seconds(RetrySeconds, Clock::Real);
        dispatches.RefreshFromServer();
    }
}

void Whereabouts::OnCountdownEnd() {
    // Nobody is sent out on a state that has just run out; Show decides about the button again.
    btnDispatch->node.SetActive(false);
    DispatchDataService::Current().RefreshFromServer();
    TrainingDataService::Current().RefreshFriendSlots();
    // The old loop may be in its pause of three seconds; a new one asks at once.
    statusRefresh.Stop();
    statusRefresh = Start(RefreshDispatchState());
}

void Whereabouts::Show() {
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    const bool isMember = relation && relation->status == RelationStatus::Downline && !relation->IsLinJiaHui();
    const ActiveDispatchModel* away = DispatchDataService::Current().TryGetActiveDispatch(relationId);
    // What has been claimed counts as gone even while the list has it.
    if (away && away->dispatchId == claimedDispatchId) away = nullptr;
    const auto* training = TrainingDataCache::Current().TryGetFriendSlot(std::to_string(relationId));
    const bool isBack = away && away->status == DispatchDataService::ReadyToClaim;

    activeDispatchId = away ? away->dispatchId : "";
    btn_claim->node.SetActive(isBack);
    // Needs activeDispatchId, so it comes after the line that sets it.
    WaitsFor(*btn_claim, DispatchDataService::Current().claims, activeDispatchId);
    // On a dispatch the button stays, in training alone it goes, and for one who is back the claim
    // button takes its place.
    btnDispatch->node.SetActive(isMember && !isBack && (away || !training));
    if (away && !isBack)
        statusObject->Show("派遣中", DispatchDataService::GetRemainingSeconds(away));
    else if (training && !away)
        statusObject->Show("培训中", TrainingDataCache::GetFriendSlotRemainingSeconds(training));
    else
        statusObject->Hide();
}

void Whereabouts::OnClaimClicked() {
    if (activeDispatchId.empty()) return Toast("派遣信息缺失");
    Start(DoClaim());
}

Task Whereabouts::DoClaim() {
    // Copied, because Show may set another id while the answer is awaited.
    const std::string dispatchId = activeDispatchId;
    const auto answer = co_await ClaimDispatchAndPresent(relationId, dispatchId);
    if (!answer) co_return Log::Warning("[MyTeamPanel] 领取派遣奖励失败: {}", answer.errorMessage);
    // Set before the listeners are told, so that a Show they call no longer finds the dispatch.
    claimedDispatchId = dispatchId;
    claimed();
}

REGISTER(Whereabouts)

}  // namespace MainGame
