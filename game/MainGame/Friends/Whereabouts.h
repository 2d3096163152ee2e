#pragma once
#include "MainGame/Friends/FriendCards.h"

namespace engine {
class Button;
}

namespace MainGame {

// Where a member of the team is, and what can be done about it: sent out while at home, awaited while away on a
// dispatch or in training, and called home with what was brought. Its screen says when the lists of both, or the
// relation, have changed.
class Whereabouts : public Component {
public:
    void Follow(int32_t relationId);  // until Leave; has both lists fetched
    void Leave();
    void Show();
    Event<> claimed;

    DESCRIBE(Whereabouts, Component, statusObject, btnDispatch, btn_claim, OnClaimClicked)

protected:
    void OnBuilt() override;

private:
    Task RefreshDispatchState();
    void OnCountdownEnd();
    void OnClaimClicked();
    Task DoClaim();

    Ref<RelationStatusLine> statusObject;
    Ref<Button> btnDispatch, btn_claim;

    int32_t relationId = 0;
    TaskHandle statusRefresh;
    std::string activeDispatchId;   // what the claim button collects
    std::string claimedDispatchId;  // the list may still have it
};

}  // namespace MainGame
