#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "ServerConnection/Requests/ServerRequestContext.h"
#include "ServerConnection/ServerURLProfileSO.h"
#include "ServerConnection/Session/ServerSessionState.h"
#include "core/Event.h"
#include "core/Task.h"

namespace ReZazerove {

// The login with the game server: gets it, keeps it alive and across restarts, and forgets it.
class ServerSessionService : public Object {
public:
    // Without a provider the host platform logs in; without a store the session lies in a sealed file.
    ServerSessionService(const HTTPManager& http, ServerURLProfileSO profile,
                         std::shared_ptr<IServerAuthProvider> provider,
                         std::shared_ptr<IServerSessionPersistence> persistence);

    ServerURLProfileSO& ServerUrlEndPoint() { return profile; }  // the game's login writes its paths into it
    const std::string& BaseUrl() const { return profile.httpUrl; }
    const std::string& AccessToken() const { return session.accessToken; }
    const std::string& RefreshTokenValue() const { return session.refreshToken; }
    const std::string& CurrentUserId() const { return session.userId; }
    const std::string& CurrentPhone() const { return session.phone; }
    HttpHeaders CreateAuthHeader() const { return authProvider->CreateAuthHeader(session); }

    // The session in memory stays; so does the store when none is given. No provider is the default one.
    void ConfigureAuthentication(std::shared_ptr<IServerAuthProvider> provider,
                                 std::shared_ptr<IServerSessionPersistence> persistence = nullptr);

    TaskOf<ServerRequestContext> LoginServer();
    // However many ask at once, one request goes out: the old token is good for one only. It goes on when those who
    // wait for it are stopped.
    TaskOf<ServerRequestContext> RefreshToken();

    // A usable access token is held; a stored session is loaded first.
    bool CheckToken();
    TaskOf<ServerRequestContext> CheckTokenCor();  // refreshes when it is not

    void ApplySessionState(ServerSessionState next);  // and stores it
    void ClearSession();

    // Changes with every login and logout. Whoever waits for an answer remembers it: an answer to one player is
    // nothing to the next.
    uint64_t SessionNumber() const { return sessionNumber; }

    // The user id of every session that begins, and an empty one when it ends.
    Event<const std::string&> userChanged;
    // The server refuses to renew the session: only a new login helps.
    Event<> expired;

private:
    static constexpr std::string_view TokenKey = "ScaffoldAuthToken";
    bool LoadTokenFromLocal();
    Task RunRefresh();
    void OnSuspended();

    const HTTPManager& http;
    ServerURLProfileSO profile;
    std::shared_ptr<IServerAuthProvider> authProvider;
    std::shared_ptr<IServerSessionPersistence> sessionPersistence;
    ServerSessionState session;
    bool isStored = true;
    bool isExpiryUseless = false;
    uint64_t sessionNumber = 0;
    TaskHandle refreshing;
    ServerRequestContext lastRefresh;
};

}  // namespace ReZazerove
