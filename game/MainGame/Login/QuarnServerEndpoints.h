#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/formats/Json.h"

namespace ReZazerove {
struct ServerURLProfileSO;
}

namespace MainGame {

// Where and how the phone login talks to the game server.
struct QuarnServerEndpoints {
    static constexpr int32_t ApprovalSeconds = 60;  // for so long a login asks, and its window counts down

    std::string login = "/game/login";               // POST
    std::string loginStatus = "/game/login/status";  // GET, with the session's id behind it
    std::string devLogin = "/game/dev-login";        // POST
    std::string refresh = "/game/refresh";           // POST
    std::string longConnectionPath = "/ws/1-1";
    std::string application = "KESTRO";
    std::string defaultPhone;                     // when a login names none
    std::vector<std::string> devLoginTestPhones;  // log in without an approval
    float pollIntervalSeconds = 1;
    int32_t maxPollAttempts = ApprovalSeconds;
    float pollSuspendLimitSeconds = 600;  // while the approval page is open; 0: without end
    int32_t pollTransientRetryLimit = 3;  // of one poll
    float pollTransientRetryBackoffSeconds = 1;

    std::string BuildLoginStatusEndpoint(std::string_view sessionId) const;
    bool IsDevLoginTestPhone(std::string_view phone) const;
};

// ---- What is said on the way. Answers lie flat beside the envelope's fields.

struct QuarnLoginParameter {
    std::string application, phone;
    DESCRIBE(QuarnLoginParameter, Record, application, phone)
};

struct QuarnDevLoginParameter {
    std::string phone;
    DESCRIBE(QuarnDevLoginParameter, Record, phone)
};

struct QuarnRefreshTokenParameter {
    std::string refreshToken;
    DESCRIBE(QuarnRefreshTokenParameter, Record, refreshToken)
};

struct QuarnLoginSessionResponse {
    std::string status, sessionId;
    std::string expiresAt;  // without an approval until then the session is void
    DESCRIBE(QuarnLoginSessionResponse, Record, status, sessionId, expiresAt)
};

struct QuarnLoginStatusResponse {
    std::string status, sessionId;
    std::string accessToken, refreshToken;  // once approved
    int32_t playerId = 0;                   // 0 or less: `subId` names the player
    std::string nickname;
    int32_t starLevel = 0;
    std::string subId, masterId;
    int32_t isBinded = 0;
    std::vector<std::string> roles;
    std::string rank;
    int32_t identityId = 0;
    std::string lifeExpireAt, accessEx, refreshEx;
    bool HasTokenPair() const;
    DESCRIBE(QuarnLoginStatusResponse, Record, status, sessionId, accessToken, refreshToken, playerId, nickname,
             starLevel, subId, masterId, isBinded, roles, rank, identityId, lifeExpireAt, accessEx, refreshEx)
};

struct QuarnRefreshTokenResponse {
    std::string accessToken, refreshToken, phone, accessEx, refreshEx;
    bool HasTokenPair() const;
    DESCRIBE(QuarnRefreshTokenResponse, Record, accessToken, refreshToken, phone, accessEx, refreshEx)
};

namespace QuarnServices {
// Writes the login's paths into the profile of a connection.
void ConfigureServerUrl(ServerURLProfileSO& serverUrl, const QuarnServerEndpoints& endpoints);
}  // namespace QuarnServices

}  // namespace MainGame
