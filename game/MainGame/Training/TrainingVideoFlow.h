#pragma once
#include "MainGame/Core/DataService.h"
#include "MainGame/Training/TrainingParams.h"
#include "ServerConnection/Pushes/DomainFacts.h"

namespace MainGame {

// A training ends with its video. This opens the player's own when he asks for it and the server agrees, never for a
// push alone, and settles whichever has been watched.
class TrainingVideoFlow : public DataService {
public:
    static TrainingVideoFlow& Current();
    TrainingVideoFlow();

    // The player has tapped the training's state. False when the training screen is not there.
    bool TryStart();

    // The server has told the gains of a film, as its push does, which may be lost.
    Event<const FriendTrainingCompletedFact&> settled;
    // The gains are lost with the answer, and perhaps with the push.
    Event<const FriendTrainingCompletedFact&> settledWithoutGains;

    // ---- For pushes
    void OnPendingVideoPush() const;
    // Goes on only when the server confirms that nothing is left to do.
    void RouteSelfTrainingFinished(Delegate<void()> onSettled);

private:
    void Forget() override { userRequested = false; }
    void OnSelfStateChanged();
    Task OpenVideoWhenClear();
    void OpenVideo();
    void OnVideoWatched(const TrainingVideoWatchedSignal& signal);
    void OnFriendVideoWatched(const FriendTrainingVideoWatchedSignal& signal);
    template <class Result>
    void Follow(const Command<Result>& settlement, const FriendTrainingCompletedFact& completed);
    static void CloseVideoWindow(int32_t trainingId);

    bool userRequested = false;  // for the length of one fetch
    bool openingVideoWindow = false;
    TaskHandle opening;
};

}  // namespace MainGame
