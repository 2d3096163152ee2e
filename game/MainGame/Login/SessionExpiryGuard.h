#pragma once
#include "MainGame/MainGame.h"
#include "core/Ref.h"

namespace ReZazerove {
class ServerSessionService;
}

namespace MainGame {

// Ends the session on this device, with everything that the game has loaded for its player. The server is not told.
void ForgetPlayer(ServerSessionService& session);

// Brings a player back to the login when the server refuses, in the middle of the game, to renew the session: without a
// new one every request would fail from then on. One for the application.
class SessionExpiryGuard : public Object {
public:
    static void Watch(ServerSessionService& session);

private:
    void Ask();
    void ReturnToLogin();
    Ref<ServerSessionService> session;
    bool isAsking = false;
};

}  // namespace MainGame
