/*
 * Reading the status is a Get and signing in is a Post, both without a body or conditions.
 */
#include "GameServerApi/Account/SigninServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<GameSigninStatusModel> SigninServerApi::GetSigninStatus() const {
    return Get(endpoints->signinStatus);
}

ServerTask<GameSigninClaimResultModel> SigninServerApi::Signin() const {
    return Post(endpoints->signin);
}

}  // namespace ReZazerove
