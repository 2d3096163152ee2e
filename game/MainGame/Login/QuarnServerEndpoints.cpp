/*
 * Builds the address of a login's status request, recognises test phones, checks answers for a
 * complete pair of tokens and writes the login paths into a connection's profile.
 */
#include "MainGame/Login/QuarnServerEndpoints.h"

#include <algorithm>

#include "ServerConnection/Requests/ServerApi.h"
#include "ServerConnection/ServerURLProfileSO.h"
#include "core/formats/Unicode.h"

namespace MainGame {

std::string QuarnServerEndpoints::BuildLoginStatusEndpoint(std::string_view sessionId) const {
    return PathBelow(loginStatus, sessionId);
}

bool QuarnServerEndpoints::IsDevLoginTestPhone(std::string_view phone) const {
    // Both sides are trimmed, so " 123 " matches a listed "123", while other differences in
    // spelling count. A blank phone never matches, even if the list holds a blank entry.
    return !IsBlank(phone) && std::any_of(devLoginTestPhones.begin(), devLoginTestPhones.end(),
                                          [&](const std::string& known) { return Trim(known) == Trim(phone); });
}

bool QuarnLoginStatusResponse::HasTokenPair() const {
    return !IsBlank(accessToken) && !IsBlank(refreshToken);
}
bool QuarnRefreshTokenResponse::HasTokenPair() const {
    return !IsBlank(accessToken) && !IsBlank(refreshToken);
}

void QuarnServices::ConfigureServerUrl(ServerURLProfileSO& serverUrl, const QuarnServerEndpoints& endpoints) {
    serverUrl.httpUrlEndPoint_Login = endpoints.login;
    serverUrl.httpUrlEndPoint_Refresh = endpoints.refresh;
    serverUrl.longConnectionPath = endpoints.longConnectionPath;
}

}  // namespace MainGame
