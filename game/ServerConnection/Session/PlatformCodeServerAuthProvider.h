#pragma once
#include <string>
#include <string_view>

#include "ServerConnection/Session/ServerSessionState.h"

namespace ReZazerove {

// The host platform's own login. The composition root registers it in the service container.
class IPlatformLogin {
public:
    virtual ~IPlatformLogin() = default;
    virtual std::string Platform() const = 0;
    virtual TaskOf<std::string> LoginPlatform() = 0;  // empty when the player or the platform refused
};

// The framework's way to log in: a code of the host platform buys a session, and buys the next one when it is over.
class PlatformCodeServerAuthProvider final : public IServerAuthProvider {
public:
    std::string_view Name() const override { return "PlatformCodeServerAuthProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) override;
    TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server, ServerSessionState) override {
        return Login(http, server);
    }
};

}  // namespace ReZazerove
