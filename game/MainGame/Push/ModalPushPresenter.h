#pragma once
#include "MainGame/Core/DataService.h"
#include "ServerConnection/Pushes/DedupLedger.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/OwnTask.h"

namespace MainGame {

class PushDeliveryGate;
struct TrainFinishTipParam;

// Turns pushes into pop-ups: the income of the player's absence, and finished trainings. They wait at the gate, then
// in the pop-up queue.
class ModalPushPresenter : public DataService {
public:
    explicit ModalPushPresenter(PushDeliveryGate& gate);

private:
    void Forget() override;
    void OnCoinBalanceChanged(const CoinBalanceChangedFact& fact);
    void ShowOfflineIncomeWindow(double income);

    void OnFriendTrainingFinished(const FriendTrainingCompletedFact& fact);
    void OnSettledWithoutGains(const FriendTrainingCompletedFact& fact);
    void ShowTrainingTip(const FriendTrainingCompletedFact& fact);
    void Resolve(Task task);
    Task TellThatItCounted(FriendTrainingCompletedFact fact);
    Task ResolveAndShow(FriendTrainingCompletedFact fact);
    Task FetchIdentityFromDownlines(int32_t relationId, TrainFinishTipParam& tip);
    void ShowTipWindow(const TrainFinishTipParam& tip, std::optional<int32_t> relationId) const;

    PushDeliveryGate& gate;
    DedupLedger<std::string> trainingTipLedger{128};
    // What the last push said of his own lesson. It may come while nobody can confirm it, and the answer be lost.
    std::optional<FriendTrainingCompletedFact> ownPush;
    std::vector<OwnTask> resolving;
};

}  // namespace MainGame
