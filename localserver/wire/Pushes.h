#pragma once

#include "localserver/World.h"

// What is said on a push channel.
namespace localserver {

// A frame for the game. One with a message code reports a problem.
std::string Frame(World& world, std::string_view action, json::object data, std::string_view messageCode = "");

// The answer to a text that came up the channel, of which there were `recently` in the last ten seconds. Games may only
// send heartbeats.
std::string AnswerFrame(World& world, std::string_view text, int recently);

}  // namespace localserver
