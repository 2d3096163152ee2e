#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ServerConnection/Requests/HTTPManager.h"
#include "core/Task.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct ServerURLProfileSO;

// Who is logged in, and with which tokens.
struct ServerSessionState {
    std::string accessToken;
    std::string refreshToken;  // good for one refresh: each answer brings the next
    std::string userId;
    std::string expireAt;  // dates as the server writes them; one without a zone counts as local time
    std::string refreshExpireAt;
    std::string phone;
    std::string nickname;
    std::string authHeaderName = "Authorization";
    std::string openId, anonymousOpenId, unionId, registerState;  // of the host platform
    std::string rawPayloadJson;                                   // never stored

    bool IsEmpty() const { return accessToken.empty() && refreshToken.empty(); }
    // Also without a token or a readable date.
    bool IsExpired(int64_t utcMilliseconds) const;

    DESCRIBE(ServerSessionState, Record, accessToken, refreshToken, userId, expireAt, refreshExpireAt, phone, nickname,
             authHeaderName, openId, anonymousOpenId, unionId, registerState, rawPayloadJson)
};

// The line or the server is in trouble, also when it gives that as the reason of a refusal: no last word on a login.
inline bool MayPass(const HttpError& error) {
    const auto isTrouble = [](int32_t number) { return number >= 500 && number <= 599; };
    return error.isNetworkError || isTrouble(error.code) || isTrouble(error.bizCode);
}

struct AuthAnswer {
    ServerSessionState session;
    std::optional<HttpError> error;
};

// How a player logs in. The game installs its own way; the tasks may take as long as a person does.
class IServerAuthProvider {
public:
    virtual ~IServerAuthProvider() = default;
    virtual std::string_view Name() const = 0;
    virtual TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) = 0;
    virtual TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                                       ServerSessionState current) = 0;
    // What a request of this session carries: the token as it is, without a scheme word.
    virtual HttpHeaders CreateAuthHeader(const ServerSessionState& session) const {
        return {{"Authorization", session.accessToken}};
    }
};

// Where the session outlives the process.
class IServerSessionPersistence {
public:
    virtual ~IServerSessionPersistence() = default;
    virtual std::string_view Name() const = 0;
    virtual std::optional<ServerSessionState> TryLoad(std::string_view key) = 0;
    // False when there was no room for it.
    virtual bool Save(std::string_view key, const ServerSessionState& session) = 0;
    virtual void Clear(std::string_view key) = 0;
};

}  // namespace ReZazerove
