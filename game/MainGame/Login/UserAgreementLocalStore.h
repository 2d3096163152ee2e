#pragma once
#include "MainGame/MainGame.h"

namespace MainGame {

// Remembers on this device that the player has accepted the user agreement.
struct UserAgreementLocalStore {
    static constexpr const char* AcceptedKey = "userAgreement.accepted";  // 1 once accepted
    static bool IsAccepted();
    static void MarkAccepted();
    static void ClearAccepted();
};

}  // namespace MainGame
