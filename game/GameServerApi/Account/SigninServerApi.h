/*
 * Offers the sign-in state and the signing in as two separate server tasks, so a caller can look
 * without claiming.
 */
#pragma once
#include "GameServerApi/Account/SigninModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The daily sign-in.
class SigninServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<GameSigninStatusModel> GetSigninStatus() const;
    ServerTask<GameSigninClaimResultModel> Signin() const;
};

}  // namespace ReZazerove
