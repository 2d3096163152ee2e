/*
 * Declares two requests without parameters: one reads the sign-in status, the other signs in and
 * yields the claim's result.
 */
#pragma once
#include "GameServerApi/SigninModels.h"
#include "ServerConnection/ServerApi.h"

namespace ReZazerove {

// The daily sign-in.
class SigninServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<GameSigninStatusModel> GetSigninStatus() const;
    ServerTask<GameSigninClaimResultModel> Signin() const;
};

}  // namespace ReZazerove
