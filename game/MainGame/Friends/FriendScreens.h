#pragma once
#include <string>

#include "MainGame/Friends/FriendRules.h"
#include "core/Application.h"

// What the screens of friends are opened with, and what they tell the rest of the game.
namespace MainGame {

struct NpcConfigSO;

// One relation: for its detail screen and its list of stories.
struct MyTeamPanelContext {
    int32_t RelationId = 0;
    std::string CharacterCode;
    const NpcConfigSO* NpcConfig = nullptr;  // may be none
};

// Whom the player has just gained, and as what.
struct GetClientWindowContext {
    std::string CharacterCode;
    CharacterIdentity Identity = CharacterIdentity::Friend;
};

// Raised by the screens; they outlive them.
struct FriendScreenEvents {
    static FriendScreenEvents& Current() { return Application::Current().Service<FriendScreenEvents>(); }

    Event<const GetClientWindowContext&> WindowClosed;  // the reveal has left
    Event<int32_t> OnZoneSet;                           // the server has accepted this relation's zone
    Event<int32_t, int32_t> OnChallengeSucceeded;       // a relation, and the status it was promoted to
};

}  // namespace MainGame
