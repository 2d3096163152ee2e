/*
 * Decides which pushed facts become pop-ups, and fills in what the pop-ups need. Offline income
 * goes straight to the gate. A finished training first passes the ledger, and the player's own
 * also passes TrainingVideoFlow, which reports back once it is settled. A coroutine then finds out
 * whose training it was before the tip goes to the gate. What the gate lets through is loaded by
 * way of the pop-up queue. Forget drops the waiting pop-ups and the memory of what was told when
 * the player changes.
 */
#include "MainGame/Push/ModalPushPresenter.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendViewDataFactory.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/TrainingVideoFlow.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {
namespace {

template <class Number>
std::string Said(std::optional<Number> number, std::string_view none) {
    return number ? fmt::to_string(*number) : std::string(none);
}

}  // namespace

// Two sources lead to a training tip: the pushed fact and the video flow's own events. The ledger
// keeps them from telling the same training twice.
ModalPushPresenter::ModalPushPresenter(PushDeliveryGate& gate) : DataService("ModalPushPresenter"), gate(gate) {
    On(&ModalPushPresenter::OnCoinBalanceChanged);
    On(&ModalPushPresenter::OnFriendTrainingFinished);
    TrainingVideoFlow::Current().settled.Add({this, &ModalPushPresenter::ShowTrainingTip});
    TrainingVideoFlow::Current().settledWithoutGains.Add({this, &ModalPushPresenter::OnSettledWithoutGains});
    Log::Info("{}已订阅商券(离线收益)/培训完成弹窗信号", LogPrefix);
}

// Pop-ups of all kinds go with their player, also when the connection changes him without a logout.
void ModalPushPresenter::Forget() {
    trainingTipLedger.Clear();
    ownPush.reset();
    // Goes by way of the live host, since the queue is not known here. It also shuts the gate
    // until a scene reports ready again.
    MainGameLongConnectionHost::ClearPendingPopups();
}

// ---- Income

void ModalPushPresenter::OnCoinBalanceChanged(const CoinBalanceChangedFact& fact) {
    if (!fact.isOffline) return;
    // A missing delta counts as 0, and 0 or less opens no window. Of the pushes 1200, 0 and 30 the
    // player sees two windows.
    const double income = fact.incomeDelta.value_or(0);
    // The income is captured by value, because the action may run long after the fact has gone.
    if (income > 0) return gate.CacheModalAction({this, [=, this] { ShowOfflineIncomeWindow(income); }});
    Log::Info("{}离线收益事件缺少正增量（incomeDelta={}, balanceAfter={}），跳过离线收益弹窗", LogPrefix,
              Said(fact.incomeDelta, "null"), Said(fact.balanceAfter, "null"));
}

void ModalPushPresenter::ShowOfflineIncomeWindow(double income) {
    if (Panels::IsInStack(PanelType::SelectionsWindow))
        return Log::Info("{}SelectionsWindow 已在栈中，跳过离线收益弹窗", LogPrefix);
    const std::string coins = ToDisplayString(income);
    LoadQueued(
        PanelType::SelectionsWindow,
        SelectionsWindowContext{.Title = GetText("离线收益"),
                                .Description = Fill(GetText("离线期间共产生 {{coin}} 金币收益"), {{"coin", coins}}),
                                .Options = {{GetText("关闭"), {this, [] {}}}}});
    Log::Info("{}已弹出离线收益窗口: +{} 商券", LogPrefix, coins);
}

// ---- Trainings

static std::string KeyOf(const FriendTrainingCompletedFact& fact, bool isPending) {
    // A training has two keys. Number 12 gives "training:12:pending" and "training:12:settled", so
    // that having sent the player to the video does not suppress the tip that follows it.
    return fmt::format("training:{}:{}", fact.trainingId, isPending ? "pending" : "settled");
}

void ModalPushPresenter::OnFriendTrainingFinished(const FriendTrainingCompletedFact& fact) {
    // Either sign is enough. A pendingVideo that was not sent counts as no.
    const bool isPending = fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video;
    const std::string key = KeyOf(fact, isPending);
    // Only asks, and does not enter the key. For a settled training ShowTrainingTip does that;
    // were it entered here, the tip would find its own key and never show.
    if (trainingTipLedger.Knows(key)) return;

    if (isPending) {
        trainingTipLedger.AddKey(key);
        Log::Info("{}培训到期进入待看视频模式 trainingId={}（phase={}），走看视频流程", LogPrefix, fact.trainingId,
                  fact.phase.empty() ? "<null>" : fact.phase);
        return TrainingVideoFlow::Current().OnPendingVideoPush();
    }
    if (fact.trainingType != TrainingType::Own) return ShowTrainingTip(fact);
    // Kept before the flow takes over, because TellThatItCounted may need its gains. A later push
    // of an own training replaces it.
    ownPush = fact;
    TrainingVideoFlow::Current().RouteSelfTrainingFinished({this, [=, this] { ShowTrainingTip(fact); }});
}

// Push and answer both tell of it.
void ModalPushPresenter::ShowTrainingTip(const FriendTrainingCompletedFact& fact) {
    // TryApply enters the key and says whether it was new, in one step. Whichever of push and
    // answer comes second ends here.
    if (trainingTipLedger.TryApply(KeyOf(fact, false)) == DedupResult::Applied) Resolve(ResolveAndShow(fact));
}

void ModalPushPresenter::OnSettledWithoutGains(const FriendTrainingCompletedFact& fact) {
    Resolve(TellThatItCounted(fact));
}

void ModalPushPresenter::Resolve(Task task) {
    // Finished tasks are swept out whenever a new one comes, so the list does not grow with every
    // training.
    std::erase_if(resolving, [](const TaskHandle& each) { return !each.Running(); });
    resolving.push_back(Start(std::move(task)));
}

// A member who leaves the team takes his lesson along, whether it had counted or not.
Task ModalPushPresenter::TellThatItCounted(FriendTrainingCompletedFact fact) {
    // A relation means that the lesson was a team member's. The friends are fetched first, since
    // the status held here may be out of date. If that fails, or he is no longer a downline,
    // nothing is said.
    if (fact.relationId) {
        FriendDataService& friends = FriendDataService::Current();
        if (!co_await friends.Reconcile()) co_return;
        const FriendViewData* member = friends.TryGetViewData(*fact.relationId);
        if (!member || member->status != RelationStatus::Downline) co_return;
    } else {
        co_await TrainingDataService::Current().RefreshSelf();  // for a push that is just being confirmed
    }
    // Asked after the waiting, because the push may have brought the full tip meanwhile.
    if (trainingTipLedger.Knows(KeyOf(fact, false))) co_return;
    // The remembered push knows the gains, so it makes the full tip instead of the bare toast. The
    // ids must agree, for it may speak of another training.
    if (ownPush && ownPush->trainingId == fact.trainingId) co_return ShowTrainingTip(*ownPush);
    ToastInTurn(GetText("培训完成"));
}

Task ModalPushPresenter::ResolveAndShow(FriendTrainingCompletedFact fact) {
    const StatGains gains = fact.gains.value_or(StatGains());
    TrainFinishTipParam tip{
        .IsPlayer = fact.trainingType == TrainingType::Own, .IqGain = gains.iq, .EqGain = gains.eq, .AqGain = gains.aq};
    if (tip.IsPlayer) {
        // The player's own identity comes from his profile. If none is loaded, the tip goes out
        // without it.
        if (const UserData* profile = UserDataService::Current().Profile()) tip.IdentityCode = profile->IdentityCode;
    } else if (const auto* known = FriendDataService::Current().TryGetViewData(fact.relationId.value_or(-1))) {
        tip.IdentityCode = known->npcConfig ? known->npcConfig->identityCode : "";
        tip.Status = known->status;
    } else if (fact.relationId) {
        co_await FetchIdentityFromDownlines(*fact.relationId, tip);
    }
    // The tip is copied into the action, because this coroutine has ended by the time the gate
    // runs it.
    gate.CacheModalAction({this, [=, this] { ShowTipWindow(tip, fact.relationId); }});
}

Task ModalPushPresenter::FetchIdentityFromDownlines(int32_t relationId, TrainFinishTipParam& tip) {
    // The tip is the caller's local and outlives this call, since the caller awaits it. Each early
    // return leaves it as it was, and it is shown all the same, only without identity and status.
    const std::string noHubLine =
        fmt::format("按需拉取 friend_downlines 失败（Hub 不可用）relationId={}: ", relationId);
    auto tree = co_await Ask(noHubLine, [](auto& hub) { return hub.friends.GetFriendDownlines(); });
    if (!Received(tree, fmt::format("按需拉取 friend_downlines 失败 relationId={}: ", relationId))) co_return;
    const std::vector<FriendViewData> all = FriendViewDataFactory::ToUnlocked(*tree.data, nullptr);
    const auto found = std::ranges::find(all, relationId, &FriendViewData::relationId);
    if (found == all.end()) co_return;
    tip.IdentityCode = found->friendId;
    tip.Status = found->status;
}

void ModalPushPresenter::ShowTipWindow(const TrainFinishTipParam& tip, std::optional<int32_t> relationId) const {
    LoadQueued(PanelType::TrainFinishTipWindow, tip);
    // Push.test.cpp counts tips by the opening words of this line, up to isSelf; change them
    // together.
    Log::Info("{}已入队培训完成提示窗（PanelShowQueue）: isSelf={}, relationId={}, IQ+{}, EQ+{}, AQ+{}", LogPrefix,
              TrueOrFalse(tip.IsPlayer), Said(relationId, "<null>"), tip.IqGain, tip.EqGain, tip.AqGain);
}

}  // namespace MainGame
