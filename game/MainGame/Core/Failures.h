#pragma once
#include <string_view>

#include "MainGame/Core/DataService.h"
#include "ReZazeroveUI/Localization/Texts.h"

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

// A command whose failure is said, whether or not its screen is still there.
template <class Result>
Answer<Result> ToastingFailure(DataService& service, Answer<Result> command) {
    command.Then(&service, [](const Result& result) {
        if (!result) Toast(result.errorMessage);
    });
    return command;
}

}  // namespace MainGame
