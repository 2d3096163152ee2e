#pragma once
#include <memory>

#include "ServerConnection/Pushes/LongConnectionService.h"
#include "ServerConnection/Requests/RequestSigner.h"
#include "ServerConnection/Requests/ServerRequestExecutor.h"
#include "ServerConnection/Session/ServerSessionService.h"

namespace ReZazerove {

// The whole connection to one server, put together. The composition root makes one and registers it.
class ServerBridgeRoot {
public:
    explicit ServerBridgeRoot(ServerURLProfileSO serverUrl, std::shared_ptr<IServerAuthProvider> authProvider = nullptr,
                              std::shared_ptr<IServerSessionPersistence> sessionPersistence = nullptr,
                              std::shared_ptr<ILongConnectionTransport> transport = nullptr);
    static ServerBridgeRoot& Registered();  // throws when there is none

private:
    RequestSigner signer;

public:
    HTTPManager http{signer};
    ServerSessionService session;
    ServerRequestExecutor executor{http, session};
    LongConnectionService longConnection;
};

}  // namespace ReZazerove
