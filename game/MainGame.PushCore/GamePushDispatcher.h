#pragma once
#include <set>
#include <string>

#include "ServerConnection/Pushes/LongConnectionService.h"

namespace ReZazerove {

// A push that no route knows. For developers; the game does not act on it.
struct UnknownPushSignal {
    std::string action;
    Json raw;  // the data when it is an object
};

// Turns what a connection hears into facts on the signal bus, or into requests to read a domain again.
class GamePushDispatcher : public Object {
public:
    ~GamePushDispatcher() override { Detach(); }

    // A connection has one dispatcher: a second one stays detached, so nothing is published twice.
    void Attach(LongConnectionService& service);
    void Detach();
    static bool IsAttachedTo(const LongConnectionService* service);

    void DispatchEnvelope(const LongConnectionMessageEnvelope& envelope);

private:
    void OnRawEnvelope(const LongConnectionMessageReceivedSignal& signal);

    Ref<LongConnectionService> longConnection;
    std::set<std::string> handledActions;
};

}  // namespace ReZazerove
