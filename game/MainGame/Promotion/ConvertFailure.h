#pragma once
#include <string>
#include <string_view>

#include "GameServerApi/People/FriendModels.h"
#include "MainGame/MainGame.h"
#include "core/Task.h"

// Why a battle was lost, in the player's language. No code of the server's reaches the screen.
namespace MainGame::ConvertFailure {

std::string GetStatName(std::string_view category);  // empty for an unknown one

std::string BuildFailReasonText(const FriendConvertUnifiedResult& result);  // a line for each reason; never empty
std::string BuildFailGapsText(const FriendConvertUnifiedResult& result);    // a line for each amount that is missing

// Where to get stronger: once as a story, when no pop-up is in the way, then as a toast.
Task TryPlayFirstFailTutorial(std::string category);

}  // namespace MainGame::ConvertFailure
