#pragma once
#include <vector>

#include "MainGame/MainGame.h"
#include "ServerConnection/Pushes/DomainEvents.h"

namespace MainGame {

// Starts everything that belongs to one player, in one frame and before the push channel opens: first who listens, then
// who fetches. A step that throws is logged and the next one runs. A step is a line in the source file.
class SessionBootstrap {
public:
    static SessionBootstrap& Current();

    // True when no critical step has failed; then further calls do nothing until the next reset.
    bool InitializeDomains();
    bool LastInitializeSucceeded() const { return initialized; }
    void ResetBootstrapState() { initialized = false; }

    static std::vector<DomainId> BuildSessionInitializedDomains(bool isReturningUser);

private:
    bool initialized = false;
};

}  // namespace MainGame
