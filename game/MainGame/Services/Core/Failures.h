#pragma once
#include <string_view>
#include <utility>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerRequestContext.h"

// How services tell the player of a request that has failed.
namespace MainGame {

// It was never sent, because the game has no connection to send it over.
inline bool HadNoConnection(const ServerRequestContext& result) {
    return result.errorCode == ServerErrorCode::Unknown;
}

// Says `key`, or that there is no connection.
inline void ToastFetchFailure(const ServerRequestContext& result, std::string_view key) {
    Toast(HadNoConnection(result) ? result.errorMessage : key);
}

// Says its text, which is then not the caller's to say again.
inline void ToastCommandFailure(ServerRequestContext& result) {
    Toast(std::exchange(result.errorMessage, {}));
}

}  // namespace MainGame
